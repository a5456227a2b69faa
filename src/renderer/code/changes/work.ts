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
    const learn = (part: Partial<Work>, counts: boolean) =>
      setWork((before) => ({ ...before, ...part, tick: before.tick + Number(counts) }));
    // Each by itself: what changed shows without waiting for the count of commits.
    const looks = [
      oneAtATime(() => follow("status", async () => learn({ status: await qm.code.status(agentId, repo) }, inPlace))),
      oneAtATime(() =>
        follow("log", async () => {
          const { total } = await qm.code.log(agentId, { scope: "branch", limit: 1 }, repo);
          learn({ commits: total }, false);
        }),
      ),
    ];
    if (!inPlace)
      looks.push(
        oneAtATime(() => follow("changes", async () => learn({ changes: await qm.code.changes(agentId) }, true))),
      );
    return async () => void (await Promise.all(looks.map((look) => look())));
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: what moved is the reason to look
  useEffect(() => void refresh(), [refresh, moved]);
  return [work, refresh];
}

/** Uncommitted files; one that was staged and edited again counts twice. */
export const countOf = ({ staged, changed, untracked }: WorktreeStatus) =>
  staged.length + changed.length + untracked.length;
