/*
 * Tests the library service with a real store, playbooks and log in a temporary folder, while the
 * clock, the task's grants and the agent's own skills are variables that a test can change. The
 * tests follow an agent through its launch, the reminders with its prompts and its calls of the
 * library's tools. Most of them check both what the agent is told and what the log holds
 * afterwards, since the two follow different rules. Turn numbers matter throughout: `prepare` sets
 * the count to 0 and each `remind` after it adds one.
 */
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  realpathSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import type { AgentRecord } from "../../shared/agents";
import type { PlaybookRule } from "../../shared/library/playbook";
import { HOUR } from "../../shared/times";
import { libraryTools } from "./agentTools";
import { createPlaybooks, type Playbooks } from "./playbooks";
import { createLibraryService, type LibraryService } from "./service";
import { createLibrary, type Library } from "./store";
import { createUseLog, type UseLog } from "./useLog";

/**
 * Only the fields that these tests need, hence the cast.
 */
const ann = { id: "a1", name: "ann", repoPath: "/shop" } as AgentRecord;

let folder: string;
let root: string;
let library: Library;
let playbooks: Playbooks;
let log: UseLog;
let service: LibraryService;
let clock: number;
let grants: string[];
let own: string[];
beforeEach(async () => {
  folder = mkdtempSync(join(tmpdir(), "service-"));
  root = join(folder, "library");
  library = createLibrary(root);
  playbooks = createPlaybooks(root, (project) => project.slice(1));
  log = createUseLog(join(root, "uses.jsonl"));
  [clock, grants, own] = [HOUR, [], []];
  service = createLibraryService({
    ...{ library, playbooks, log },
    byId: (id) => (id === ann.id ? ann : undefined),
    runsOn: () => ({ provider: "claude", account: "This computer" }),
    keyOf: (project) => project.slice(1),
    // Asked anew at each call, like `ownSkills` and `now`, so a test may assign new values after
    // the service was made.
    grants: () => grants,
    ownSkills: async () => new Set(own),
    onUse: () => {},
    now: () => clock,
  });
  // `tests` is the one instruction, the rest are skills. No rule ever names `other`, which shows
  // what becomes of a skill that the playbook leaves alone.
  for (const [name, body] of Object.entries({ tests: "Test first.", notes: "Write.", moves: "Move.", other: "…" })) {
    const kind = name === "tests" ? "instruction" : "skill";
    await library.save({ kind, name, description: `about ${name}`, body });
  }
});
afterEach(() => {
  // Gives `console.error` back its voice after the test that silences it.
  vi.restoreAllMocks();
  rmSync(folder, { recursive: true });
});

const rule = (
  id: string,
  mode: PlaybookRule["mode"],
  strength: PlaybookRule["strength"] = "soft",
  when = "",
): PlaybookRule => ({
  ...{ id, mode, strength, when },
});
const rules = [rule("tests", "always"), rule("notes", "on-demand", "hard", "you write release notes")];
/**
 * One line for each use, as in "7 triggered notes related". The entry for a launch has an empty
 * id, so its trailing space is trimmed. The turn reads "undefined" for an agent that was never
 * prepared.
 */
const uses = async () =>
  (await log.read())
    .of(ann.id)
    .map(({ how, id, turn, related }) => `${turn} ${how} ${id}${related ? " related" : ""}`.trim());
const prompts = async (count: number, prompt = "go on") => {
  const told: string[] = [];
  // One after the other, as each prompt moves the turn that decides about the next.
  for (let n = 0; n < count; n++) told.push(await service.remind(ann.id, prompt));
  return told;
};

