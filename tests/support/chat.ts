// What the tests of the chat do in its page, the scene "chat/live".
import type { Page } from "playwright-core";
import { expect } from "vitest";
import { withoutSigns } from "../../src/shared/pasted";
import { askedOf } from "../stage/browser";
import type { Stage } from "../stage/stage";
import type { LiveChat } from "../stage/views/chat";

/**
 * Gives chat tests their helpers: inChat binds them to a page, and those that act reach the stage
 * and the live chat through the page's window. page is a function, so each call takes the page of
 * that moment. Words go in as arguments, since code run in the page sees nothing of the test's
 * variables.
 */
export type Held = { stage: Stage; live: LiveChat };

/**
 * Asks again every 30 ms until the expectation holds or the poll's time is up.
 */
export const soon = (what: () => Promise<unknown>) => expect.poll(what, { interval: 30 });

export function inChat(page: () => Page) {
  const live = (props: Record<string, unknown>) =>
    page().evaluate((more) => (window as unknown as Held).live.set(more), props);
  const refuse = (sentence: string) =>
    page().evaluate((text) => (window as unknown as Held).live.refuse(text), sentence);
  const asked = (channel: string) => askedOf(page(), channel);
  /** The agent's conversation grows by one reply. */
  const says = (text: string) =>
    page().evaluate((words) => {
      // A random id keeps two replies with the same words apart.
      const item = { kind: "assistant" as const, id: `new-${Math.random()}`, at: Date.now(), text: words };
      (window as unknown as Held).stage.push("chat-items", "agent-0", "session-0", [item]);
    }, text);
  // Words and reason travel as one pair, as evaluate hands over a single argument.
  const back = (text: string, reason: "stop" | "rewind") =>
    page().evaluate(
      ([words, why]) => {
        const { stage } = window as unknown as Held;
        stage.push("chat-unsaid", "agent-0", words, why);
        stage.push("composer-prefill", "agent-0", words, why);
      },
      [text, reason] as const,
    );

  const box = () => page().locator(".cm-content").getAttribute("data-text");
  /** The words that were sent last. */
  const sent = async () => withoutSigns(`${(await asked("chat:send")).at(-1)?.[1]}`);
  const pending = () => page().locator(".msg.pending .said").allInnerTexts();
  /** Pixels between what is shown and the end. */
  const gap = () =>
    page()
      .locator(".chat-log")
      .evaluate((log) => Math.round(log.scrollHeight - log.scrollTop - log.clientHeight));
  // A gap of 0 means that the log is scrolled to its end; rounding drops fractions of a pixel.
  return { live, refuse, asked, says, back, box, sent, pending, gap };
}
