// Tasks dragged over the board. The line that shows where one would land is no business of React's: the rows stay as drawn.
import type { DragEvent } from "react";

let dragged: string | undefined;
let marked: HTMLElement | undefined;

function mark(element?: HTMLElement, side = ""): void {
  if (marked !== element) delete marked?.dataset.drop;
  marked = element;
  if (element) element.dataset.drop = side;
}

const rowAt = ({ target }: DragEvent) => (target as Element).closest<HTMLElement>("[data-task]") ?? undefined;

/** For the board: what is taken up from it. */
export const taking = {
  onDragStart(event: DragEvent) {
    dragged = rowAt(event)?.dataset.task;
    event.dataTransfer.effectAllowed = "move";
  },
  onDragEnd() {
    dragged = undefined;
    mark();
  },
};

/**
 * For a list: `onPlace` gets the task and its place among the open rows, which are `count`. Dropped on a row it takes that
 * row's place, anywhere else the last one.
 */
export function droppingOn(count: number, onPlace: (id: string, place: number) => void) {
  const placeOf = (row?: HTMLElement) => Number(row?.dataset.place ?? count);
  return {
    onDragOver(event: DragEvent<HTMLElement>) {
      if (!dragged) return;
      event.preventDefault();
      const row = rowAt(event);
      if (row?.dataset.place === undefined) return mark(event.currentTarget, "end");
      const own = event.currentTarget.querySelector<HTMLElement>(`[data-task="${dragged}"][data-place]`);
      mark(row, own && placeOf(own) < placeOf(row) ? "after" : "before");
    },
    onDragLeave(event: DragEvent<HTMLElement>) {
      if (!event.currentTarget.contains(event.relatedTarget as Node | null)) mark();
    },
    onDrop(event: DragEvent<HTMLElement>) {
      const id = dragged;
      const row = rowAt(event);
      taking.onDragEnd();
      if (!id) return;
      event.preventDefault();
      if (row?.dataset.task !== id) onPlace(id, placeOf(row));
    },
  };
}
