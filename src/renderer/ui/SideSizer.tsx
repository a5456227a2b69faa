// The list on the left of a view, with one remembered width wherever it stands.
import { useRef, useState } from "react";
import { Grip } from "./Grip";
import { keep, recall } from "./memory";

const KEY = "qm.sidew";
const LEAST = 140;
/** What the list leaves to its neighbour. */
const NEIGHBOUR = 240;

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
  const last = useRef(w);
  last.current = w;
  const area = (grip: HTMLElement) => grip.parentElement!.getBoundingClientRect();
  const choose = (width: Width) => {
    set(width);
    keep(KEY, width === undefined ? "" : String(width));
  };
  return (
    <Grip
      className="side-sizer"
      label="Resize the list"
      value={w}
      steps={{ ArrowLeft: -16, ArrowRight: 16 }}
      onGrab={(grip) => {
        const { left, width } = area(grip);
        return (at) => {
          // Let go at once, it isn't drawn there yet.
          last.current = clampSide(at.clientX - left, width);
          set(last.current);
        };
      }}
      onDrop={() => choose(last.current)}
      onStep={(by, grip) => {
        const drawn = grip.previousElementSibling!.getBoundingClientRect().width;
        choose(clampSide((w ?? drawn) + by, area(grip).width));
      }}
      onReset={() => choose(undefined)}
    />
  );
}
