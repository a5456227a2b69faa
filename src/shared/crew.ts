// Which agents belong together, and which of them count.
import type { AgentRecord } from "./agents";

const MAX_DEPTH = 20;

type Member = Pick<AgentRecord, "id" | "parent">;

/** The agents above a subagent, its parent first; a chain without end breaks off. */
export function above<Known extends Member>(agents: readonly Known[], id: string): Known[] {
  const chain: Known[] = [];
  const byId = (id?: string) => agents.find((agent) => agent.id === id);
  for (let at = byId(byId(id)?.parent); at && chain.length < MAX_DEPTH; at = byId(at.parent)) chain.push(at);
  return chain;
}

/** The one that the windows list: an agent itself, or the top of a subagent's chain. */
export const topOf = <Known extends Member>(agents: readonly Known[], agent: Known): Known =>
  above(agents, agent.id).at(-1) ?? agent;

/** No list of the person's agents has it: it works for another agent, or is a workflow builder. */
export const isHidden = ({ parent, builder }: Pick<AgentRecord, "parent" | "builder">): boolean =>
  !!parent || !!builder;

/** The person's agents and their subagents. */
export const withoutBuilders = <Known extends Pick<AgentRecord, "builder">>(agents: readonly Known[]): Known[] =>
  agents.filter(({ builder }) => !builder);

/** It did what it was started for: it gets no mail, isn't woken, and is nobody's colleague any more. */
export const hasFinished = ({ taskEnd }: Pick<AgentRecord, "taskEnd">): boolean => taskEnd !== undefined;

/** Other agents see it, and may work with it. */
export const isColleague = (agent: Pick<AgentRecord, "taskEnd" | "builder">): boolean =>
  !agent.builder && !hasFinished(agent);
