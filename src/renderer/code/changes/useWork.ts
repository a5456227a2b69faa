// What the Changes view knows of an agent's work.

import { type RefObject, useEffect, useState } from "react";
import type { AgentChanges, WorktreeStatus } from "../../../shared/code";
import { oneAtATime } from "../../ui/oneAtATime";
import { qm } from "../../ui/qm";
import { listen } from "../../ui/together";
import type { Follow } from "../useErrors";
import { usePulse } from "../usePulse";

interface Known {
  /** Of an agent with a branch of its own. */
  changes?: AgentChanges;
  status?: WorktreeStatus;
}

export interface Work extends Known {
  /** The branch's commits. */
  commits?: number;
  /** Raised by every look at the files. */
  seen: number;
  /** Raised by every look at the commits. */
  tick: number;
}

interface WorkOptions {
  agentId: string;
  repo?: string;
  inPlace: boolean;
  /** Another value asks for a fresh look. */
  moved: unknown;
  /** The agent is at something that may write files long before it ends. */
  working: boolean;
  /** What shows the work: while nobody can see it, nobody looks. */
  view: RefObject<HTMLElement | null>;
  follow: Follow;
}

/** The agent's work, and the way to look again. What can't be read stays as it was. */
export function useWork(options: WorkOptions): [Work, () => Promise<void>] {
  const { agentId, repo, inPlace, moved, working, view, follow } = options;
  const [work, setWork] = useState<Work>({ seen: 0, tick: 0 });
  const [{ refresh, glance }] = useState(() => {
    const texts: Partial<Record<keyof Known, string>> = {};
    const look = <Part extends keyof Known>(part: Part, read: () => Promise<Known[Part]>) =>
      oneAtATime(() =>
        follow(part, async () => {
          const answer = await read();
          const text = JSON.stringify(answer);
          const news = texts[part] === text ? {} : { [part]: answer };
          texts[part] = text;
          setWork((before) => ({ ...before, ...news, seen: before.seen + 1 }));
        }),
      );
    const files = [look("status", () => qm.code.status(agentId, repo))];
    if (!inPlace) files.push(look("changes", () => qm.code.changes(agentId)));
    const commits = oneAtATime(async () => {
      const page = await follow("log", () => qm.code.log(agentId, { scope: "branch", limit: 1 }, repo));
      setWork((before) => ({ ...before, commits: page?.total ?? before.commits, tick: before.tick + 1 }));
    });
    const all = (looks: (() => Promise<void>)[]) => Promise.all(looks.map((one) => one()));
    return {
      // Each by itself: what changed shows without waiting for the count of commits.
      refresh: async () => void (await all([...files, commits])),
      /** Only the files, and the commits when the uncommitted files are others than before. */
      async glance() {
        const before = texts.status;
        await all(files);
        // Not waited for: the next look at the files must not come later for it.
        if (texts.status !== before) void commits();
      },
    };
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: what moved is the reason to look
  useEffect(() => void refresh(), [refresh, moved]);
  // Meanwhile the person may have committed or merged in a terminal, or in another window.
  useEffect(() => {
    const look = () => void (view.current?.checkVisibility() && refresh());
    return listen(window, "focus", look);
  }, [refresh, view]);
  usePulse(working, async () => {
    if (!document.hidden && view.current?.checkVisibility()) await glance();
  });
  return [work, refresh];
}

/** Uncommitted files; one that was staged and edited again counts twice. */
export const countOf = ({ staged, changed, untracked }: WorktreeStatus) =>
  staged.length + changed.length + untracked.length;
