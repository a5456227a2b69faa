import { type RefObject, useLayoutEffect } from "react";
import { tellOfCards } from "../prompts/useCardKeys";
import { focusedElement } from "../ui/focus";
import { typingIn } from "../ui/shortcuts";

const PLACES = ":scope > :is(.inline-need, .chat-asks)";
const CARDS = ".need-panel, .chat-asks > *";
/** What scrolls when a card has too little room. */
const SCROLLS = ".need-panel, .chat-asks, .gate";
/** What is read from the top down. */
const TEXTS = ".need-panel > .detail, .gate > .read";
/** With so much of a text in sight it reads as well in its tile as in the window's dialog, where it would scroll, too. */
const READABLE = { width: 280, height: 200 };
/** A press finds what it was made for where it was. */
const AFTER_PRESS_MS = 300;

const isWhole = (part: Element) =>
  part.scrollHeight <= part.clientHeight + 1 && part.scrollWidth <= part.clientWidth + 1;

const isReadable = ({ clientWidth, clientHeight }: Element) =>
  clientWidth >= READABLE.width && clientHeight >= READABLE.height;

/** That more of a text is to be read changes while it scrolls. */
const isAside = (node: Node) => node.parentElement?.closest(".read-on") != null;

/**
 * What an agent asks in a tile among others is whole there, if need be with all of the tile's room, or it isn't shown:
 * `data-asks` on what is under the conversation says "here", "tight" or "over", and then the tile's head leads to it. A
 * text that is too long scrolls in a large tile, which is "tight long". Who is at a card keeps it, and so does who writes
 * under it.
 */
export function useWhole(foot: RefObject<HTMLElement | null>, tiled: boolean): void {
  useLayoutEffect(() => {
    if (!tiled) return;
    const around = foot.current!;
    let known: Element[] = [];
    const cardsNow = () => [...around.querySelectorAll(CARDS)];
    const look = () => {
      const { asks } = around.dataset;
      known = cardsNow();
      const texts = [...around.querySelectorAll(TEXTS)];
      const read = texts.map((text) => text.scrollTop);
      // With all pages of its questions.
      around.dataset.tried = "";
      const fits = (how: string) => {
        around.dataset.asks = how;
        return [...around.querySelectorAll(SCROLLS)].every(isWhole);
      };
      if (!known.length) delete around.dataset.asks;
      else if (!fits("here") && !fits("tight") && !(fits("tight long") && texts.every(isReadable)))
        around.dataset.asks = "over";
      delete around.dataset.tried;
      texts.forEach((text, at) => {
        text.scrollTop = read[at]!;
      });
      if (around.dataset.asks !== asks) tellOfCards();
    };
    const isWritten = () => {
      const focused = focusedElement();
      return around.dataset.asks !== "over" && around.contains(focused) && typingIn(focused);
    };
    const onChange = () => {
      const isNew = cardsNow().some((card) => !known.includes(card));
      // A press turns a card's page, and unfolds what belongs to it.
      const isInUse = isWritten() || around.querySelector(":is(.questions, .gate):focus-within") !== null;
      if (isNew || !isInUse) look();
    };
    const size = new ResizeObserver(() => isWritten() || look());
    size.observe(around.closest(".chat")!);
    const words = new MutationObserver((changes) => {
      const places = [...around.querySelectorAll(PLACES)];
      const isTheirs = ({ target }: MutationRecord) =>
        target === around || (places.some((place) => place.contains(target)) && !isAside(target));
      if (changes.some(isTheirs)) onChange();
    });
    words.observe(around, { childList: true, subtree: true, characterData: true });
    let later: ReturnType<typeof setTimeout>;
    const onLeave = () => {
      clearTimeout(later);
      later = setTimeout(onChange, AFTER_PRESS_MS);
    };
    around.addEventListener("focusout", onLeave);
    look();
    return () => {
      clearTimeout(later);
      size.disconnect();
      words.disconnect();
      around.removeEventListener("focusout", onLeave);
    };
  }, [foot, tiled]);
}
