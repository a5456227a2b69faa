/*
 * Checks how skills are found on a computer, imported into the library and matched to what Claude
 * reads by itself. Each test writes a small tree into a temporary folder, lets scanSources read it
 * through the places that computer() describes, and compares the result. Candidates are mostly
 * compared as short lines of name, source and origin, in the order of the scan. Where importing
 * matters, the same candidates go on to importCandidates with a real library, whose ids and
 * records are then checked.
 */
import { join } from "node:path";
import { expect, it } from "vitest";
import { skillsOfClaude } from "../ownSkills";
import { createLibrary } from "../store";
import { changes, everythingIn, skillText, tempFolder, write } from "./fixture";
import { importCandidates, type SourcePlaces, scanSources } from "./sources";

const json = (value: unknown) => JSON.stringify(value);

function computer() {
  const top = tempFolder();
  const at = (path: string) => join(top, path);
  // The shop is listed twice but must be scanned once. The first login has the same folder as the
  // home's own .claude, so its plugins are read twice and have to be joined.
  const places: SourcePlaces = {
    root: at("library"),
    home: at("home"),
    projects: [at("shop"), at("blog"), at("shop")],
    shown: at("shop"),
    logins: [
      { name: "This computer", dir: at("home/.claude") },
      { name: "Work", dir: at("work") },
    ],
  };
  // An absent origin is dropped, so such a line has two parts instead of three.
  const scan = async () => {
    const found = await scanSources(places);
    return found.map(({ name, source, from }) => [name, source, from].filter(Boolean).join(" | "));
  };
  return { top, at, places, scan };
}

it("finds each skill once, by the first place that it was found in", async () => {
  const { top, at, places, scan } = computer();
  // One real pdf folder is reached in three ways: directly, by a link in .claude/skills and by one
  // in the shop. The skill in group/deep lies two levels down, while these folders are read one
  // level deep.
  write(top, {
    "home/.agents/skills/pdf/SKILL.md": skillText("pdf"),
    "home/.agents/skills/own/SKILL.md": "# Own\n\nNo header here\n",
    "home/.agents/skills/odd/SKILL.md": skillText("odd"),
    "home/.agents/.skill-lock.json": json({
      skills: { PDF: { source: "acme/skills", sourceType: "github" }, odd: { source: "./odd", sourceType: "local" } },
    }),
    "home/.claude/skills/pdf": { to: at("home/.agents/skills/pdf") },
    "home/.claude/skills/group/deep/SKILL.md": skillText("too-deep"),
    "home/.gemini/antigravity/skills/agy/SKILL.md": skillText("agy"),
    "shop/.claude/skills/orders/SKILL.md": skillText("orders"),
    "shop/.agents/skills/again": { to: at("home/.agents/skills/pdf") },
    "blog/.agents/skills/posts/SKILL.md": skillText("posts"),
  });
  const before = everythingIn(top);
  // The pdf is listed under .claude/skills, which is scanned first. Its origin is looked up by the
  // real folder in .agents/skills, where the lock file's "PDF" matches in spite of its case.
  expect(await scan()).toEqual([
    "pdf | ~/.claude/skills | github.com/acme/skills",
    "odd | ~/.agents/skills | ./odd",
    "own | ~/.agents/skills",
    "agy | ~/.gemini/antigravity/skills",
    "orders | this project's .claude/skills",
    "posts | blog's .agents/skills",
  ]);
  const [pdf, , own, , orders] = await scanSources(places);
  // The place it was found in and the folder it leads to are kept apart: the first gives the
  // label, the second tells duplicates.
  expect(pdf).toMatchObject({ dir: at("home/.claude/skills/pdf"), real: at("home/.agents/skills/pdf") });
  // Without a header the description comes from the first line of text below the heading.
  expect(own!.description).toBe("No header here");
  expect(orders).toMatchObject({ kind: "project", project: at("shop") });
  expect(changes(before, everythingIn(top))).toEqual([]);
});

