import type { AgentRecord } from "../../shared/agents";
import { DEFAULT_PROVIDER } from "../../shared/providers";
import { Refusal } from "../../shared/refusal";
import type { Actor } from "../../shared/todos/board";
import { topOf } from "../agents/family";

/** An agent as boards write it down, and the project whose board it uses. */
export interface BoardAgent {
  actor: Actor & { id: string };
  folder: string;
}

export interface Actors {
  find(agentId: string): BoardAgent | undefined;
  /** For what an agent alone can do. */
  known(agentId: string): BoardAgent;
  /** The agent of that name in a project. */
  named(folder: string, name: string): Actor | undefined;
}

export function createActors(agents: () => readonly AgentRecord[]): Actors {
  function actorOf(agent: AgentRecord): BoardAgent["actor"] {
    const { id, name, provider = DEFAULT_PROVIDER } = agent;
    return { kind: "agent", id, name, provider, ...(agent.parent && { forMain: topOf(agents(), agent).name }) };
  }

  const find = (agentId: string): BoardAgent | undefined => {
    const agent = agents().find(({ id }) => id === agentId);
    return agent && { actor: actorOf(agent), folder: agent.repoPath };
  };

  return {
    find,
    known(agentId) {
      const found = find(agentId);
      if (!found) throw new Refusal("Only an agent in this office can use the todo board.");
      return found;
    },
    named(folder, name) {
      const agent = agents().find((each) => each.repoPath === folder && each.name === name);
      return agent && actorOf(agent);
    },
  };
}
