// Agents that read an item of the library a moment ago: in the office they stand at the shelf.
import { create } from "zustand";
import { isUse } from "../../shared/library/uses";
import { qm } from "../ui/qm";

const READS_MS = 6000;

/** By the agent's id, the item's. */
export const useReaders = create<ReadonlyMap<string, string>>(() => new Map());

export function followReaders(): () => void {
  const timers = new Map<string, ReturnType<typeof setTimeout>>();
  const leave = (agentId: string) => {
    const others = new Map(useReaders.getState());
    others.delete(agentId);
    useReaders.setState(others, true);
  };
  const deaf = qm.onLibraryUse((agentId, how, item) => {
    if (!isUse(how)) return;
    // Whoever reads on stays.
    clearTimeout(timers.get(agentId));
    timers.set(
      agentId,
      setTimeout(() => leave(agentId), READS_MS),
    );
    useReaders.setState(new Map(useReaders.getState()).set(agentId, item), true);
  });
  return () => {
    deaf();
    for (const timer of timers.values()) clearTimeout(timer);
    useReaders.setState(new Map(), true);
  };
}
