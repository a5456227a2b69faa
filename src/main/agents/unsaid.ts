// What was said to an agent while it worked, and was still in its program's queue when that ended. It is kept in the
// agent's record and said again to the next run, whatever the end was: the app's own, too.
import { shared } from "../app/once";
import type { Agent } from "./agent";
import type { AgentsParts } from "./deps";
import type { Roster } from "./roster";

export interface Unsaid {
  /** Keeps what the program that ran last left in its queue. */
  collect(agent: Agent): Promise<void>;
  /** A program starts, with an empty queue. */
  begins(agent: Agent): void;
  next(agent: Agent): string | undefined;
  /** The next one has been said. */
  said(agent: Agent): void;
  /** The person takes it back; false when there was nothing. */
  takeBack(agent: Agent): boolean;
}

export function createUnsaid({ push, providerOf }: Pick<AgentsParts, "push" | "providerOf">, roster: Roster): Unsaid {
  const looks = shared<void>(0);

  function keep({ record }: Agent, texts: readonly string[]) {
    if (texts.length) record.unsaid = [...texts];
    else delete record.unsaid;
    roster.persistNews();
    push("chat-reset", record.id, record.sessionId);
  }

  async function look(agent: Agent) {
    const { record, shellLines } = agent;
    const since = record.queueSince;
    if (since === undefined) return;
    const left = (await providerOf(record).transcript.leftInQueue?.(record, since)) ?? [];
    delete record.queueSince;
    if (!left.length) return roster.persistNews();
    const texts = left.map((text) => (shellLines.has(text) ? `!${text}` : text));
    keep(agent, [...(record.unsaid ?? []), ...texts]);
  }

  // An app that was killed had no time to look.
  for (const agent of roster.all()) void looks.get(agent.record.id, () => look(agent));

  return {
    collect: (agent) => looks.get(agent.record.id, () => look(agent)),
    begins({ record }) {
      record.queueSince = Date.now();
      roster.persistNews();
    },
    next: ({ record }) => record.unsaid?.[0],
    said: (agent) => keep(agent, agent.record.unsaid?.slice(1) ?? []),
    takeBack(agent) {
      if (!agent.record.unsaid) return false;
      keep(agent, []);
      return true;
    },
  };
}
