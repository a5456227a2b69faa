// The orders in which agents are listed.
import type { AgentRecord } from "../../shared/agents";

const groups = (a: Pick<AgentRecord, "group">, b: Pick<AgentRecord, "group">) =>
  (a.group ?? "").localeCompare(b.group ?? "");

/** By group, agents without one ahead; inside a group they keep their order. */
export function byGroup<Agent extends Pick<AgentRecord, "group">>(agents: readonly Agent[]): Agent[] {
  return [...agents].sort(groups);
}

/** By group as above; inside a group the last active first. */
export function agentsByRecent<Agent extends Pick<AgentRecord, "group" | "activeAt">>(
  agents: readonly Agent[],
): Agent[] {
  return [...agents].sort((a, b) => groups(a, b) || (b.activeAt ?? -1) - (a.activeAt ?? -1));
}
