/** The parking area: the entrance's middle, the road's upper lane, the pavement, the road's ends. */
export interface Lot {
  doorX: number;
  laneY: number;
  slotY: number;
  left: number;
  right: number;
}

/** Where a car is and how it goes; a negative heading turns its nose toward the building. */
export interface Pose {
  x: number;
  y: number;
  h: number;
  smoke: boolean;
  heavy: boolean;
  skid: boolean;
  text: string | null;
  bounce: number;
}

export type Motion = ReturnType<typeof flickDeparture>;

const RUSH_SPEED = 0.23;
const SLIDE_MS = 1050;
const SETTLE_MS = 220;
const REVERSE_MS = 480;
const FLICK_MS = 320;
const REVERSE_PX = 24;
const ACCELERATION = 0.00052;
export const PARKED_H = (-12 * Math.PI) / 180;

const still = { smoke: false, heavy: false, skid: false, text: null, bounce: 0 };
const clamp01 = (value: number) => Math.max(0, Math.min(1, value));
const smoothstep = (value: number) => {
  const z = clamp01(value);
  return z * z * (3 - 2 * z);
};
const backOut = (s: number) => 1 + 2.70158 * (s - 1) ** 3 + 1.70158 * (s - 1) ** 2;

/** Fast along the lane, then the rear breaks away: once all the way round and to rest in the slot. */
export function spinArrival(lot: Lot, slotX: number, speed = 1): Motion & { parkedH: number; slideDistance: number } {
  const v = RUSH_SPEED * speed;
  const slide = SLIDE_MS / speed;
  const settle = SETTLE_MS / speed;
  const slideDistance = (v * slide) / 2;
  const brakeX = slotX - slideDistance;
  const cruise = (brakeX - lot.left) / v;
  return {
    parkedH: PARKED_H,
    slideDistance,
    total: cruise + slide + settle,
    at(t) {
      if (t < cruise) return { ...still, x: lot.left + v * t, y: lot.laneY, h: 0 };
      const u = Math.min(t - cruise, slide);
      const s = u / slide;
      const settling = t - cruise - slide;
      return {
        x: brakeX + v * u - (v / (2 * slide)) * u * u,
        y: lot.laneY + (lot.slotY - lot.laneY) * smoothstep((s - 0.1) / 0.75),
        h: (PARKED_H - 2 * Math.PI) * (1 - (1 - s) ** 2.4),
        smoke: s > 0.03 && s < 0.95,
        heavy: true,
        skid: s > 0.06 && s < 0.9,
        text: s > 0.05 && s < 0.8 ? "WHOA!" : null,
        bounce: settling > 0 && settling < settle ? Math.round(Math.sin((2 * Math.PI * settling) / settle)) : 0,
      };
    },
  };
}

/** Backs off the pavement, flicks its nose along the road and speeds away. */
export function flickDeparture(lot: Lot, slotX: number, parkedH: number, speed = 1) {
  const acceleration = ACCELERATION * speed ** 2;
  const reverse = REVERSE_MS / speed;
  const [bx, by] = [-Math.cos(parkedH) * REVERSE_PX, -Math.sin(parkedH) * REVERSE_PX];
  const [x1, y1] = [slotX + bx, lot.slotY + by];
  return {
    total: reverse + Math.sqrt((2 * (lot.right - x1)) / acceleration),
    at(t: number) {
      if (t < reverse) {
        const s = smoothstep(t / reverse);
        return { ...still, x: slotX + bx * s, y: lot.slotY + by * s, h: parkedH, smoke: t > 0, skid: true };
      }
      const u = t - reverse;
      return {
        x: x1 + (acceleration * u * u) / 2,
        y: y1 + (lot.laneY - y1) * smoothstep(u / (280 / speed)),
        h: parkedH * (1 - backOut(Math.min(1, u / (FLICK_MS / speed)))),
        smoke: u < 500 / speed,
        heavy: u < 260 / speed,
        skid: u < 420 / speed,
        text: u > 40 && u < 700 / speed ? "VROOM!" : null,
        bounce: 0,
      };
    },
  };
}

/** A point given in the car's own directions (ahead, to its right), on the ground. */
export function turned({ x, y, h }: Pick<Pose, "x" | "y" | "h">, ahead: number, right: number) {
  return { x: x + Math.cos(h) * ahead - Math.sin(h) * right, y: y + Math.sin(h) * ahead + Math.cos(h) * right };
}

/** Where a passenger's feet land beside the car, on its side toward the building. */
export function carDoorPoint(x: number, y: number, h: number): { x: number; y: number } {
  const beside = turned({ x, y, h }, 2, -8);
  return { x: beside.x, y: beside.y + 6 };
}
