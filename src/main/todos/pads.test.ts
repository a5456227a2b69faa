/*
 * Checks the pads against real files, with a fresh temporary directory for each test and boards
 * that write into it. The tests follow a pad's text through being made into tasks and taken back,
 * through writes from two windows, and through very long input. The last one breaks off between
 * the change of the board and the write of the pad, then looks at what the next call makes of the
 * step file left behind.
 */
import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import { updateTodo } from "../../shared/todos/tasks";
import { YOU } from "./actors";
import { createBoards } from "./boards";
import { createPads } from "./pads";

let dir: string;
beforeEach(() => {
  dir = mkdtempSync(join(tmpdir(), "pads-"));
});
/**
 * Every board that a test starts lands here, so that the clean-up can close them all, however many
 * it opened over one directory.
 */
const opened: ReturnType<typeof createBoards>[] = [];
afterEach(async () => {
  // Each still writes its file, a moment after the change.
  for (const boards of opened.splice(0)) await boards.close();
  // Only after the closing: a write still to come would find its directory gone.
  rmSync(dir, { recursive: true });
});

function start() {
  // The folder is its own key, so the folder "p" gives file names such as p.pad-step.json, which
  // the last test opens directly.
  const boards = createBoards({ dir, projectKey: (folder) => folder, onChange: () => {} });
  opened.push(boards);
  return boards;
}
/**
 * Holds each kind of line once: text that is no task, headings that name lists, an open and a
 * ticked bullet, an indented note, and a bullet without a box.
 */
const PAD = "Plain\n## Docs\n- [ ] one\n  more\n- [x] two\n## Inbox\n- three\n";

test("a pad's bullets become tasks, and come back as long as nobody touched them", async () => {
  const boards = start();
  const { pad, setPad, padToTasks, undoPad } = createPads(boards);
  expect([await pad("p"), await padToTasks("p"), await undoPad("p")]).toEqual(["", [], 0]);
  await setPad("p", PAD);
  const made = await padToTasks("p");
  expect(made.map(({ title, list, notes, status }) => [title, list, notes, status])).toEqual([
    ["one", "Docs", "more", "open"],
    ["two", "Docs", "", "done"],
    ["three", "Inbox", "", "open"],
  ]);
  expect(await pad("p")).toBe("Plain\n");
  expect([await undoPad("p"), await pad("p"), (await boards.board("p")).todos]).toEqual([3, PAD, []]);
  // The first undo deleted its record, so a second finds nothing to take back.
  expect(await undoPad("p")).toBe(0);

  const [one] = await padToTasks("p");
  // A task counts as untouched while its whole history has the time of its making. An edit within
  // the same millisecond would look like part of that, so the clock has to move on first.
  await new Promise((resolve) => setTimeout(resolve, 2));
  await boards.change("p", (board) => ({ board: updateTodo(board, one!.id, { title: "mine" }, YOU, Date.now()) }));
  expect([await undoPad("p"), await undoPad("p")]).toEqual([2, 0]);
  // With one task kept, the old pad can't be put back whole. The rows of the other two go in front
  // of what the pad holds now.
  expect(await pad("p")).toBe("## Docs\n- [x] two\n## Inbox\n- three\nPlain\n");
  expect((await boards.board("p")).todos.map(({ title }) => title)).toEqual(["mine"]);
});

test("what another window or an editor wrote into the pad meanwhile stays", async () => {
  const { pad, setPad } = createPads(start());
  const before = await setPad("p", "- [ ] one\n- [ ] two\n");
  await setPad("p", "- [ ] one\n## Docs\n- [ ] theirs\n  more\n", before);
  const both = "- [ ] one, changed\n- [ ] two\n## Docs\n- [ ] theirs\n  more\n";
  // The row "two" was dropped by the other write but is still in this text, so it stays; the rows
  // under Docs are in neither this text nor its base, so they are kept as the other's.
  expect(await setPad("p", "- [ ] one, changed\n- [ ] two\n", before)).toBe(both);
  expect(await setPad("p", "", await pad("p"))).toBe("");
});

test("however long a title or a pad is, nothing of it gets lost", async () => {
  const { pad, setPad, padToTasks } = createPads(start());
  // Sixty times five characters less the last space make 299, which is over the 200 that a title
  // keeps. The full line then opens the notes.
  const long = "word ".repeat(60).trim();
  await setPad("p", `- ${long}\n  more`);
  expect((await padToTasks("p"))[0]).toMatchObject({ title: long.slice(0, 200), notes: `${long}\nmore` });
  await setPad("p", "x".repeat(1_000_000));
  expect(await pad("p")).toHaveLength(1_000_000);
});

test("an app that ended between the board and the pad neither doubles nor loses a task", async () => {
  const boards = start();
  const { setPad, padToTasks, undoPad } = createPads(boards);
  await setPad("p", PAD);
  const step = () => readFileSync(join(dir, "p.pad-step.json"), "utf8");
  /** The app ends as soon as the board has changed. */
  const killed = createPads({
    ...boards,
    // The board has really changed when this throws, so the pad isn't written and the step file
    // stays for the next call to settle.
    async change(folder, operation) {
      await boards.change(folder, operation);
      throw new Error("killed");
    },
  });
  await expect(killed.padToTasks("p")).rejects.toThrow("killed");
  expect(JSON.parse(step()).there).toBe(true);
  expect([await createPads(start()).pad("p"), (await start().board("p")).todos.length]).toEqual(["Plain\n", 3]);

  await expect(killed.undoPad("p")).rejects.toThrow("killed");
  expect([await createPads(boards).pad("p"), (await boards.board("p")).todos.length]).toEqual([PAD, 0]);

  // One that ended before the board had changed has done nothing.
  const early = createPads({
    ...boards,
    // Running the operation writes the step file, but its board is thrown away. The next call
    // finds the task missing where the step expects it, and drops the step without touching the
    // pad.
    change: async (_, operation) => {
      operation(await boards.board("p"));
      throw new Error("killed");
    },
  });
  await expect(early.padToTasks("p")).rejects.toThrow("killed");
  expect([await createPads(boards).pad("p"), (await padToTasks("p")).length, await undoPad("p")]).toEqual([PAD, 3, 3]);
  // An undo record that can't be parsed counts as none.
  writeFileSync(join(dir, "p.pad-undo.json"), "{");
  expect(await undoPad("p")).toBe(0);
  expect(readdirSync(dir)).not.toContain("p.pad-step.json");
});
