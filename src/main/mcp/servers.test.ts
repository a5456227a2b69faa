/*
 * Tests the lists of MCP servers through createServers, on real files in a temporary home, with
 * real locks, links and git repositories. Each test writes the program's configuration, a
 * project's .mcp.json or both, acts through servers, and reads the files back to see what changed
 * and what stayed. The home and servers are shared variables that are made anew before each test,
 * so no test depends on another.
 */
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, symlinkSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { lock } from "proper-lockfile";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { Removal } from "../../shared/mcp/connection";
import { newRepo, removeTempFolders } from "../git/fixture";
import { MASK } from "../providers/mcp/secretAddress";
import { changeConfig } from "./configFile";
import { digestOf } from "./describe";
import { createServers, type Servers } from "./servers";

// Some of these tests run git or wait for file locks, which can take longer than the usual limit.
vi.setConfig({ testTimeout: 60_000 });

let home: string;
let servers: Servers;
const own = () => join(home, ".claude.json");
const shop = () => join(home, "shop");
const read = (file: string) => JSON.parse(readFileSync(file, "utf8"));
const write = (file: string, value: unknown) => writeFileSync(file, JSON.stringify(value, null, 4));
/**
 * Takes the first match in the order of the scan and throws if there is none. Where several
 * projects have the name, that is the one listed first in the file.
 */
const idOf = async (name: string, where: string) =>
  (await servers.look()).rows.find((row) => row.name === name && row.where === where)!.id;

beforeEach(() => {
  home = mkdtempSync(join(tmpdir(), "mcp-"));
  mkdirSync(shop());
  // projects gives only the shop folder. A test that needs another project makes its own servers.
  servers = createServers({ userHome: home, claudeFolders: () => [], projects: () => [shop()] });
});
afterEach(() => rmSync(home, { recursive: true, force: true }));

/**
 * Four arguments, one more than a row shows, and a value that must not appear in any row.
 */
const DB = { command: "db", args: ["--host", "a", "--port", "1"], env: { PASSWORD: "hunter2" } };

test("servers are listed without their values, the office's own entries only once", async () => {
  // The entry "quillmoor-x1" must not become a row, and docs has a password and a parameter in its
  // address.
  write(own(), {
    mcpServers: { db: DB, "quillmoor-x1": DB, docs: { serverUrl: "https://u:p@docs.test/mcp?key=1", disabled: true } },
    projects: { [shop()]: { mcpServers: { db: DB } } },
  });
  write(join(shop(), ".mcp.json"), { mcpServers: { db: { command: "./run.sh" } } });
  // The shop's db is expected twice: once from the program's list for that folder and once from
  // the folder's own file. Their paths differ, so their ids do too.
  const { rows } = await servers.look();
  expect(rows.map(({ name, where, fact, transport }) => [name, where, fact, transport])).toEqual([
    ["quillmoor", "office", "the office, for every agent", "http"],
    ["db", "global", "db --host a --port …", "stdio"],
    ["docs", "global", "docs.test", "http"],
    ["db", "project", "db --host a --port …", "stdio"],
    ["db", "project", "./run.sh", "stdio"],
  ]);
  // Looks through the rows as one text, so a value that leaked into any field would be found.
  expect(JSON.stringify(rows)).not.toMatch(/hunter2|u:p|key=1/);
  expect(await servers.ownOff()).toEqual(["docs"]);
});

test("what a project's own file lists is marked until it is committed as it stands", async () => {
  const marked = async () => (await servers.list()).flatMap(({ name, uncommitted }) => (uncommitted ? name : []));
  await servers.save({ target: "project", folder: shop(), name: "db", json: '{"command":"a","args":[]}' });
  // The folder isn't a repository yet, so there is nothing to commit to and no mark.
  expect(await marked()).toEqual([]);
  const repo = newRepo(shop());
  // The keys are in another order than in the saved entry: what counts is what the entry says, not
  // how it is written.
  repo.commit("the shop", { ".mcp.json": JSON.stringify({ mcpServers: { db: { args: [], command: "a" } } }) });
  await servers.save({ target: "project", folder: shop(), name: "docs", json: '{"command":"b"}' });
  expect(await marked()).toEqual(["docs"]);
  // The same name in the person's own list must not get a mark either.
  write(own(), { mcpServers: { docs: { command: "b" } } });
  repo.commit("docs");
  expect(await marked()).toEqual([]);
});

