// Tool requests that an agent's program holds open until the person decides.
import type { PermissionCard, PermissionDecision } from "../../../shared/events";
import { Refusal } from "../../../shared/refusal";
import { showUnseen } from "../../../shared/unseen";
import { inShort } from "../../../shared/waits";
import { activityEvent } from "../agent";
import { shownTo } from "../crew/family";
import type { Roster } from "../crew/roster";
import type { AgentsParts } from "../deps";
import { byHand } from "../modes";
import type { Attention } from "./attention";

export type Permissions = ReturnType<typeof createPermissions>;

/** Whoever answers a card that has just gone hears what became of it. */
const MAX_ANSWERED = 50;

interface PermissionsDeps extends Pick<AgentsParts, "push" | "providerOf" | "eventSources"> {
  attention(): Attention;
}

export function createPermissions({ push, providerOf, eventSources, attention }: PermissionsDeps, roster: Roster) {
  const cards = new Map<string, PermissionCard>();
  /** Requests of subagents, and the agent on whose card each is shown. */
  const lent = new Map<string, string>();
  const answers = new Map<string, (decision: PermissionDecision) => void>();
  /** The newest decisions, as they came and in words. */
  const answered = new Map<string, { decision: string; words: string }>();
  const shown = (card: PermissionCard) =>
    shownTo(
      roster.all().map(({ record }) => record),
      card,
    );

  const answer = (id: string, decision: PermissionDecision) => {
    const words =
      typeof decision === "string"
        ? { allow: "allowed", deny: "denied" }[decision]
        : `answered with “${cards.get(id)?.options?.[decision.option]}”`;
    answered.set(id, { decision: JSON.stringify(decision), words });
    const asker = roster.byId(cards.get(id)?.agentId ?? "")?.stint;
    if (asker) byHand(asker);
    if (answered.size > MAX_ANSWERED) answered.delete(answered.keys().next().value!);
    // Each ignores what it doesn't hold.
    for (const source of eventSources()) source.decide(id, decision);
    answers.get(id)?.(decision);
  };

  const permissions = {
    held: () => [...cards.values()],
    /** A question that no event source holds: `answer` gets what the person decides. */
    ask(card: PermissionCard, answer: (decision: PermissionDecision) => void) {
      answers.set(card.id, answer);
      permissions.opened(card);
    },
    /** An event source began to hold a request. */
    opened(asked: PermissionCard) {
      // The person allows what they read.
      const card = {
        ...asked,
        detail: showUnseen(asked.detail),
        ...(asked.title && { title: showUnseen(asked.title) }),
        ...(asked.options && { options: asked.options.map(showUnseen) }),
      };
      cards.set(card.id, card);
      const asker = roster.byId(card.agentId);
      if (asker?.stint) {
        const menu = providerOf(asker.record).screen.anyMenu(asker.stint.screen());
        asker.stint.prompts.menuWhileHeld = menu ? "open" : undefined;
      }
      attention().refresh();
      const seen = shown(card);
      push("permission", seen);
      const agent = roster.byId(seen.agentId);
      if (!agent) return;
      if (agent === asker) return;
      lent.set(card.id, seen.agentId);
      push("agent-event", activityEvent(agent, "permission", inShort(seen)));
    },
    /** It is over, however it ended. */
    settled(id: string) {
      cards.delete(id);
      answers.delete(id);
      attention().refresh();
      push("permission-settled", id);
      const top = lent.get(id);
      lent.delete(id);
      if (top === undefined || [...lent.values()].includes(top)) return;
      const agent = roster.byId(top);
      if (agent) push("agent-event", activityEvent(agent, agent.turn.activity ?? "delegating"));
    },
    /** Refuses where another window was first, and answered otherwise. */
    decide(id: string, decision: PermissionDecision) {
      if (cards.has(id)) return answer(id, decision);
      const before = answered.get(id);
      if (before?.decision === JSON.stringify(decision)) return;
      throw new Refusal(before ? `That was ${before.words} already, in another window.` : "That is no longer open.");
    },
    /** The person stopped the agent: what it asked for is refused. */
    denyAll(agentId: string) {
      for (const card of [...cards.values()]) if (card.agentId === agentId) answer(card.id, "deny");
    },
    /** Tells a window that opens late what is held. */
    replay() {
      for (const card of cards.values()) push("permission", shown(card));
    },
  };
  return permissions;
}
