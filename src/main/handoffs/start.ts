import type { AgentRecord } from "../../shared/agents";
import { isRecord } from "../../shared/clean";
import { createNews } from "../../shared/news";
import type { Detection } from "../../shared/providers";
import type { Agents } from "../agents";
import type { Frame } from "../app/start";
import { inSentences } from "../git/sentences";
import type { AgentProvider } from "../providers/provider";
import { providerOf, providers } from "../providers/registry";
import { createHandoffs } from "./handoffs";

interface Needs extends Frame {
  agents: Agents;
  detect(provider: AgentProvider): Promise<Detection>;
}

interface HandoffNews {
  /** The person had that other agent go on with this one's work. */
  handedOver(author: AgentRecord, to: string): void;
}

/** What the person hands from one agent to another. */
export function startHandoffs({ agents, detect, prefs, dispatch }: Needs) {
  const handoffNews = createNews<HandoffNews>();
  const handoffs = createHandoffs({
    ...{ agents, providers: providers(), providerOf, detect, preferences: prefs.get },
    handedOver: (author, to) => handoffNews.tell("handedOver", author, to),
  });
  dispatch.handle(
    inSentences({
      "handoff:send": (_asker, id, to, kind, note) =>
        handoffs.send(id, isRecord(to) ? to : { agent: "" }, kind, typeof note === "string" ? note : undefined),
      "handoff-review": (_asker, id, reviewer) => handoffs.review(id, String(reviewer)),
    }),
  );
  return { handoffNews };
}
