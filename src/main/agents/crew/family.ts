// Subagents are agents with a parent; what they ask of the person is asked by the agent at the top.
import type { AgentRecord } from "../../../shared/agents";
import type { AgentEvent, PermissionCard } from "../../../shared/events";
import { DEFAULT_PROVIDER } from "../../../shared/providers";
import { isBelow } from "../../base/folders";

const MAX_DEPTH = 20;

/** The agents above one, its parent first; a chain without end breaks off. */
export function above(agents: readonly AgentRecord[], id: string): AgentRecord[] {
  const chain: AgentRecord[] = [];
  const byId = (id?: string) => agents.find((agent) => agent.id === id);
  for (let at = byId(byId(id)?.parent); at && chain.length < MAX_DEPTH; at = byId(at.parent)) chain.push(at);
  return chain;
}

/** It did what it was started for: it gets no mail, isn't woken, and is nobody's colleague any more. */
export const hasFinished = ({ taskEnd }: Pick<AgentRecord, "taskEnd">): boolean => taskEnd !== undefined;

/** Other agents may work with it. */
export const isColleague = (agent: Pick<AgentRecord, "taskEnd" | "builder">): boolean =>
  !agent.builder && !hasFinished(agent);

/** The name is that of its branch and folder, too: whoever got it might delete work that nobody has merged. */
export const keepsName = (agent: AgentRecord): boolean => !hasFinished(agent) || agent.branch !== null;

/** The one that the windows list: an agent itself, or the top of a subagent's chain. */
export const topOf = (agents: readonly AgentRecord[], agent: AgentRecord): AgentRecord =>
  above(agents, agent.id).at(-1) ?? agent;

/** The card as the person sees it: a subagent's request stands on the card of the agent at the top of its chain. */
export function shownTo(agents: readonly AgentRecord[], card: PermissionCard): PermissionCard {
  const asker = agents.find(({ id }) => id === card.agentId);
  const top = asker && topOf(agents, asker);
  if (!top || top === asker) return card;
  const detail = `${asker.name} (subagent) wants: ${card.detail}`;
  return { ...card, agentId: top.id, sessionId: top.sessionId, detail, fromSubagent: true };
}

/** The office itself made the subagent's folder, or its parent already works there: nothing to ask the person. */
export function mayTrust(agents: readonly AgentRecord[], id: string, worktrees: string): boolean {
  const agent = agents.find((each) => each.id === id);
  if (!agent?.parent) return false;
  const parent = agents.find((each) => each.id === agent.parent);
  return agent.cwd === parent?.cwd || isBelow(worktrees, agent.cwd);
}

/** What a subagent does shows at the agent that it works for. */
export function asShown(agents: readonly AgentRecord[], event: AgentEvent): AgentEvent {
  if (event.type !== "activity" || event.subagentId) return event;
  const parent = above(agents, event.agentId)[0];
  return parent ? { ...event, agentId: parent.id, sessionId: parent.sessionId, subagentId: event.agentId } : event;
}

/** A subagent is there: the office shows its figure beside its agent's. */
export const arrival = ({ id, sessionId }: AgentRecord, child: AgentRecord): AgentEvent => ({
  type: "subagent-start",
  agentId: id,
  sessionId,
  subagentId: child.id,
  subagentType: child.provider ?? DEFAULT_PROVIDER,
});
