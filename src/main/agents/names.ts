// Agents' names: short, typeable, and each of one agent in its project.
import { Refusal } from "../../shared/refusal";
import type { Records } from "./records";

export const NAMES = ["bob", "ada", "max", "ivy", "leo", "mia", "sam", "zoe", "finn", "ruby", "hugo", "nora"];
const MAX_NAME = 20;

export function cleanName(raw: unknown): string {
  return String(raw ?? "")
    .trim()
    .toLowerCase()
    .replace(/[^a-z0-9-]/g, "")
    .slice(0, MAX_NAME);
}

export function checkName(raw: unknown, others: readonly string[]): string {
  const name = cleanName(raw);
  if (!name) throw new Refusal("Give the agent a name (letters, digits and dashes).");
  if (others.includes(name)) throw new Refusal(`There is already an agent named ${name}.`);
  return name;
}

export interface Names {
  /** Gives `use` a name that nobody else gets until it has ended: the wanted one, else the next free one. */
  reserve<T>(project: string, wanted: string | undefined, use: (name: string) => Promise<T>): Promise<T>;
}

/** `taken` tells whether an earlier agent left a branch or a folder of that name. */
export function createNames(
  records: Pick<Records, "all">,
  taken: (project: string, name: string) => Promise<boolean>,
): Names {
  const reserved = new Map<string, Set<string>>();
  const reservedIn = (project: string) => {
    const names = reserved.get(project) ?? new Set();
    reserved.set(project, names);
    return names;
  };
  const inUse = (project: string) => [
    ...reservedIn(project),
    ...records
      .all()
      .filter(({ repoPath }) => repoPath === project)
      .map(({ name }) => name),
  ];

  async function next(project: string): Promise<string> {
    for (let round = 1; ; round++) {
      for (const first of NAMES) {
        const name = round === 1 ? first : `${first}${round}`;
        if (inUse(project).includes(name)) continue;
        // Held before the first wait: hires made at the same time never meet on one name.
        reservedIn(project).add(name);
        try {
          if (!(await taken(project, name))) return name;
        } catch (error) {
          reservedIn(project).delete(name);
          throw error;
        }
        reservedIn(project).delete(name);
      }
    }
  }

  return {
    async reserve(project, wanted, use) {
      let name: string;
      if (wanted) {
        name = checkName(wanted, inUse(project));
        reservedIn(project).add(name);
      } else name = await next(project);
      try {
        return await use(name);
      } finally {
        reservedIn(project).delete(name);
      }
    },
  };
}
