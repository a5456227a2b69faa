// Where the notes window stands, and how it makes room for its side panel.
import type { Bounds } from "../../desktop";
import type { PanelSide } from "../../shared/notes/notes";

export const LEAST = { width: 280, height: 220 };
const SIZE = { width: 380, height: 560 };
const FROM_RIGHT = 40;
const FROM_TOP = 80;
/** This point of the window must lie on a screen, or the person couldn't move it. */
const HANDLE = { x: 60, y: 30 };
const NO_SCREEN: Bounds = { x: 0, y: 0, width: 1440, height: 900 };

/** `screens` are the parts of the screens that windows may use, the main one first. */
export function placeFor(saved: Partial<Bounds>, screens: readonly Bounds[]): Bounds {
  const width = Math.max(saved.width ?? SIZE.width, LEAST.width);
  const height = Math.max(saved.height ?? SIZE.height, LEAST.height);
  const { x, y } = saved;
  if (x !== undefined && y !== undefined) {
    const at = { x: x + HANDLE.x, y: y + HANDLE.y };
    const isOn = (screen: Bounds) =>
      at.x > screen.x && at.x < screen.x + screen.width && at.y > screen.y && at.y < screen.y + screen.height;
    if (screens.some(isOn)) return { x, y, width, height };
  }
  const [first = NO_SCREEN] = screens;
  return { x: first.x + first.width - width - FROM_RIGHT, y: first.y + FROM_TOP, width, height };
}

/** The room that a panel took beside the note. */
export interface Growth {
  side: PanelSide;
  /** What was asked for; there may be less. */
  asked: number;
  before: Bounds;
  /** What came of it: the desktop has a word in it, too. */
  after: Bounds;
}

export function growBounds(before: Bounds, asked: number, screen: Bounds): Growth {
  const { x, width } = before;
  if (x + width + asked <= screen.x + screen.width) {
    return { side: "right", asked, before, after: { ...before, width: width + asked } };
  }
  const left = Math.min(x, Math.max(x - asked, screen.x));
  return { side: "left", asked, before, after: { ...before, x: left, width: width + x - left } };
}

/** The bounds without the panel's room: those before it, and what the person changed since. */
export function shrinkBounds(now: Bounds, { before, after }: Growth): Bounds {
  const changed = (part: keyof Bounds) => before[part] + now[part] - after[part];
  return { x: changed("x"), y: changed("y"), width: changed("width"), height: changed("height") };
}

/** The screen that a window covers most. */
export function screenOf({ x, y, width, height }: Bounds, screens: readonly Bounds[]): Bounds {
  const shared = (from: number, size: number, otherFrom: number, otherSize: number) =>
    Math.max(0, Math.min(from + size, otherFrom + otherSize) - Math.max(from, otherFrom));
  const covered = (screen: Bounds) =>
    shared(x, width, screen.x, screen.width) * shared(y, height, screen.y, screen.height);
  return screens.reduce((best, each) => (covered(each) > covered(best) ? each : best), screens[0] ?? NO_SCREEN);
}
