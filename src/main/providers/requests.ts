/*
 * Answers a request for an agent's commands: its id leads to its record, the record to its
 * provider, which lists them for the agent's folders.
 */
import type { Handlers } from "../../bridge/table";
import type { AgentRecord } from "../../shared/agents";
import { providerOf } from "./registry";

/** What an agent's program can be told in its palette. */
export function commandRequests(agentOf: (id: string) => AgentRecord | undefined): Handlers {
  return {
    "list-commands": async (_asker, id) => {
      const agent = agentOf(id);
      // An unknown agent has an empty palette, not an error.
      if (!agent) return [];
      const { commands, accounts } = providerOf(agent);
      return commands.list(agent.cwd, agent.configDir ?? accounts.ownHome());
    },
  };
}
