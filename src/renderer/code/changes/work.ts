// What the Changes view knows of an agent's work.
import { useEffect, useState } from "react";
import type { AgentChanges, WorktreeStatus } from "../../../shared/code";
import { qm } from "../../ui/qm";
import { oneAtATime } from "../oneAtATime";
import type { Follow } from "../useErrors";

export interface Work {
  /** Of an agent with a branch of its own. */
  changes?: AgentChanges;
  status?: WorktreeStatus;
  /** The branch's commits. */
  commits?: number;
  /** Raised by every look. */
  tick: number;
}

interface WorkOptions {
  agentId: string;
  repo?: string;
  inPlace: boolean;
  /** Another value asks for a fresh look. */
  moved: unknown;
  follow: Follow;
}

/** The agent's work, and the way to look again. What can't be read stays as it was. */
export function useWork({ agentId, repo, inPlace, moved, follow }: WorkOptions): [Work, () => Promise<void>] {
  const [work, setWork] = useState<Work>({ tick: 0 });
  const [refresh] = useState(() => {
    const look = async () => {
      const [changes, status, log] = await Promise.allSettled([
        inPlace ? undefined : qm.code.changes(agentId),
        qm.code.status(agentId, repo),
        qm.code.log(agentId, { scope: "branch", limit: 1 }, repo),
      ]);
      setWork((before) => ({
        changes: changes.status === "fulfilled" ? changes.value : before.changes,
        status: status.status === "fulfilled" ? status.value : before.status,
        commits: log.status === "fulfilled" ? log.value.total : before.commits,
        tick: before.tick + 1,
      }));
      for (const answer of [changes, status, log]) if (answer.status === "rejected") throw answer.reason;
    };
    return oneAtATime(() => follow("work", look));
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: what moved is the reason to look
  useEffect(() => void refresh(), [refresh, moved]);
  return [work, refresh];
}

/** Uncommitted files; one that was staged and edited again counts twice. */
export const countOf = ({ staged, changed, untracked }: WorktreeStatus) =>
  staged.length + changed.length + untracked.length;
