// What a Preview asks about sites also stands where permissions stand: the person may look elsewhere, and no window
// shows the Preview of a subagent.
import type { AgentRecord } from "../../shared/agents";
import type { PermissionCard, PermissionDecision } from "../../shared/events";
import type { PreviewQuestion } from "../../shared/preview";
import { isSiteQuestion, sitePrompt } from "../../shared/sitePrompt";

interface SiteCardsDeps {
  byId(id: string): AgentRecord | undefined;
  ask(card: PermissionCard, answer: (decision: PermissionDecision) => void): void;
  settled(cardId: string): void;
  answer(agentId: string, question: string, ok: boolean): void;
}

/** Told what an agent's Preview asks now, it keeps the cards in step. */
export function createSiteCards({ byId, ask, settled, answer }: SiteCardsDeps) {
  const open = new Map<string, string[]>();
  return (agentId: string, questions: readonly PreviewQuestion[]): void => {
    const agent = byId(agentId);
    const asked = agent ? questions.filter(isSiteQuestion) : [];
    const cardOf = (question: string) => `preview:${agentId}:${question}`;
    const before = open.get(agentId) ?? [];
    const now = asked.map(({ id }) => cardOf(id));
    if (now.length) open.set(agentId, now);
    else open.delete(agentId);
    for (const card of before) if (!now.includes(card)) settled(card);
    for (const question of asked) {
      const id = cardOf(question.id);
      if (before.includes(id)) continue;
      const { title, about, means, yes, no } = sitePrompt(question, agent!.name);
      const card = {
        id,
        agentId,
        sessionId: agent!.sessionId,
        tool: "",
        kind: "site" as const,
        title,
        options: [yes, no],
      };
      ask({ ...card, detail: `${about}\n\n${means}` }, (decision) => {
        // Who stops the agent says nothing of the site.
        if (typeof decision === "object") answer(agentId, question.id, decision.option === 0);
      });
    }
  };
}
