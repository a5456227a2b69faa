// A conversation is one stop for Tab, however many buttons its rows have. The arrow keys lead into them.
import type { KeyboardEvent } from "react";
import { focusedElement } from "../../ui/focus";
import { focusOn } from "../../ui/keyboard";

const STOPS = "a[href], button:enabled, input:enabled, select:enabled, textarea:enabled, summary, [tabindex]";

const stopsIn = (element: Element): HTMLElement[] =>
  [...element.querySelectorAll<HTMLElement>(STOPS)].filter(
    (one) => one.tabIndex >= 0 && one.checkVisibility({ visibilityProperty: true }),
  );

const isInSight = (log: Element) => {
  const { top, bottom } = log.getBoundingClientRect();
  return (one: Element) => {
    const { top: from, bottom: to } = one.getBoundingClientRect();
    return from >= top && to <= bottom;
  };
};

function step(log: HTMLElement, focused: HTMLElement, by: 1 | -1): boolean {
  const all = stopsIn(log);
  const next = focused === log ? all.filter(isInSight(log)).at(by === 1 ? 0 : -1) : all[all.indexOf(focused) + by];
  focusOn(next);
  return next !== undefined;
}

const keepOut = (log: HTMLElement, out: boolean) => {
  (log.firstElementChild as HTMLElement).inert = out;
};

/** Tab goes on inside the row that has the keyboard, as through a form, and then past all others. */
function pass(event: KeyboardEvent, log: HTMLElement, focused: HTMLElement): void {
  const row = focused !== log && log.contains(focused) && focused.closest("[data-lot] > *, .chat-flow > *");
  if (row) {
    const stops = stopsIn(row);
    if (stops[stops.indexOf(focused) + (event.shiftKey ? -1 : 1)]) return;
    focusOn(log, { preventScroll: true });
    if (event.shiftKey) {
      event.preventDefault();
      return;
    }
  }
  // With the rows out of its way the browser finds the next stop itself.
  keepOut(log, true);
  setTimeout(() => keepOut(log, false));
}

/** For a key that was pressed in or beside a conversation; whether it led to a button in there. */
export function pressInRows(event: KeyboardEvent, log: HTMLElement): boolean {
  if (event.defaultPrevented || event.ctrlKey || event.metaKey || event.altKey) return false;
  // The next key may come before the time that ends it.
  keepOut(log, false);
  const focused = focusedElement() as HTMLElement;
  if (event.key === "Tab") pass(event, log, focused);
  const by = { ArrowRight: 1, ArrowLeft: -1 }[event.key] as 1 | -1 | undefined;
  if (!by || event.shiftKey || !log.contains(focused)) return false;
  // Others, as fields and tabs, have arrow keys of their own.
  if (focused !== log && !focused.matches("a, button:not([role]), summary")) return false;
  if (!step(log, focused, by)) return false;
  event.preventDefault();
  return true;
}
