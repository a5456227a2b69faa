// What the window itself puts among an agent's conversation. It lasts as long as the page.
import { create } from "zustand";
import type { PageItem } from "./row";

const NONE: readonly PageItem[] = [];
const useStore = create<Record<string, readonly PageItem[]>>(() => ({}));

/** Its time says where it stands. */
export function addToChat(agentId: string, item: PageItem): void {
  useStore.setState((all) => ({ [agentId]: [...(all[agentId] ?? NONE), item] }));
}

export const useOwnItems = (agentId: string): readonly PageItem[] => useStore((all) => all[agentId] ?? NONE);
