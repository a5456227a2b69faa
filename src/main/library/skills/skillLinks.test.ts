/*
 * Checks linking, unlinking and planned removals against real folders and a real git repository. A
 * test mostly takes a snapshot of the temporary tree, acts, and compares the tree with the
 * snapshot, so a stray change elsewhere fails it as well. The tree and its places are built anew
 * before each test, and some tests then replace the places with other projects.
 */
import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { beforeEach, expect, it } from "vitest";
import type { RemovalScope, SkillTarget } from "../../../shared/library/skills";
import { newRepo, removeTempFolders, type TestRepo } from "../../git/fixture";
import { shortStatus } from "../../git/repository";
import { changes, everythingIn, skillText, tempFolder, write } from "./fixture";
import { allTargets, applySkillRemoval, cleanScope, type LinkPlaces, planSkillRemoval } from "./removal";
import { globalTargets, link, linkState, projectTargets, unlink, unlinkEntry } from "./skillLinks";

let top: string;
let places: LinkPlaces;
let repo: TestRepo;

beforeEach(() => {
  top = tempFolder();
  repo = newRepo(join(top, "shop"));
  repo.commit("Begin", { "README.md": "shop\n" });
  // An entry with `to` becomes a link. In the library pdf is itself a link to a folder elsewhere,
  // while mine is a real folder, with a separate copy of the same name in the home folder.
  write(top, {
    "home/.claude/settings.json": "{}",
    "home/.claude/skills/mine/SKILL.md": skillText("mine"),
    "home/.gemini/config/x": "",
    "notes/todo.txt": "",
    "elsewhere/pdf/SKILL.md": skillText("pdf"),
    "library/skills/pdf": { to: join(top, "elsewhere/pdf") },
    "library/skills/mine/SKILL.md": skillText("mine"),
  });
  // One project is a git repository, the other a plain folder.
  places = { root: join(top, "library"), home: join(top, "home"), projects: [repo.dir, join(top, "notes")] };
  // Vitest runs a function that beforeEach returns after the test, so this cleans up.
  return removeTempFolders;
});

/**
 * Projects share their target ids and the first match wins, so "project" and "project-claude" mean
 * the shop, which is listed first.
 */
const target = (id: string): SkillTarget => allTargets(places).find((one) => one.id === id)!;
const states = async (id: string) => {
  const found = allTargets(places).map(async (one) => `${one.id} ${await linkState(places.root, id, one)}`);
  return (await Promise.all(found)).filter((state) => !state.endsWith("none"));
};

it("links a skill and takes the link away, and changes nothing else", async () => {
  // In latin1 these letters are not valid UTF-8: code that decoded the file as UTF-8 and wrote it
  // back would damage the line.
  writeFileSync(join(repo.dir, ".git/info/exclude"), Buffer.from("/Grüße\n", "latin1"));
  const before = everythingIn(top);
  // A target that isn't present shows as false. Those of projects are present even before their
  // folders exist.
  expect(allTargets(places).map(({ id, present }) => present && id)).toEqual([
    "claude",
    false,
    "agy-app",
    "project-claude",
    "project",
    "project-claude",
    "project",
  ]);
  // claude comes twice: linking what is already linked must neither fail nor change anything.
  for (const at of [target("claude"), target("project-claude"), target("claude")]) await link(places.root, "pdf", at);
  expect(changes(before, everythingIn(top))).toEqual([
    "+home/.claude/skills/pdf",
    "+shop/.claude",
    "+shop/.claude/skills",
    "+shop/.claude/skills/pdf",
    "~shop/.git/info/exclude",
  ]);
  // The link leads to the library's entry, not to the folder behind that entry.
  expect(everythingIn(top)["home/.claude/skills/pdf"]).toBe(`-> ${join(top, "library/skills/pdf")}`);
  expect(await states("pdf")).toEqual(["claude linked", "project-claude linked"]);

  // This includes targets without a link, where unlink has nothing to do. The exclude file is back
  // as it was; the folders made for the link stay.
  for (const at of allTargets(places)) await unlink(places.root, "pdf", at);
  expect(changes(before, everythingIn(top))).toEqual(["+shop/.claude", "+shop/.claude/skills"]);
});

it("leaves what others have under that name alone", async () => {
  // One link leads nowhere, the other to a different skill. Neither is the library's pdf, so
  // unlink must keep both.
  write(top, {
    "home/.gemini/config/skills/pdf": { to: join(top, "nowhere") },
    "shop/.agents/skills/pdf": { to: join(top, "home/.claude/skills/mine") },
  });
  const before = everythingIn(top);
  const mine = join(top, "home/.claude/skills");
  await expect(link(places.root, "mine", target("claude"))).rejects.toThrow(
    `mine is already in ${mine}: a copy there is left as it is.`,
  );
  for (const at of allTargets(places)) {
    await unlink(places.root, "pdf", at);
    await unlink(places.root, "mine", at);
  }
  // A well-formed id without an entry gets another message than the malformed ones below.
  await expect(link(places.root, "gone", target("claude"))).rejects.toThrow("gone is not in the library.");
  for (const bad of ["Pdf", "../pdf", "a.b"]) {
    await expect(link(places.root, bad, target("claude"))).rejects.toThrow(`Not a library skill: ${bad}`);
  }
  expect(changes(before, everythingIn(top))).toEqual([]);
});

