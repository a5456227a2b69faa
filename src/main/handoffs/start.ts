/*
 * Joins hand-overs to the app: two handlers pass requests from dispatch on to createHandoffs, and
 * work that another agent carries on is announced through the returned `handoffNews`.
 */
import type { AgentRecord } from "../../shared/agents";
import { isRecord } from "../../shared/clean";
import { createNews } from "../../shared/news";
import { inSentences } from "../git/sentences";
import type { With } from "../made";
import { providerOf, providers } from "../providers/registry";
import { createHandoffs } from "./handoffs";

interface HandoffNews {
  /** The person had that other agent go on with this one's work. */
  handedOver(author: AgentRecord, to: string): void;
}

/** What the person hands from one agent to another. */
export function startHandoffs({ agents, detect, prefs, dispatch }: With<"agents" | "detect">) {
  const handoffNews = createNews<HandoffNews>();
  const handoffs = createHandoffs({
    ...{ agents, providers: providers(), providerOf, detect, preferences: prefs.get },
    handedOver: (author, to) => handoffNews.tell("handedOver", author, to),
  });
  // A `to` that is no record becomes an agent receiver, since `"hire" in to` in send would throw a
  // TypeError on a primitive. A note that is not a string is dropped.
  dispatch.handle(
    inSentences({
      "handoff:send": (_asker, id, to, kind, note) =>
        handoffs.send(id, isRecord(to) ? to : { agent: "" }, kind, typeof note === "string" ? note : undefined),
      "handoff-review": (_asker, id, reviewer) => handoffs.review(id, reviewer),
    }),
  );
  return { handoffNews };
}
