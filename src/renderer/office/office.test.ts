/*
 * Checks the office's rows and words from made-up calls, without drawing anything. The helper
 * call() builds a chat row like one of a real call, which then goes through groupOffice, areasOf
 * or the functions for a single call. The table in the middle compares whole lines of text, so a
 * change of wording in the tools' table shows up there.
 */
import { expect, test } from "vitest";
import type { ChatRow, ToolRow } from "../chat/row";
import { areasOf } from "./areas";
import { groupOffice } from "./calls";
import { outcomeOf, todoOf, whisperOf } from "./callWords";

/**
 * Numbers the ids, so that two calls of the same tool stay apart.
 */
let count = 0;
/** A call of an office tool; a text that begins with "!" is a failure. */
function call(tool: string, input: Record<string, unknown> = {}, answer?: string, server = "quillmoor"): ToolRow {
  const id = `${tool} ${count++}`;
  const isError = answer?.startsWith("!") ?? false;
  // Without an answer the call has no result and counts as still running; an empty answer is a
  // result. The "!" is cut off, so the expected texts don't have it.
  const result = answer === undefined ? undefined : { text: isError ? answer.slice(1) : answer, isError };
  return { kind: "tool", id, run: { id, at: 0, name: `mcp__${server}__${tool}`, input, ...(result && { result }) } };
}
const Card = () => null;
/**
 * Shortens the folded rows for comparison: a card becomes the number of its calls, another row its
 * kind. So [1, "thinking", 2] is a card, a thought and a card of two.
 */
const kinds = (rows: ChatRow[]) =>
  groupOffice(rows, Card).map((row) => (row.kind === "card" ? row.calls.length : row.kind));

test("office calls in a row are one row; what moves a task along shows only when it failed", () => {
  const thought: ChatRow = { kind: "thinking", id: "t" };
  const [one, two] = [call("recall"), call("todo_list")];
  expect(kinds([one, call("task_begin", {}, "ok"), call("step_done"), two])).toEqual([2]);
  expect(kinds([one, thought, two, call("step_done", {}, "!No.")])).toEqual([1, "thinking", 2]);
  expect(kinds([call("todo_add", {}, "", "jira"), call("send_message"), call("list_agents")])).toEqual([
    "tool",
    "tool",
    "tool",
  ]);
});

const lines = (n: number) => Array.from({ length: n }, (_, i) => `line ${i}`).join("\n");
test.each<[string, ToolRow[], string[]]>([
  [
    "two areas",
    [
      call("todo_claim", { id: 12 }, "ok"),
      call("todo_done", { id: "#12", note: "Shipped" }, "ok"),
      call("library_get", { id: "tdd" }, lines(40)),
    ],
    ["Todos: #12 claimed, done", "Library: read tdd · 40 lines"],
  ],
  ["one task done", [call("todo_done", { id: 12, note: "Shipped" }, "ok")], ["Todos: #12 done · done · Shipped"]],
  [
    "one task added",
    [call("todo_add", { title: "Fix the login form", list: "Auth" }, "Added todo#7.")],
    ["Todos: “Fix the login form” added · Auth"],
  ],
  ["items read", ["a", "b", "c"].map((id) => call("library_get", { id }, "x")), ["Library: read 3"]],
  ["an item read twice", ["a", "a"].map((id) => call("library_get", { id }, "x")), ["Library: read a"]],
  [
    "a failed step",
    [call("step_done", { step: "build" }, "!Not yet.\nRun the tests.")],
    ["Workflow: wanted to report step build · failed: Not yet.", "1 failed"],
  ],
  [
    "a refused task, and one that was added",
    [call("todo_add", { title: "Free the port" }, "!No label."), call("todo_add", { title: "Tea" }, "Added todo#7.")],
    ["Todos: “Tea” added · wanted to add Free the port", "1 failed"],
  ],
  [
    "a refused task without a title",
    [call("todo_add", { title: " " }, "!No title."), call("todo_add", { title: "Tea" }, "Added todo#7.")],
    ["Todos: “Tea” added · wanted to add a task without a title", "1 failed"],
  ],
  [
    "a task that is gone",
    [call("todo_done", { id: 7 }, "!gone")],
    ["Todos: wanted to finish todo#7 · failed: gone", "1 failed"],
  ],
  [
    "a refused picture",
    [call("app_ui_screenshot", {}, "!no")],
    ["Appearance: asked to see the window · you said no", "1 failed"],
  ],
  ["an unknown tool", [call("frobnicate_all", {}, "")], ["Other: Frobnicate all"]],
  ["a note", [call("remember", { text: "Round once." }, "ok")], ["Notes: noted · Round once."]],
])("%s", (_name, calls, expected) => {
  const said = areasOf(calls, false).flatMap(({ area, text, bad }) => [
    `${area}: ${text}`,
    ...(bad ? [`${bad} failed`] : []),
  ]);
  expect(said).toEqual(expected);
});

test("a call that waits for the person's word, or was denied, isn't told as done", () => {
  // The row is copied with a run that waits: it has no result, so "wants to" is expected and not
  // "wanted to".
  const asks = ({ run, ...row }: ToolRow): ToolRow => ({ ...row, run: { ...run, asks: true } });
  // The result is an error, but the denial in it keeps the call from being counted as failed: the
  // number expected below is 0.
  const denied = ({ run, ...row }: ToolRow): ToolRow => ({
    ...row,
    run: { ...run, result: { text: "No", isError: true, denied: { byPerson: true, words: "" } } },
  });
  const calls = [
    call("recall", {}, "ok"),
    asks(call("remember", { note: "A door" })),
    denied(call("todo_done", { id: 7 })),
  ];
  expect(areasOf(calls, true).map(({ text, bad }) => [text, bad])).toEqual([
    ["recalled · wants to note A door", 0],
    ["wanted to finish todo#7", 0],
  ]);
});

test("a call says what it was about, and names its task", () => {
  const { run } = call("todo_add", { title: "Fix" }, "Added todo#7 to Auth.");
  // The words come from the input, which names no list, so "why" is empty although the answer
  // mentions Auth. The number comes from the answer, as a new task has none before.
  expect([whisperOf(run), todoOf(run)]).toEqual([{ bold: "Added", rest: "Fix", why: "" }, "7"]);
  expect(whisperOf(call("todo_add", { title: "Fix" }, "!no list").run)).toMatchObject({ bold: "Wanted to add" });
  // The input holds a number, but a failed call is taken to have touched no task.
  expect(todoOf(call("todo_done", { id: "todo#12" }, "!gone").run)).toBeUndefined();
  // Broken JSON must not throw while the chat is drawn; the general words stand in.
  expect(whisperOf(call("workflow_propose", { file: "{broken" }).run).rest).toBe("a workflow");
  // Plain objects inherit a property called "constructor". The table must not take it for a tool,
  // so the name itself is made readable.
  expect(whisperOf(call("constructor").run)).toEqual({ bold: "Constructor", rest: "", why: "" });
});

test("what a call brought back begins with four lines", () => {
  // The blank lines at both ends are dropped before counting: five lines remain, four are shown
  // and one is more.
  expect(outcomeOf(call("recall", {}, `\n${lines(5)}\n`).run)).toEqual({ text: lines(4), more: 1 });
  expect(outcomeOf(call("recall", {}, "\n  \n").run)).toBeUndefined();
});
