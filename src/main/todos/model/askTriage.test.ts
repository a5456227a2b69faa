/*
 * Pins down both ends of the exchange with the small model: what the two prompts hold and how long
 * they grow, and what the two parsers make of an answer. Answers are plain strings and no model is
 * called. Where no usable title is found, parseTriage falls back to the none action, while
 * parseTidy gives undefined.
 */
import { expect, test } from "vitest";
import { parseTidy, tidyPrompt } from "./askNames";
import { parseTriage, type TriageAnswer, triagePrompt } from "./askTriage";

const none: TriageAnswer = { action: "none" };
const said = (answer: object) => JSON.stringify(answer);

test.each<[string, string, TriageAnswer]>([
  [
    "a new task, with words around it",
    `Sure: ${said({ action: "new", title: " Add\n gift cards ", list: " Checkout ", label: "Design" })} Fine?`,
    { action: "new", title: "Add gift cards", list: "Checkout", label: "design" },
  ],
  [
    "a list and a label that say nothing",
    said({ action: "new", title: "Add it", list: "Misc", label: "x y" }),
    { action: "new", title: "Add it" },
  ],
  [
    "a part",
    said({ action: "subtask", parent: "7", title: "Fix it", list: "Checkout" }),
    { action: "subtask", parent: "7", title: "Fix it" },
  ],
  ["a part of nothing", said({ action: "subtask", parent: "8", title: "Fix it" }), none],
  ["a part of a number", said({ action: "subtask", parent: 7, title: "Fix it" }), none],
  ["no title", said({ action: "new", title: " " }), none],
  ["another action", said({ action: "delete", title: "All" }), none],
  ["two answers", said({ action: "none" }) + said({ action: "new", title: "Add it" }), none],
  ["a list", `[${said({ action: "new", title: "Add it" })}, 1]`, { action: "new", title: "Add it" }],
  ["words", "I would make it a task.", none],
])("a triage answers with %s", (_, answer, expected) => {
  // Only "7" is a known id, so parent "8" gives none, and so does the number 7, because a parent
  // must be a string.
  expect(parseTriage(answer, ["7"])).toEqual(expected);
});

test("the triage stays short, whatever the board and the message hold", () => {
  const task = (id: number) => ({ id: String(id), title: "t".repeat(200), status: "done" as const });
  const tasks = Array.from({ length: 20 }, (_, i) => task(i));
  const lists = tasks.map(({ id }) => `List${id}`);
  const long = "m".repeat(5_000);
  const input = { message: long, current: tasks[0], recent: tasks, said: long, alike: tasks, run: long, lists };
  const prompt = triagePrompt(input);
  // The message alone has 5,000 characters, so this holds only while each long part is clipped and
  // the lists of tasks are cut.
  expect(prompt.length).toBeLessThan(4_700);
  // Eight of the twenty lists are named, List0 to List7, and the full stop shows that none
  // follows.
  expect(prompt).toContain("List7.");
  // The last five of tasks 0 to 19 are 15 to 19, in their order.
  expect(prompt).toMatch(/Its recent tasks: todo#15 .*; todo#19 "t+…" \(done\)\.\nMessage: m+…$/);
  const little = triagePrompt({ message: "Hi", recent: [], alike: [], lists: [] });
  // Parts that weren't given leave no empty lines, so the message directly follows the line about
  // the task in hand.
  expect(little).toMatch(/There are no lists yet\.\nThe agent has no task in hand\.\nMessage: Hi$/);
});

test("a finished request is named for what was done", () => {
  const prompt = tidyPrompt({ request: "fix it", reply: "Done.", commits: ["Fix", "Test"], lists: [], area: "Chat" });
  expect(prompt).toContain("Its files point to Chat: ");
  expect(prompt).toMatch(/Request: fix it\nAgent said: Done\.\nCommits: Fix \| Test$/);
  expect(parseTidy(`{"title":"Fix the\\nlogin","list":"Chat"}`)).toEqual({ title: "Fix the login", list: "Chat" });
  // Of 120 characters 99 stay, plus the ellipsis, and the generic list "Requests" is left out
  // while the title is kept.
  expect(parseTidy(`{"title":"${"t".repeat(120)}","list":"Requests"}`)).toEqual({ title: `${"t".repeat(99)}…` });
  for (const useless of ["", "{}", `{"title":" "}`, `{"title":["Fix"]}`]) expect(parseTidy(useless)).toBeUndefined();
});
