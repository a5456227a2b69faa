/*
 * Checks the rules behind the shelf: how skills are grouped and ordered, which found ones are
 * offered, what a search matches, and how paths, makers and colours read. Small builders make
 * items, candidates and use records with plain defaults, and a test overrides just the fields it
 * is about. Most expectations compare whole lists, so the order of the rows is tested along with
 * their content.
 */
import { expect, test } from "vitest";
import type { ListedItem, SkillPlace } from "../../../shared/library/items";
import type { SkillCandidate } from "../../../shared/library/skills";
import type { ItemUsage } from "../../../shared/library/uses";
import { spineColour, tierOf } from "../libraryShelf";
import { dustOf, splitUsage } from "../usage/libraryUsage";
import { creatorOf, importable, keepGroups, shelfGroups, shortPath } from "./skillGroups";

const HOME = "/home/kim";
const APP = `${HOME}/code/app`;

/**
 * `given` is spread last and so wins over the defaults. The name equals the id unless a test says
 * otherwise, and there is no size, which makes the skill an unmeasured one.
 */
const skill = (id: string, given: Partial<ListedItem> = {}): ListedItem => ({
  id,
  kind: "skill",
  name: id,
  description: `What ${id} is for`,
  body: "",
  source: "new",
  dir: `${HOME}/.quillmoor/library/skills/${id}`,
  tokens: { description: 5, body: 0 },
  ...given,
});
/**
 * `place` is merged field by field over a global place, while `given` replaces whole fields; a
 * `place` inside `given` would throw the merged one away.
 */
const linked = (id: string, place: Partial<SkillPlace>, given: Partial<ListedItem> = {}) =>
  skill(id, {
    place: { kind: "global", real: `${HOME}/.claude/skills/${id}`, label: "~/.claude/skills", ...place },
    ...given,
  });
/**
 * `real` follows `dir`, as for a folder that is no link. A test makes a link by setting `real`
 * apart.
 */
const found = (name: string, dir: string, given: Partial<SkillCandidate> = {}): SkillCandidate => ({
  name,
  description: `Found ${name}`,
  source: "~/.claude/skills",
  kind: "global",
  dir,
  real: dir,
  ...given,
});
/**
 * Made to be spread into an item: sized(10) adds { size: { bytes: 10, at: 1 } }.
 */
const sized = (bytes: number) => ({ size: { bytes, at: 1 } });
const use = (id: string, used: number): ItemUsage => ({
  id,
  used,
  last: 1,
  days: [],
  agents: [],
  accounts: [],
  who: [],
  projects: [],
});

// Eight skills and one instruction go in. The instruction "tone" appears in no panel, and the
// found "Copy" has no row of its own but leaves its mark on the library's "copy".
test("the shelf has a panel for each place, and in it what one creator made stands together", () => {
  const groups = shelfGroups(
    [
      skill("copy", { dir: "/data/quillmoor/library/skills/copy", ...sized(10) }),
      linked("by-hand", {}, sized(9000)),
      linked("small", { from: "acme/skills" }, sized(1)),
      linked("big", { from: "acme/skills" }, sized(2000)),
      linked("unmeasured", { from: "acme/skills" }),
      linked("gone", { real: "/gone/gone" }, { missing: true }),
      linked("seeds", { kind: "project", project: APP, real: `${APP}/.claude/skills/seeds` }),
      linked("notes", { kind: "plugin", from: "acme-skills 1.2.0", license: "MIT" }, sized(5)),
      skill("tone", { kind: "instruction" }),
    ],
    [found("Copy", `${HOME}/.agents/skills/copy`), found("new one", `${HOME}/.agents/skills/new`)],
    "",
  );
  // Reduces a row to what is compared. A warning goes before the fact, as it does on screen, and a
  // creator without a detail shows as a name with a bare "|" after it.
  const drawn = groups.map(({ title, bytes, measured, rows }) => [
    title,
    bytes,
    measured,
    rows.map(({ name, fact, warn, creator }) => [
      name,
      warn ?? fact,
      creator && [creator.name, creator.detail].join("|"),
    ]),
  ]);
  // The Global sum is 9000 + 1 + 2000 = 11001, and it isn't final because "unmeasured" has no
  // size. The row with the gone folder leads, then the rows of acme/skills go from 2000 bytes to 1
  // to unknown. "by-hand" comes last although it is the largest, so size orders rows only within
  // one creator.
  expect(drawn).toEqual([
    [
      "Global",
      11001,
      false,
      [
        ["gone", "The folder is gone", undefined],
        ["big", "acme/skills", "acme/skills|"],
        ["small", "acme/skills", "acme/skills|"],
        ["unmeasured", "acme/skills", "acme/skills|"],
        ["by-hand", "~/.claude/skills", "Added by hand|~/.claude/skills"],
      ],
    ],
    ["app", 0, false, [["seeds", ".claude/skills", "Added by hand|.claude/skills"]]],
    ["Plugins", 5, true, [["notes", "acme-skills 1.2.0 · MIT", "acme-skills|1.2.0 · MIT"]]],
    ["Kept in the library", 10, true, [["copy", "Its original is still at ~/.agents/skills/copy", undefined]]],
    ["Found, not in the library", 0, false, [["new one", "~/.agents/skills", undefined]]],
  ]);
  // The app's home folder may lie anywhere.
  expect(groups[3]!.path).toBe("/data/quillmoor/library");
  // The found "Copy" matches the library's "copy" in spite of the capital, and its folder is kept
  // on the row.
  expect(groups[3]!.rows[0]!.original).toBe(`${HOME}/.agents/skills/copy`);
});

