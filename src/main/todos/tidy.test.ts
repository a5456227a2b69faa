/*
 * Runs the tidy from plan to undo on a board of testTodos, with a scripted function in the model's
 * place. tidyOf fills the board and gives back the tidy, the office's own methods and a short way
 * to read the board. The planning tests script the answers and look at progress, plan and
 * refusals. The applying tests pass a plan made by hand and compare the board before, after and
 * once undone.
 */
import { readdirSync, readFileSync } from "node:fs";
import { basename, dirname } from "node:path";
import { beforeEach, expect, test, vi } from "vitest";
import type { TodoBoard } from "../../shared/todos/board";
import type { TidyPlan } from "../../shared/todos/cleanup";
import { agent, todo } from "../../shared/todos/fixture";
import { FOLDER, testTodos } from "./fixture";
import { createTidy } from "./tidy";
import { tidyRequests } from "./tidyRequests";

// What the model fails at is told there.
beforeEach(() => void vi.spyOn(console, "error").mockImplementation(() => {}));

/**
 * Batch counts from 1, as it is raised before each call, so a test can let one question fail and
 * others succeed.
 */
type Asked = (prompt: string, batch: number) => string;

/** A tidy over a board, with a model that answers as the test says. */
async function tidyOf(todos: TodoBoard["todos"], ask: Asked = () => "[]", canAsk = true) {
  const office = testTodos();
  const lists = [...new Set(todos.map(({ list }) => list))];
  // Next lies above all ids used here.
  await office.boards.change(FOLDER, () => ({ board: { lists, todos, next: 999 } }));
  let batch = 0;
  const tidy = createTidy({
    boards: office.boards,
    canAsk: async () => canAsk,
    ask: async (_, prompt) => ask(prompt, ++batch),
  });
  return { ...office, tidy, board: () => office.boards.board(FOLDER) };
}
const many = (count: number) => Array.from({ length: count }, (_, at) => todo(String(at + 1)));
const request = { auto: true, status: "done", list: "Inbox" } as const;
/**
 * A test names only the steps it is about; the other kinds stay empty.
 */
const steps = (more: Partial<TidyPlan> = {}): TidyPlan => ({
  ...{ read: 0, remove: [], nest: [], label: [], move: [] },
  ...more,
});

test("a board is read in questions of sixty titles, and one that fails costs only its own", async () => {
  const asked: number[] = [];
  const { tidy, board, pushed } = await tidyOf(many(130), (prompt, batch) => {
    // Each title has a line of its own with its status, so counting these lines gives the titles
    // per question: 130 make 60, 60 and 10.
    asked.push(prompt.split("\n").filter((line) => line.includes(" | open | ")).length);
    if (batch === 2) throw new Error("Too slow");
    // Words around the list do no harm. Task 61 belongs to the second question, which fails, so
    // naming it in the answers to the first and third must have no effect.
    return `Well: [{"id":"${batch === 1 ? 60 : 121}","kind":"bug"},{"id":"61","kind":"bug"}]`;
  });
  const before = await board();
  // Filling the board may have pushed already. The array is emptied in place, so that whatever is
  // in it later came from the planning.
  pushed.length = 0;
  const progress: string[] = [];
  const plan = await tidy.tidyPlan(FOLDER, (done, total) => progress.push(`${done}/${total}`));
  // The failed question counts as done, too: progress reaches 3/3.
  expect([asked, progress]).toEqual([
    [60, 60, 10],
    ["0/3", "1/3", "2/3", "3/3"],
  ]);
  expect([plan.read, plan.label.map(({ id }) => id)]).toEqual([130, ["60", "121"]]);
  expect([await board(), pushed]).toEqual([before, []]);
});

test("a tidy without an answer says why", async () => {
  const read = async (count: number, ask?: Asked, canAsk?: boolean) => {
    const { tidy } = await tidyOf(many(count), ask, canAsk);
    // Cancelling is noticed only before a next question. With 61 titles there is a second one,
    // whose start finds the folder in the stopped set.
    return tidy.tidyPlan(FOLDER, (done) => done === 1 && tidy.cancelTidy(FOLDER));
  };
  const fail = () => {
    throw new Error("No");
  };
  await expect(read(1, undefined, false)).rejects.toThrow("No model is ready to ask: connect Claude.");
  await expect(read(1, fail)).rejects.toThrow("The model did not answer.");
  // An answer without brackets counts as failed, while "[]" is a valid answer that leaves nothing
  // to tidy.
  await expect(read(1, () => "I can't help with that.")).rejects.toThrow("The model did not answer.");
  await expect(read(61)).rejects.toThrow("Cancelled.");
  // No titles make no questions, so the failing model is never asked and the plan is empty.
  expect(await read(0, fail)).toEqual(steps());
});

