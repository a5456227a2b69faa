import { type KeyboardEvent, type RefObject, useLayoutEffect, useRef } from "react";
import { focusOn, takeOver } from "../../ui/keyboard";

const LIST = "[data-list]";
const ROW = ".list-row";

const middle = (element: Element) => {
  const { top, bottom } = element.getBoundingClientRect();
  return (top + bottom) / 2;
};

/** In another list, the row beside this one; in one without rows, what can be pressed there. */
function beside(list: HTMLElement, from: HTMLElement): HTMLElement | null {
  const distance = (row: Element) => Math.abs(middle(row) - middle(from));
  const rows = [...list.querySelectorAll<HTMLElement>(ROW)].sort((a, b) => distance(a) - distance(b));
  return rows[0] ?? (list.matches("button") ? list : list.querySelector<HTMLElement>(".tasks-of button"));
}

/** Moves a task to a place among the open rows of a list; one that shows as a tile takes it first. */
type OnMove = (id: string, list: string, place: number) => void;

/** The board by keyboard: the arrows go over all lists, and with Alt held they take the task along. */
export function useBoardKeys(board: RefObject<HTMLElement | null>, onMove: OnMove) {
  /** Where the keyboard is: the row may go from under it, finished or moved elsewhere. */
  const at = useRef<{ row: HTMLElement; id?: string; list: HTMLElement; place: number; index: number }>(undefined);
  const lists = () => [...(board.current?.querySelectorAll<HTMLElement>(LIST) ?? [])];

  useLayoutEffect(() => {
    const left = at.current;
    // Only what the board took away itself is given back.
    if (!left || left.row.isConnected) return;
    // A list that got another name is another one, in the same place.
    const list = left.list.isConnected ? left.list : lists()[left.place];
    const rows = [...(list?.querySelectorAll<HTMLElement>(ROW) ?? [])];
    const moved = left.id && board.current?.querySelector<HTMLElement>(`[data-task="${left.id}"] > ${ROW}`);
    const next = moved || rows[Math.min(left.index, rows.length - 1)] || list?.querySelector("button");
    at.current = undefined;
    takeOver(next);
  });

  const onFocus = ({ target }: { target: EventTarget }) => {
    const row = target as HTMLElement;
    const task = row.closest<HTMLElement>("[data-task]");
    const list = row.closest<HTMLElement>(LIST);
    at.current = undefined;
    if (!list || !(task || row.closest("header"))) return;
    const index = task ? [...list.querySelectorAll("[data-task]")].indexOf(task) : 0;
    at.current = { row, id: task?.dataset.task, list, place: lists().indexOf(list), index };
  };

  const onKeyDownCapture = (event: KeyboardEvent) => {
    const from = event.target as HTMLElement;
    if (!event.key.startsWith("Arrow") || event.shiftKey || event.ctrlKey || event.metaKey) return;
    const moves = event.altKey;
    const list = from.closest<HTMLElement>(LIST);
    if (!list || !(from.matches(ROW) || from === list)) return;
    const aside = { ArrowLeft: -1, ArrowRight: 1 }[event.key];
    const other = aside === undefined ? undefined : lists()[lists().indexOf(list) + aside];
    const { task, place } = from.closest<HTMLElement>("[data-task]")?.dataset ?? {};

    if (moves && task !== undefined) {
      const now = Number(place ?? 0);
      const next = now + (event.key === "ArrowUp" ? -1 : 1);
      const isRow = list.querySelector(`[data-place="${next}"]`) !== null;
      if (other) onMove(task, other.dataset.list!, now);
      else if (aside === undefined && place !== undefined && isRow) onMove(task, list.dataset.list!, next);
    } else if (moves || aside === undefined) return;
    else if (other) focusOn(beside(other, from));
    event.preventDefault();
    event.stopPropagation();
  };
  return { onFocus, onKeyDownCapture };
}
