// What agents do on the todo board, through the real agent program.
import { afterAll, beforeAll, expect, test } from "vitest";
import type { Todo } from "../../src/shared/todos/board";
import { exitOf, type RunningApp, startApp } from "../support/app";
import type { Model } from "../support/model";
import { closeShop, openShop } from "./shop";

let home: string;
let model: Model;
let app: RunningApp;
let env: Record<string, string>;
let folder: string;

const SOON = { timeout: 60_000 };
const office = (tool: string, args: object = {}) => `call mcp__quillmoor__${tool} ${JSON.stringify(args)}`;
/**
 * An answer without a board counts as no tasks, so a poll can go on instead of breaking off.
 */
const tasks = async (): Promise<Todo[]> => {
  const answer = await app.ask((qm, folder) => qm.todos.get(folder), folder);
  return "board" in answer ? answer.board.todos : [];
};
const tell = (id: string, text: string) => app.ask((qm, id, text) => qm.chatSend(id, text), id, text);
const hire = (name: string) =>
  app.ask((qm, folder, name) => qm.addAgent(folder, { permissionMode: "manual" }, name), folder, name);
/**
 * Found by id, because two agents are at work here and the first in the list needn't be the one
 * meant.
 */
const activity = (id: string) =>
  app.ask(async (qm, id) => (await qm.listAgents()).find((agent) => agent.id === id)?.activity, id);

/** Has an agent do that, one step after the other; gives what its tools answered. */
async function does(id: string, ...steps: string[]): Promise<string> {
  // Remembers where this agent's work begins, so answers to earlier calls don't count.
  const from = model.requests.length;
  await tell(id, [...steps, "say Finished."].join("\nthen\n"));
  const own = () => model.requests.slice(from).map(({ results }) => results);
  // The agent is idle at first too, so its tool answers are awaited before its rest. Three steps
  // need at least three requests with results; the closing “Finished.” adds none.
  await expect.poll(() => own().filter(Boolean).length, SOON).toBeGreaterThanOrEqual(steps.length);
  await expect.poll(() => activity(id), SOON).toBe("idle");
  // Requests without results become empty strings when joined, which is why the patterns below
  // allow several line breaks between two answers.
  return own().join("\n");
}

beforeAll(async () => {
  const mend = '{"action": "new", "title": "Mend the cart", "list": "Cart"}';
  const decide = (question: string) => (question.includes("lost a wheel") ? mend : '{"action": "none"}');
  const answer = (question: string) => (question.includes("todo board") ? decide(question) : undefined);
  ({ home, project: folder, model, env, app } = await openShop({ answer }));
});
afterAll(() => closeShop({ app, model, home }));

test("one agent writes down how a task was done, and another is pointed to it and reads that", async () => {
  const fox = await hire("fox");
  const added = { title: "Cache the allowance readings", list: "Readings", labels: ["feature"] };
  const answers = await does(
    fox.id,
    `say I write it down.\n${office("todo_add", added)}`,
    office("todo_claim", { id: "1" }),
    `say They are cached now.\n${office("todo_done", { id: "1", note: "They are cached", how: "A map that forgets after a minute" })}`,
  );
  // The excerpts are what the agent said in the same reply as the tool call, so each link leads to
  // the words that go with the change.
  expect((await tasks())[0]).toMatchObject({
    createdLink: { excerpt: "I write it down." },
    doneLink: { excerpt: "They are cached now." },
  });
  expect(answers).toMatch(/Added todo#1 to Readings\.\n+You are on todo#1: .*\n+Marked todo#1 done\./);
  // Fox's message was the first thing said since the app was opened, so the first request shows
  // what an agent is given at the start.
  const { body } = model.requests[0]!;
  expect(body).toContain("This project keeps a todo board the person watches. When something is put off");
  // At hand without a search for it.
  expect(body).toContain('"name":"mcp__quillmoor__todo_done"');

  const owl = await hire("owl");
  const read = await does(owl.id, `please cache the allowance readings of today\n${office("todo_get", { id: "1" })}`);
  expect(read).toMatch(/\nDone by fox \(claude\) just now: They are cached\nHow: A map that forgets after a minute\n/);
  // The body is JSON, so the quotes around the title are escaped in it, and the expected text
  // needs the backslashes. The hint comes because owl's message resembles the title of the
  // finished task.
  expect(model.requests.at(-1)!.body).toContain(
    'Done before: todo#1 \\"Cache the allowance readings\\" (done by fox). If it is the same kind of work',
  );
});

test("work that the person stops stays unfinished, also when the app is killed", async () => {
  await app.ask((qm) => qm.setPrefs({ todoTracking: "full" } as never));
  // Fox and owl were hired in this order by the test above, and its task is the first on the
  // board. That is why the cart is looked for at index 1.
  const [, owl] = await app.ask((qm) => qm.listAgents());
  // The wait keeps the turn open long enough for the task to be made and seen as “doing” before it
  // is stopped.
  await tell(owl!.id, "please mend the cart that lost a wheel\nwait 50000");
  await expect.poll(async () => (await tasks())[1], SOON).toMatchObject({ title: "Mend the cart", status: "doing" });
  await app.ask((qm, id) => qm.chatInterrupt(id), owl!.id);
  const cut = { status: "doing", stale: true, claimedBy: { name: "owl" } };
  await expect.poll(async () => (await tasks())[1], SOON).toMatchObject(cut);
  // A later turn that ends well must not close the task of the stopped one, so the same state is
  // expected again.
  await does(owl!.id, office("todo_list"));
  expect((await tasks())[1]).toMatchObject(cut);

  await app.ask((qm, folder) => qm.todos.add(folder, { title: "Said right before the end" }), folder);
  // Killed as soon as the call has returned: a task that is confirmed has to be stored by then,
  // not some time later.
  app.process.kill("SIGKILL");
  await exitOf(app.process);
  app = await startApp(home, env);
  expect((await tasks()).map(({ title }) => title)).toEqual([
    "Cache the allowance readings",
    "Mend the cart",
    "Said right before the end",
  ]);
});
