// The list on the left of a view, with one remembered width wherever it stands.
import { type KeyboardEvent, type PointerEvent, useRef, useState } from "react";
import { keep, recall } from "./memory";

const KEY = "qm.sidew";
const LEAST = 140;
/** What the list leaves to its neighbour. */
const NEIGHBOUR = 240;
const STEP = 16;

type Width = number | undefined;

function remembered(): Width {
  const width = Number(recall(KEY) || Number.NaN);
  return width >= LEAST ? width : undefined;
}

export function clampSide(width: number, area: number): number {
  return Math.round(Math.max(LEAST, Math.min(area - NEIGHBOUR, width)));
}

/** `style` goes on the list, `sizer` to the `SideSizer` right after it. */
export function useSideWidth() {
  const [w, set] = useState(remembered);
  return { style: w === undefined ? undefined : { width: w }, sizer: { w, set } };
}

/** The grip on the list's right edge. */
export function SideSizer({ w, set }: { w: Width; set(width: Width): void }) {
  const grip = useRef<HTMLDivElement>(null);
  const area = () => grip.current!.parentElement!.getBoundingClientRect();
  const choose = (width: Width) => {
    set(width);
    keep(KEY, width === undefined ? "" : String(width));
  };

  const onPointerDown = (event: PointerEvent) => {
    event.preventDefault();
    const { left, width } = area();
    const element = grip.current!;
    element.setPointerCapture(event.pointerId);
    let last = w;
    const onMove = (move: globalThis.PointerEvent) => {
      last = clampSide(move.clientX - left, width);
      set(last);
    };
    element.addEventListener("pointermove", onMove);
    const onEnd = () => {
      element.removeEventListener("pointermove", onMove);
      choose(last);
    };
    element.addEventListener("lostpointercapture", onEnd, { once: true });
  };

  const onKeyDown = (event: KeyboardEvent) => {
    const step = { ArrowLeft: -STEP, ArrowRight: STEP }[event.key];
    if (!step) return;
    event.preventDefault();
    const drawn = grip.current!.previousElementSibling!.getBoundingClientRect().width;
    choose(clampSide((w ?? drawn) + step, area().width));
  };

  return (
    <div
      ref={grip}
      className="side-sizer"
      role="separator"
      aria-orientation="vertical"
      aria-label="Resize the list"
      aria-valuenow={w}
      title="Drag to resize · double-click to reset"
      tabIndex={0}
      onPointerDown={onPointerDown}
      onKeyDown={onKeyDown}
      onDoubleClick={() => choose(undefined)}
    />
  );
}
