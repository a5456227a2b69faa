/** Something lies over the chat: a menu or a dialog, which has the keyboard. What the given view stands in doesn't. */
export const covered = (view: Element | null = null) =>
  [...document.querySelectorAll('[role="menu"], [role="dialog"], dialog[open]')].some(
    (one) => !one.contains(view) && one.checkVisibility(),
  );

/**
 * The button that was pressed, or the field that had the keyboard, may be gone by then: keys would go nowhere, and
 * neither Esc nor Ctrl+F would reach the view. Calls `onLost` then, with what had it; returns what ends it.
 */
export function keepKeyboard(view: HTMLElement, onLost: (had: Element) => void): () => void {
  const gone = (element: HTMLElement) => !element.checkVisibility() || element.matches(":disabled");
  const onLeave = (event: FocusEvent) => {
    if (event.relatedTarget) return;
    // Behind a wall the event's own target is only the wall.
    const had = event.composedPath()[0] as HTMLElement;
    // Before the next key, and once the view is drawn that is just being changed.
    queueMicrotask(() => {
      const nowhere = document.activeElement === document.body && view.checkVisibility() && !covered(view);
      if (nowhere && gone(had)) onLost(had);
    });
  };
  view.addEventListener("focusout", onLeave);
  return () => view.removeEventListener("focusout", onLeave);
}
