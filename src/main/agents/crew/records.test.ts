/*
 * Tests the agent store against real files in a temporary folder, and the handing out of agent
 * names against made-up lists. The store tests write agents.json by hand or through the store,
 * then compare what is in memory with what is on disk, also when reading or writing fails. The
 * name tests pass in functions that say who is hired, whether a name is still in use in the
 * project, and how to forget a finished agent.
 */
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import type { AgentRecord } from "../../../shared/agents";
import { checkName, cleanName, createNames, NAMES } from "./agentNames";
import { createRecords } from "./records";

let folder: string;
let file: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "qm-records-"));
  file = join(folder, "agents.json");
  // Damaged files are reported through console.error; that is expected here and would clutter the
  // test output.
  vi.spyOn(console, "error").mockImplementation(() => {});
});
afterEach(() => {
  // One test below switches to fake timers; left on, they would leak into the tests after it.
  vi.useRealTimers();
  vi.restoreAllMocks();
  rmSync(folder, { recursive: true });
});

/**
 * The id equals the name, so tests can look up, drop or name a parent by that one word. Every
 * needed field is filled, so a record is refused only when a test spoils it.
 */
const agent = (name: string, more: Partial<AgentRecord> = {}): AgentRecord => ({
  id: name,
  name,
  sessionId: `session-${name}`,
  repoPath: "/shop",
  cwd: "/shop",
  branch: null,
  base: null,
  provider: "claude",
  started: false,
  ...more,
});

describe("agents.json", () => {
  test.each([
    ["cut in half", '[{"id": "a", "na'],
    ["no list", "{}"],
    ["a list of something else", "[null]"],
  ])("%s is set aside with all it holds", (_what, text) => {
    writeFileSync(file, text);
    const records = createRecords(file);
    expect(records.all()).toEqual([]);
    // This writes a new agents.json, which must not touch the copy set aside.
    records.add(agent("bob"));
    // Relies on the set-aside file having a name that sorts after agents.json.
    const [now, aside] = readdirSync(folder).sort();
    expect(now).toBe("agents.json");
    expect(readFileSync(join(folder, aside!), "utf8")).toBe(text);
  });

  test("a damaged record costs its own agent, and is kept", () => {
    // Dan keeps his place: said and options.model fail their tests and go, while the unknown field
    // newer stays. Bob is lost below because cwd is a needed field.
    const dan = { ...agent("dan"), said: 5, options: { model: 5, role: "Tester" }, newer: 1 };
    const text = JSON.stringify([agent("ann"), { ...agent("bob"), cwd: 7 }, null, dan]);
    writeFileSync(file, text);
    const records = createRecords(file);
    expect(records.all()).toEqual([agent("ann"), { ...agent("dan"), options: { role: "Tester" }, newer: 1 }]);
    // Saving overwrites agents.json without bob, so the full original text must already lie in the
    // other file.
    records.persist();
    const aside = readdirSync(folder).find((name) => name !== "agents.json");
    expect(readFileSync(join(folder, aside!), "utf8")).toBe(text);
  });

  test("what an older version kept elsewhere goes on", () => {
    const earlier = { id: "1", text: "earlier", fate: "waits" };
    writeFileSync(
      file,
      JSON.stringify([
        { ...agent("ann"), said: [earlier], unheard: ["first", "second"], shellLines: ["ls"], timetable: true },
      ]),
    );
    const { said, wakesUntil } = createRecords(file).all()[0]!;
    expect(wakesUntil).toBe(Number.MAX_SAFE_INTEGER);
    // The record's own entries stay in front, then come the unheard ones, then the shell lines
    // with their mark.
    expect(said!.map(({ text, fate }) => [text, fate])).toEqual([
      ["earlier", "waits"],
      ["first", "waits"],
      ["second", "waits"],
      ["!ls", "kept"],
    ]);
    // Older fields are not damage, so no copy is laid beside the file.
    expect(readdirSync(folder)).toEqual(["agents.json"]);
  });

  test("old records are Claude Code's, and subagents without a parent are gone", () => {
    const { provider: _none, ...old } = agent("old");
    // Following parents from x goes to y and back without end; the depth limit stops it, and both
    // are dropped because the walk never reaches an agent without a parent.
    const loop = [agent("x", { parent: "y" }), agent("y", { parent: "x" })];
    const family = [agent("child", { parent: "old" }), agent("grandchild", { parent: "child" })];
    // The children stand before their parent on purpose: parents are looked up by id, so the order
    // in the file doesn't matter and is kept.
    writeFileSync(file, JSON.stringify([...family, old, ...loop, agent("lost", { parent: "gone" })]));
    const records = createRecords(file);
    expect(records.all().map(({ name }) => name)).toEqual(["child", "grandchild", "old"]);
    expect(records.byId("old")?.provider).toBe("claude");
  });

  test("what can't be saved doesn't take effect", () => {
    const records = createRecords(file);
    const bob = agent("bob", { group: "web" });
    records.add(bob);
    // As a full disk does, this keeps the file from being written.
    mkdirSync(`${file}.tmp`);
    // change writes into the record itself and puts the old values back when saving throws, so
    // group must be "web" again. The account goes back to undefined, which toEqual treats as
    // absent.
    expect(() => records.change(bob, { name: "rex", group: undefined, account: "work" })).toThrow();
    // add and drop write the new list before they take it over, so a failed write leaves the old
    // one in place.
    expect(() => records.add(agent("ada"))).toThrow();
    expect(() => records.drop("bob")).toThrow();
    expect(records.all()).toEqual([agent("bob", { group: "web" })]);
  });

  test("being in use is saved every ten seconds at most", () => {
    let now = 1_000_000;
    const records = createRecords(file, () => now);
    const bob = agent("bob");
    records.add(bob);
    const saved = () => JSON.parse(readFileSync(file, "utf8"))[0].activeAt;
    // The first touch is saved because nothing was saved before. At 1,009,000 only 9,000 ms have
    // passed, so the file keeps the old time. At 1,010,001 it is 10,001 ms, just over the limit,
    // and the file catches up. The record in memory moves on every touch.
    for (const [after, expected] of [
      [0, 1_000_000],
      [9_000, 1_000_000],
      [1_001, 1_010_001],
    ] as const) {
      now += after;
      records.touch(bob);
      expect(bob.activeAt).toBe(now);
      expect(saved()).toBe(expected);
    }
  });
});

