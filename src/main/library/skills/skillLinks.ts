// The library's skills in the folders that other programs read skills from: links to the library's own entry, so that a
// skill is edited once. Nothing else in those folders is ever touched.
import type { Dirent } from "node:fs";
import { mkdir, readdir, readlink, realpath, symlink, unlink as unlinkFile } from "node:fs/promises";
import { dirname, join, resolve } from "node:path";
import { isItemId } from "../../../shared/library/items";
import type { LinkState, SkillTarget } from "../../../shared/library/skills";
import { Refusal } from "../../../shared/refusal";
import { isFile, isFolder } from "../../base/files";
import { realFolder } from "../../base/folders";
import { hideOwn, unhideOwn } from "../../git/hiddenOwn";

/** The folders of the person's programs. */
export function globalTargets(home: string): SkillTarget[] {
  const target = (id: SkillTarget["id"], label: string, ...program: string[]) => {
    const folder = join(home, ...program);
    return { id, label, dir: join(folder, "skills"), present: isFolder(folder) };
  };
  return [
    target("claude", "Claude (outside the app)", ".claude"),
    target("agy-cli", "Antigravity CLI", ".gemini", "antigravity-cli"),
    target("agy-app", "Antigravity app", ".gemini", "config"),
  ];
}

export function projectTargets(project: string): SkillTarget[] {
  const present = isFolder(project);
  return [
    { id: "project-claude", label: "This project (Claude Code)", dir: join(project, ".claude", "skills"), present },
    { id: "project", label: "This project (Antigravity)", dir: join(project, ".agents", "skills"), present },
  ];
}

const isInProject = ({ id }: SkillTarget) => id === "project-claude" || id === "project";

/** A skill's own entry in the library. */
function entryOf(root: string, id: string): string {
  if (!isItemId(id)) throw new Refusal(`Not a library skill: ${id}`);
  return join(root, "skills", id);
}

/** What a target holds under each of these names; its folder is listed once for all of them. */
export async function linkStates(root: string, ids: readonly string[], target: SkillTarget): Promise<LinkState[]> {
  const found = await readdir(target.dir, { withFileTypes: true }).catch(() => [] as Dirent[]);
  const entries = new Map(found.map((entry) => [entry.name, entry]));
  const folder = realFolder(target.dir);
  // Who linked the whole folder to the library has its own entries there, which are no links to it.
  const isLibrary = folder === realFolder(join(root, "skills"));
  return Promise.all(
    ids.map(async (id) => {
      const entry = entryOf(root, id);
      const there = entries.get(id);
      // The library's own link may lead to a skill there, whose folder has another name: "Code Review", for one.
      if (!there)
        return found.length > 0 && dirname(await realpath(entry).catch(() => "")) === folder ? "copy" : "none";
      return !isLibrary && there.isSymbolicLink() && (await leadsTo(entry, join(target.dir, id))) ? "linked" : "copy";
    }),
  );
}

export const linkState = async (root: string, id: string, target: SkillTarget): Promise<LinkState> =>
  (await linkStates(root, [id], target))[0]!;

/** Whether a link was made to the library's entry, which may be gone by now. */
async function isMadeTo(entry: string, link: string): Promise<boolean> {
  const to = await readlink(link).catch(() => undefined);
  return to !== undefined && resolve(link, "..", to) === entry;
}

async function leadsTo(entry: string, link: string): Promise<boolean> {
  if (await isMadeTo(entry, link)) return true;
  const [real, wanted] = await Promise.all([link, entry].map((path) => realpath(path).catch(() => undefined)));
  return real !== undefined && real === wanted;
}

export async function link(root: string, id: string, target: SkillTarget): Promise<void> {
  const entry = entryOf(root, id);
  const state = await linkState(root, id, target);
  if (state === "linked") return;
  if (state === "copy") throw new Refusal(`${id} is already in ${target.dir}: a copy there is left as it is.`);
  if (!isFile(join(entry, "SKILL.md"))) throw new Refusal(`${id} is not in the library.`);
  const path = join(target.dir, id);
  await mkdir(target.dir, { recursive: true });
  if (isInProject(target)) await hideOwn(path);
  await symlink(entry, path, "dir");
}

/** Takes the link away; whatever else has that name stays. */
export async function unlink(root: string, id: string, target: SkillTarget): Promise<void> {
  if ((await linkState(root, id, target)) === "linked") await takeAway(id, target);
}

async function takeAway(id: string, target: SkillTarget): Promise<void> {
  const path = join(target.dir, id);
  await unlinkFile(path);
  // The link is gone either way.
  if (isInProject(target)) await unhideOwn(path).catch((error) => console.error("library:", error));
}

/**
 * For a skill that leaves the library: nobody could clear the links to its entry later. What reaches the same folder by
 * another way was made by somebody else, and stays.
 */
export async function unlinkEntry(root: string, id: string, targets: readonly SkillTarget[]): Promise<void> {
  const entry = entryOf(root, id);
  for (const target of targets) if (await isMadeTo(entry, join(target.dir, id))) await takeAway(id, target);
}
