// What waits for the person, of all agents. It is worked out here alone: the windows, the badge and the notifications
// tell what this says.

import { topOf } from "../../../shared/crew";
import type { PermissionCard } from "../../../shared/events";
import { type AskKind, requestWords, type Wait } from "../../../shared/waits";
import { waitSentence } from "../../../shared/workflows/waits";
import { type Agent, seemsAtRest } from "../agent";
import { shownTo } from "../crew/family";
import type { Roster } from "../crew/roster";
import type { AgentsParts } from "../deps";

interface Asked extends Omit<Wait, "agentId"> {
  /** What a notification says. */
  says: string;
  /** Tells it from others of its kind. */
  id?: string;
  /** No news yet: its agent is still at it, or has done nothing since the app was started. */
  quiet?: boolean;
}

export interface OpenWait extends Wait, Asked {
  /** Stays the same while it waits. */
  key: string;
}

interface WaitsDeps extends Pick<AgentsParts, "services"> {
  /** The permission requests that are held. */
  held(): PermissionCard[];
}

/** Looks at all that waits now, an agent's first thing first. */
export function createWaits({ services, held }: WaitsDeps, roster: Roster): () => OpenWait[] {
  const records = () => roster.all().map(({ record }) => record);

  function byProgram({ record, stint }: Agent): Asked[] {
    const { trust, plan, question } = stint?.prompts.asks ?? {};
    const cards = held().filter(({ agentId }) => agentId === record.id);
    const asked: Record<AskKind, Asked | Asked[]> = {
      trust:
        trust === undefined ? [] : { kind: "trust", says: "Needs you to trust its workspace before it can start." },
      permission: cards.map((card) => {
        const { id, subagentId, kind = "permission" } = card;
        return { kind, says: requestWords(shownTo(records(), card)), id, subagentId };
      }),
      plan: plan ? { kind: "plan", says: "Has a plan ready for your review." } : [],
      question: question ? { kind: "question", says: "Has a question for you." } : [],
      // A subagent's menu is a card.
      menu: stint?.menus.offering() && !record.parent ? { kind: "menu", says: "Its program asks you something." } : [],
    };
    return Object.values(asked).flat();
  }

  function byTasks(agent: Agent): Asked[] {
    const quiet = !seemsAtRest(agent) || agent.turn.busyAt === 0;
    const waits = services.ask.taskWaits(agent.record.id);
    return waits.map(({ kind, run }) => ({ kind, run, id: `task ${run}`, says: waitSentence(kind), quiet }));
  }

  return () =>
    roster.all().flatMap((agent): OpenWait[] => {
      const asked = [...byProgram(agent), ...byTasks(agent)];
      if (asked.length === 0) return [];
      const { id } = agent.record;
      const agentId = topOf(records(), agent.record).id;
      const self = agentId === id ? undefined : id;
      return asked.map((one) => ({
        ...{ ...one, agentId, subagentId: self ?? one.subagentId },
        key: `${id} ${one.kind} ${one.id}`,
      }));
    });
}