it("finds the skills of plugins that are switched on, and joins the logins that have them", async () => {
  const { top, at, places, scan } = computer();
  // The skill lies one level deeper than in the folders above, which PLUGIN_DEPTH has to allow
  // for.
  const plugin = (name: string, manifest: object = {}) => ({
    [`plugins/${name}/.claude-plugin/plugin.json`]: json(manifest),
    [`plugins/${name}/skills/group/${name}-skill/SKILL.md`]: skillText(`${name}-skill`),
  });
  const list = (...names: string[]) =>
    json({
      plugins: Object.fromEntries(
        names.map((name) => [`${name}@market`, [{ installPath: at(`plugins/${name}`), version: "1.2.0" }]]),
      ),
    });
  // The list in a manifest replaces the plugin's own skills folder, so tools gives "one" and not
  // "tools-skill". Both paths of sly lead out of its folder and are ignored, which leaves its
  // usual folder. A value of "yes" does not switch a plugin on, "gone" has no folder, and
  // "nameless" has no manifest.
  write(top, {
    ...plugin("tools", { license: "MIT", skills: ["./more", 3] }),
    "plugins/tools/more/one/SKILL.md": skillText("one"),
    ...plugin("sly", { skills: ["../../shop", "/etc"] }),
    ...plugin("off"),
    "shop/SKILL.md": skillText("stolen"),
    "home/.claude/plugins/installed_plugins.json": list("tools", "sly", "off", "gone"),
    "home/.claude/settings.json": json({
      enabledPlugins: { "tools@market": true, "sly@market": true, "off@market": "yes", "gone@market": true },
    }),
    "work/plugins/installed_plugins.json": list("tools"),
    "work/settings.json": json({ enabledPlugins: { "tools@market": true } }),
    "work/plugins/synced/team/notes/.claude-plugin/plugin.json": json({ name: "notes", version: "3" }),
    "work/plugins/synced/team/notes/skills/note/SKILL.md": skillText("note"),
    "work/plugins/synced/team/nameless/skills/no/SKILL.md": skillText("no"),
  });
  expect(await scan()).toEqual([
    "one | Claude plugin tools | tools 1.2.0",
    "sly-skill | Claude plugin sly | sly 1.2.0",
    "note | Claude plugin notes | notes 3",
  ]);
  const [one] = await scanSources(places);
  // The home's own scan finds it first, without an account; the two logins then give the same key,
  // "tools 1.2.0/one", and add their names in turn.
  expect(one).toMatchObject({ kind: "plugin", license: "MIT", accounts: ["This computer", "Work"] });
});

it("loses only what a broken file lists", async () => {
  const { top, scan } = computer();
  // Two files are cut off, "null" is valid JSON but no object, and the last list has entries of
  // the wrong shape. None of them may stop the scan of the plain folders.
  write(top, {
    "home/.agents/.skill-lock.json": "{",
    "home/.claude/plugins/installed_plugins.json": "[1,",
    "home/.claude/settings.json": "null",
    "work/plugins/installed_plugins.json": json({ plugins: { a: "b", c: [null] } }),
    "home/.agents/skills/pdf/SKILL.md": skillText("pdf"),
  });
  expect(await scan()).toEqual(["pdf | ~/.agents/skills"]);
});

it("tells skills apart that are named in another script", async () => {
  const { top, at, places } = computer();
  write(top, {
    "home/.agents/skills/report/SKILL.md": skillText("Отчёт 2"),
    "home/.agents/skills/сводка/SKILL.md": skillText("Сводка"),
    "home/.agents/skills/заметки/SKILL.md": skillText("Заметки"),
  });
  const library = createLibrary(at("library"));
  const found = await scanSources(places);
  expect(found).toHaveLength(3);
  // The first skill takes its id from its folder, "report". The other two have no Latin letters in
  // name or folder, so both fall back to "item" and the second gets a number.
  expect((await importCandidates(library, found)).added.sort()).toEqual(["item", "item-2", "report"]);
  // Three empty objects demand exactly three skipped skills. Importing the same folders again must
  // not lead to an "item-3".
  const again = { added: [], skipped: [{}, {}, {}] };
  expect(await importCandidates(library, found)).toMatchObject(again);
});