describe("a launch", () => {
  test("tells the agent its playbook, gives it its skills, and is logged", async () => {
    playbooks.save(undefined, [...rules, rule("moves", "off")]);
    // Switched off for Claude, yet `notes` is linked below because a rule names it; `other` is
    // linked because nothing speaks against it.
    library.setClaude("notes", false);
    const { text, pluginFolder } = await service.prepare(ann, true);
    expect(text).toContain("- tests: Test first.\n\nLibrary: call library_index");
    const catalog = join(root, "catalog", "shop.md");
    expect(text).toContain(`\n\nIf you cannot recall what the library holds, read ${catalog}. The rules above`);
    expect(readFileSync(catalog, "utf8")).toMatch(/^Library items.+\n- notes: you write release notes\n$/);
    expect(readdirSync(join(pluginFolder!, "skills"))).toEqual(["notes", "other"]);
    expect(realpathSync(join(pluginFolder!, "skills", "notes"))).toBe(realpathSync(library.skillDir("notes")));
    // Only items with the mode "always" count as delivered, so `notes` is not here.
    expect(await uses()).toEqual(["0 started", "0 delivered tests"]);

    // With both skills found by the agent's program itself, none is left to link, and the folder
    // of the launch before is removed. The grant brings `moves` into the index although its rule
    // is off.
    [own, grants] = [["notes", "other"], ["moves"]];
    expect(await service.prepare(ann, true)).toMatchObject({ pluginFolder: undefined });
    expect([existsSync(pluginFolder!), (await service.indexFor(ann)).map(({ id }) => id)]).toEqual([
      false,
      ["tests", "notes", "moves"],
    ]);
  });

  test("goes on without what can't be written", async () => {
    playbooks.save(undefined, rules);
    const error = vi.spyOn(console, "error").mockImplementation(() => {});
    // Plain files stand where the folders belong, and below a folder where the log's file belongs,
    // so that all three writes fail.
    for (const name of ["catalog", "run"]) writeFileSync(join(root, name), "in the way");
    mkdirSync(join(root, "uses.jsonl"));
    const { text, pluginFolder } = await service.prepare(ann, true);
    expect([text.includes("Test first."), text.includes("cannot recall"), pluginFolder]).toEqual([
      true,
      false,
      undefined,
    ]);
    expect(error).toHaveBeenCalledTimes(3);
    // The reminder still comes, since `prepare` keeps the agent's state before it tries to write
    // anything.
    expect((await prompts(1))[0]).toMatch(/^Reminder: notes/);
  });
});

describe("reminders", () => {
  test("come with the first prompt and every sixth, and after a pause or a loss of memory", async () => {
    playbooks.save(undefined, rules);
    // Nothing was prepared yet, so there is no state: the answer is empty and this prompt isn't
    // counted.
    expect(await prompts(1)).toEqual([""]);
    await service.prepare(ann, true);
    // Cuts each text down to the first word of its first line, which tells a reminder from a
    // catalog.
    const lines = (texts: string[]) =>
      texts.map((text) => text.replace(/^(Reminder|Library)[^\n]+/gm, "$1").split("\n")[0]);
    // Turns 1 and 7 leave a remainder of 1 when divided by 6, so they bring the reminder; turn 10
    // brings the catalog alone. The clock stands still, so no pause plays a part.
    expect(lines(await prompts(10, "write the release notes"))).toEqual([
      "Reminder",
      "",
      "",
      "",
      "",
      "",
      "Reminder",
      "",
      "",
      "Library",
    ]);
    // Turn 10 left no entry, because only a due reminder is logged as pointing to an item.
    expect(await uses()).toEqual([
      "0 started",
      "0 delivered tests",
      "1 triggered notes related",
      "7 triggered notes related",
    ]);

    service.record(ann, "notes", "fetched");
    // The pause must be longer than the limit, not equal to it. Turn 11 would not be due by its
    // number, so the reminder comes from the pause alone, and turn 12 is quiet again.
    clock += HOUR + 1;
    expect((await prompts(2)).map(Boolean)).toEqual([true, false]);
    // Turn 11 did bring the reminder, but `notes` had been used by then, so no new "triggered"
    // entry follows.
    expect((await uses()).at(-1)).toBe("10 fetched notes");
    // Forgets that `notes` was used and makes the catalog due. Turn 13 therefore has both texts
    // and logs `notes` again, this time not as related: "go on" shares no word with it.
    service.refresh(ann.id);
    const [after, next] = await prompts(2);
    expect(after).toMatch(
      /^Reminder: notes .+\nLibrary items and when each applies.+\n- notes: you write release notes$/,
    );
    expect([next, (await uses()).at(-1)]).toEqual(["", "13 triggered notes"]);
  });
});