it("keeps a link out of the project's work, in every worktree, but no real folder of that name", async () => {
  const other = join(top, "other [1]");
  // Without --detach git would make a branch named after the folder, and "other [1]" is no valid
  // branch name.
  repo.git("worktree", "add", "-q", "--detach", other);
  places = { ...places, projects: [repo.dir, other] };
  const links = [repo.dir, other].map((folder) => projectTargets(folder)[0]!);
  for (const at of links) await link(places.root, "pdf", at);
  expect([await shortStatus(repo.dir), await shortStatus(other)]).toEqual([[], []]);

  // Worktrees share one exclude file, so taking the link out of the first must not drop the line
  // that the second still needs.
  await unlink(places.root, "pdf", links[0]!);
  expect(await shortStatus(other)).toEqual([]);
  // The second worktree still has its link, so the exclusion must go on hiding a link of this name
  // and yet show a real folder.
  write(repo.dir, { ".claude/skills/pdf/SKILL.md": skillText("pdf") });
  expect(await shortStatus(repo.dir)).toEqual(["?? .claude/"]);
});

it("takes along only the links to its own entry when a skill leaves the library", async () => {
  // This link goes straight to the folder behind the library's entry. It counts as linked, but
  // unlinkEntry must leave it, as it doesn't pass through the entry.
  write(top, { "shop/.agents/skills/pdf": { to: join(top, "elsewhere/pdf") } });
  await link(places.root, "pdf", target("claude"));
  expect(await states("pdf")).toEqual(["claude linked", "project linked"]);
  const before = everythingIn(top);
  await unlinkEntry(places.root, "pdf", allTargets(places));
  expect(changes(before, everythingIn(top))).toEqual(["-home/.claude/skills/pdf"]);
});

/**
 * Cuts off the temporary folder and the slash after it, which leaves for example "unlink
 * shop/.agents/skills".
 */
const short = (steps: { action: string; dir: string }[]) =>
  steps.map(({ action, dir }) => `${action} ${dir.slice(top.length + 1)}`);

it("takes nothing out of the library where a program reads the library's folder itself", async () => {
  // The program's whole skills folder is the library's, so pdf in there is the library's own
  // entry, and unlinking it would take the skill out of the library.
  write(top, { "home/.gemini/config/skills": { to: join(top, "library/skills") } });
  const before = everythingIn(top);
  await unlink(places.root, "pdf", target("agy-app"));
  expect(changes(before, everythingIn(top))).toEqual([]);
});

it("plans a removal for each scope", async () => {
  await link(places.root, "pdf", target("project"));
  await link(places.root, "pdf", target("agy-app"));
  // A real folder is reported as left, whatever its text says.
  write(top, { "notes/.claude/skills/pdf/SKILL.md": "other" });
  const plan = async (scope: RemovalScope) => {
    const { steps, left } = await planSkillRemoval(places, "pdf", scope);
    return [...short(steps), ...left.map((dir) => `leave ${dir.slice(top.length + 1)}`)];
  };
  const inShop = "unlink shop/.agents/skills";
  const inApp = "unlink home/.gemini/config/skills";
  const leave = "leave notes/.claude/skills";
  expect(await plan({ scope: "project", folder: repo.dir })).toEqual([inShop]);
  expect(await plan({ scope: "projects" })).toEqual([inShop, leave]);
  expect(await plan({ scope: "global" })).toEqual([inApp]);
  expect(await plan({ scope: "all" })).toEqual([inApp, inShop, leave]);
  // Only claude needs a new link: agy-app has one already, and the remaining global target isn't
  // present. The project's link goes, the copy in notes stays.
  expect(await plan({ scope: "keep-global" })).toEqual(["link home/.claude/skills", inShop, leave]);
  await expect(plan({ scope: "project", folder: top })).rejects.toThrow("That is not a project the app knows.");
  for (const bad of [{}, null, { scope: "project" }, { scope: "every" }]) {
    expect(() => cleanScope(bad)).toThrow("Choose what to remove.");
  }
});

it("carries out a removal only as it was shown", async () => {
  await link(places.root, "pdf", target("project"));
  const scope = { scope: "keep-global" } as const;
  // Shown are three steps: link claude, link agy-app, unlink the shop's. The link made next leaves
  // only the last two, so the comparison fails before any step is carried out.
  const shown = await planSkillRemoval(places, "pdf", scope);
  await link(places.root, "pdf", target("claude"));
  const before = everythingIn(top);
  await expect(applySkillRemoval(places, "pdf", scope, shown)).rejects.toThrow(
    "The folders changed since you were shown them. Look again.",
  );
  expect(changes(before, everythingIn(top))).toEqual([]);

  await applySkillRemoval(places, "pdf", scope, await planSkillRemoval(places, "pdf", scope));
  expect(await states("pdf")).toEqual(["claude linked", "agy-app linked"]);
});

it("keeps the one global link when the home folder itself is a project", async () => {
  // Now home/.claude/skills is a global target and a project's target at once. The scope must
  // count it as global and not take links from it.
  places = { ...places, projects: [places.home] };
  const scope = { scope: "keep-global" } as const;
  await applySkillRemoval(places, "pdf", scope, await planSkillRemoval(places, "pdf", scope));
  expect(await linkState(places.root, "pdf", globalTargets(places.home)[0]!)).toBe("linked");
});

it("knows a skill again that lies there under another name", async () => {
  // The library's entry leads to a folder whose name differs from the id. Looking only for
  // "code-review" among the program's skills would miss it and report none instead of a copy.
  write(top, {
    "home/.claude/skills/Code Review/SKILL.md": skillText("Code Review"),
    "library/skills/code-review": { to: join(top, "home/.claude/skills/Code Review") },
  });
  expect(await states("code-review")).toEqual(["claude copy"]);
});
