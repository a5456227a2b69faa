// The keyboard's way between the message box and the cards above it, which ask the person.

import { EditorView } from "@codemirror/view";
import { flushSync } from "react-dom";
import { rowAt } from "../prompts/Questions";
import { findAll, focusedElement } from "../ui/focus";
import { covered, focusOn } from "../ui/keyboard";
import { typingIn, WRITES } from "../ui/shortcuts";
import { listen } from "../ui/together";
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

export function toCard(card: HTMLElement): void {
  const questions = card.querySelector<HTMLElement>(".questions");
  focusOn(questions ? rowAt(questions) : card, { preventScroll: true });
}

export function toMessage(chat: Element): void {
  const field = chat.querySelector<HTMLElement>(".composer :is(.cm-content, .sleep-draft)");
  // By itself the browser would put the caret before a text that came meanwhile.
  const editor = field && EditorView.findFromDOM(field);
  focusOn(editor ?? field);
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
    toCard(next);
    noteLed(next);
    next.scrollIntoView({ block: "nearest" });
  } else toMessage(chat);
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

const BEGIN_MS = 1000;

/**
 * A digit on a card leads to an answer. With more right behind it, as in "1. First the tests", it was the beginning of
 * a message: it goes there, and the rest follows. So it is where a card was until just now; there a blank goes on with
 * half a message, too. What it returns ends that.
 */
export function keepBeginnings(chat: HTMLElement, box: Box): () => void {
  let begun = "";
  let at = 0;
  const onKey = (event: KeyboardEvent) => {
    if (!event.composedPath().includes(chat)) return;
    const { key, timeStamp, repeat } = event;
    const before = timeStamp - at < BEGIN_MS ? begun : "";
    begun = "";
    const focused = focusedElement();
    const wasCard = focused?.matches("[data-answered]") === true;
    const card = focused?.closest(CARDS);
    if (!(card || wasCard) || card?.querySelector(".questions") || typingIn(focused)) return;
    if (event.ctrlKey || event.metaKey || event.altKey || repeat) return;
    const goesOn = wasCard && !isEmpty(box.parts());
    if (/^\d$/.test(key)) {
      begun = before + key;
      // No answer, so what follows may take its time.
      at = goesOn ? Number.POSITIVE_INFINITY : timeStamp;
    } else if ((key === " " ? before || goesOn : before && WRITES.test(key)) && !covered(chat)) {
      const { text, caret } = box.state.getState();
      toMessage(chat);
      flushSync(() => box.typed(text.slice(0, caret) + before + text.slice(caret), "type", caret + before.length));
      event.stopPropagation();
    }
  };
  // Ahead of the card: one that nobody can have read yet lets no digit through.
  return listen(document, "keydown", onKey, true);
}
