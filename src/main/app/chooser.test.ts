/*
 * Runs the folder chooser against a real folder tree in a temporary home, with a scripted page in
 * place of a window. Each test gives the answers in order, then compares the chosen folder and the
 * views that the page was shown on the way.
 */
import { mkdirSync, mkdtempSync, realpathSync, rmSync, symlinkSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, expect, test } from "vitest";
import type { FolderAnswer, FolderView } from "../../shared/asks";
import { createFolderChooser } from "./chooser";

/**
 * The paths are compared as text, and the temporary folder may itself lie behind a link, as on
 * macOS.
 */
const home = realpathSync(mkdtempSync(join(tmpdir(), "chooser-")));
afterAll(() => rmSync(home, { recursive: true }));
for (const folder of ["work/app2/.git", "work/app10", "work/.hidden"])
  mkdirSync(join(home, folder), { recursive: true });
writeFileSync(join(home, "work/file"), "");
symlinkSync(join(home, "work/app10"), join(home, "work/linked"));

/** Chooses with these answers; gives the folder and what the page was shown. */
async function choose(answers: (FolderAnswer | undefined)[], recent: string[] = []) {
  const views: FolderView[] = [];
  const ask = async (_channel: string, view: unknown) => {
    views.push(view as FolderView);
    // The view is already pushed, so the first one gets answer 0. When the answers run out it gets
    // undefined, as from a page that went away.
    return answers[views.length - 1];
  };
  return { chosen: await createFolderChooser({ home, recent: () => recent })({ ask }), views };
}

test("walks the folders and gives the chosen one", async () => {
  const { chosen, views } = await choose([{ look: "~/work" }, { choose: "app2" }]);
  expect(chosen).toBe(join(home, "work/app2"));
  expect(views[0]?.path).toBe(home);
  // app2 stands before app10 because digits are compared as numbers. The plain file is left out,
  // the link to a folder is kept.
  expect(views[1]?.folders.map(({ name, git }) => [name, git])).toEqual([
    [".hidden", false],
    ["app2", true],
    ["app10", false],
    ["linked", false],
  ]);
  expect(views[1]?.above).toBe(home);
});

test("says what is wrong with a path and stays where it was", async () => {
  // "work/file" is resolved from home, where the failed look before it left the chooser.
  const { chosen, views } = await choose([{ look: "nowhere" }, { choose: "work/file" }, null]);
  expect(chosen).toBeNull();
  expect(views.map(({ path, trouble }) => [path, trouble])).toEqual([
    [home, undefined],
    [home, "There is no such folder."],
    [home, "That is a file, not a folder."],
  ]);
});

test("begins beside the latest project, and ends when the page goes away", async () => {
  const { chosen, views } = await choose([undefined], [join(home, "work/app10"), join(home, "gone")]);
  expect(chosen).toBeNull();
  expect(views[0]?.path).toBe(join(home, "work"));
  expect(views[0]?.places.map(({ name }) => name)).toEqual(["Home", "app10"]);
});
