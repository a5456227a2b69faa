// The messages of agents' chats that tasks point to.
import type { ChatItem } from "../../shared/chat";
import type { MessageLink } from "../../shared/todos/board";
import { excerptOf } from "../../shared/todos/excerpt";

export interface Messages {
  /** The agent's last reply, else whatever its chat ends with. */
  last(agentId: string, until?: number): MessageLink | undefined;
  /** What was said to it with those words; it may not be in the chat yet. */
  request(agentId: string, text: string): MessageLink;
  /** Its turn was cut off after that time. */
  wasCutOff(agentId: string, since: number): boolean;
}

/** `itemsOf` gives what is kept of an agent's conversation. */
export function createMessages(itemsOf: (agentId: string) => readonly ChatItem[]): Messages {
  return {
    last(agentId, until = Number.POSITIVE_INFINITY) {
      const items = itemsOf(agentId).filter(({ at }) => at <= until);
      const reply = items.findLast((item) => item.kind === "assistant");
      const item = reply ?? items.at(-1);
      return item && { agentId, itemId: item.id, at: item.at, excerpt: reply ? excerptOf(reply.text) : "" };
    },
    request(agentId, text) {
      const asked = text.trim();
      const item = itemsOf(agentId).findLast((each) => each.kind === "user" && each.text.trim() === asked);
      return { agentId, itemId: item?.id ?? "", at: item?.at ?? Date.now(), excerpt: excerptOf(text) };
    },
    wasCutOff: (agentId, since) =>
      itemsOf(agentId).some((item) => item.kind === "note" && item.event === "interrupted" && item.at >= since),
  };
}
