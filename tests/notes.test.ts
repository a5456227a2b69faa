// The notes window in the whole app: what is typed there reaches files, the board and agents.
import { mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { freshHome, type RunningApp, removeHome, startApp, withoutOffice } from "./support/app";
import { type Standins, startStandins } from "./support/standins";

/**
 * These are filled once in beforeAll and shared by the tests below, which lean on one another. The
 * second test looks for the words "Buy a brush" that the first one typed, the fourth writes into
 * the empty note that the third left open, and the last one quits the app. Their order is
 * therefore part of what they check.
 */
let home: string;
let standins: Standins;
let app: RunningApp;
let notes: Page;
const folderOf = (name: string) => join(home, "person", name);

beforeAll(async () => {
  home = freshHome();
  // The call isn't recursive, so the folder "person" has to be there already when freshHome
  // returns.
  for (const name of ["shop", "moor"]) mkdirSync(folderOf(name));
  // Written before the app starts, so that it opens with shop active and offers moor in the notes
  // window's list of projects.
  writeFileSync(
    join(home, "workspaces.json"),
    JSON.stringify({ active: folderOf("shop"), recent: [folderOf("shop"), folderOf("moor")] }),
  );
  standins = await startStandins();
  app = await startApp(home, { ...standins.env, QM_NO_SETUP: "1" });
  await withoutOffice(app.page);
  await app.page.getByRole("button", { name: "Notes", exact: true }).click();
  // Two windows are awaited, the main one and the notes; the hash at the end of the address tells
  // them apart.
  notes = (await app.windows(2)).find((page) => page.url().endsWith("#notes"))!;
});
afterAll(async () => {
  await removeHome(home);
  await standins.close();
});

/** The texts of a project's notes, the longest first. */
function kept(project: string): string[] {
  const all = join(home, "pad-notes");
  // The folder is found by how its name begins, so no project in these tests may have a name that
  // another one begins with. While the folder is missing this throws, which expect.poll takes as
  // one more failed try.
  const folder = join(all, readdirSync(all).find((name) => name.startsWith(project))!);
  const texts = readdirSync(folder).map((name) => readFileSync(join(folder, name), "utf8"));
  // Sorting by length gives a fixed order whatever the files are called: "elsewhere" comes before
  // "", and index 0 is the note with the most text.
  return texts.sort((one, other) => other.length - one.length);
}
const editor = () => notes.getByRole("textbox", { name: "Note", exact: true });
const tasks = async (project: string) => {
  const answer = await app.ask((qm, folder) => qm.todos.get(folder), folderOf(project));
  return "board" in answer ? answer.board.todos.map(({ title, parent, status }) => [title, parent, status]) : [];
};

test("a list is written, made into tasks and given to a sleeping agent", async () => {
  const agent = await app.ask(async (qm, folder) => (await qm.addAgent(folder, {}, "mira")).id, folderOf("shop"));
  // The agent's program must have started before it is put to sleep; otherwise the run that wakes
  // it couldn't be told from this one.
  await (await standins.run(1)).until((program) => program.args.length > 0);
  await app.ask((qm, id) => qm.sleepAgent(id), agent);

  await editor().click();
  await notes.keyboard.type("# Door\n- [ ] Paint it\nGreen");
  // The list goes on by itself.
  await expect.poll(() => kept("shop")).toEqual(["# Door\n- [ ] Paint it\n- [ ] Green"]);
  await notes.keyboard.press("Control+Shift+Enter");
  // The numbers are written back into the note's own lines, and Green stands indented there just
  // as the board has it under task 1.
  await expect.poll(() => kept("shop")).toEqual(["# Door\n- [ ] Paint it (todo#1)\n  - [ ] Green (todo#2)"]);
  expect(await tasks("shop")).toEqual([
    ["Paint it", undefined, "open"],
    ["Green", "1", "open"],
  ]);

  // What became a task stays one.
  await notes.keyboard.press("Control+Z");
  await notes.keyboard.type("\nBuy a brush");
  await notes.keyboard.press("Shift+Tab");
  await notes.getByRole("button", { name: "Make tasks…" }).click();
  await notes.getByLabel("Give to").selectOption({ label: "mira · Claude" });
  // The button counts one task although the list has three lines: the two that already bear a
  // number aren't offered again.
  await notes.getByRole("button", { name: "Make 1 task" }).click();
  // The second run is the sleeping agent being woken by the task. It must get the new task in one
  // prompt, not one to wake it and another with the work.
  const awake = await standins.run(2);
  await awake.until(({ prompts }) => prompts.some((prompt) => prompt.includes('todo#3 "Buy a brush"')));
  expect(awake.prompts).toHaveLength(1);

  // A task's mark leads to the board, which a main window has.
  await notes.getByRole("button", { name: "Preview" }).click();
  await notes.getByRole("button", { name: "todo#1", exact: true }).click();
  await app.page.getByRole("dialog", { name: "Todos" }).getByText("Green").first().waitFor();
  // Back to the editor, because the tests that follow type into it.
  await notes.getByRole("button", { name: "Edit" }).click();
});

test("a conversation is written down from its chat's menu", async () => {
  const { page } = app;
  // The board that the first test opened still lies over the main window, and the chat's menu
  // can't be clicked beneath it. Each Escape closes one dialog.
  while (await page.locator("dialog[open]").count()) await page.keyboard.press("Escape");
  await page.getByRole("button", { name: "Conversation tools" }).click();
  await page.getByRole("menuitem", { name: "Save notes" }).click();
  await page.getByRole("status").getByText("Notes saved").waitFor();
  // The search goes through subfolders and gives paths relative to "notes", so the file is found
  // whatever folder it was put in.
  const [file] = readdirSync(join(home, "notes"), { recursive: true }).filter((name) => String(name).endsWith(".md"));
  expect(readFileSync(join(home, "notes", String(file)), "utf8")).toContain("Buy a brush");
});

test("what was typed last stays in its note, whatever is opened next", async () => {
  await editor().press("Control+End");
  await notes.keyboard.type("\n\nthe last words");
  // The project is changed right after the last key, without waiting for a save, so the words are
  // kept only if leaving the note writes them.
  await notes.getByLabel("Project").selectOption("moor");
  await expect.poll(() => editor().textContent()).toContain("Start typing");
  await notes.keyboard.type("elsewhere");
  await notes.getByRole("button", { name: "New note" }).click();
  await expect.poll(() => kept("moor")).toEqual(["elsewhere", ""]);
  // No polling here: by the time moor's notes are on disk, shop's must be as well.
  expect(kept("shop")[0]).toMatch(/the last words$/);
});

test("a note that was written in another program meanwhile shows as it is now, and is written on there", async () => {
  // The empty file is the note that the last test made with "New note", and the editor still shows
  // it.
  const file = readdirSync(join(home, "pad-notes"), { recursive: true })
    .map(String)
    .find((name) => {
      return name.endsWith(".md") && readFileSync(join(home, "pad-notes", name), "utf8") === "";
    })!;
  writeFileSync(join(home, "pad-notes", file), "from an editor\n\n");
  // Getting the focus makes the window look at its files again. Nothing moves the real focus here,
  // so the event is sent by hand.
  await notes.evaluate(() => window.dispatchEvent(new Event("focus")));
  await expect.poll(() => editor().textContent()).toContain("from an editor");
  await editor().press("Control+End");
  await notes.keyboard.type("and on");
  await expect.poll(() => kept("moor")).toEqual(["from an editor\n\nand on", "elsewhere"]);
  // Whoever is among its words stays there.
  await notes.keyboard.press("Control+Home");
  await notes.keyboard.press("End");
  // The cursor stands after "from an editor", at 14. The new title line puts 8 characters before
  // it, so it has to move to 22; if it stayed at 14, " still" would land in the middle of a word.
  writeFileSync(join(home, "pad-notes", file), "A title\nfrom an editor\n\nand on");
  await notes.evaluate(() => window.dispatchEvent(new Event("focus")));
  await expect.poll(() => editor().textContent()).toContain("A title");
  await notes.keyboard.type(" still");
  await expect.poll(() => kept("moor")[0]).toBe("A title\nfrom an editor still\n\nand on");
  // Deleted there, it goes on where it was.
  rmSync(join(home, "pad-notes", file));
  await notes.keyboard.type(" there");
  // The file is gone, so its return with all three lines shows that the whole note is written and
  // not just the new word.
  await expect.poll(() => kept("moor")[0]).toBe("A title\nfrom an editor still there\n\nand on");
  await notes.getByRole("button", { name: "New note" }).click();
  await expect.poll(() => editor().textContent()).toContain("Start typing");
});

test("a click in the preview ticks the line that the box was drawn from", async () => {
  await editor().click();
  // insertText sends no key presses, so the editor doesn't continue the lists by itself and the
  // text arrives exactly as given.
  await notes.keyboard.insertText("```\n- [ ] code\n```\n\n> - [ ] quoted\n\n1. [ ] first\n2. [ ] second");
  await notes.getByRole("button", { name: "Preview" }).click();
  // The box in the code block is text and isn't drawn as a checkbox. The drawn ones are quoted
  // (0), first (1) and second (2), so the click must tick "second"; if the code line were counted,
  // "first" would be ticked.
  await notes.getByRole("checkbox").nth(2).click();
  await expect
    .poll(() => kept("moor")[0])
    .toContain("- [ ] code\n```\n\n> - [ ] quoted\n\n1. [ ] first\n2. [x] second");
});

test("the last words before the app ends are in their note", async () => {
  await notes.getByRole("button", { name: "Edit" }).click();
  await editor().press("Control+End");
  await notes.keyboard.type(" and out");
  // The app quits right after the typing, and the file is read once without polling, since no
  // program is left that could still write it.
  await app.quit();
  expect(kept("moor")[0]).toContain("second and out");
});
