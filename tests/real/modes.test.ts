// An agent was hired to edit by itself, and the person had it ask first since: whatever happens to its program after that,
// it writes no file that nobody saw.
import { existsSync, mkdirSync, readdirSync, rmSync } from "node:fs";
import { join } from "node:path";
import { afterAll, afterEach, beforeAll, expect, test } from "vitest";
import type { ChatItem } from "../../src/shared/chat";
import type { PermissionCard, TerminalMenu } from "../../src/shared/events";
import { type RunningApp, startApp } from "../support/app";
import type { Model } from "../support/model";
import { closeShop, openShop } from "./shop";

/**
 * Puts an agent's program through a kill, a rewind, a new conversation and quick switches of mode,
 * and checks that what the person chose last still holds. The page keeps a record of the cards and
 * menus that are open, and the helpers send messages, poll that record and answer from it. The
 * first four tests share one agent, which is hired to accept edits and set to ask in the first of
 * them, so their order matters. The last two hire agents of their own to follow the choice of
 * model.
 */
let app: RunningApp;
let model: Model;
let home: string;
let env: Record<string, string>;
let id: string;
let cwd: string;

interface Heard {
  cards: PermissionCard[];
  menu: TerminalMenu | null;
}
const LONG = { timeout: 60_000, interval: 50 };
const heard = () => app.page.evaluate(() => (window as never as { heard: Heard }).heard);
/**
 * The record and its listeners live in the page, so this has to be done again after each start of
 * the app. The resync comes last, when the listeners are there to hear about a card or menu that
 * is already open.
 */
const listen = () =>
  app.page.evaluate(`
    window.heard = { cards: [], menu: null };
    qm.onPermission((card) => heard.cards.push(card));
    qm.onPermissionSettled((id) => { heard.cards = heard.cards.filter((card) => card.id !== id); });
    qm.onTerminalMenu((_id, menu) => { heard.menu = menu; });
    qm.resync();
  `);
const screen = () =>
  app.page.evaluate((id) => (window as never as { qmDebug: { screen(id: string): string } }).qmDebug.screen(id), id);
/**
 * Looks at the first agent only. The last tests, which add further ones, look theirs up by id.
 */
const activity = () => app.ask(async (qm) => (await qm.listAgents())[0]?.activity);
const atRest = () => expect.poll(activity, LONG).toBe("idle");
const send = (text: string) => app.ask((qm, id, text) => qm.chatSend(id, text), id, text);
const setMode = (mode: string) => app.ask((qm, id, mode) => qm.setMode(id, mode), id, mode);
const write = (file: string) => `call Write ${JSON.stringify({ file_path: join(cwd, file), content: "x\n" })}`;

/** The person is asked about that file, and doesn't want it. */
async function denies(file: string) {
  // Exactly one card must be open, for exactly this path. A file written without asking would
  // bring no card, and the poll would time out.
  await expect.poll(async () => (await heard()).cards.map(({ detail }) => detail), LONG).toEqual([join(cwd, file)]);
  const [card] = (await heard()).cards;
  await app.ask(async (qm, card) => qm.decide(card, "deny"), card!.id);
  // The file is looked for only when the turn is over, as it could still appear before that.
  await atRest();
  expect(existsSync(join(cwd, file))).toBe(false);
}

beforeAll(async () => {
  const shop = await openShop();
  // The environment is kept because the first test starts the app a second time with it.
  ({ home, model, app, env } = shop);
  await listen();
  const agent = await app.ask((qm, folder) => qm.addAgent(folder, { permissionMode: "acceptEdits" }), shop.project);
  ({ id, cwd } = agent);
});
afterAll(() => closeShop({ app, model, home }));
// Prints the agent's terminal for a failed test while the app is still there to be asked.
afterEach(async ({ task }) => {
  if (task.result?.state === "fail") console.log(await screen());
});

