// What waits for the person, as the main process tells it to all windows.
import { useMemo } from "react";
import { create } from "zustand";
import { type Wait, waitWord } from "../../shared/waits";
import { qm } from "../ui/qm";
import { follow } from "./follow";

/** In the agents' order, what to answer first ahead. */
export const useWaits = create<readonly Wait[]>(() => []);

/** What an agent waits for first. */
export const waitOf = (agentId: string): Wait | undefined =>
  useWaits.getState().find((wait) => wait.agentId === agentId);

/** The tasks that wait, by their ids. */
export function useWaitingRuns(): ReadonlySet<string | undefined> {
  const waits = useWaits();
  return useMemo(() => new Set(waits.map(({ run }) => run)), [waits]);
}

/** What subagents wait for, in a word, by their ids. */
export function useSubagentAsks(): ReadonlyMap<string, string> {
  const waits = useWaits();
  return useMemo(
    () => new Map(waits.flatMap(({ subagentId, kind }) => (subagentId ? [[subagentId, waitWord(kind)]] : []))),
    [waits],
  );
}

/** Keeps it true; what it returns stops that and forgets it. */
export function watchWaits(): () => void {
  const stop = follow(async () => useWaits.setState(await qm.waits(), true), qm.onWaits);
  return () => {
    stop();
    useWaits.setState([], true);
  };
}
