// Takes a skill out of several folders at once. The person is shown what would happen, and only that is done.
import { isRecord } from "../../../shared/clean";
import type { RemovalScope, SkillRemovalPlan, SkillTarget } from "../../../shared/library/skills";
import { Refusal } from "../../../shared/refusal";
import { realFolder } from "../../base/folders";
import { globalTargets, link, linkState, projectTargets, unlink } from "./skillLinks";

export interface LinkPlaces {
  /** The library's folder. */
  root: string;
  /** The person's home folder. */
  home: string;
  /** All projects that the app knows. */
  projects: readonly string[];
}

interface Step {
  action: "link" | "unlink";
  target: SkillTarget;
}

export function cleanScope(value: unknown): RemovalScope {
  const { scope, folder } = isRecord(value) ? value : {};
  if (scope === "project" && typeof folder === "string") return { scope, folder };
  if (scope === "projects" || scope === "global" || scope === "all" || scope === "keep-global") return { scope };
  throw new Refusal("Choose what to remove.");
}

/** All folders that the library's skills can be linked into. */
export const allTargets = ({ home, projects }: LinkPlaces): SkillTarget[] => [
  ...globalTargets(home),
  ...projects.flatMap(projectTargets),
];

async function look(places: LinkPlaces, id: string, scope: RemovalScope): Promise<{ steps: Step[]; left: string[] }> {
  const { root, home, projects } = places;
  const steps: Step[] = [];
  const left: string[] = [];
  if (scope.scope === "keep-global") {
    for (const target of globalTargets(home)) {
      const state = await linkState(root, id, target);
      if (state === "none" && target.present) steps.push({ action: "link", target });
      if (state === "copy") left.push(target.dir);
    }
  }
  for (const target of covered(scope, home, projects)) {
    const state = await linkState(root, id, target);
    if (state === "linked") steps.push({ action: "unlink", target });
    if (state === "copy") left.push(target.dir);
  }
  return { steps, left };
}

/** The folders that a scope takes links from. */
function covered(scope: RemovalScope, home: string, projects: readonly string[]): SkillTarget[] {
  const inProjects = projects.flatMap(projectTargets);
  switch (scope.scope) {
    case "project":
      if (!projects.includes(scope.folder)) throw new Refusal("That is not a project the app knows.");
      return projectTargets(scope.folder);
    case "projects":
      return inProjects;
    case "global":
      return globalTargets(home);
    case "all":
      return [...globalTargets(home), ...inProjects];
    case "keep-global": {
      // Who opened the home folder as a project has the programs' own folder there.
      const kept = globalTargets(home).map(({ dir }) => realFolder(dir));
      return inProjects.filter(({ dir }) => !kept.includes(realFolder(dir)));
    }
  }
}

export async function planSkillRemoval(places: LinkPlaces, id: string, scope: RemovalScope): Promise<SkillRemovalPlan> {
  const { steps, left } = await look(places, id, scope);
  return {
    steps: steps.map(({ action, target: { id, dir, label } }) => ({ action, target: id, dir, label })),
    left,
  };
}

/** Carries out what was shown, if the folders still ask for just that. */
export async function applySkillRemoval(
  places: LinkPlaces,
  id: string,
  scope: RemovalScope,
  shown: SkillRemovalPlan,
): Promise<void> {
  const { steps } = await look(places, id, scope);
  const keys = (all: readonly { action: string; dir: string }[]) => all.map(({ action, dir }) => `${action}:${dir}`);
  const now = keys(steps.map(({ action, target: { dir } }) => ({ action, dir })));
  if (JSON.stringify(now) !== JSON.stringify(keys(shown.steps))) {
    throw new Refusal("The folders changed since you were shown them. Look again.");
  }
  for (const { action, target } of steps) await (action === "link" ? link : unlink)(places.root, id, target);
}