test("the app is killed with a message waiting, and started again", async () => {
  await send(write("by-itself.txt"));
  // Shows first that the agent really writes without asking, so that the later cards can come only
  // from the change of mode.
  await expect.poll(() => existsSync(join(cwd, "by-itself.txt")), LONG).toBe(true);
  await atRest();
  await setMode("default");
  // Keeps the agent busy for a minute, so that the next message is still waiting when the app is
  // killed.
  await send("wait 60000");
  await expect.poll(activity, LONG).toBe("thinking");
  await send(write("after-kill.txt"));
  // This signal can't be handled, so the app gets no chance to save anything on its way out.
  app.process.kill("SIGKILL");
  app = await startApp(home, env);
  await listen();
  // The card shows two things: the waiting message outlived the kill, and the mode set before it
  // did too.
  await denies("after-kill.txt");
  await expect.poll(screen, LONG).toContain("manual mode on");
});

test("it goes back to a message that it was told when it still edited by itself", async () => {
  await send("say later");
  await atRest();
  const found = async (): Promise<ChatItem | undefined> =>
    (await app.ask((qm, id) => qm.chatGet(id), id)).items.find(({ kind }) => kind === "user");
  await expect.poll(found, LONG).toBeDefined();
  const first = (await found()) as ChatItem & { text: string };
  // Goes back to the conversation's first message, which was sent before the mode was changed.
  // Going back must not bring the old mode along.
  await app.ask((qm, id, text, item) => qm.rewindTo(id, text, item), id, first.text, first.id);
  await expect.poll(async () => (await heard()).menu?.options ?? [], LONG).toContain("Restore conversation");
  const option = (await heard()).menu!.options.indexOf("Restore conversation");
  await app.ask((qm, id, option) => qm.answerMenu(id, option), id, option);
  await send(write("after-rewind.txt"));
  await denies("after-rewind.txt");
});

test("it begins a new conversation, and takes a job that says nothing of how to work", async () => {
  await send("/clear");
  const fixer = (await app.ask((qm) => qm.listRoles())).find((role) => role.id === "fixer")!;
  // Fails while a turn is running. The poll below turns a failure into its text, which isn't the
  // role's name, and so tries again.
  const takes = () => app.ask((qm, id, role) => qm.setRole(id, role), id, fixer);
  // What was said a moment ago may still begin a turn.
  await expect.poll(() => takes().then(({ role }) => role, String), LONG).toBe("Bug fixer");
  await send(write("fixed.txt"));
  await denies("fixed.txt");
});

test("it is switched while it writes: what it passes on the way to another mode lets nothing through", async () => {
  const files = Array.from({ length: 14 }, (_, n) => `passing-${n}.txt`);
  // The waits differ from file to file, such as 50, 87 and 124 for the first three, so the
  // switches fall at different moments of the writing.
  await send(files.map((file, n) => `wait ${50 + ((n * 37) % 200)}\n${write(file)}`).join("\nthen\n"));
  // Without this the loop could find the agent still idle and end before a single switch.
  await expect.poll(activity, LONG).not.toBe("idle");
  // Goes to and fro between the two modes until the agent rests, and denies the open cards on each
  // pass. A card may be settled before its answer arrives; that failure is passed over.
  for (let to = "plan"; (await activity()) !== "idle"; to = to === "plan" ? "default" : "plan") {
    for (const { id } of (await heard()).cards)
      await app.ask(async (qm, card) => qm.decide(card, "deny"), id).catch(() => {});
    // A question may have come up meanwhile.
    await setMode(to).catch(() => {});
  }
  expect(readdirSync(cwd).filter((file) => file.startsWith("passing"))).toEqual([]);
  // The loop may have ended in plan mode.
  await setMode("default");
});

