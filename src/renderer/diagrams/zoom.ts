// How the large view of a diagram is zoomed and moved.

export const FARTHEST = 0.4;
export const CLOSEST = 6;

export interface View {
  /** 1 is the whole diagram in the window. */
  scale: number;
  x: number;
  y: number;
}

export const FITTED: View = { scale: 1, x: 0, y: 0 };

export function zoomed(view: View, factor: number): View {
  const scale = Math.min(CLOSEST, Math.max(FARTHEST, view.scale * factor));
  // Steps there and back don't end at exactly 1.
  return Math.abs(scale - 1) < 1e-6 ? FITTED : { ...view, scale };
}

/** So far a press may slip and still be a click. */
const SLOP = 6;

interface Place {
  clientX: number;
  clientY: number;
}

export const isClick = (from: Place, to: Place): boolean =>
  Math.hypot(to.clientX - from.clientX, to.clientY - from.clientY) <= SLOP;
