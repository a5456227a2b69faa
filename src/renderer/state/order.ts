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

/** When an agent of each project last did something. */
export function activityByProject(agents: readonly Pick<AgentRecord, "repoPath" | "activeAt">[]): Map<string, number> {
  const latest = new Map<string, number>();
  for (const { repoPath, activeAt = 0 } of agents) latest.set(repoPath, Math.max(latest.get(repoPath) ?? 0, activeAt));
  return latest;
}

/** The last active first; those without agents keep their order at the end. */
export function projectsByRecent<Project extends { path: string }>(
  projects: readonly Project[],
  activeAt: ReadonlyMap<string, number>,
): Project[] {
  const at = ({ path }: Project) => activeAt.get(path) ?? -1;
  return [...projects].sort((a, b) => at(b) - at(a));
}
