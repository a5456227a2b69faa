// The sizes of the drawer of shells.

const LEAST = 320;
const LEAST_HEIGHT = 110;
const STEP = 20;

const clamp = (width: number, windowWidth: number) => Math.round(Math.max(LEAST, Math.min(0.7 * windowWidth, width)));

/** The width beside the chat: a remembered one within bounds, else a good part of the window. */
export function sideWidth(saved: number | undefined, windowWidth: number): number {
  return saved === undefined ? Math.round(Math.max(360, 0.4 * windowWidth)) : clamp(saved, windowWidth);
}

/** The pane reaches from its left edge, under the pointer, to the window's right one. */
export const dragWidth = (pointerX: number, windowWidth: number) => clamp(windowWidth - pointerX, windowWidth);

export function keyWidth(width: number, key: string, windowWidth: number): number | null {
  const step = { ArrowLeft: STEP, ArrowRight: -STEP }[key];
  return step ? clamp(width + step, windowWidth) : null;
}

export const dragHeight = (height: number, startY: number, y: number) => Math.max(LEAST_HEIGHT, height + startY - y);
