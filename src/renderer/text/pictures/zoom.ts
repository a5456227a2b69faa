// How pictures are zoomed and stepped through.

export const CLOSEST = 8;
export const ZOOM_STEP = 1.25;

const LINE = 16;
const PAGE = 400;

/** The change of size of one wheel event. A pinch is reported as a wheel with Ctrl held. */
export function wheelFactor({
  deltaY,
  deltaMode,
  ctrlKey,
}: Pick<WheelEvent, "deltaY" | "deltaMode" | "ctrlKey">): number {
  const pixels = deltaY * ([1, LINE, PAGE][deltaMode] ?? 1);
  const factor = Math.exp(-pixels * (ctrlKey ? 0.01 : 0.0015));
  return Math.min(1.1, Math.max(1 / 1.1, factor));
}

const TILES = 3;

/** How many pictures of a message get a tile, and how many stand behind the last one. */
export function galleryShown(total: number): { shown: number; more: number } {
  return { shown: Math.min(total, TILES), more: Math.max(0, total - TILES) };
}

/** One step through a set; both ends hold. */
export function stepPicture(index: number, dir: -1 | 1, total: number): number {
  return Math.max(0, Math.min(total - 1, index + dir));
}

interface View {
  /** 1 is the whole picture in the window. */
  scale: number;
  x: number;
  y: number;
}

export const FITTED: View = { scale: 1, x: 0, y: 0 };

export function zoomed(view: View, scale: number): View {
  const next = Math.min(CLOSEST, Math.max(1, scale));
  return next === 1 ? FITTED : { ...view, scale: next };
}

export const CLOSEST_EDIT = 6;

/** The zoom of a picture that is drawn on: close to 1 it fits. */
export function editZoom(now: number, factor: number): number {
  const next = Math.min(CLOSEST_EDIT, now * factor);
  return next < 1.02 ? 1 : next;
}
