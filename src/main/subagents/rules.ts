// What holds for agents that work for others: how many there may be, what they are told, and when they are through.

import { type AgentRecord, isResting } from "../../shared/agents";
import type { ChatItem } from "../../shared/chat";
import { above } from "../../shared/crew";
import { TOOL } from "../../shared/mcp/office";
import type { Preferences } from "../../shared/preferences";
import { HOUR } from "../../shared/times";
import type { TurnNow } from "../agents";
import { delegates } from "../agents/agent";

/** What was said last has to be in the conversation before it is read there. */
export const SETTLE_MS = 500;
/** On a busy machine a screen may look idle for some seconds while the program works. */
const SEEN_MS = 15_000;
/** A command in the background that takes longer may be a server. */
const SERVER_MS = 600_000;

/** Why an agent may not start a subagent now, as a sentence; `running` of its own work already. */
export function checkSpawn(
  agents: readonly AgentRecord[],
  parentId: string,
  running: number,
  { maxDepth, maxRunning }: Preferences["subagents"],
): string | null {
  if (!agents.some(({ id }) => id === parentId)) return "Unknown agent.";
  if (above(agents, parentId).length >= maxDepth) {
    const limit = `Subagents nest ${maxDepth} deep at most, so this one is too deep to start another.`;
    return `${limit} Do the work yourself, or hand it back.`;
  }
  if (running >= maxRunning) {
    const limit = `This agent already has ${running} subagents working, which is the most at once.`;
    return `${limit} Wait for one to finish (${TOOL.await_subagents}), then start the next.`;
  }
  return null;
}

/** Nothing goes on in it any more. A turn that leaves work in the background is followed by another one. */
export function isThrough(turn: TurnNow, now: number): boolean {
  const { activity, background, since, seen } = turn;
  if (now - since < (seen ? SEEN_MS : SETTLE_MS)) return false;
  if (activity === "blocked") return true;
  // Before its program's first word it hasn't begun.
  if (!activity || !isResting(activity)) return false;
  return !delegates(turn) && (!background?.commands || now - since > SERVER_MS);
}

/** What it said last since it got its task; null before it got one. */
export function finalReport(items: readonly ChatItem[]): string | null {
  const asked = items.findIndex(({ kind }) => kind === "user");
  if (asked < 0) return null;
  const last = items.slice(asked).findLast((item) => item.kind === "assistant");
  return last?.kind === "assistant" ? last.text.trim() : "";
}

/** Those that ended so long ago that nobody asks for them any more, and that nobody works for. */
export function staleSubagents(
  agents: readonly AgentRecord[],
  runs: (id: string) => boolean,
  now: number,
): AgentRecord[] {
  const isNeeded = ({ id }: AgentRecord): boolean =>
    runs(id) || agents.some((other) => other.parent === id && isNeeded(other));
  return agents.filter((agent) => agent.taskEnd && now - agent.taskEnd.at > HOUR && !isNeeded(agent));
}
