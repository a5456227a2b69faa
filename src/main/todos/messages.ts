// The messages of agents' chats that tasks point to.
import { setTimeout as wait } from "node:timers/promises";
import type { ChatItem } from "../../shared/chat";
import type { MessageLink } from "../../shared/todos/board";
import { excerptOf } from "./excerpt";

/** A conversation's file is written a moment after the program has made a call. */
const READ_MS = 1_000;
const AGAIN_MS = 50;

export type Messages = ReturnType<typeof createMessages>;

/** `itemsOf` gives what is kept of an agent's conversation. */
export function createMessages(itemsOf: (agentId: string) => readonly ChatItem[]) {
  function lastOf(agentId: string, items: readonly ChatItem[]): MessageLink | undefined {
    const reply = items.findLast((item) => item.kind === "assistant");
    const item = reply ?? items.findLast(({ kind }) => kind !== "told");
    return item && { agentId, itemId: item.id, at: item.at, excerpt: reply ? excerptOf(reply.text) : "" };
  }

  return {
    /** The agent's last reply, else whatever its chat ends with. */
    last: (agentId: string, until: number = Number.POSITIVE_INFINITY) =>
      lastOf(
        agentId,
        itemsOf(agentId).filter(({ at }) => at <= until),
      ),
    /** What the agent said with a call of its tools; without one, its last reply. */
    async saidWith(agentId: string, callId: string | undefined) {
      for (let left = callId ? READ_MS : 0; left > 0; left -= AGAIN_MS) {
        const items = itemsOf(agentId);
        const call = items.findLastIndex((item) => item.kind === "tool" && item.toolUseId === callId);
        if (call >= 0) return lastOf(agentId, items.slice(0, call));
        await wait(AGAIN_MS);
      }
      return lastOf(agentId, itemsOf(agentId));
    },
    /** What was said to it with those words; it may not be in the chat yet. */
    request(agentId: string, text: string) {
      const asked = text.trim();
      const item = itemsOf(agentId).findLast((each) => each.kind === "user" && each.text.trim() === asked);
      return { agentId, itemId: item?.id ?? "", at: item?.at ?? Date.now(), excerpt: excerptOf(text) };
    },
    /** Its turn was cut off after that time. */
    wasCutOff: (agentId: string, since: number) =>
      itemsOf(agentId).some((item) => item.kind === "note" && item.event === "interrupted" && item.at >= since),
  };
}