test("a model and an effort that are chosen by a command hold for the next program, until the person chooses again", async () => {
  const options = { permissionMode: "acceptEdits", model: "opus", effort: "high" } as const;
  const { repoPath } = (await app.ask((qm) => qm.listAgents()))[0]!;
  // From here on the messages go to the new agent, since the helpers read this variable at each
  // call.
  ({ id } = await app.ask((qm, folder, options) => qm.addAgent(folder, options), repoPath, options));
  // Gives the model and the effort named in the request that this message led to, for example a
  // Sonnet model's full name followed by "low".
  const runs = async (text: string) => {
    await send(`say ${text}`);
    await expect.poll(() => model.requests.at(-1)!.prompt, LONG).toContain(text);
    const { model: name, output_config } = JSON.parse(model.requests.at(-1)!.body);
    return `${name} ${output_config?.effort}`;
  };
  const chosen = () => app.ask(async (qm, id) => (await qm.listAgents()).find((one) => one.id === id)?.options, id);
  // As a full disk does, this keeps the agents' records from being written.
  const full = join(home, "agents.json.tmp");
  // A folder stands where the file should be written, so writing it fails until the folder is
  // removed.
  mkdirSync(full);
  await send("/model sonnet");
  await send("/effort low");
  await expect.poll(chosen, LONG).toMatchObject({ model: "sonnet", effort: "low" });
  rmSync(full, { recursive: true });
  // The new program has to start with what the commands chose, though those choices came while
  // nothing could be written.
  await app.ask((qm, id) => qm.restartAgent(id), id);
  expect(await runs("after the command")).toMatch(/^claude-sonnet-\S+ low$/);

  await app.ask((qm, id) => qm.sleepAgent(id), id);
  await app.ask((qm, id) => qm.wakeAgent(id), id);
  // Gives an empty text when the change is taken and the error's text otherwise, so it is tried
  // until the woken agent accepts it.
  await expect
    .poll(() => app.ask((qm, id) => qm.reconfigure(id, { model: "opus" }).then(() => "", String), id), LONG)
    .toBe("");
  // Only the model was chosen again, so the effort set by the command stays "low".
  expect(await runs("after the chip")).toMatch(/^claude-opus-\S+ low$/);
});

test("a model that the person chose stays theirs when a rewind takes their command out of the conversation", async () => {
  const { repoPath } = (await app.ask((qm) => qm.listAgents()))[0]!;
  ({ id } = await app.ask((qm, folder) => qm.addAgent(folder, { permissionMode: "acceptEdits" }), repoPath));
  const agent = () => app.ask(async (qm, id) => (await qm.listAgents()).find((one) => one.id === id), id);
  const rests = () => expect.poll(async () => (await agent())?.activity, LONG).toBe("idle");
  // Waits for the message to reach the model before waiting for rest, as the agent may still read
  // as idle just after sending.
  const says = async (text: string) => {
    await send(text);
    await expect.poll(() => model.requests.at(-1)?.prompt, LONG).toContain(text);
    await rests();
  };
  const picks = async (label: string) => {
    await expect.poll(async () => (await heard()).menu?.options ?? [], LONG).toContain(label);
    const option = (await heard()).menu!.options.indexOf(label);
    await app.ask((qm, id, option) => qm.answerMenu(id, option), id, option);
  };
  const has = (name: string) => expect.poll(async () => (await agent())?.options?.model, LONG).toBe(name);
  await send("/model sonnet");
  await has("sonnet");
  await says("say after sonnet");
  await send("/model haiku");
  await picks("Yes, switch to Haiku 5.5");
  await has("haiku");
  await says("say after haiku");
  const { items } = await app.ask((qm, id) => qm.chatGet(id), id);
  const said = items.find((item) => item.kind === "user" && item.text === "say after sonnet") as { id: string };
  // This message came before the switch to Haiku, so going back to it takes that command out of
  // the conversation as well.
  await app.ask((qm, id, item) => qm.rewindTo(id, "say after sonnet", item), id, said.id);
  await picks("Restore conversation");
  await says("say instead");
  const texts = async () => JSON.stringify((await app.ask((qm, id) => qm.chatGet(id), id)).items);
  await expect.poll(texts, LONG).not.toContain("say after haiku");
  // The conversation now ends where Sonnet was in use, yet the next request has to go to the model
  // that the person chose last.
  expect(JSON.parse(model.requests.at(-1)!.body).model).toContain("haiku");
  await has("haiku");
});
