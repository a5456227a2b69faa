/*
 * Moves two birds: one that flies a round through the office when asked, and one that settles on a
 * window ledge from time to time. The flight's place is computed from the time since it began,
 * while the ledge counts down a random wait and then switches between empty and occupied. Both run
 * faster with the office's speed.
 */
import { OFFICE, TILE } from "../layout";
import type { Moment, Office } from "../life/part";
import { Picture, pixelTexture } from "../textures";
import { BIRD_COLORS, FLYING } from "./birdArt";

const FLIGHT_MS = 8000;
const BEAT_MS = 110;

/** Gets in by one window, flies a round over the desks and leaves by the other. */
export class Pigeon {
  private readonly bird = new Picture();
  private began: number | null = null;

  constructor(private readonly office: Office) {
    this.bird.anchor.set(0.5);
    this.bird.visible = false;
    office.layers.air.addChild(this.bird);
  }

  get flying(): boolean {
    return this.began !== null;
  }

  /**
   * Does nothing while a flight is on, so a second call can't restart it. The shout asks for the
   * bird's place through the callback, which gives null once it has left.
   */
  fly(now: number): void {
    if (this.flying) return;
    this.began = now;
    this.office.shouts.say("pigeon", "Coo!", 1600, () =>
      this.flying ? { x: this.bird.x + 6, y: this.bird.y - 18 } : null,
    );
  }

  leave(): void {
    this.began = null;
    this.bird.visible = false;
  }

  update({ now }: Moment): void {
    if (this.began === null) return;
    const gone = (now - this.began) / (FLIGHT_MS / this.office.speed());
    if (gone >= 1) {
      this.leave();
      return;
    }
    this.bird.visible = true;
    const [from, to] = windows();
    // One full turn over the flight: the cosine carries the bird up to 260 pixels to the right at
    // half time and back again. Height is 14 at both ends and 94 halfway.
    const turn = 2 * Math.PI * gone;
    const x = from + (to - from) * gone + 130 * (1 - Math.cos(turn));
    const y = 14 + 80 * Math.sin(Math.PI * gone) + 25 * Math.sin(turn);
    const beat = Math.floor(now / BEAT_MS) % 2;
    this.bird.wear(pixelTexture(FLYING[beat]!, BIRD_COLORS, `bird/${beat}`));
    // The art faces right, so it is mirrored for the way back.
    this.bird.scale.x = gone < 0.5 ? 1 : -1;
    this.bird.position.set(Math.round(x), Math.round(y));
    this.office.hurry();
  }
}

/**
 * First and last window in the order of the decor; a single window serves as both, and none gives
 * 0.
 */
function windows(): [number, number] {
  const xs = OFFICE.decor.filter(({ kind }) => kind === "window").map(({ x }) => x * TILE + 8);
  return [xs[0] ?? 0, xs.at(-1) ?? 0];
}

/** Another one likes the window ledges: which of them it sits on, if any. */
export class Ledge {
  pane: number | null = null;
  private left: number;

  constructor(
    private readonly office: Office,
    private readonly panes: number,
  ) {
    this.left = this.wait(20, 40);
  }

  /**
   * Without panes the bird never settles. Otherwise it sits for 20 to 40 seconds and stays away
   * for 90 to 240, at speed 1.
   */
  update(dtMs: number): void {
    this.left -= dtMs;
    if (this.left > 0 || !this.panes) return;
    this.pane = this.pane === null ? Math.floor(this.office.random() * this.panes) : null;
    this.left = this.pane === null ? this.wait(90, 150) : this.wait(20, 20);
  }

  /**
   * The speed counts at the moment of drawing: a later change doesn't shorten a wait already
   * begun.
   */
  private wait(seconds: number, more: number): number {
    return ((seconds + this.office.random() * more) * 1000) / this.office.speed();
  }
}
