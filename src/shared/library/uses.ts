// What the library did for each agent, and what each did with the library.
import type { ProviderId } from "../providers";
import type { RuleMode } from "./playbook";

/**
 * An agent began with the library; was told an item; was pointed at one; read one with the office's tool, by its
 * program's own means for skills, or from its file; passed one over.
 */
export const HOWS = ["started", "delivered", "triggered", "fetched", "skill", "read", "skipped"] as const;
export type UseHow = (typeof HOWS)[number];

/** It used the item, in one way or another. */
export const isUse = (how: UseHow): boolean => how === "fetched" || how === "skill" || how === "read";

/** A line of the log. */
export interface LibraryUse {
  t: number;
  agent: string;
  /** The agent's. */
  name: string;
  provider: string;
  /** As the person calls it; missing for programs without accounts. */
  account?: string;
  /** The project's key. */
  workspace: string;
  /** The item's; empty for "started". */
  id: string;
  how: UseHow;
  /** What the playbook says of the item; for "delivered" and "triggered". */
  mode?: RuleMode;
  /** How many prompts the agent had got since it was launched. */
  turn?: number;
  /** When it was launched; the same for all lines of a launch. */
  launch?: number;
  /** What the agent read: the opening text, or the item's words of the reminder. */
  words?: string;
  /** Why it passed the item over. */
  reason?: string;
  /** What came up in its work, and made the app point at the item. */
  because?: string;
  /** The prompt had words in common with the item. */
  related?: boolean;
}

/** What became of an agent's lines since a page last asked: those before `from` are as they were. */
export interface NewUses {
  from: number;
  uses: LibraryUse[];
}

export interface UseCounts {
  delivered: number;
  triggered: number;
  /** Of those it was pointed at, how many it then used in the same launch. */
  answered: number;
  used: number;
  declined: number;
  related: number;
  relatedAnswered: number;
}

export interface ItemStats extends UseCounts {
  id: string;
  reasons: string[];
  providers: (UseCounts & { id: string })[];
}

export interface AgentStats extends UseCounts {
  id: string;
  name: string;
  provider: string;
}

export interface LibraryStats {
  items: ItemStats[];
  agents: AgentStats[];
  /** Items that were used, the most used first. */
  top: ItemStats[];
}

/** How often an item was ever used, by the agents of each program. */
export interface UsesByProgram extends Record<ProviderId, number> {
  id: string;
  total: number;
}

/** An item's use in the last 30 days. */
export interface ItemUsage {
  id: string;
  used: number;
  /** When it was last used, however long ago. */
  last: number;
  /** How often on each day; the last 24 hours stand last. */
  days: number[];
  /** Names, as are the accounts. */
  agents: string[];
  accounts: string[];
  who: { id: string; name: string }[];
  /** How often in each project. */
  projects: { key: string; used: number }[];
}

/** An agent that took the library's text when it was launched. */
export interface Holder {
  id: string;
  name: string;
  provider: string;
  /** It runs, and the playbook has changed since. */
  stale: boolean;
}