it("knows which of the library's skills Claude finds by itself", async () => {
  const { top, at, places } = computer();
  // The folder, "Sum Up", and the name inside, "Totals", differ, so a match by folder name alone
  // cannot be mistaken for one by id.
  const plugin = (place: string) => ({
    [`${place}/.claude-plugin/plugin.json`]: "{}",
    [`${place}/skills/Sum Up/SKILL.md`]: skillText("Totals"),
  });
  // No version is given, so both plugins have the origin "tools" and their skills are joined into
  // one candidate.
  const installed = (path: string) => json({ plugins: { "tools@market": [{ installPath: at(path) }] } });
  write(top, {
    "home/.claude/skills/pdf/SKILL.md": skillText("Papers"),
    "home/.agents/skills/far/SKILL.md": skillText("far"),
    "shop/.claude/skills/Old Orders/SKILL.md": skillText("Orders"),
    "shop/.claude/skills/new/SKILL.md": skillText("new"),
    "worktree/.claude/skills/Old Orders/SKILL.md": skillText("Orders"),
    ...plugin("plugins/own"),
    ...plugin("plugins/work"),
    "home/.claude/plugins/installed_plugins.json": installed("plugins/own"),
    "home/.claude/settings.json": json({ enabledPlugins: { "tools@market": true } }),
    "work/plugins/installed_plugins.json": installed("plugins/work"),
    "work/settings.json": json({ enabledPlugins: { "tools@market": true } }),
  });
  const library = createLibrary(at("library"));
  await importCandidates(library, await scanSources(places));
  const own = async (...where: [string, string?, string?]) => [...(await skillsOfClaude(library, ...where))].sort();
  // Papers, far, orders, new and totals: the worktree is not among the scanned projects, and the
  // two plugin copies count as one.
  expect(await library.skillIds()).toHaveLength(5);
  // The worktree holds "Old Orders" but not "new", so just the first is found there, though the
  // library's link leads to the shop. Claude does not read .agents/skills, which leaves out "far".
  expect(await own(at("home/.claude"), at("worktree"), at("shop"))).toEqual(["orders", "papers", "totals"]);
  // This login has its own copy of the plugin in another folder, and it must still be recognised
  // as the library's "totals".
  expect(await own(at("work"), at("shop"))).toEqual(["new", "orders", "totals"]);
  expect(await own(at("nowhere"), at("blog"))).toEqual([]);
});

it("imports skills as links, and never offers the library's own", async () => {
  const { top, at, places } = computer();
  // Two separate folders whose names, "PDF tools" and "pdf-tools", come down to the same id, and a
  // link that leads back into the library.
  write(top, {
    "home/.claude/skills/pdf/SKILL.md": skillText("PDF tools"),
    "home/.agents/skills/pdf/SKILL.md": skillText("pdf-tools"),
    "library/skills/mine/SKILL.md": skillText("mine"),
    "home/.claude/skills/mine": { to: at("library/skills/mine") },
  });
  const before = everythingIn(top);
  const found = await scanSources(places);
  expect(found.map(({ name }) => name)).toEqual(["PDF tools", "pdf-tools"]);
  const library = createLibrary(places.root);
  // The first one takes the id, and the second is skipped instead of getting a number.
  expect(await importCandidates(library, found)).toEqual({
    added: ["pdf-tools"],
    skipped: [{ name: "pdf-tools", reason: "already in the library, or not a skill" }],
  });
  // One new path for the skill and no SKILL.md below it: a link was made, nothing was copied.
  expect(changes(before, everythingIn(top))).toEqual(["+library/records.json", "+library/skills/pdf-tools"]);
  expect((await library.get("pdf-tools"))!.place).toEqual({
    kind: "global",
    real: at("home/.claude/skills/pdf"),
    label: "~/.claude/skills",
  });
});