test("a plan is applied as far as it still fits, and one undo puts the board back", async () => {
  const { tidy, board, boards, updateByPerson } = await tidyOf([
    todo("1", { title: "Gift cards", list: "Cart" }),
    todo("2", { ...request, title: "Gift cards too" }),
    todo("3", { ...request, title: "push it" }),
    todo("4", { ...request, title: "Sort", list: "Odd" }),
    todo("5", { ...request, title: "In hand", status: "doing", claimedBy: agent("rue") }),
    todo("6", { ...request, title: "Has a label", labels: ["mine"] }),
    todo("7", { ...request, title: "Reopened", status: "open" }),
  ]);
  const before = await board();
  const row = (id: string) => ({ id, title: "" });
  // Many steps no longer fit. Labels go to 1 and 4, as 6 has its own and 99 doesn't exist. Only 4
  // is in the list Odd that the moves start from. Only 2 is nested, and it follows its parent into
  // Cart. Only 3 is removed.
  const plan = steps({
    label: ["1", "4", "6", "99"].map((id) => ({ ...row(id), label: "bug" })),
    move: ["1", "4", "5", "2"].map((id) => ({ ...row(id), from: "Odd", to: "Cart" })),
    nest: ["2", "5", "7"].map((id) => ({ ...row(id), parent: id === "7" ? "3" : "1", parentTitle: "" })),
    remove: ["3", "7", "1"].map((id) => ({ ...row(id), why: "chore" as const })),
  });
  const { backup, ...counts } = await tidy.applyTidy(FOLDER, plan);
  expect(counts).toEqual({ removed: 1, nested: 1, labelled: 2, moved: 1 });
  expect((await board()).todos.map(({ id, list, parent, labels }) => [id, list, parent, labels])).toEqual([
    ["1", "Cart", undefined, ["bug"]],
    ["2", "Cart", "1", undefined],
    ["4", "Cart", undefined, ["bug"]],
    ["5", "Inbox", undefined, undefined],
    ["6", "Inbox", undefined, ["mine"]],
    ["7", "Inbox", undefined, undefined],
  ]);
  expect(basename(backup)).toMatch(/^work_shop\.before-tidy-\d{4}-\d\d-\d\dT[\d-]+Z\.json$/);
  // The file also holds the format beside the board, so it can't be equal to it.
  expect(JSON.parse(readFileSync(backup, "utf8"))).toMatchObject(before);

  const now = await board();
  await updateByPerson(FOLDER, "1", { notes: "Mine" });
  expect(await tidy.canUndoTidy(FOLDER)).toBe(false);
  await expect(tidy.undoTidy(FOLDER)).rejects.toThrow("The board has changed since the tidy");
  // The undo compares a hash of the board's content. Putting the same content back makes it
  // possible again, though the board was changed twice since.
  await boards.change(FOLDER, () => ({ board: now }));
  expect(await tidy.canUndoTidy(FOLDER)).toBe(true);
  await tidy.undoTidy(FOLDER);
  expect(await board()).toEqual(before);
  // Undoing deletes the note of the last tidy but not the copy, so a second undo is refused while
  // the file stays.
  await expect(tidy.undoTidy(FOLDER)).rejects.toThrow("There is nothing to undo.");
  expect(readdirSync(dirname(backup))).toContain(basename(backup));
});

test("a board that changes while it is copied is copied once more", async () => {
  const { tidy, board, addByPerson } = await tidyOf([todo("1", { ...request, title: "push it" })]);
  // Not awaited, so that the addition can come between the copy and the change. The tidy then
  // finds another board than it copied and starts its round again; with the first copy, the undo
  // would lose "Meanwhile".
  const applied = tidy.applyTidy(FOLDER, steps({ remove: [{ id: "1", title: "", why: "chore" }] }));
  await addByPerson(FOLDER, { title: "Meanwhile" });
  expect((await applied).removed).toBe(1);
  await tidy.undoTidy(FOLDER);
  expect((await board()).todos.map(({ title }) => title)).toEqual(["push it", "Meanwhile"]);
});

test("what a page sends as a plan is only a plan", async () => {
  const { tidy, board } = await tidyOf([todo("1")]);
  const apply = tidyRequests({ tidy, tidyInbox: async () => 0, push: () => {} })["todos:tidy-apply"]!;
  // The null row gets an empty id, the blank label is trimmed to nothing, and "all" is no array
  // and gives no moves. Only the long label is left, cut from 40 characters to 30.
  const plan = { label: [null, { id: 1, label: " " }, { id: 1, label: "x".repeat(40) }], move: "all", nest: [7] };
  const result = await apply({ id: "w" }, FOLDER, plan as unknown as TidyPlan);
  expect(result).toMatchObject({ removed: 0, nested: 0, labelled: 1, moved: 0 });
  expect((await board()).todos[0]!.labels).toEqual(["x".repeat(30)]);
});
