// Subagents are agents with a parent; what they ask of the person is asked by the agent at the top.
import type { AgentRecord } from "../../../shared/agents";
import { above, topOf } from "../../../shared/crew";
import type { AgentEvent, PermissionCard } from "../../../shared/events";
import { DEFAULT_PROVIDER } from "../../../shared/providers";
import { isBelow } from "../../base/folders";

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
