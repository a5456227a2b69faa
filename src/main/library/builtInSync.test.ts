/*
 * Runs the three syncs against a real library in a temporary folder and checks what they leave on
 * disk and in the playbook. Each test begins with a small guide and a new library, both under one
 * folder that is deleted afterwards. A test calls start() as often as it needs, and changes the
 * guide, the library or the playbook in between to see what the next run writes again and what it
 * leaves alone.
 */
import {
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import { OPENING_BUDGET } from "../../shared/library/playbook";
import { type SyncDeps, syncBrowserSkill, syncGuide, syncVisuals } from "./builtInSync";
import { compileFor } from "./compile";
import { createPlaybooks } from "./playbooks";
import { createLibrary } from "./store";

let folder: string;
let guide: string;
let deps: SyncDeps;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "own-items-"));
  guide = join(folder, "guide");
  mkdirSync(guide);
  const root = join(folder, "library");
  deps = { library: createLibrary(root), playbooks: createPlaybooks(root, (project) => project.slice(1)) };
  writeFileSync(join(guide, "hire.md"), "# Hire an agent\n\n![Hire](hire.png)\n\nHow to get help.\n");
  // A page with neither heading nor picture: its line in the list gets an empty title, hence ".
  // Words." below.
  writeFileSync(join(guide, "old.md"), "No title\n\nWords.\n");
});
afterEach(() => rmSync(folder, { recursive: true }));

async function start() {
  await syncGuide(deps, guide);
  await syncBrowserSkill(deps);
  await syncVisuals(deps);
}
/**
 * The order counts too: giveRules appends, so the rules stand in the order in which start() awaits
 * the syncs.
 */
const rules = () => deps.playbooks.read().map(({ id, mode }) => `${id} ${mode}`);
const all = ["quillmoor-guide on-demand", "preview-browser on-demand", "chat-visuals always", "chat-forms on-demand"];

test("a new library gets the app's items and their rules, within what an opening text may cost", async () => {
  await start();
  expect(rules()).toEqual(all);
  expect((await deps.library.list()).map(({ source }) => source)).toEqual(Array(4).fill("built-in"));
  // The person's own rules have room beside the app's.
  const { coreTokens, appTokens } = await compileFor(deps.library, deps.playbooks.read(), { canFetch: true });
  // The app's own lines are taken off the cost, so what is left of it here is the headings and the
  // sentence on how to read the library.
  expect(OPENING_BUDGET + appTokens - coreTokens).toBeGreaterThan(200);
  const item = (await deps.library.get("quillmoor-guide"))!;
  expect(item.body).toContain("- hire.md: Hire an agent. How to get help.\n- old.md: . Words.");
  expect(readFileSync(join(item.dir, "hire.md"), "utf8")).toBe("# Hire an agent\n\nHow to get help.\n");
});

test("what the person did to them stays, until the app has other words", async () => {
  await start();
  const root = deps.library.root;
  const times = () =>
    readdirSync(root, { recursive: true, encoding: "utf8" }).map(
      (path) => `${path} ${statSync(join(root, path)).mtimeMs}`,
    );
  const before = times();
  // Only the picture differs. forAgent strips it before the hash is taken, so the stamp still
  // matches and no file may get a new time.
  writeFileSync(join(guide, "hire.md"), "# Hire an agent\n\n![Other](other.png)\n\nHow to get help.\n");
  await start();
  expect(times()).toEqual(before);

  // Three rules go, but the marker files stay, so the next start must not give them again.
  deps.playbooks.save(undefined, deps.playbooks.read().slice(0, 1));
  // This takes the skill's stamp along with its folder, so the skill itself does come back,
  // without its rule.
  await deps.library.remove("preview-browser");
  // One page fewer changes the hash, and the whole folder is then built anew, without old.md.
  rmSync(join(guide, "old.md"));
  await start();
  expect([rules(), await deps.library.has("preview-browser")]).toEqual([all.slice(0, 1), true]);
  expect(readdirSync(deps.library.skillDir("quillmoor-guide")).filter((name) => name.endsWith(".md"))).toEqual([
    "SKILL.md",
    "hire.md",
  ]);
});

test("nothing is written behind somebody's link", async () => {
  const theirs = join(folder, "theirs");
  mkdirSync(theirs);
  mkdirSync(join(deps.library.root, "skills"), { recursive: true });
  // Both kinds of skill are tried, as only the guide has pages and clears its folder in any case.
  for (const id of ["preview-browser", "quillmoor-guide"]) symlinkSync(theirs, deps.library.skillDir(id));
  await start();
  expect([readdirSync(theirs), (await deps.library.list()).length]).toEqual([[], 4]);
});
