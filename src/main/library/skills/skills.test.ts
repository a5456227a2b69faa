/*
 * Runs the object that createSkills builds against real files in a temporary folder: a home, a git
 * repository as the project, and a library. The installer, the network and the change notice are
 * plain functions over the variables below, so a test steers an answer by assigning one of them.
 * Tests of links and deletion take a snapshot of the tree, act, and compare: "+" marks a path that
 * came, "-" one that went, "~" one that changed. A change beside the expected ones thus fails the
 * test too.
 */
import { linkSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { setTimeout as pause } from "node:timers/promises";
import { beforeEach, expect, it, vi } from "vitest";
import type { PlaybookRule } from "../../../shared/library/playbook";
import { newRepo, removeTempFolders } from "../../git/fixture";
import { createLibrary } from "../store";
import { createSkills, type Skills } from ".";
import { changes, everythingIn, skillText, tempFolder, write } from "./fixture";
import type { InstalledSkill } from "./installer";

let top: string;
let skills: Skills;
let installed: InstalledSkill[];
let changed: number;
let asked: string[];
/**
 * A function and not a value, as the body of a Response can be read just once and each request
 * needs a fresh one.
 */
let picture: () => Response;
const at = (path: string) => join(top, path);
const rule: PlaybookRule = { id: "orders", mode: "always", when: "", strength: "soft" };
const PNG = Buffer.concat([Buffer.from("89504e470d0a1a0a", "hex"), Buffer.alloc(20)]);

beforeEach(() => {
  top = tempFolder();
  const shop = newRepo(at("shop"));
  // Committed and not merely written, so that git tracks the skill and its deletion asks for the
  // second confirmation.
  shop.commit("Begin", { ".claude/skills/orders/SKILL.md": skillText("orders") });
  write(top, { "home/.claude/skills/pdf/SKILL.md": skillText("pdf"), "home/.claude/skills/pdf/data": "x".repeat(500) });
  [installed, changed, asked] = [[], 0, []];
  // The content type carries a parameter, which must not end up in the data URL of a logo.
  picture = () => new Response(PNG, { headers: { "content-type": "image/png; charset=x" } });
  skills = createSkills({
    library: createLibrary(at("library")),
    // The rule for orders is returned for the shop and for any other argument, which makes the 2
    // rules in its deletion plan; the one for pdf must not count there.
    rules: (project) => (project === at("shop") ? [rule, { ...rule, id: "pdf" }] : [rule]),
    home: at("home"),
    projects: () => [at("shop")],
    logins: () => [{ name: "This computer", dir: at("home/.claude") }],
    runInstaller: async () => ({ code: 0, stdout: JSON.stringify(installed), stderr: "" }),
    onChange: () => void changed++,
    fetch: async (address) => {
      asked.push(String(address));
      return picture();
    },
  });
  // Vitest calls a function returned from beforeEach once the test is over.
  return removeTempFolders;
});

/** Of the library's own bookkeeping only what lies among the skills. */
const changesSince = (before: Record<string, string>) =>
  changes(before, everythingIn(top)).filter((path) => !/library(\/[^/]+\.json|\/logos.*|\/skills)?$/.test(path));
/**
 * Asks for the whole list again on each call, so what was measured or fetched in the background
 * since then shows up.
 */
const item = async (id: string) => (await skills.items()).find((one) => one.id === id)!;

it("takes a skill in and out of the library, with the links made to it, and its folder stays", async () => {
  const before = everythingIn(top);
  const { added } = await skills.import(at("shop"), [at("home/.claude/skills/pdf"), at("shop/.claude/skills/orders")]);
  expect(added).toEqual(["pdf", "orders"]);
  // A scan says "this project's" for the project shown; the library's item names the project,
  // which holds whichever one is open.
  expect((await item("orders")).place!.label).toBe("shop's .claude/skills");
  await skills.link("pdf", "project", true, at("shop"));
  // Without a project, "project" names no target.
  await expect(skills.link("pdf", "project", true)).rejects.toThrow("Not a place skills can be linked into.");
  const { skills: states, projects } = await skills.places(at("shop"));
  // The home folder holds the real pdf folder under that name, no link, hence "copy"; the project
  // got a link to the library's entry.
  expect(states.find(({ id }) => id === "pdf")!.states).toMatchObject({ claude: "copy", project: "linked" });
  expect(projects).toMatchObject([{ name: "shop", path: at("shop") }]);

  for (const id of added) await skills.remove(id);
  // Removing takes the link out of the project, but the two folders that were made to hold it stay
  // behind, empty.
  expect(changesSince(before)).toEqual(["+shop/.agents", "+shop/.agents/skills"]);
});

it("exchanges a copy for the original that was found, and for nothing else", async () => {
  write(top, {
    "library/skills/pdf/SKILL.md": skillText("pdf", "Changed here"),
    "elsewhere/SKILL.md": skillText("pdf"),
  });
  const original = at("home/.claude/skills/pdf");
  // An unlisted folder, the right one spelled with a trailing slash, and the library's own copy:
  // the path has to be exactly one that the scan gave.
  for (const dir of [at("elsewhere"), `${original}/`, at("library/skills/pdf")]) {
    await expect(skills.linkOriginal("pdf", dir, true)).rejects.toThrow("That folder is not a skill the app found.");
  }
  // The original also has a file named data that the copy lacks. It is not listed: what counts is
  // what the exchange would lose from the copy.
  expect(await skills.originalDiff("pdf", original)).toEqual(["SKILL.md"]);
  await expect(skills.linkOriginal("pdf", original, false)).rejects.toThrow("SKILL.md is not in the original");
  const before = everythingIn(top);
  expect((await skills.linkOriginal("pdf", original, true)).place).toMatchObject({ real: original });
  // The folder turned into a link, and the snapshot does not look through links, so no file below
  // it is listed as new.
  expect(changesSince(before)).toEqual(["-library/skills/pdf/SKILL.md", "~library/skills/pdf"]);
});

it("deletes a skill's folder with all links to it, once more confirmed when git tracks it", async () => {
  await skills.import(undefined, [at("shop/.claude/skills/orders")]);
  await skills.link("orders", "claude", true);
  // This link leads straight to the original and not by way of the library's entry. It must go as
  // well, or it would lead nowhere after the deletion.
  write(top, { "shop/.agents/skills/same": { to: at("shop/.claude/skills/orders") } });
  const before = everythingIn(top);
  expect(await skills.deletePlan("orders")).toMatchObject({
    files: [{ path: at("shop/.claude/skills/orders") }],
    links: [at("home/.claude/skills/orders"), at("shop/.agents/skills/same")],
    rules: 2,
    tracked: true,
  });
  await expect(skills.delete("orders", false)).rejects.toThrow("Git tracks this skill: confirm again to delete it.");
  expect(changesSince(before)).toEqual([]);
  await skills.delete("orders", true);
  expect(changesSince(before)).toEqual([
    "-home/.claude/skills/orders",
    "-library/skills/orders",
    "-shop/.agents/skills/same",
    "-shop/.claude/skills/orders",
    "-shop/.claude/skills/orders/SKILL.md",
  ]);
});

it("deletes no folder that may be more than a skill", async () => {
  write(top, {
    "library/skills/mine/SKILL.md": skillText("mine"),
    "dev/tool/SKILL.md": skillText("tool"),
    "dev/tool/.git/HEAD": "",
    "home/.claude/skills/tool": { to: at("dev/tool") },
    "dev/lone/SKILL.md": skillText("lone"),
    "home/.claude/skills/lone": { to: at("dev/lone") },
  });
  await skills.import(
    undefined,
    ["tool", "lone", "pdf"].map((name) => at(`home/.claude/skills/${name}`)),
  );
  // Removes the link and not the folder behind it: dev/lone still exists, but no skills folder
  // leads to it now.
  rmSync(at("home/.claude/skills/lone"));
  rmSync(at("home/.claude/skills/pdf/SKILL.md"));
  const before = everythingIn(top);
  const refusals = {
    mine: "It is kept in the library itself: remove it from the library to delete it.",
    tool: "It is a git repository outside the skills folders, so it is not deleted: remove it from the library instead.",
    lone: "It is not in a skills folder the app knows, so nothing was deleted.",
    pdf: "The folder holds no SKILL.md, so it is not deleted.",
  };
  // The plan reports the refusal as a value, while the deletion throws the same words, even when
  // it is confirmed.
  for (const [id, refusal] of Object.entries(refusals)) {
    expect((await skills.deletePlan(id)).refused).toBe(refusal);
    await expect(skills.delete(id, true)).rejects.toThrow(refusal);
  }
  await expect(skills.deletePlan("nothing")).rejects.toThrow("nothing is not a skill in the library.");
  expect(changesSince(before)).toEqual([]);

  // Once its folder is gone, only the library's own entry is left to delete.
  rmSync(at("home/.claude/skills/pdf"), { recursive: true });
  // No confirmation is needed here, as there are no files left to lose.
  expect(await skills.delete("pdf", false)).toMatchObject({ files: [], links: [] });
  // The test itself removed the original since the snapshot, so the comparison is narrowed to the
  // library.
  expect(changesSince(before).filter((path) => path.startsWith("-library"))).toEqual(["-library/skills/pdf"]);
});

it("measures skills behind the window's back, and tells of all sizes at once", async () => {
  // A second name for the same 500 bytes, which must be counted once.
  linkSync(at("home/.claude/skills/pdf/data"), at("home/.claude/skills/pdf/same"));
  // Leads to a folder that contains this very skill: following it would count foreign files and
  // come round again.
  write(top, { "home/.claude/skills/pdf/all": { to: top } });
  await skills.import(undefined, [at("home/.claude/skills/pdf"), at("shop/.claude/skills/orders")]);
  expect((await item("pdf")).size).toBeUndefined();
  // Two skills were measured, yet there is one notice for both.
  await vi.waitFor(() => expect(changed).toBe(1));
  expect((await item("pdf")).size!.bytes).toBe(500 + skillText("pdf").length);
  write(top, { "shop/.claude/skills/more/SKILL.md": skillText("more") });
  // Leaves time for a second notice that should not come: a new folder in the project is no skill
  // of the library yet.
  await pause(20);
  expect(changed).toBe(1);
  await skills.import(undefined, [at("shop/.claude/skills/more")]);
  await skills.items();
  await vi.waitFor(async () => expect((await item("more")).size).toBeDefined());
});

it("installs skills and takes them into the library with the face of their makers", async () => {
  // The note is dated a second ahead, so that the files written along with it do not look changed
  // after the installation.
  write(top, {
    "home/.agents/skills/notes/SKILL.md": skillText("notes"),
    "home/.agents/.skill-lock.json": JSON.stringify({
      skills: {
        notes: { source: "acme/x", sourceType: "github", updatedAt: new Date(Date.now() + 1000).toISOString() },
      },
    }),
  });
  installed = [{ name: "notes", path: at("home/.agents/skills/notes") }];
  picture = () => new Response("GIF89a", { headers: { "content-type": "image/gif" } });
  expect(await skills.install("acme/x", ["notes"], () => {})).toEqual({
    names: ["notes"],
    added: ["notes"],
    skipped: [],
  });
  await vi.waitFor(() => expect(asked).toEqual(["https://github.com/acme.png?size=64"]));
  // The GIF is not kept as a logo; an entry ending in .none stands in its place. refreshLogo asks
  // again in spite of it.
  await vi.waitFor(() => expect(Object.keys(everythingIn(at("library/logos")))).toEqual(["notes.none"]));
  picture = () => new Response(PNG, { headers: { "content-type": "image/png; charset=x" } });
  await skills.refreshLogo("notes");
  expect((await item("notes")).logo).toBe(`data:image/png;base64,${PNG.toString("base64")}`);
  // After an answer of 200,001 zero bytes, the skill must still have a logo.
  picture = () => new Response(Buffer.alloc(200_001), { headers: { "content-type": "image/png" } });
  await skills.refreshLogo("notes");
  expect((await item("notes")).logo).toBeDefined();
});

it("installs nothing over a skill that somebody changed", async () => {
  // The note says "Notes" and the folder is called "notes": they have to be matched without regard
  // to case.
  const note = (updatedAt: Date) => JSON.stringify({ skills: { Notes: { source: "acme/x", updatedAt } } });
  const lock = at("home/.agents/.skill-lock.json");
  write(top, { "home/.agents/skills/notes/SKILL.md": skillText("notes"), "home/.agents/.skill-lock.json": "" });
  const install = () => skills.install("acme/x", ["Notes"], () => {});
  // An empty lock file has no note of an installation, so the folder counts as somebody's own
  // work.
  await expect(install()).rejects.toThrow("Notes is in ~/.agents/skills already, and was changed there");
  // Puts the time of the note clearly after that of the files; the pause further down does the
  // reverse for the added file.
  await pause(20);
  writeFileSync(lock, note(new Date()));
  // The installation goes ahead now; names is empty because the installer reports an empty list.
  expect(await install()).toMatchObject({ names: [] });
  await pause(20);
  // The file lies in a subfolder, so looking at the top of the skill's folder would not be enough.
  write(top, { "home/.agents/skills/notes/data/mine.csv": "1,2\n" });
  await expect(install()).rejects.toThrow("was changed there");
});

it("follows a plugin to the folder of its update, and shows its icon", async () => {
  const plugin = (version: string) => ({
    [`plugins/${version}/.claude-plugin/icon.png`]: "",
    [`plugins/${version}/skills/draw/SKILL.md`]: skillText("draw"),
  });
  const list = (version: string) => ({
    "home/.claude/plugins/installed_plugins.json": JSON.stringify({
      plugins: { "art@market": [{ installPath: at(`plugins/${version}`), version }] },
    }),
  });
  write(top, { ...plugin("1"), ...list("1"), "home/.claude/settings.json": '{"enabledPlugins":{"art@market":true}}' });
  await skills.import(undefined, [at("plugins/1/skills/draw")]);
  await skills.followPlugins();
  // The icon file exists but is empty, which gives no logo.
  expect(await item("draw")).toMatchObject({ place: { from: "art 1" }, logo: undefined });
  writeFileSync(at("plugins/1/.claude-plugin/icon.png"), PNG);
  expect((await item("draw")).logo).toBe(`data:image/png;base64,${PNG.toString("base64")}`);
  // The update lies in a folder of its own, and the old one stays, so the link would still work
  // but show version 1.
  write(top, { ...plugin("2"), ...list("2") });
  await skills.followPlugins();
  expect(await item("draw")).toMatchObject({ place: { from: "art 2", real: at("plugins/2/skills/draw") } });
  expect(everythingIn(top)["library/skills/draw"]).toBe(`-> ${at("plugins/2/skills/draw")}`);
  // The icon came from the plugin's folder, with no request to the network.
  expect(asked).toEqual([]);
  await expect(skills.delete("draw", true)).rejects.toThrow("Claude manages the skills of its plugins");
});
