import { type RefObject, useEffect, useLayoutEffect, useRef } from "react";
import { focusedElement } from "../ui/focus";
import { withKeyboard } from "../ui/keyboard";
import { CONFIRM } from "../ui/Modal";
import { listen, together } from "../ui/together";

/** What opens a card, or closes it by itself, has this attribute. */
const OPENERS = "[data-opens-card]";
/** An open menu of the card. */
const MENU = "[aria-expanded=true]";

/** A card that was opened by a key has the keyboard, and gives it back. */
export function useCardKeyboard(card: RefObject<HTMLElement | null>): void {
  useLayoutEffect(
    () => (focusedElement()?.matches(`${OPENERS}:focus-visible`) ? withKeyboard(card.current) : undefined),
    [card],
  );
}

/** Esc closes the card, and so does whoever presses or writes elsewhere. */
export function useCardEnd(card: RefObject<HTMLElement | null>, onClose: () => void): void {
  const latest = useRef(onClose);
  latest.current = onClose;
  useEffect(() => {
    const onWrite = ({ target }: Event) => {
      if (target instanceof Node && !card.current?.contains(target)) latest.current();
    };
    const onPress = ({ target }: MouseEvent) => {
      if (!(target instanceof Element) || card.current?.contains(target)) return;
      if (!target.closest(`${OPENERS}, ${CONFIRM}`)) latest.current();
    };
    const onKey = (event: KeyboardEvent) => {
      const { target } = event;
      if (event.key !== "Escape" || event.isComposing || !(target instanceof Element)) return;
      // What lies over it closes first.
      if (target.closest("dialog[open]")) return;
      if (card.current?.querySelector(MENU) || (card.current?.contains(target) && target.closest("input"))) return;
      event.preventDefault();
      event.stopPropagation();
      latest.current();
    };
    return together(
      listen(document, "mousedown", onPress),
      listen(document, "input", onWrite),
      listen(window, "keydown", onKey, true),
    );
  }, [card]);
}
