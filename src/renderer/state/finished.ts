// Which agents finished while nobody looked, and the marks that come of it. A reload forgets everything.
import { type AgentActivity, isResting } from "../../shared/agents";

export type Mark = "need" | "done";

const rests = (activity: AgentActivity) => isResting(activity) || activity === "asleep";

/** Its work has ended and nobody has looked since: while it works again, has failed or was cut off, that is what counts. */
export const isNews = (activity: AgentActivity, mark: Mark | undefined, cutOff?: boolean): boolean =>
  mark === "done" && rests(activity) && !cutOff;

/** What an agent does, and beside it that its work was cut off, until it goes on. */
export const withCutOff = (word: string, activity: AgentActivity, cutOff?: boolean): string =>
  cutOff && rests(activity) ? `${word} · cut off` : word;

interface Observed {
  id: string;
  repoPath: string;
  /** How often its work has ended. */
  ended: number;
}

export function createDoneTracker() {
  const last = new Map<string, number>();
  const finished = new Map<string, { repoPath: string; projectSeen: boolean }>();

  return {
    observe(agents: readonly Observed[]) {
      for (const { id, repoPath, ended } of agents) {
        if (ended > (last.get(id) ?? ended)) finished.set(id, { repoPath, projectSeen: false });
        last.set(id, ended);
      }
      const known = new Set(agents.map((agent) => agent.id));
      for (const id of last.keys()) {
        if (known.has(id)) continue;
        last.delete(id);
        finished.delete(id);
      }
    },
    /** The project was opened: its agents stay marked, one by one. */
    opened(repoPath: string) {
      for (const record of finished.values()) if (record.repoPath === repoPath) record.projectSeen = true;
    },
    /** Whether that was news to the person. */
    selected: (id: string): boolean => finished.delete(id),
    read(ids: readonly string[]) {
      for (const id of ids) finished.delete(id);
    },
    agents: (): ReadonlySet<string> => new Set(finished.keys()),
    projects: (): ReadonlySet<string> =>
      new Set([...finished.values()].filter((one) => !one.projectSeen).map((one) => one.repoPath)),
  };
}

interface Attention {
  selected: string | null;
  /** Of the open project. */
  agents: readonly { id: string; asks: boolean }[];
  finished: ReadonlySet<string>;
}

export function agentMarks({ selected, agents, finished }: Attention): Map<string, Mark> {
  const marks = new Map<string, Mark>();
  for (const { id, asks } of agents) {
    if (id === selected) continue;
    if (asks) marks.set(id, "need");
    else if (finished.has(id)) marks.set(id, "done");
  }
  return marks;
}

export function agentDot(marks: ReadonlyMap<string, Mark>): Mark | undefined {
  const all = [...marks.values()];
  return all.includes("need") ? "need" : all[0];
}

export interface ProjectActivity {
  waiting: number;
  working: number;
}

export function projectDot(
  open: string | null,
  activity: Readonly<Record<string, ProjectActivity>>,
  finished: ReadonlySet<string>,
): Mark | undefined {
  const elsewhere = ([folder, { waiting }]: [string, ProjectActivity]) => folder !== open && waiting > 0;
  if (Object.entries(activity).some(elsewhere)) return "need";
  return [...finished].some((folder) => folder !== open) ? "done" : undefined;
}