test("what another window wrote in an entry isn't written over unseen", async () => {
  write(own(), { mcpServers: { db: DB } });
  const id = await idOf("db", "global");
  // The digest stands for what a window saw when it opened the entry. Both saves below start from
  // it.
  const begunOn = { id, name: "db", digest: digestOf(DB, undefined) };
  await servers.save({ ...begunOn, json: '{"command":"theirs"}' });
  const mine = { ...begunOn, json: '{"command":"mine"}' };
  // The first save has changed the entry, so the same digest no longer fits, and the other
  // window's command must still be in the file.
  await expect(servers.save(mine)).rejects.toThrow("changed this entry since you opened it");
  expect(read(own())).toEqual({ mcpServers: { db: { command: "theirs" } } });
  // With the digest of what is there now, the same save goes through.
  await servers.save({ ...mine, digest: digestOf({ command: "theirs" }, undefined) });
  expect(read(own())).toEqual({ mcpServers: { db: { command: "mine" } } });
});

test("an entry changes alone: all else in the file, its masked values and the text from before stay", async () => {
  write(own(), { userID: "u", mcpServers: { db: DB, docs: { url: "https://docs.test" } }, last: [1, 2] });
  const before = readFileSync(own(), "utf8");
  // The password is sent masked, as a screen would return it. The file must end up with the real
  // one from before.
  const json = JSON.stringify({ ...DB, command: "db2", env: { PASSWORD: MASK } });
  const id = await servers.save({ id: await idOf("db", "global"), name: "data", json });
  // The new name gives a new id, and the returned one has to find the row.
  expect((await servers.look()).byId(id)).toMatchObject({ name: "data", where: "global" });
  expect(read(own())).toEqual({
    userID: "u",
    mcpServers: { docs: { url: "https://docs.test" }, data: { ...DB, command: "db2" } },
    last: [1, 2],
  });
  // The file was written with four spaces of indentation, and that must survive the save.
  expect(readFileSync(own(), "utf8")).toContain('\n    "userID"');
  expect(readFileSync(`${own()}.qm-bak`, "utf8")).toBe(before);
  // Renaming onto a name that is taken is refused, rather than replacing the docs entry.
  await expect(servers.save({ id, name: "docs", json })).rejects.toThrow('"docs" is already in this list.');
  // The folder isn't among the projects that createServers was given.
  await expect(servers.save({ target: "project", folder: "/elsewhere", name: "a", json })).rejects.toThrow(
    "Choose where to keep it.",
  );
  // Neither the saves nor the refusals may leave a lock or a temporary file behind.
  expect(readdirSync(home).filter((name) => /tmp|lock/.test(name))).toEqual([]);
});

test("a server is switched on again in all its files, and the text from before stays", async () => {
  const off = { ...DB, disabled: true };
  // The entry db is off both for everywhere and in a project, and other must stay off when db is
  // switched on.
  write(own(), { mcpServers: { db: off, other: off }, projects: { "/a": { mcpServers: { db: off } } } });
  const before = readFileSync(own(), "utf8");
  expect(await servers.ownOff()).toEqual(["db", "other"]);
  await servers.enable("db");
  // The disabled key is gone altogether, not set to false.
  expect(read(own())).toEqual({ mcpServers: { other: off, db: DB }, projects: { "/a": { mcpServers: { db: DB } } } });
  expect(readFileSync(`${own()}.qm-bak`, "utf8")).toBe(before);
});

test("a file that can't be read or parsed is left as it is, and so is a project's file that leads elsewhere", async () => {
  writeFileSync(own(), "{ broken");
  const sent = { target: "claude" as const, name: "a", json: '{"command":"a"}' };
  await expect(servers.save(sent)).rejects.toThrow("This file is not valid JSON, so nothing was written to it.");
  expect(readFileSync(own(), "utf8")).toBe("{ broken");
  rmSync(own());
  // A folder in place of the file makes reading fail for another reason than a missing file, which
  // must not be taken for an empty list.
  mkdirSync(own());
  await expect(servers.save(sent)).rejects.toThrow("can't be read");

  write(join(home, "secret.json"), {});
  // The project's file leads out of the project, so saving there must not write through the link.
  symlinkSync(join(home, "secret.json"), join(shop(), ".mcp.json"));
  await expect(servers.save({ ...sent, target: "project", folder: shop() })).rejects.toThrow("That file is a link");
  expect(read(join(home, "secret.json"))).toEqual({});
});

