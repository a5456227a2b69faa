// Agents' names: short, typeable, and each of one agent in its project.
import type { AgentRecord } from "../../../shared/agents";
import { above, hasFinished } from "../../../shared/crew";
import { Refusal } from "../../../shared/refusal";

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

export type Names = ReturnType<typeof createNames>;

/** The name is that of its branch and folder, too: whoever got it might delete work that nobody has merged. */
const keepsName = (agent: AgentRecord): boolean => !hasFinished(agent) || agent.branch !== null;

/**
 * `taken` tells whether an earlier agent left a branch or a folder of that name. `forget` drops the record of a subagent
 * of whose work nothing is left.
 */
export function createNames(
  agents: () => readonly AgentRecord[],
  taken: (project: string, name: string) => Promise<boolean>,
  forget: (finished: AgentRecord) => Promise<unknown>,
) {
  const reserved = new Map<string, Set<string>>();
  const reservedIn = (project: string) => {
    const names = reserved.get(project) ?? new Set();
    reserved.set(project, names);
    return names;
  };
  const holders = (project: string) => agents().filter((one) => one.repoPath === project && keepsName(one));
  const inUse = (project: string) => [...reservedIn(project), ...holders(project).map(({ name }) => name)];

  /** Who has finished gives its name back once its branch and folder are gone. */
  async function giveBack(finished: AgentRecord): Promise<void> {
    const { id, repoPath, name, branch } = finished;
    // They go from the list with it.
    const isNeeded = agents().some((one) => keepsName(one) && above(agents(), one.id).some((each) => each.id === id));
    // Its place has the name that it was hired with.
    if (isNeeded || (await taken(repoPath, branch?.replace(/^qm\//, "") ?? name))) {
      throw new Refusal(`The work of the subagent ${name}, which has finished, is still here. Pick another name.`);
    }
    await forget(finished);
  }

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
    /** Gives `use` a name that nobody else gets until it has ended: the wanted one, else the next free one. */
    async reserve<T>(project: string, wanted: string | undefined, use: (name: string) => Promise<T>) {
      let name: string;
      if (wanted) {
        const finished = holders(project).find((one) => hasFinished(one) && one.name === cleanName(wanted));
        if (finished) await giveBack(finished);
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
