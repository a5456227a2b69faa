// Agents work together through the office's tools, each with the real agent program.
import { afterAll, beforeAll, expect, test } from "vitest";
import type { RunningApp } from "../support/app";
import type { Model } from "../support/model";
import { closeShop, openShop } from "./shop";

let app: RunningApp;
let model: Model;
let home: string;
let project: string;

// The app and its project serve the whole file, and the tests build on each other: the agent hired
// in the first is looked up again in the later ones, so their order matters.
beforeAll(async () => {
  // For the others the office itself sees to it that nobody is asked.
  const settings = { permissions: { allow: ["send_message", "remember"].map((name) => `mcp__quillmoor__${name}`) } };
  // A web proxy that gets the office's calls would lose them.
  const proxy = { HTTP_PROXY: "http://127.0.0.1:9", NO_PROXY: "localhost", no_proxy: "localhost" };
  ({ home, project, model, app } = await openShop({ settings, env: proxy }));
});
afterAll(() => closeShop({ app, model, home }));

const LONG = { timeout: 60_000 };
const hire = (name: string, permissionMode = "manual") =>
  app.ask((qm, folder, options, name) => qm.addAgent(folder, options, name), project, { permissionMode }, name);
const send = (id: string, text: string) => app.ask((qm, id, text) => qm.chatSend(id, text), id, text);
/**
 * Builds a line of the model's script that calls one of the office's tools under its full name.
 */
const call = (tool: string, input: object) => `call mcp__quillmoor__${tool} ${JSON.stringify(input)}`;
/**
 * Finds the first request with these words that carries no tool results, which leaves out the
 * follow-ups within a turn. Requests of earlier tests stay in the list, so the words have to be
 * unlike any used before.
 */
const asked = (words: string) => model.requests.find(({ prompt, results }) => !results && prompt.includes(words));

test("one asks another, which has only just started, and gets the answer", async () => {
  const anna = await hire("anna");
  await send(anna.id, "say hello");
  await expect.poll(() => asked("say hello"), LONG).toBeTruthy();
  await hire("bob");
  // This call travels inside the message to bob. Its second line is a script for bob's model, so
  // reading the question makes bob send the answer back.
  const answer = call("send_message", { to: "anna", message: "It is port 4100.", expects_reply: false });
  await send(anna.id, call("send_message", { to: "bob", message: `Which port is it?\n${answer}` }));
  await expect.poll(() => asked("Message from anna: Which port is it?"), LONG).toBeTruthy();
  // It needn't search for the tool first.
  expect(asked("Which port is it?")!.body).toContain('"name":"mcp__quillmoor__send_message"');
  await expect.poll(() => asked("[Quillmoor] Message from bob: It is port 4100."), LONG).toBeTruthy();
});

test("what one notes another recalls and puts on the board, even while it plans", async () => {
  // The first agent in the list is anna from the test before.
  const [anna] = await app.ask((qm) => qm.listAgents());
  const cara = await hire("cara", "plan");
  await send(anna!.id, call("remember", { text: "The tests need port 4100 free." }));
  // Read anew on each poll, since requests are added as the agents work.
  const results = () => model.requests.map(({ results }) => results);
  await expect.poll(results, LONG).toContain("Remembered for this project.");
  await send(cara.id, call("recall", { query: "tests" }));
  // The whole line is matched, with the author's name and a date behind the text.
  const note = /^- The tests need port 4100 free\. \(anna, \d{4}-\d\d-\d\d\)$/;
  await expect.poll(() => results().some((text) => note.test(text)), LONG).toBe(true);
  // It changes the board, but nobody has to allow that.
  await send(cara.id, call("todo_add", { title: "Free the port", list: "Tests", labels: ["chore"] }));
  await expect.poll(results, LONG).toContain("Added todo#1 to Tests.");
});

test("a reviewer hired for a branch reads it and tells its author what it found", async () => {
  // The author is again the first agent. The reviewer gets a name from the app, so the message is
  // looked for under the name that came back.
  const [anna] = await app.ask((qm) => qm.listAgents());
  const reviewer = await app.ask((qm, id) => qm.requestReview(id, "new"), anna!.id);
  await expect.poll(() => asked("asks you to review their work"), LONG).toBeTruthy();
  // Who only reads has to ask before it speaks.
  await app.page.evaluate("qm.onPermission((card) => qm.decide(card.id, 'allow'))");
  await send(reviewer!.id, call("send_message", { to: "anna", message: "door.ts misses its last line." }));
  await expect.poll(() => asked(`Message from ${reviewer!.name}: door.ts misses its last line.`), LONG).toBeTruthy();
});
