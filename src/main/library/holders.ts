import type { Handlers } from "../../bridge/table";
import type { AgentRecord } from "../../shared/agents";
import { isHidden } from "../../shared/crew";
import type { AgentProvider } from "../providers/provider";
import type { Playbooks } from "./playbooks";
import type { UseLog } from "./useLog";

/** So long after its start, a plugin that works would have called. */
const FIRST_CALL_MS = 5_000;

interface HoldersDeps {
  playbooks: Pick<Playbooks, "changedAt">;
  log: Pick<UseLog, "read">;
  byId(agentId: string): AgentRecord | undefined;
  runs(agentId: string): boolean;
  busyAt(agentId: string): number | undefined;
  /** When the plugin in its program last called. */
  calledAt(agentId: string): number | undefined;
  keyOf(project: string): string;
  providerOf(agent: AgentRecord): Pick<AgentProvider, "id" | "mail">;
}

/** Who took the library's text at the start, and whether it still holds. */
export function holderRequests(deps: HoldersDeps): Handlers {
  const { playbooks, log, byId, runs, busyAt, calledAt, keyOf, providerOf } = deps;

  /** The project's agents that are still there, with the time of their last start. */
  async function begun(folder: unknown): Promise<{ agent: AgentRecord; at: number }[]> {
    if (typeof folder !== "string" || !folder) return [];
    return [...(await log.read()).startsIn(keyOf(folder))].flatMap(([id, at]) => {
      const agent = byId(id);
      return agent && !isHidden(agent) ? { agent, at } : [];
    });
  }

  return {
    "library:holders": async (_, folder) =>
      (await begun(folder)).map(({ agent, at }) => ({
        id: agent.id,
        name: agent.name,
        provider: providerOf(agent).id,
        stale: runs(agent.id) && at < playbooks.changedAt(agent.repoPath),
      })),
    "library:silent": async (_, folder) =>
      (await begun(folder))
        .filter(({ agent, at }) => {
          const hasWorked = (busyAt(agent.id) ?? 0) > at + FIRST_CALL_MS;
          return providerOf(agent).mail !== undefined && hasWorked && (calledAt(agent.id) ?? 0) < at;
        })
        .map(({ agent: { id, name } }) => ({ id, name })),
  };
}
