// What is cut off, by a stop, a program that breaks down or a usage limit: nothing said gets lost, or is heard twice.
import { mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { menuKey } from "../../src/shared/prompts";
import { undeliveredIn } from "../../src/shared/said";
import { activity, atRest, hears, hire, id, model, office, pause, root, say, send, sleep } from "./person";

test("a shell command that is stopped comes back to the person, and the chat goes on", async () => {
  await hire();
  await send("!sleep 30");
  await office.until(async () => (await office.screen(id)).includes("esc to interrupt"));
  // The text goes along with the stop so that the app knows what to give back. The event names the
  // agent, the text and the reason, here "stop".
  await office.ask("chat:interrupt", id, "!sleep 30");
  expect(await office.until(() => office.of("composer-prefill").at(-1))).toEqual([id, "!sleep 30", "stop"]);
  await say("say next");
});

// Each row has the text that is sent, the form in which it stands in a request, and what happens
// between sending it and the breakdown.
test.each([
  ["a shell command", "!sleep 1", "<bash-input>sleep 1", () => {}],
  ["a message that is stopped", "wait 9000", "wait 9000", () => office.ask("chat:interrupt", id, "wait 9000")],
  ["a message before a new start", "say two", "say two", () => office.ask("agent:restart", id)],
])("%s whose program breaks down right behind it is in the conversation or comes back", async (_, text, its, then) => {
  await hire();
  await say("say one");
  await send(text);
  await then();
  const pid = office.agents.pidOf(id)!;
  process.kill(pid, "SIGKILL");
  // Another process id will do as well as none, because the program may already have been started
  // again.
  await office.until(() => office.agents.pidOf(id) !== pid);
  await office.ask("wake-agent", id);
  await office.ready(id);
  await say("say next");
  const back = office.of("composer-prefill").filter(([, words]) => words === text);
  // Splitting gives one piece more than there are matches, so without the first piece the rest
  // counts how often the text was heard. Together with what came back that has to be one: zero
  // means lost, two means doubled.
  const heard = model.requests.at(-1)!.body.split(its).slice(1);
  expect([...back, ...heard]).toHaveLength(1);
});

test("a shell command that waited comes back to the person when its program breaks down twice", async () => {
  await hire();
  await send('call Bash {"command":"sleep 60","description":"Wait"}');
  await office.until(() => activity() === "running");
  await send("!sleep 30");
  // The first round kills the program at once, with the command still waiting behind the running
  // one. The second waits until nothing is left undelivered, so the command has been handed over
  // again when the program goes down.
  for (const isSaid of [() => true, () => !undeliveredIn(office.agents.byId(id)!.said).length]) {
    await office.until(isSaid);
    process.kill(office.agents.pidOf(id)!, "SIGKILL");
    await office.until(() => !office.agents.pidOf(id));
    await office.ask("wake-agent", id);
    await office.ready(id);
  }
  expect(await office.until(() => office.of("composer-prefill").at(-1))).toEqual([id, "!sleep 30", "refused"]);
});

test.each([
  ["was killed before it wrote down a message", '{"type":"queue-operation","operation":"enqueue"}\n'],
  ["could write down nothing on a full disk", ""],
])("an agent whose program %s starts all the same", async (_why, written) => {
  await hire();
  // The program has to be gone before its transcript is replaced, otherwise it could go on writing
  // to the file.
  await sleep();
  await office.until(() => !office.agents.running().includes(id));
  const { cwd, sessionId } = office.agents.byId(id)!;
  // Each character that isn't a letter or a digit becomes a dash, so /tmp/shop turns into
  // -tmp-shop.
  const folder = join(root, ".claude", "projects", cwd.replace(/[^a-zA-Z0-9]/g, "-"));
  mkdirSync(folder, { recursive: true });
  // Takes the place of whatever stood there. One case leaves a line without any message, the other
  // an empty file.
  writeFileSync(join(folder, `${sessionId}.jsonl`), written);
  await office.ask("wake-agent", id);
  await office.ready(id);
  await say("say one");
});

test("a shell command that a stop let run comes back to the person when its program breaks down", async () => {
  await hire();
  await send('call Bash {"command":"sleep 60","description":"Wait"}');
  await office.until(() => activity() === "running");
  await send("!sleep 30");
  // The stop names no text, so it ends the running tool and the waiting command gets its turn. The
  // screen then shows it as begun.
  await office.ask("chat:interrupt", id);
  await office.until(async () => (await office.screen(id)).includes("! sleep 30"));
  await pause(1_000);
  process.kill(office.agents.pidOf(id)!, "SIGKILL");
  expect(await office.until(() => office.of("composer-prefill").at(-1))).toEqual([id, "!sleep 30", "stop"]);
});

test.each([0, 100, 300])("of messages whose program breaks down %i ms behind them none is lost", async (ms) => {
  await hire();
  const texts = ["say first of these", "say second of these", "say third of these"];
  const refused: string[] = [];
  // The sends aren't awaited, so the breakdown can hit them at different stages. Those that fail
  // are noted, since their texts remain with the person.
  for (const text of texts) void send(text).catch(() => refused.push(text));
  await hears(texts[0]!);
  await pause(ms);
  process.kill(office.agents.pidOf(id)!, "SIGKILL");
  await office.until(() => !office.agents.pidOf(id));
  await office.ask("wake-agent", id);
  await office.ready(id);
  await say("say next");
  const { messages } = JSON.parse(model.requests.at(-1)!.body) as { messages: { role: string }[] };
  // Answers of the model are left out so that only what it was told counts. Splitting at a text
  // and subtracting one gives the number of times it was heard: none if it was refused, otherwise
  // exactly one.
  const heard = JSON.stringify(messages.filter(({ role }) => role !== "assistant"));
  // What came while no program ran is the person's again.
  expect(texts.map((text) => heard.split(text).length - 1)).toEqual(
    texts.map((text) => (refused.includes(text) ? 0 : 1)),
  );
});

test("one stop leaves the next turn alone, also where long messages take all of the screen", async () => {
  await hire();
  await send('call Bash {"command":"sleep 60","description":"Wait"}');
  await office.until(() => activity() === "running");
  // Each message repeats its word 250 times, which makes 2000 to 2500 characters and more rows
  // than a usual screen has.
  const texts = ["one", "two", "three"].map((word) => `wait 4000\nsay ${`${word} and `.repeat(250)}`);
  for (const text of texts) await send(text);
  await office.ask("chat:interrupt", id);
  await hears("three");
  // The app presses Esc again where the first one seems to have done nothing.
  await pause(2_000);
  await atRest();
  // Nothing may come back, as the stop was for the running tool alone. Two pieces after the split
  // mean that the conversation holds exactly one interruption.
  expect(office.of("composer-prefill")).toEqual([]);
  expect(model.requests.at(-1)!.body.split("interrupted by user")).toHaveLength(2);
});

test("a stop gives back what it stopped, not what an earlier one left in the conversation", async () => {
  await hire();
  await send("wait 60000");
  await hears("wait 60000");
  const next = "wait 50000\nsay what is long enough for a box";
  await send(next);
  // This first stop names no text, and "wait 60000" stays behind in the conversation. The second
  // stop has to return the newer message, not that one.
  await office.ask("chat:interrupt", id);
  await hears("wait 50000");
  await pause(2_000);
  await office.ask("chat:interrupt", id, next);
  expect(await office.until(() => office.of("composer-prefill").at(-1))).toEqual([id, next, "stop"]);
});

test("what was taken back by a stop or a rewind isn't heard again after a new start", async () => {
  // It stands behind the message in the conversation.
  const tells = { hooks: [{ type: "command", command: "echo On main" }] };
  // The hook prints a line with each message the person sends.
  await hire({ settings: { hooks: { UserPromptSubmit: [tells] } } });
  const isBack = (text: string) => office.until(() => office.of("composer-prefill").at(-1)?.[1] === text);
  const startAgain = async () => {
    const pid = office.agents.pidOf(id);
    await office.ask("agent:restart", id);
    // A process id must be there and be a new one. Without the first condition the moment between
    // the two programs would already count as the new start.
    await office.until(() => office.agents.pidOf(id) && office.agents.pidOf(id) !== pid);
    await office.ready(id);
  };
  // Each message is stopped, comes back and is followed by a new start, twice over, so the second
  // round also has an earlier taken-back message behind it.
  for (const [text, next] of Object.entries({ "wait 50000": "say one", "wait 60000": "say two" })) {
    await send(text);
    await hears(text);
    await office.ask("chat:interrupt", id, text);
    await isBack(text);
    await startAgain();
    await say(next);
  }
  await say("say three");
  expect(model.requests.at(-1)!.body).not.toMatch(/wait [56]0000/);
  await office.until(() => activity() === "idle");
  await office.ask("rewind-to", id, "say two");
  // The key made from the menu goes along with the answer and ties it to the menu that was read.
  const menu = await office.until(() => office.of("terminal-menu").at(-1)?.[1]);
  await office.ask("menu:answer", id, 0, menuKey(menu));
  await isBack("say two");
  await startAgain();
  await say("say four");
  const said = JSON.parse(model.requests.at(-1)!.body).messages.map(({ content }: { content: unknown }) =>
    JSON.stringify(content),
  );
  // Going back to "say two" takes that message and "say three" away. After the new start the model
  // may hear only what came before and what was said since.
  expect(said.join().match(/say \w+/g)).toEqual(["say one", "say four"]);
});

test("a rewind that is stopped at its confirmation leaves nothing open", async () => {
  await hire();
  await say("say one");
  await office.ask("rewind-to", id, "say one");
  await office.until(() => office.of("terminal-menu").at(-1)?.[1]?.title === "Rewind");
  await office.ask("chat:interrupt", id);
  // The line about the mode is back on the screen only when the confirmation is gone.
  await office.until(async () => (await office.screen(id)).includes("accept edits on"));
  await say("say next");
});

test("a stopped message comes back, however low the terminal's view is", async () => {
  await hire();
  // The view is 100 columns wide and only 4 rows high, too low to show the message and the box
  // around it in full.
  await office.ask("pty-resize", id, 100, 4);
  const text = "wait 20000\nsay never";
  await send(text);
  await hears("never");
  await office.ask("chat:interrupt", id, text);
  await office.until(() => office.of("composer-prefill").at(-1)?.[1] === text);
  await atRest();
});

/** Its program knows usage limits. */
async function hireWithLogin() {
  const login = {
    accessToken: "stand-in",
    refreshToken: "stand-in",
    scopes: ["user:inference"],
    subscriptionType: "max",
  };
  // The login is valid for another hour, so it doesn't run out during a test.
  const claudeAiOauth = { ...login, expiresAt: Date.now() + 3_600_000 };
  await hire({
    env: { ANTHROPIC_API_KEY: "", _CLAUDE_CODE_ASSUME_FIRST_PARTY_BASE_URL: "1" },
    config: { ".credentials.json": JSON.stringify({ claudeAiOauth }) },
  });
}

/** A limit cuts its turn off, and the person has it wait. */
async function waitsOut() {
  await send("limit 300000 week");
  const [, menu] = await office.until(() => office.of("terminal-menu").at(-1));
  // The option is found by its wording, as its place in the menu may differ.
  const waits = menu!.options.findIndex((option) => option.includes("continue automatically"));
  await office.ask("menu:answer", id, waits, menuKey(menu!));
  // Both have to hold: the agent is marked to go on later, and it counts as blocked until then.
  await office.until(() => office.agents.byId(id)?.goesOnLater && activity() === "blocked");
}

test("a turn that a usage limit cut off goes on later, also when the program ends before that", async () => {
  await hireWithLogin();
  await waitsOut();
  // An agent that waits out a limit isn't idle, though nothing runs in it at the moment.
  expect(office.agents.awake()[0]?.idle).toBe(false);
  await sleep();
  // After the program has ended, the choice lives on as an undelivered "continue", which the next
  // start hands over.
  await office.until(() => undeliveredIn(office.agents.byId(id)?.said)[0]?.text === "continue");
  await office.ask("wake-agent", id);
  await hears("continue");
  // The limit still holds: what they chose is for the whole turn.
  const asked = office.of("terminal-menu").length;
  // The agent is cut off again and waits again, and the number of menus stays the same: the person
  // isn't asked twice.
  await office.until(() => office.agents.byId(id)?.goesOnLater && activity() === "blocked");
  expect(office.of("terminal-menu")).toHaveLength(asked);
});

test("who chose to wait out a limit is asked again about what they say next", async () => {
  await hireWithLogin();
  await waitsOut();
  await sleep();
  await office.until(() => undeliveredIn(office.agents.byId(id)?.said).length);
  // Takes back the waiting "continue", and with it the turn that the choice was made for.
  await office.ask("chat:unqueue", id);
  await office.ask("wake-agent", id);
  await office.ready(id);
  const asked = office.of("terminal-menu").length;
  await send("limit 300000 week");
  // Only menus that came after the new message are looked at, since the one from the first limit
  // is still in the list.
  const menu = await office.until(() => office.of("terminal-menu").slice(asked).at(-1)?.[1]);
  expect(menu!.options).toContainEqual(expect.stringContaining("continue automatically"));
});

test("a conversation that was cleared and then taken up again isn't cleared by a new start", async () => {
  await hire();
  await say("say one");
  const { sessionId } = office.agents.byId(id)!;
  await send("/clear");
  await say("say two");
  await send(`/resume ${sessionId}`);
  await say("say three");
  // Taking the conversation up again has to bring back its session id as well, because the new
  // start goes by the id the agent holds.
  expect(office.agents.byId(id)!.sessionId).toBe(sessionId);
  await office.ask("agent:restart", id);
  await office.ready(id);
  await say("say four");
  // The words from before the clearing are in the request only if the new start continued the
  // conversation that was taken up.
  expect(model.requests.at(-1)!.body).toContain("say one");
});
