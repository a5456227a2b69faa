/*
 * Connects the window's library channels to the skills of this computer. Folders, names and scopes
 * pass through small converters first, so a value of the wrong kind becomes an empty one, or
 * cleanScope refuses it before a removal is planned. The lines of an install are pushed to the
 * window as they come, apart from the request's own answer.
 */
import type { Handlers, Push } from "../../../bridge/table";
import { isRecord } from "../../../shared/clean";
import type { SkillRemovalPlan } from "../../../shared/library/skills";
import { isFolder } from "../../base/files";
import type { UseLog } from "../useLog";
import type { Skills } from ".";
import { cleanScope } from "./removal";

/** The library as the window lists it, and what is done there with the skills of this computer. */
export function skillsRequests({ skills, log, push }: { skills: Skills; log: UseLog; push: Push }): Handlers {
  return {
    "library:list": async () => {
      // Both are read at the same time; if either fails, so does the whole request.
      const [items, { tally }] = await Promise.all([skills.items(), log.read()]);
      return { items, usage: tally.byProgram() };
    },
    "library:remove": (_, id) => skills.remove(id),
    "library:sources": (_, folder) => skills.sources(folderOf(folder)),
    "library:import": (_, folder, dirs) => skills.import(folderOf(folder), texts(dirs)),
    "library:original-diff": (_, id, dir) => skills.originalDiff(id, dir),
    "library:use-original": (_, id, dir, anyway) => skills.linkOriginal(String(id), String(dir), anyway === true),
    "library:refresh-logo": (_, id) => skills.refreshLogo(id),
    "library:install-list": (_, repository) => skills.offered(trimmed(repository)),
    "library:install": (_, repository, names) =>
      skills.install(trimmed(repository), texts(names), (line) => push("library-install-log", line)),
    "library:places": (_, folder) => skills.places(folderOf(folder)),
    "library:link": (_, id, target, on, folder) => skills.link(String(id), String(target), !!on, folderOf(folder)),
    "library:skill-removal-plan": (_, id, scope) => skills.removalPlan(String(id), cleanScope(scope)),
    "library:skill-removal": (_, id, scope, shown) =>
      skills.applyRemoval(String(id), cleanScope(scope), cleanPlan(shown)),
    "library:delete-plan": (_, id) => skills.deletePlan(id),
    "library:delete": (_, id, anyway) => skills.delete(String(id), !!anyway),
  };
}

/**
 * A text that is no folder counts as none given and doesn't stop the request.
 */
const folderOf = (value: unknown): string | undefined =>
  typeof value === "string" && isFolder(value) ? value : undefined;
const trimmed = (value: unknown): string => (typeof value === "string" ? value.trim() : "");
/**
 * Entries become text one by one: [1, null] gives "1" and "null".
 */
const texts = (value: unknown): string[] => (Array.isArray(value) ? value.map(String) : []);

/** It is only compared with what the folders ask for now. */
const cleanPlan = (value: unknown): SkillRemovalPlan => {
  // The fields of a step stay unchecked, as applySkillRemoval carries out its own fresh steps and
  // takes only action and dir from these to compare. A dropped entry therefore leads to a refusal,
  // unless the rest still matches.
  const steps = isRecord(value) && Array.isArray(value.steps) ? value.steps.filter(isRecord) : [];
  return { steps: steps as unknown as SkillRemovalPlan["steps"], left: [] };
};
