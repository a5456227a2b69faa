// The keyboard's way between the message box and the cards above it, which ask the person.

import { EditorView } from "@codemirror/view";
import { flushSync } from "react-dom";
import { rowAt } from "../prompts/Questions";
import { findAll, focusedElement } from "../ui/focus";
import { focusOn } from "../ui/keyboard";
import { typingIn } from "../ui/shortcuts";
import { type Box, isEmpty } from "./composer/box";

const CARDS = ".need-panel, .gate";

/** Above the message box, what to answer first ahead. */
const allCardsIn = (chat: Element): HTMLElement[] =>
  [...chat.querySelectorAll(".chat-foot")].flatMap((foot) => findAll(foot, CARDS));

/** Neither written in nor a card. */
export const isBetween = (focused: Element) => !typingIn(focused) && !focused.closest(CARDS);

const isInSight = (card: HTMLElement) => card.checkVisibility();

/** The cards that are in sight, what to answer first ahead. */
export const cardsIn = (chat: Element): HTMLElement[] => allCardsIn(chat).filter(isInSight);

/** What the branch still needs stands in the conversation, which may be scrolled away from it. */
const landingCardsIn = (chat: Element) => chat.querySelectorAll<HTMLElement>(".landing-card.asks");

/** Where the keyboard begins on a card. */
export function startOf(card: HTMLElement): HTMLElement {
  const questions = card.querySelector<HTMLElement>(".questions");
  return questions ? rowAt(questions) : card;
}

export function messageField(chat: Element) {
  const field = chat.querySelector<HTMLElement>(".composer :is(.cm-content, .sleep-draft)");
  // By itself the browser would put the caret before a text that came meanwhile.
  return (field && EditorView.findFromDOM(field)) ?? field;
}

/** The card to which the answer key led last, as long as it keeps the keyboard. */
let ledTo: HTMLElement | undefined;

function noteLed(card: HTMLElement): void {
  ledTo = card;
  card.addEventListener("focusout", () => (ledTo = undefined), { once: true });
}

/** Leads from `focused` through the cards and back to the message; false when there are no cards. */
export function throughCards(chat: Element, focused = focusedElement()): boolean {
  const cards = [...cardsIn(chat), ...landingCardsIn(chat)];
  const at = cards.findIndex((card) => card.contains(focused));
  const here = cards[at];
  // Who clicked an agent has the keyboard on its card already, and asks for just that.
  if (here && here !== ledTo && !focused!.matches(":focus-visible")) {
    noteLed(here);
    return true;
  }
  const next = cards[at + 1];
  if (next) {
    focusOn(startOf(next), { preventScroll: true });
    noteLed(next);
    next.scrollIntoView({ block: "nearest" });
  } else focusOn(messageField(chat));
  return cards.length > 0;
}

/**
 * One card in the window names its keys: that with the keyboard, else the one to which the answer key leads. The digits of
 * all others would be pressed for its answers.
 */
export function nameKeys(chat: Element, isPicked: boolean): void {
  const focused = focusedElement();
  const all = [...allCardsIn(chat), ...landingCardsIn(chat)];
  const inUse = document.activeElement?.closest(".chat") ?? (isPicked ? chat : null);
  const named = all.find((card) => card.contains(focused)) ?? (inUse === chat && all.find(isInSight));
  for (const card of all) card.toggleAttribute("data-later", card !== named);
}

/** After a card the next one may come, and takes keys that aren't typed anywhere: the conversation keeps them until then. */
export function awaitNext(log: HTMLElement): void {
  log.dataset.answered = "";
  log.addEventListener("blur", () => delete log.dataset.answered, { once: true });
}

/** For so long a digit may begin a message: never where it chooses, and always where half a message goes on. */
export function digitsWait(focused: Element, box: Box): number {
  if (focused.closest(CARDS)?.querySelector(".questions")) return 0;
  return focused.matches("[data-answered]") && !isEmpty(box.parts()) ? Number.POSITIVE_INFINITY : 1000;
}

export function beginMessage(chat: Element, box: Box, digits: string): void {
  const { text, caret } = box.state.getState();
  focusOn(messageField(chat));
  if (digits)
    flushSync(() => box.typed(text.slice(0, caret) + digits + text.slice(caret), "type", caret + digits.length));
}
