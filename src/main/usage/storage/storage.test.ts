/*
 * Checks the measuring, the arranging and the kept report in turn. Real files in a temporary
 * folder go through the measuring process, made-up sizes go through `arrange`, and the storage
 * gets projects and a home of its own. The folder is made before a test and removed after it. File
 * sizes are multiples of 4 KB, so that on disks with blocks of that size the space taken equals
 * the length.
 */
import { linkSync, mkdirSync, mkdtempSync, readFileSync, rmSync, symlinkSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import { arrange, type Owner } from "./arrange";
import { createMeasure } from "./measure";
import { createStorage, type StorageDeps } from "./storage";

const K = 1024;
let root: string;
beforeEach(() => {
  root = mkdtempSync(join(tmpdir(), "storage-"));
});
afterEach(() => rmSync(root, { recursive: true, force: true }));

function file(path: string, kilobytes: number): string {
  const full = join(root, path);
  mkdirSync(dirname(full), { recursive: true });
  writeFileSync(full, "x".repeat(kilobytes * K));
  return full;
}

const kilobytes = (sizes: { bytes: number; regen: number }[]) =>
  sizes.map(({ bytes, regen }) => [bytes / K, regen / K]);

test("files that several folders share are counted once, links aren't followed, and what can't be read is left out", async () => {
  const dependency = file("shop/node_modules/a/index.js", 40);
  file("shop/src/build/out.js", 8);
  file('shop/it\'s "ours" é.txt', 16);
  mkdirSync(join(root, "ann/node_modules"), { recursive: true });
  linkSync(dependency, join(root, "ann/node_modules/a.js"));
  // Followed, this link would lead back into its own folder without end.
  symlinkSync(root, join(root, "ann/loop"));
  file("ann/b.txt", 4);
  const measure = createMeasure();
  const [shop, ann] = [join(root, "shop"), join(root, "ann")];
  const [together, alone] = await measure([
    [shop, ann, join(root, "gone")],
    [ann, dependency],
  ]);
  // The shop has 40 + 8 + 16 = 64, of which the 40 and the 8 lie under `node_modules` and `build`.
  // The linked file was counted there, which leaves 4 for ann; a missing folder gives 0.
  expect(kilobytes(together!)).toEqual([
    [64, 48],
    [4, 0],
    [0, 0],
  ]);
  expect(kilobytes(alone!)[0]).toEqual([44, 40]);
});

test("a project's agents stand with their subagents, the heaviest first, and what nobody has any more last", () => {
  // Far enough from 0 that 72 hours earlier is still above 0, which would read as never active.
  const now = 100 * 3_600_000;
  const hoursAgo = (hours: number) => now - hours * 3_600_000;
  const agents: Owner[] = [
    { id: "here", name: "hal", cwd: "/shop" },
    { id: "a", name: "ann", cwd: "/w/ann", activeAt: hoursAgo(47) },
    { id: "b", name: "bob", cwd: "/w/bob", activeAt: hoursAgo(72) },
    { id: "b1", name: "bea", cwd: "/w/bea", parent: "b" },
    { id: "b2", name: "ben", cwd: "/w/ben", parent: "b1" },
    { id: "b3", name: "bix", cwd: "/w/bob", parent: "b" },
    { id: "h1", name: "hex", cwd: "/w/hex", parent: "here" },
  ];
  // With bea's 25, bob weighs 55 and goes before ann with 50, while its 90 doesn't lift the orphan
  // from the end.
  const sizes = { gone: 90, ann: 50, bob: 30, bea: 25, ben: 1, hex: 2 };
  const area = arrange({
    path: "/shop",
    agents,
    folder: { bytes: 10, regen: 5 },
    worktrees: Object.entries(sizes).map(([name, bytes]) => ({ path: `/w/${name}`, bytes, regen: 0 })),
    now,
  });
  expect([area.name, area.bytes]).toEqual(["shop", 208]);
  expect(area.places.map(({ name, note, kind, bytes }) => `${name} ${bytes} ${kind}: ${note}`)).toEqual([
    "Project folder 10 folder: hal works here",
    "bob 30 agent: worktree · last active 3 days ago",
    "bea 25 sub: subagent · own folder",
    "ben 1 sub: subagent · own folder",
    "bix 0 sub: subagent · shares bob's folder",
    "ann 50 agent: worktree · last active 47 h ago",
    "hex 2 sub: subagent · own folder",
    "gone 90 orphan: no agent",
  ]);
});

test("the report fills project by project, is kept, and forgets projects that are gone", async () => {
  const home = join(root, "home");
  // From 4 KB in steps of 4 up to 56, 420 in all; the 400 KB under `worktrees` don't count towards
  // it.
  for (let n = 0; n < 14; n++) file(`home/${n}.json`, 4 * (n + 1));
  file("home/worktrees/big", 400);
  file("one/a", 4);
  file("two/a", 8);
  const projects = ["one", "two"].map((name) => join(root, name));
  const seen: string[] = [];
  const deps: StorageDeps = {
    home,
    worktreesOf: (project) => join(home, "worktrees", project.slice(-3)),
    projects: () => projects,
    agents: () => [],
    measure: createMeasure(),
    onChange: () => {
      const { measuring, workspaces } = storage.report();
      seen.push(`${measuring} ${workspaces.map(({ name, bytes }) => `${name} ${bytes / K}`).join(", ")}`);
    },
    now: () => 5,
  };
  // `onChange` reads this constant, so it mustn't be called before `createStorage` has returned.
  const storage = createStorage(deps);
  await Promise.all([storage.measure(), storage.measure()]);
  // Two calls at once make one run: a change at its start, one after each project and one at its
  // end.
  expect(seen).toEqual(["true ", "true one 4", "true one 4, two 8", "false one 4, two 8"]);
  const { data, at } = storage.report();
  expect([at, data!.bytes / K, data!.places.length]).toEqual([5, 420, 13]);
  // The 12 largest stand alone; the two smallest, 4 and 8 KB, share the last place.
  expect(data!.places.at(-1)).toMatchObject({ id: "rest", name: "2 others", bytes: 12 * K });
  file("home/worktrees/old/bob/a", 8);
  await storage.measure();
  expect(storage.report().data!.places.at(-1)).toMatchObject({ name: "old", kind: "orphan", bytes: 8 * K });

  // Over the same home it starts with the kept report. Its `onChange` does nothing, as the one in
  // `deps` looks at `storage`.
  const next = createStorage({ ...deps, onChange() {} });
  expect(next.report()).toEqual(storage.report());
  rmSync(projects[0]!, { recursive: true });
  await next.measure();
  expect(next.report().workspaces.map(({ name }) => name)).toEqual(["two"]);
  expect(readFileSync(join(home, "storage.json"), "utf8")).not.toContain("\n");
  // Valid JSON of the wrong shape must give an empty report, not an error.
  writeFileSync(join(home, "storage.json"), '{"workspaces":[{},3],"data":{}}');
  expect(createStorage(deps).report()).toEqual({ at: null, measuring: false, workspaces: [], data: null });
});