test("the copy of a project's own file is no work that keeps a branch from being merged", async () => {
  const repo = newRepo();
  repo.commit("first", { ".mcp.json": "{}" });
  servers = createServers({ userHome: home, claudeFolders: () => [], projects: () => [repo.dir] });
  await servers.save({ target: "project", folder: repo.dir, name: "a", json: '{"command":"a"}' });
  expect(readdirSync(repo.dir)).toContain(".mcp.json.qm-bak");
  // Git lists the changed file alone. A copy that git saw would add a line with "??".
  expect(repo.git("status", "--porcelain")).toBe(" M .mcp.json\n");
  removeTempFolders();
});

test("changes of the program and of the app both stay, also behind a link", async () => {
  // The program's file is a link here. Every result is read from the real file, so a save that
  // replaced the link with a file of its own would be noticed.
  const real = join(home, "dotfiles.json");
  write(real, { turns: 0 });
  symlinkSync(real, own());
  const program = async () => {
    for (let turn = 0; turn < 20; turn++) {
      // realpath is off, so the lock is for the path of the link itself, not for the file behind
      // it.
      const unlock = await lock(own(), { realpath: false, retries: { retries: 50, minTimeout: 5, maxTimeout: 20 } });
      const file = read(own());
      // The pause between reading and writing gives a save that ignores the lock time to get in
      // between, and its entry would then be lost.
      await new Promise((resolve) => setTimeout(resolve, 2));
      write(own(), { ...file, turns: file.turns + 1 });
      await unlock();
    }
  };
  const names = Array.from({ length: 10 }, (_, at) => `s${at}`);
  // Not awaited here: all ten saves run against each other and against the program's twenty turns.
  const saves = names.map((name) => servers.save({ target: "claude", name, json: '{"command":"a"}' }));
  await Promise.all([program(), ...saves]);
  // A lost write would leave fewer than twenty turns, or one of the ten names missing.
  expect(read(real).turns).toBe(20);
  expect(Object.keys(read(real).mcpServers).sort()).toEqual(names);
});

test("what is removed is what was shown; one copy that stays costs no other values", async () => {
  const other = { ...DB, env: { PASSWORD: "another" } };
  write(own(), {
    projects: {
      "/a": { mcpServers: { db: DB } },
      "/b": { mcpServers: { db: { type: "stdio", headers: {}, ...DB } } },
      "/c": { mcpServers: { db: other } },
    },
  });
  const before = readFileSync(own(), "utf8");
  const id = await idOf("db", "project");
  const plan = (mode: Removal) => servers.removalPlan(id, mode, undefined);
  // Nothing is in the global list yet, so the plan first adds a copy there, taken from /a, and
  // then removes the two that say the same.
  const shown = await plan("keep-global");
  expect(shown.steps.map(({ action, project }) => [action, project])).toEqual([
    ["add-global", "/a"],
    ["remove", "/a"],
    ["remove", "/b"],
  ]);
  expect(shown.left).toEqual(["/c"]);
  // The mode "all" would plan three removals, which aren't the steps that were shown, so nothing
  // may change.
  await expect(servers.removeShown(id, "all", undefined, shown)).rejects.toThrow("Look again.");
  await servers.removeShown(id, "keep-global", undefined, shown);
  expect(read(own())).toEqual({
    projects: { "/a": { mcpServers: {} }, "/b": { mcpServers: {} }, "/c": { mcpServers: { db: other } } },
    mcpServers: { db: DB },
  });
  // Three steps change this one file, yet the copy holds the text from before the first.
  expect(readFileSync(`${own()}.qm-bak`, "utf8")).toBe(before);
  // Now db stays in the global list and only /c is left in a project, with other values. No step
  // remains, so the plan is refused.
  await expect(servers.removalPlan(await idOf("db", "global"), "keep-global", undefined)).rejects.toThrow("one by one");
  // A change that returns undefined is no error.
  await expect(changeConfig(own(), () => undefined)).resolves.toBeUndefined();
});
