/*
 * Checks the list of remembered projects and the project that each window shows. The first test
 * works on plain values; the others use a store over a temporary folder, where "one" is a
 * repository, "two" is an ordinary folder and "gone" never exists. The tests set the agents
 * through a shared variable that the store reads at each call, and look into the saved file to see
 * what would outlive the app.
 */
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import type { AgentRecord } from "../../shared/agents";
import { cleanRemembered, createProjects, forget, type Projects, remember } from "./projects";

test("hiring puts a project first, the thirteenth drops the oldest, forgetting moves on to the next", () => {
  // Values of the wrong type are dropped one by one: the active project becomes null and "/0"
  // stays, to be the thirteenth that falls out below.
  let known = cleanRemembered({ active: 3, recent: ["/0", 4] });
  for (let n = 1; n <= 12; n++) known = remember(known, `/${n}`);
  expect(known).toEqual({ active: "/12", recent: [12, 11, 10, 9, 8, 7, 6, 5, 4, 3, 2, 1].map((n) => `/${n}`) });
  // A known path moves to the front instead of appearing twice.
  known = remember(known, "/3");
  expect(known.recent.slice(0, 3)).toEqual(["/3", "/12", "/11"]);
  // "/3" is active here, so forgetting "/12" leaves it so. Forgetting "/3" itself makes the newest
  // one left active, which is "/12".
  expect(forget(known, "/12").active).toBe("/3");
  expect(forget(known, "/3").active).toBe("/12");
  expect(forget({ active: "/a", recent: ["/a"] }, "/a")).toEqual({ active: null, recent: [] });
});

let dir: string;
let agents: AgentRecord[];
let removed: string[];
let store: Projects;
const at = (name: string) => join(dir, name);
const saved = () => JSON.parse(readFileSync(at("workspaces.json"), "utf8"));

beforeEach(() => {
  dir = mkdtempSync(join(tmpdir(), "workspaces-"));
  for (const name of ["one", "two"]) mkdirSync(at(name));
  agents = [];
  removed = [];
  store = createProjects({
    file: at("workspaces.json"),
    // A function rather than the array, because the tests assign a new array after the store was
    // made.
    agents: () => agents,
    isGitRepo: async (folder) => folder === at("one"),
    // Always fails, so listing "two" also shows that an unreadable folder counts no repositories
    // and doesn't break the list.
    reposIn: async () => {
      throw new Error("no permission");
    },
  });
});
afterEach(() => rmSync(dir, { recursive: true, force: true }));

const agent = (id: string, repoPath: string, parent?: string) => ({ id, repoPath, parent }) as AgentRecord;

test("a window shows what it opened; only work is remembered", async () => {
  // Of the agents in "two" only "a" is counted, as "b" works under it. "gone" is listed although
  // the folder is missing, because an agent belongs to it.
  agents = [agent("a", at("two")), agent("b", at("two"), "a"), agent("c", at("gone"))];
  // Subagents and the builder of a project's workflows aren't among the agents that its window lists.
  agents.push({ ...agent("d", at("two")), builder: true });
  store.activate("w", at("one"));
  // Opening a project makes it active but doesn't add it to the recent ones.
  expect(saved()).toEqual({ active: at("one"), recent: [] });
  expect(await store.list("w")).toEqual({
    active: at("one"),
    items: [
      { path: at("one"), name: "one", exists: true, git: true, repos: 0, agents: 0, saved: false },
      { path: at("two"), name: "two", exists: true, git: false, repos: 0, agents: 1, saved: false },
      { path: at("gone"), name: "gone", exists: false, git: false, repos: 0, agents: 1, saved: false },
    ],
  });
  // The active project is kept per window, and this one has opened nothing.
  expect((await store.list("other")).active).toBeNull();
  expect(() => store.activate("w", at("gone"))).toThrow("That folder is not there any more.");
  expect(store.all()).toEqual([at("one"), at("two")]);
});

test("a list that was slow names the project that the window shows by then", async () => {
  store.activate("w", at("one"));
  // Not awaited, so that the window can turn to "two" while the facts about "one" are still being
  // looked up.
  const slow = store.list("w");
  store.activate("w", at("two"));
  expect((await slow).active).toBe(at("two"));
});

test("forgetting a project sends every window that shows it back to choosing", () => {
  for (const window of ["v", "w"]) store.activate(window, at("one"));
  store.activate("x", at("two"));
  // Remembering makes "one" active again after "two" was opened. Forgetting it then leaves nothing
  // recent to move on to, so null is saved although a window still shows "two".
  store.remember(at("one"));
  store.forget(at("one"));
  expect(["v", "w", "x"].map(store.of)).toEqual([null, null, at("two")]);
  expect(saved()).toEqual({ active: null, recent: [] });
});

test("only a project whose folder is gone goes with its agents", async () => {
  agents = [agent("a", at("gone")), agent("b", at("gone"), "a"), agent("c", at("one"))];
  const discard = async (id: string) => void removed.push(id);
  // Refused before any agent is touched; otherwise "c" would be among the removed below.
  await expect(store.removeMissing(at("one"), discard)).rejects.toThrow("That folder is there; forget it instead.");
  await store.removeMissing(at("gone"), discard);
  // Only "a" is passed on for removal, since "b" has a parent.
  expect(removed).toEqual(["a"]);
});

test("a damaged file starts empty", () => {
  // Cut off in the middle, so it is not valid JSON.
  writeFileSync(at("workspaces.json"), '{"recent": ["/a"');
  const fresh = createProjects({
    file: at("workspaces.json"),
    agents: () => [],
    isGitRepo: async () => false,
    reposIn: async () => [],
  });
  expect(fresh.paths()).toEqual([]);
});
