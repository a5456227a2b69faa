export const MIN_ZOOM = 1;
export const MAX_ZOOM = 10;
const STEP = 1.25;
const NOTCH = 100;
const COOLDOWN_MS = 220;
const FORGET_MS = 250;
const LINE_PX = 40;
const PAGE_PX = 400;

export function clamp(value: number, low: number, high: number): number {
  return Math.max(low, Math.min(high, value));
}

/** How large the office stands on the screen: device pixels to one of its own, and to one of a name's. */
export interface Lens {
  scale: number;
  tag: number;
}

/** Letters are five pixels high: where the office is small, names stay larger than it, or nobody could read them. */
export function lensFor(scale: number, ratio: number): Lens {
  return { scale, tag: Math.max(ownSize(scale), Math.ceil(1.2 * ratio)) };
}

/** As large as the office itself, on whole pixels. */
export function ownSize(scale: number): number {
  return Math.ceil(scale - 1e-6);
}

/** The scale one step in (1) or out (-1): whole numbers, at least one apart and about a quarter at large scales. */
export function nextZoom(now: number, dir: number): number {
  const next =
    dir > 0
      ? Math.max(Math.floor(now + 1e-6) + 1, Math.round(now * STEP))
      : Math.min(Math.ceil(now - 1e-6) - 1, Math.round(now / STEP));
  return clamp(next, MIN_ZOOM, MAX_ZOOM);
}

/** Counts wheel distance into single zoom steps, so that a trackpad's swipe doesn't race through all of them. */
export function wheelSteps(): (distance: number, unit: number, now: number) => -1 | 0 | 1 {
  let sum = 0;
  let last = Number.NEGATIVE_INFINITY;
  let quietUntil = Number.NEGATIVE_INFINITY;
  return (distance, unit, now) => {
    if (now - last > FORGET_MS) sum = 0;
    last = now;
    if (now < quietUntil) return 0;
    sum += distance * (unit === 1 ? LINE_PX : unit === 2 ? PAGE_PX : 1);
    if (Math.abs(sum) < NOTCH) return 0;
    const step = sum < 0 ? 1 : -1;
    sum = 0;
    quietUntil = now + COOLDOWN_MS;
    return step;
  };
}