test("a full disk fails the person's changes, keeps nobody from an agent, and takes what happened once it has room", () => {
  // Must come before the failing save, so that the later attempt to write waits on the fake clock.
  vi.useFakeTimers();
  const records = createRecords(file);
  const bob = agent("bob");
  records.add(bob);
  mkdirSync(`${file}.tmp`);
  expect(() => records.persist()).toThrow();
  // Unlike persist, touch doesn't throw when the write fails; the new time stands in memory and
  // waits to be saved.
  records.touch(bob);
  expect(bob.activeAt).toBeDefined();
  const saved = () => JSON.parse(readFileSync(file, "utf8"));
  vi.advanceTimersByTime(60_000);
  expect(saved()).toEqual([agent("bob")]);
  rmSync(`${file}.tmp`, { recursive: true });
  // Nothing calls the store again here: the pending save has to succeed by itself within five
  // seconds of there being room.
  vi.advanceTimersByTime(5_000);
  expect(saved()).toEqual([bob]);
});

describe("names", () => {
  // Stands in for forgetting a finished agent; where it is passed, no name should depend on that,
  // and a call would make the reservation fail.
  const keep = () => Promise.reject(new Error("nobody has finished"));

  // Capitals become small, é and the underscore go, the dash stays, and 25 letters are cut to 20.
  test.each([
    ["Ré-Bob_2!!", "r-bob2"],
    ["abcdefghijklmnopqrstuvwxy", "abcdefghijklmnopqrst"],
    ["!!!", ""],
  ])("%s cleans to %s", (raw, clean) => expect(cleanName(raw)).toBe(clean));

  test("a name is refused when it is empty or taken", () => {
    expect(() => checkName(" ", [])).toThrow("Give the agent a name (letters, digits and dashes).");
    expect(() => checkName("Bob", ["bob"])).toThrow("There is already an agent named bob.");
  });

  test("hires under way at the same time never share one, wished for or offered", async () => {
    // In /shop the first name is taken, the second is free because its agent works in /other, and
    // the third is reported as in use below. The wish takes the second, which leaves the fourth
    // and fifth to offer.
    const hired = [agent(NAMES[0]!), agent(NAMES[1]!, { repoPath: "/other" })];
    const names = createNames(
      () => hired,
      async (_project, name) => name === NAMES[2],
      keep,
    );
    const open: (() => void)[] = [];
    // Keeps a reservation open until the test calls the stored function, as a slow hire would.
    const hold = (name: string) => new Promise<string>((resolve) => open.push(() => resolve(name)));
    const wished = names.reserve("/shop", NAMES[1], hold);
    const offered = [names.reserve("/shop", undefined, hold), names.reserve("/shop", undefined, hold)];
    await expect(names.reserve("/shop", NAMES[1], hold)).rejects.toThrow("There is already an agent named");
    // The reservations reach hold only after some asynchronous steps; ending them earlier would
    // miss some and leave their promises hanging.
    await vi.waitFor(() => expect(open).toHaveLength(3));
    for (const end of open) end();
    expect(await wished).toBe(NAMES[1]);
    expect(new Set(await Promise.all(offered))).toEqual(new Set([NAMES[3], NAMES[4]]));
    // Once its hire has ended without a record in the list, the name can be had again.
    expect(await names.reserve("/shop", NAMES[3], async (name) => name)).toBe(NAMES[3]);
  });

  test("a finished subagent gives its name back once nothing of its work is left", async () => {
    const end = { taskEnd: { how: "answered" as const, text: "", at: 0 } };
    // "renamed" works on the branch of "standing", so its work must be looked up by branch and not
    // by its own name. "busy" still has a subagent of its own.
    const hired = [
      agent("shared", { parent: "top", branch: null, ...end }),
      ...["standing", "merged", "busy"].map((name) => agent(name, { parent: "top", branch: `qm/${name}`, ...end })),
      agent("renamed", { parent: "top", branch: "qm/standing", ...end }),
      agent("below", { parent: "busy" }),
    ];
    const forgotten: string[] = [];
    const names = createNames(
      () => hired.filter(({ id }) => !forgotten.includes(id)),
      async (_project, name) => name === "standing",
      async ({ id }) => forgotten.push(id),
    );
    const get = (name: string) => names.reserve("/shop", name, async (given) => given);
    for (const name of ["shared", "merged"]) expect(await get(name)).toBe(name);
    for (const name of ["standing", "renamed", "busy"])
      await expect(get(name)).rejects.toThrow("is still here. Pick another name.");
    // "shared" gave up its name too, but having no branch, it was not forgotten for it.
    expect(forgotten).toEqual(["merged"]);
  });

  test("the list begins anew with a number behind it", async () => {
    const names = createNames(
      () => NAMES.map((name) => agent(name)),
      async () => false,
      keep,
    );
    // With every name in the list taken, the first one comes back with a 2.
    expect(await names.reserve("/shop", undefined, async (name) => name)).toBe(`${NAMES[0]}2`);
  });
});
