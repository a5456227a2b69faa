// The subagents whose conversations stand beside their agent's chat.
import { create } from "zustand";

interface Beside {
  /** In the order in which they were opened. */
  ids: readonly string[];
  active: string;
}

const useStore = create<Readonly<Record<string, Beside | undefined>>>(() => ({}));

export const useBeside = (agentId: string): Beside | undefined => useStore((all) => all[agentId]);

/** Opens a subagent's conversation, or brings it to the front. */
export function openSubagent(agentId: string, id: string): void {
  const ids = useStore.getState()[agentId]?.ids ?? [];
  useStore.setState({ [agentId]: { ids: ids.includes(id) ? ids : [...ids, id], active: id } });
}

/** Closes one, or without an id all of the agent's. */
export function closeSubagent(agentId: string, id?: string): void {
  const { ids, active } = useStore.getState()[agentId] ?? { ids: [], active: "" };
  const left = id === undefined ? [] : ids.filter((other) => other !== id);
  const next = active === id ? left.at(-1) : active;
  useStore.setState({ [agentId]: left.length && next ? { ids: left, active: next } : undefined });
}
