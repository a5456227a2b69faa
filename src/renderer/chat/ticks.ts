// How often the person typed in an agent's message box, and sent something: all that a widget learns of what they do.
import { create } from "zustand";

interface Ticks {
  typing: number;
  sent: number;
}

const NONE: Ticks = { typing: 0, sent: 0 };

const useAll = create<ReadonlyMap<string, Ticks>>(() => new Map());

function note(agentId: string, what: keyof Ticks): void {
  const all = useAll.getState();
  const before = all.get(agentId) ?? NONE;
  useAll.setState(new Map(all).set(agentId, { ...before, [what]: before[what] + 1 }), true);
}

export const noteKey = (agentId: string): void => note(agentId, "typing");
export const noteSent = (agentId: string): void => note(agentId, "sent");

export const useTicks = (agentId: string): Ticks => useAll((all) => all.get(agentId) ?? NONE);
