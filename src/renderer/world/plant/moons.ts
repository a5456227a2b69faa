import type { LimitReading } from "../../../shared/events";
import { type Paint, write } from "../paint";
import { stateOf } from "./tank";

/** One login's allowances. */
export interface PlantLogin {
  id: string;
  five: LimitReading | null;
  week: LimitReading | null;
  /** Tells the login apart, as "#rrggbb". */
  color?: string;
}

const STEP = 10;

/** A small disc a login: its left half the five hours, its right half the week. */
function moon(g: Paint, x: number, y: number, { five, week, color }: PlantLogin, brand: number, now: number): void {
  const rim = color ? Number.parseInt(color.slice(1), 16) : brand;
  for (let dy = 0; dy < 9; dy++)
    for (let dx = 0; dx < 9; dx++) {
      const far = (dx - 4) ** 2 + (dy - 4) ** 2;
      if (far <= 20) g.rect(x + dx, y + dy, 1, 1, far > 12.5 ? rim : 0x1a1e2c);
    }
  for (const [from, reading] of [
    [1, five],
    [5, week],
  ] as const) {
    const { left, color: liquid } = stateOf(reading, now);
    const rows = Math.round((7 * (left ?? 0)) / 100);
    for (let dy = 8 - rows; dy < 8; dy++)
      for (let dx = from; dx < from + 3; dx++)
        if ((dx - 4) ** 2 + (dy - 4) ** 2 <= 12.5) g.rect(x + dx, y + dy, 1, 1, liquid);
  }
  g.rect(x + 4, y + 1, 1, 7, 0x14101c);
}

/** The logins of a bank in a row over it; those that find no room are counted. */
export function drawMoons(
  g: Paint,
  { x, w, span }: { x: number; w: number; span: number },
  logins: readonly PlantLogin[],
  brand: number,
  now: number,
): void {
  if (logins.length < 2) return;
  const room = Math.max(1, Math.floor(span / STEP));
  const shown = logins.length > room ? room - 1 : logins.length;
  const first = x + Math.floor((w - STEP * shown + 1) / 2);
  const more = logins.length - shown;
  g.rect(first - 2, -13, STEP * shown + 3 + (more ? 14 : 0), 13, 0x14101c, 0.85);
  for (const [i, login] of logins.slice(0, shown).entries()) moon(g, first + i * STEP, -11, login, brand, now);
  if (more) write(g, `+${more}`, first + STEP * shown + 1, -9, 0xc4c2d4);
}
