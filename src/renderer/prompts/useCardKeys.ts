import { type KeyboardEvent, useEffect, useRef } from "react";
import { focusedElement } from "../ui/focus";
import { focusOn, offerCard } from "../ui/keyboard";
import { typingIn } from "../ui/shortcuts";
import "./cards.css";

/** Told to the page when a card that asks comes, goes or asks anew: another one may have the keys then. */
export const CARDS_EVENT = "qm-cards";
export const tellOfCards = () => void document.dispatchEvent(new Event(CARDS_EVENT));

/** Those to the whole card, not to a line of its list. */
const ANSWERS = ".answers:not(.finding *) .btn";

/** It isn't scrolled away, and nothing covers it. */
function isInSight(answer: Element): boolean {
  const { left, top, width, height } = answer.getBoundingClientRect();
  const root = answer.getRootNode() as Document | ShadowRoot;
  return answer.contains(root.elementFromPoint(left + width / 2, top + height / 2));
}

/**
 * The keys of a card with answers. A digit only leads to one, which Enter then gives: it may as well begin a message.
 * Goes on the element around the answers. `shown` changes with what the card says: what a digit led to before is not
 * the answer to that. One that may lie out of sight takes the keyboard only from itself.
 */
export function useCardKeys(shown: string, inSight = true) {
  const ref = useRef<HTMLElement>(null);
  const led = useRef<Element>(undefined);
  // biome-ignore lint/correctness/useExhaustiveDependencies: other words ask anew
  useEffect(() => {
    const card = ref.current;
    // Questions have keys of their own.
    if (!card) return;
    const focused = focusedElement();
    if (!card.contains(focused)) inSight && offerCard(card);
    else if (focused!.closest(".answers")) focusOn(card, { preventScroll: true });
  }, [shown]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: other words may have other answers
  useEffect(() => {
    tellOfCards();
    return tellOfCards;
  }, [shown]);

  const onKeyDown = (event: KeyboardEvent) => {
    const { key, target } = event;
    if (event.ctrlKey || event.metaKey || event.altKey || typingIn(target)) return;
    const before = led.current;
    led.current = undefined;
    if (/^[1-9]$/.test(key)) {
      const answer = ref.current!.querySelectorAll<HTMLButtonElement>(ANSWERS)[Number(key) - 1];
      // Another card may have pushed it away: then it is read first.
      const isRead = answer && isInSight(answer);
      answer?.scrollIntoView({ block: "nearest" });
      led.current = answer;
      focusOn(isRead && !answer.disabled ? answer : ref.current, { preventScroll: true });
    } else if (key === " " && before && target === before) {
      // As in "2 files are left".
      led.current = before;
    } else return;
    event.preventDefault();
  };
  return { ref, tabIndex: -1, onKeyDown };
}
