import type { Handlers } from "../../bridge/table";
import type { AgentRecord } from "../../shared/agents";
import type { Playbooks } from "./playbooks";
import type { UseLog } from "./useLog";

export interface HoldersDeps {
  playbooks: Playbooks;
  log: UseLog;
  byId(agentId: string): AgentRecord | undefined;
  runs(agentId: string): boolean;
  keyOf(project: string): string;
  providerOf(agent: AgentRecord): string;
}

/** Who took the library's text, and whether the playbook has changed since. */
export function holderRequests({ playbooks, log, byId, runs, keyOf, providerOf }: HoldersDeps): Handlers {
  return {
    "library:holders": async (_, folder) => {
      if (typeof folder !== "string" || !folder) return [];
      const starts = (await log.read()).startsIn(keyOf(folder));
      const changedAt = playbooks.changedAt(folder);
      return [...starts].flatMap(([id, at]) => {
        const agent = byId(id);
        if (!agent || agent.parent) return [];
        return [{ id, name: agent.name, provider: providerOf(agent), stale: at < changedAt && runs(id) }];
      });
    },
  };
}