test("a found skill is offered once, and not when the library has its folder or its name", () => {
  const items = [linked("linked", { real: "/real/linked" }), skill("copy")];
  // Six candidates go in and one comes out. "Another name" really lies in the folder of "linked",
  // and "Copy" has the name of a library item. The three spellings of "PDF tools" count as one
  // name, and "Same folder" is another way to /a/pdf.
  const rows = importable(
    items,
    [
      found("Another name", "/a/link", { real: "/real/linked" }),
      found("Copy", "/a/copy"),
      found("PDF tools", "/a/pdf"),
      found("pdf-tools", "/b/pdf", { source: "~/.agents/skills" }),
      found("pdf tools", "/c/pdf", { source: "~/.agents/skills" }),
      found("Same folder", "/d/same", { real: "/a/pdf" }),
    ],
    "",
  );
  // The first of several equals is the one offered. `also` names the other source once, though two
  // of the dropped candidates came from it.
  expect(rows.map(({ name, candidate, also }) => [name, candidate.dir, also])).toEqual([
    ["PDF tools", "/a/pdf", ["~/.agents/skills"]],
  ]);
});

test("a search looks in names and descriptions, of found skills too", () => {
  // Flattens the panels in their order, which puts found skills after those of the library.
  const named = (query: string) =>
    shelfGroups(
      [skill("git-flow"), skill("other", { description: "About GIT" }), skill("css")],
      [found("Digits", "/d")],
      query,
    )
      .flatMap(({ rows }) => rows)
      .map(({ name }) => name);
  // Case and outer spaces don't count. "git-flow" matches by name, "other" by its description, and
  // "Digits" because a match may start inside a word.
  expect(named(" Git ")).toEqual(["git-flow", "other", "Digits"]);
  expect(named("nothing")).toEqual([]);
});

test("the used ones of a panel stand by creator, then by their use", () => {
  const groups = shelfGroups(
    [linked("a", { from: "one" }), linked("b", { from: "two" }), linked("c", { from: "two" }), linked("d", {})],
    [found("e", "/e")],
    "",
  );
  const uses = new Map([use("b", 1), use("c", 7), use("d", 9)].map((each) => [each.id, each]));
  // Leaves out "a", which isn't in the set, and drops the panel of found skills altogether, since
  // its only row "e" isn't in the set either.
  const kept = keepGroups(groups, uses, new Set(["b", "c", "d"]));
  // "c" with 7 uses stands before "b" with 1, both by "two". "d" has 9 but no `from`, so it still
  // follows them: use orders rows only within a creator.
  expect(kept.map(({ rows }) => rows.map(({ key }) => key))).toEqual([["c", "b", "d"]]);
  // `uses` also counts "b", which is a different id from the item "B", so that item is unused.
  const split = splitUsage([skill("B"), skill("a"), skill("c"), skill("d")], uses, {
    claudeOff: ["a"],
    claudeOwn: ["B"],
  });
  // The used ones go from 9 uses to 7. The unused come out as "a", "B", though they were given the
  // other way round and a capital comes first by character code. Being in `claudeOwn` leaves "B"
  // on.
  expect([split.used, split.unused].map((each) => each.map(({ item, on }) => [item.id, on]))).toEqual([
    [
      ["d", true],
      ["c", true],
    ],
    [
      ["a", false],
      ["B", true],
    ],
  ]);
  // What Claude finds by itself can't be turned off, so nothing is saved by that.
  expect(dustOf(split.unused, new Set())).toEqual({ ids: [], saves: 0 });
});

// Home itself reads "~/", and a folder near it is shown in full. A deeper one keeps its last two
// parts after "…", and a path outside home stays as it is.
test.each([
  [HOME, "~/"],
  [`${HOME}/.claude/skills`, "~/.claude/skills"],
  [`${APP}/.claude/skills`, "~/…/.claude/skills"],
  ["/opt/skills", "/opt/skills"],
])("%s reads %s", (path, short) => {
  expect(shortPath(path)).toBe(short);
});

test("what a plugin says of itself is a name and a version", () => {
  // The version moves into the detail, in front of the licence.
  expect(creatorOf("acme-skills 1.2.0", "MIT")).toEqual({ name: "acme-skills", detail: "1.2.0 · MIT" });
  // A space alone doesn't split the text: "skills" is no version, so all of it remains the name.
  expect(creatorOf("acme skills")).toEqual({ name: "acme skills", detail: "" });
});

test("an item is the same book everywhere", () => {
  // Fixed expectations on purpose: a change to how a name picks its colour would recolour items
  // people already know by sight, and fails here.
  expect(["abc", "Release"].map(spineColour)).toEqual(["#c9a21e", "#c9c5d8"]);
  // The two rules below differ in `mode` alone, so the mode is what moves the item from "shelf" to
  // "box".
  const rule = { id: "a", when: "", strength: "soft" } as const;
  expect(tierOf([{ ...rule, mode: "step" }], "a")).toBe("shelf");
  expect(tierOf([{ ...rule, mode: "off" }], "a")).toBe("box");
});
