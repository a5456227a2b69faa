/*
 * Plays a thrown can as a function of the ms since the throw. start sets the toss, and each update
 * advances the time, repaints and returns the marks just passed, by which the caller learns of the
 * hit. Positions come from toss.ts; stars, spark and dust are timed here to match its marks.
 */
import type { Point } from "../../cars/shouts";
import type { Paint } from "../../paint";
import { LivePaint } from "../../surface";
import { canAt, MARKS, type Mark, ON_WALL, type Toss } from "./toss";

const DUST_MS = 170;
const STARS_MS = 700;
const SPARK_MS = 240;
/** Somebody has to pick it up. */
const GONE_MS = 62_000;

/** The can that the supervisor throws: it hits, flies on to the wall, bounces and rolls until somebody picks it up. */
export class ThrownCan extends LivePaint {
  private toss: Toss | null = null;
  private ms = 0;

  start(toss: Toss): void {
    this.toss = toss;
    this.ms = 0;
  }

  get flies(): boolean {
    return this.toss !== null;
  }

  /**
   * The picture stays until the next update, which finds no toss and paints nothing.
   */
  take(): void {
    this.toss = null;
  }

  /** What it met on its way since the last frame. */
  update(dtMs: number): Mark[] {
    if (!this.toss) {
      this.redraw("", () => {});
      return [];
    }
    const before = this.ms;
    this.ms += dtMs;
    const { toss, ms } = this;
    // The can lies still from 1960 ms and the effects are over by then, so a fixed key serves from
    // here on.
    const beat = ms < 2130 ? ms : "still";
    this.redraw(`${beat}`, (g) => drawCan(g, ms, toss));
    if (ms > GONE_MS) this.take();
    // The start counts and the end doesn't, so no mark is reported twice or lost between frames. A
    // long frame from 250 to 900 returns hit, wall and bounce together.
    return MARKS.filter(([at]) => at >= before && at < ms).map(([, mark]) => mark);
  }
}

function drawCan(g: Paint, ms: number, toss: Toss): void {
  const { x, y, z } = canAt(ms, toss);
  const [px, py, height] = [Math.round(x), Math.round(y), Math.round(z)];
  // Six pixels wide on the floor and one less for every six of height: 4 at height 14, never under
  // 2.
  const shadow = Math.max(2, 6 - Math.floor(height / 6));
  g.rect(px - Math.floor(shadow / 2), py - 1, shadow, 2, 0x000000, 0.4);
  if (ms >= 280 && ms < 280 + STARS_MS)
    for (let i = 0; i < 3; i++) {
      // 2.1 radians is about a third of a circle, which spaces the three stars evenly.
      const turn = ms * 0.014 + 2.1 * i;
      const [sx, sy] = [toss.hit.x + 7 * Math.cos(turn), toss.hit.y - 24 + 3 * Math.sin(turn)];
      g.rect(Math.round(sx) - 1, Math.round(sy) - 1, 2, 2, 0xf2c230);
    }
  if (ms >= 600 && ms < 600 + SPARK_MS) spark(g, toss.wall, ms < 600 + SPARK_MS / 2 ? 3 : 2);
  for (const [at, mark] of MARKS)
    if (mark === "bounce" && ms >= at && ms < at + DUST_MS) {
      const out = Math.floor((ms - at) / 40);
      for (const side of [-4 - out, 2 + out]) g.rect(px + side, py - 2, 2, 1, 0xe8e4d8, 0.7);
    }
  const still = ms >= 1960;
  const [w, h] = (
    [
      [4, 6],
      [5, 5],
      [6, 4],
      [5, 5],
    ] as const
  )[still ? 2 : Math.floor(ms / 60) % 4]!;
  // Lying at height 0 and 4 high, the can starts at py - 5, so its outline ends at py.
  const [left, top] = [px - Math.floor(w / 2), py - height - 3 - Math.floor(h / 2)];
  g.rect(left - 1, top - 1, w + 2, h + 2, 0x14111c);
  g.rect(left, top, w, h, 0x6aa0c8);
  g.rect(left, top + Math.floor(h / 2), w, 1, 0xffffff);
}

function spark(g: Paint, { x, y }: Point, reach: number): void {
  // The wall point lies on the floor, so the spark is raised to the height at which the can
  // strikes.
  const top = y - ON_WALL - 2;
  g.rect(x - reach, top, 2 * reach + 1, 1, 0xffffff);
  g.rect(x, top - reach, 1, 2 * reach + 1, 0xffffff);
  g.rect(x - reach, top - reach, 1, 1, 0xf2c230);
  g.rect(x + reach, top + reach, 1, 1, 0xf2c230);
}
