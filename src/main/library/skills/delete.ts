// Deletes a skill with its folder and all links that lead to it. Only folders that surely are skills go.
import { lstat, readdir, realpath, rm, unlink } from "node:fs/promises";
import { dirname, join, relative } from "node:path";
import type { LibraryText, SkillPlace } from "../../../shared/library/items";
import type { SkillDeletePlan } from "../../../shared/library/skills";
import { Refusal } from "../../../shared/refusal";
import { isFile } from "../../base/files";
import { git } from "../../git/git";
import { unhideOwn } from "../../git/hiddenOwn";
import { SKILL } from "../skillFiles";

/** Every folder that a program reads skills from. */
export const skillRoots = (home: string, projects: readonly string[]): string[] => [
  ...[".claude", ".agents", ".gemini", ".gemini/antigravity", ".gemini/antigravity-cli", ".gemini/config"].map((way) =>
    join(home, way, "skills"),
  ),
  ...projects.flatMap((project) => [join(project, ".claude", "skills"), join(project, ".agents", "skills")]),
];

interface DeleteFacts {
  roots: readonly string[];
  /** How many rules of all playbooks name it. */
  rules: number;
  bytes?: number;
}

/**
 * Only looks, and changes nothing on disk. The plan comes back refused, or empty when the folder
 * is already gone, or with the one real folder and the links to it.
 */
export async function planDelete(item: LibraryText, { roots, rules, bytes }: DeleteFacts): Promise<SkillDeletePlan> {
  const { id, name, place } = item;
  const nothing: SkillDeletePlan = { id, name, files: [], links: [], rules, tracked: false };
  const refuse = (refused: string): SkillDeletePlan => ({ ...nothing, refused });
  if (!place) return refuse("It is kept in the library itself: remove it from the library to delete it.");
  if (place.kind === "plugin") {
    return refuse("Claude manages the skills of its plugins, so they can only be removed from the library.");
  }
  // From here on resolved paths are compared. A folder that is gone gives an empty plan that isn't
  // refused, so carrying it out succeeds and the caller can still drop the library's entry.
  const folder = await realpath(place.real).catch(() => undefined);
  if (!folder) return nothing;
  const links = await linksTo(folder, roots);
  // A root may itself be a link, so the roots are resolved as well before the folder's parent is
  // looked for among them. A root that doesn't exist becomes undefined and matches nothing.
  const known = await Promise.all(roots.map((root) => realpath(root).catch(() => undefined)));
  if (!known.includes(dirname(folder))) {
    if (links.length === 0) return refuse("It is not in a skills folder the app knows, so nothing was deleted.");
    // Finds .git as a folder and also as the plain file that a git worktree has.
    if (await lstat(join(folder, ".git")).catch(() => undefined)) {
      return refuse(
        "It is a git repository outside the skills folders, so it is not deleted: remove it from the library instead.",
      );
    }
  }
  if (!isFile(join(folder, SKILL))) return refuse("The folder holds no SKILL.md, so it is not deleted.");
  return { ...nothing, files: [{ path: folder, bytes }], links, tracked: await isTracked(place, folder) };
}

/** The links directly inside the roots that lead to a folder. */
async function linksTo(folder: string, roots: readonly string[]): Promise<string[]> {
  const found = roots.map(async (root) => {
    const entries = await readdir(root, { withFileTypes: true }).catch(() => []);
    const links = entries.filter((entry) => entry.isSymbolicLink()).map(({ name }) => join(root, name));
    // Follows a chain of links to its end. A broken link gives undefined, which equals no folder
    // but keeps its position, so that the indexes still fit the links.
    const targets = await Promise.all(links.map((link) => realpath(link).catch(() => undefined)));
    return links.filter((_, at) => targets[at] === folder);
  });
  // If the home folder is also a project, its .claude/skills is among the roots twice, and so is
  // each link found there.
  return [...new Set((await Promise.all(found)).flat())];
}

async function isTracked({ kind, project }: SkillPlace, folder: string): Promise<boolean> {
  if (kind !== "project" || !project) return false;
  // The folder is a resolved path, so the project must be one too, or the relative path between
  // them would be wrong.
  const top = await realpath(project).catch(() => project);
  // With literal, characters such as * or [ in a folder's name are no pattern. An error from git
  // counts as untracked.
  const files = await git(top, "ls-files", "--", `:(literal)${relative(top, folder)}`).catch(() => "");
  return files !== "";
}

/** Deletes what a plan names; the library's own entry is its caller's. */
export async function carryOutDelete(plan: SkillDeletePlan, anyway: boolean): Promise<void> {
  // Confirming lifts this check only: a refused plan stays refused whatever was confirmed.
  if (plan.tracked && !anyway) throw new Refusal("Git tracks this skill: confirm again to delete it.");
  if (plan.refused) throw new Refusal(plan.refused);
  for (const link of plan.links) {
    const entry = await lstat(link).catch(() => undefined);
    // Something else may have taken the link's path since the plan was made, and that must stay.
    if (!entry?.isSymbolicLink()) continue;
    await unlink(link);
    await unhideOwn(link).catch((error) => console.error("library:", error));
  }
  // The folder goes last: a link that can't be removed throws above, while the skill is still
  // whole.
  for (const { path } of plan.files) await rm(path, { recursive: true, force: true });
}
