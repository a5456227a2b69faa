// Arrow keys inside lists, menus and grids.
import type { KeyboardEvent } from "react";
import { focusedElement } from "./focus";

/** Moves the focus through the items of a menu or list with the arrow keys, Home and End. */
export function moveFocus(event: KeyboardEvent, items: string): void {
  const all = [...event.currentTarget.querySelectorAll<HTMLElement>(items)].filter(
    (item) => item.offsetParent !== null,
  );
  const at = all.indexOf(focusedElement() as HTMLElement);
  const step = { ArrowDown: 1, ArrowRight: 1, ArrowUp: -1, ArrowLeft: -1 }[event.key];
  const to =
    event.key === "Home" ? 0 : event.key === "End" ? all.length - 1 : step && (at + step + all.length) % all.length;
  if (to === undefined || !all.length) return;
  event.preventDefault();
  event.stopPropagation();
  all[at < 0 && step === -1 ? all.length - 1 : to]!.focus();
}

/** The same in a grid, which has an end on each side; whether the key was an arrow. */
export function moveInGrid(event: KeyboardEvent, grid: HTMLElement, items: string): boolean {
  const all = [...grid.querySelectorAll<HTMLElement>(items)];
  const at = all.indexOf(focusedElement() as HTMLElement);
  const columns = getComputedStyle(grid).gridTemplateColumns.split(" ").length;
  const step = { ArrowRight: 1, ArrowLeft: -1, ArrowDown: columns, ArrowUp: -columns }[event.key];
  if (!step) return false;
  event.preventDefault();
  event.stopPropagation();
  all[at < 0 ? 0 : Math.max(0, Math.min(all.length - 1, at + step))]?.focus();
  return true;
}
