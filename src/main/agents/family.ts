// Subagents are agents with a parent; what they ask of the person is asked by the agent at the top.
import type { AgentRecord } from "../../shared/agents";
import type { PermissionCard } from "../../shared/events";
import { isBelow } from "../base/folders";

const MAX_DEPTH = 20;

/** The card as the person sees it: a subagent's request stands on the card of the agent at the top of its chain. */
export function shownTo(agents: readonly AgentRecord[], card: PermissionCard): PermissionCard {
  const byId = (id?: string) => agents.find((agent) => agent.id === id);
  const asker = byId(card.agentId);
  if (!asker?.parent) return card;
  let top = asker;
  for (let depth = 0; depth < MAX_DEPTH; depth++) top = byId(top.parent) ?? top;
  const detail = `${asker.name} (subagent) wants: ${card.detail}`;
  return { ...card, agentId: top.id, sessionId: top.sessionId, detail };
}

/** The office itself made the subagent's folder, or its parent already works there: nothing to ask the person. */
export function mayTrust(agents: readonly AgentRecord[], id: string, worktrees: string): boolean {
  const agent = agents.find((each) => each.id === id);
  if (!agent?.parent) return false;
  const parent = agents.find((each) => each.id === agent.parent);
  return agent.cwd === parent?.cwd || isBelow(worktrees, agent.cwd);
}