describe("the agent's tools", () => {
  const call = async (name: "index" | "search" | "get" | "skip", args: Record<string, unknown> = {}) => {
    const tools = libraryTools({ library, byId: (id) => (id === ann.id ? ann : undefined), ...service });
    const tool = tools[`library_${name}`];
    // Parsed by the tool's own schema first, so the arguments pass the same check as its input
    // demands.
    return tool.run(ann.id, tool.input.parse(args));
  };

  test("list and find what the playbook chose", async () => {
    expect(await call("index")).toBe("This workspace has chosen no library items.");
    playbooks.save("/shop", rules);
    const notes = "- notes (skill, about 2 tokens to read, use you write release notes): about notes";
    expect(await call("index")).toBe(
      `- tests (instruction, about 3 tokens to read, always follow): about tests\n${notes}`,
    );
    // Neither case nor extra spaces matter. "release" comes from the rule's `when`, "about" from
    // the description.
    expect(await call("search", { query: "RELEASE  about" })).toBe(notes);
    // Each word fits some item, but no single item has both.
    expect(await call("search", { query: "release tests" })).toBe("Nothing matches.");
  });

  test("read an item and its files, and nothing beside them", async () => {
    playbooks.save("/shop", rules);
    const dir = library.skillDir("notes");
    mkdirSync(join(dir, "docs"));
    writeFileSync(join(dir, "docs", "a.md"), "A");
    // One character more than 100 × 1024: still listed among the skill's files, but refused when
    // asked for.
    writeFileSync(join(dir, "long"), "x".repeat(102_401));
    // A link that leads out of the skill's folder is neither listed nor read.
    symlinkSync("/etc/hostname", join(dir, "out"));
    expect(await call("get", { id: "notes" })).toBe(
      `# notes\n\nWrite.\n\nFiles of this skill (read or run them by these absolute paths, or ask for one with library_get(id, file)):\n- ${dir}/docs/a.md\n- ${dir}/long`,
    );
    expect(await call("get", { id: "notes", file: "docs/a.md" })).toBe("A");
    await expect(call("get", { id: "notes", file: "long" })).rejects.toThrow("long is too large to read here");
    // An empty name, a folder, a way out by link, by dots or by absolute path, and a missing file
    // all get the same answer.
    for (const file of ["", "docs", "out", "../tests", ".qm-source", "none", "/etc/hostname"]) {
      await expect(call("get", { id: "notes", file })).rejects.toThrow(`${file} is not a file of notes.`);
    }
    await expect(call("get", { id: "tests", file: "a" })).rejects.toThrow("tests has no files.");
    await expect(call("get", { id: "moves" })).rejects.toThrow("moves is not in this workspace's playbook.");
    // One entry for the item and one for `docs/a.md`; the refused calls left none.
    expect(await uses()).toEqual(["undefined fetched notes", "undefined fetched notes"]);
  });

  test("pass an item over, with a reason", async () => {
    playbooks.save("/shop", rules);
    await expect(call("skip", { id: "notes", reason: "  " })).rejects.toThrow("a reason is needed");
    expect(await call("skip", { id: "notes", reason: ` ${"no ".repeat(100)}` })).toBe("Noted: notes does not apply.");
    // The reason is trimmed and then cut to 200 characters. The list has a single entry, so the
    // blank reason before it was not logged.
    expect((await log.read()).of(ann.id)).toMatchObject([{ how: "skipped", reason: "no ".repeat(100).slice(0, 200) }]);
  });
});
