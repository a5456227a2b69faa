// How pop-ups open and close.

import { type KeyboardEvent as Press, type RefObject, useEffect, useRef, useState } from "react";
import { flushSync } from "react-dom";
import { focusedElement } from "./focus";
import { openAndFocus } from "./keyboard";
import { CONFIRM } from "./Modal";
import { typingIn } from "./shortcuts";
import { listen, together } from "./together";

/** While `open`, a press outside the element or Esc calls `onClose`. */
export function useDismiss(
  ref: RefObject<Element | null>,
  open: boolean,
  onClose: (by: "press" | "esc") => void,
): void {
  const latest = useRef(onClose);
  latest.current = onClose;

  useEffect(() => {
    if (!open) return;
    const opened = performance.now();
    const onPress = (event: MouseEvent) => {
      // The press that opened it is still on its way.
      if (event.timeStamp <= opened) return;
      // Behind a wall the event's own target is only the wall.
      const target = event.composedPath()[0] as Element;
      if (!ref.current?.contains(target) && !target.closest?.(CONFIRM)) latest.current("press");
    };
    const onKey = (event: KeyboardEvent) => {
      if (event.key !== "Escape" || document.querySelector(CONFIRM)) return;
      // What lies under the pop-up stays open.
      event.preventDefault();
      event.stopPropagation();
      latest.current("esc");
    };
    return together(listen(document, "mousedown", onPress), listen(document, "keydown", onKey, true));
  }, [open, ref]);
}

/** A menu closes when Tab leads out of it; the keyboard is elsewhere by then. */
export function useTabOut(ref: RefObject<Element | null>, open: boolean, onOut: () => void): void {
  const latest = useRef(onOut);
  latest.current = onOut;
  useEffect(() => {
    if (!open) return;
    const isInside = () => ref.current?.contains(focusedElement()) === true;
    const onKey = (event: KeyboardEvent) => {
      if (event.key === "Tab" && isInside()) requestAnimationFrame(() => isInside() || latest.current());
    };
    // Ahead of fields, which keep their keys to themselves.
    return listen(document, "keydown", onKey, true);
  }, [open, ref]);
}

/**
 * Esc closes what `ref` marks, and nothing that lies around it. What stands deeper in the same dialog and has its own way
 * out goes first, unless this is to go `before` all of it.
 */
export function useEsc(ref: RefObject<Element | null>, onEsc: () => void, before = false): void {
  const latest = useRef(onEsc);
  latest.current = onEsc;

  useEffect(() => {
    const onKey = (event: KeyboardEvent) => {
      if (event.key !== "Escape" || event.defaultPrevented || event.isComposing) return;
      const target = event.composedPath()[0] as Element;
      // The open list of a field closes by itself.
      if (target.matches("option")) return;
      // A dialog over this one closes alone.
      if (target.closest("dialog") !== ref.current?.closest("dialog")) return;
      event.preventDefault();
      event.stopPropagation();
      latest.current();
    };
    return listen(document, "keydown", onKey, before);
  }, [ref, before]);
}

export interface HoverState {
  open: boolean;
  /** Opened by a click: it stays when the pointer leaves. */
  pinned: boolean;
}

interface HoverOptions {
  onChange(state: HoverState): void;
  /** Somebody types in it: it stays, wherever the pointer goes. */
  isTyped?(): boolean;
}

const OPEN_MS = 150;
const CLOSE_MS = 300;

/** A menu that opens after the pointer has rested on its button, and that a click pins open. */
export function createHoverMenu({ onChange, isTyped = () => false }: HoverOptions) {
  let state: HoverState = { open: false, pinned: false };
  let opening: ReturnType<typeof setTimeout> | undefined;
  let closing: ReturnType<typeof setTimeout> | undefined;
  let disposed = false;

  const stopOpening = () => {
    clearTimeout(opening);
    opening = undefined;
  };
  const stopClosing = () => {
    clearTimeout(closing);
    closing = undefined;
  };
  const become = (open: boolean, pinned: boolean) => {
    stopOpening();
    stopClosing();
    if (disposed || (state.open === open && state.pinned === pinned)) return;
    state = { open, pinned };
    onChange(state);
  };
  const close = () => become(false, false);
  const afterLeave = () => {
    const stays = isTyped();
    become(stays, stays);
  };

  return {
    enter() {
      stopClosing();
      if (!state.open) opening ??= setTimeout(() => become(true, false), OPEN_MS);
    },
    leave() {
      stopOpening();
      if (state.open && !state.pinned) closing ??= setTimeout(afterLeave, CLOSE_MS);
    },
    click() {
      if (state.pinned) close();
      else become(true, true);
    },
    away: close,
    esc: close,
    // What the choice does may open something else: whoever had the keyboard before has it again by then.
    chosen: () => flushSync(close),
    dispose() {
      disposed = true;
      stopOpening();
      stopClosing();
    },
  };
}

/** A hover menu in a view: `wrap` goes on the element around the button and its panel. */
export function useHoverMenu<E extends HTMLElement>() {
  const wrap = useRef<E>(null);
  const [state, setState] = useState<HoverState>({ open: false, pinned: false });
  const holder = useRef<ReturnType<typeof createHoverMenu>>(undefined);
  holder.current ??= createHoverMenu({
    onChange: setState,
    isTyped: () => wrap.current?.contains(focusedElement()) === true && typingIn(focusedElement()),
  });
  const menu = holder.current;

  useDismiss(wrap, state.open, menu.away);
  useTabOut(wrap, state.open, menu.away);

  /** For the button: the arrow leads into the menu, and a digit picks from the open one as it does in there. */
  const onKeyDown = (event: Press) => {
    const plain = !event.metaKey && !event.ctrlKey && !event.altKey;
    if (state.open && plain && /^[1-9]$/.test(event.key)) {
      event.preventDefault();
      wrap.current?.querySelector<HTMLElement>(`[data-n="${event.key}"]`)?.click();
    }
    if (event.key !== "ArrowDown") return;
    event.preventDefault();
    const open = () => state.open || menu.click();
    openAndFocus(open, () => wrap.current?.querySelector<HTMLElement>("[role=menuitem]:enabled"));
  };

  useEffect(
    () => () => {
      holder.current?.dispose();
      holder.current = undefined;
    },
    [],
  );

  return { ...state, menu, wrap, onKeyDown };
}
