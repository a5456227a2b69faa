/** A little less, as frames come by a timer that is never exact. */
export const SELDOM_MS = 950;

/**
 * The time of all that moves on the spot: breath, steam, screens, rain, the street. Who works in another window misses
 * nothing of it: there it goes on about once a second, and most frames find next to nothing to draw.
 */
export class Pulse {
  now = Number.NEGATIVE_INFINITY;
  /** Whether it goes on in this frame, and by how much. */
  beats = false;
  dt = 0;
  private gathered = 0;

  frame(dt: number, now: number, focused: boolean): void {
    this.gathered += dt;
    this.beats = focused || now - this.now >= SELDOM_MS;
    if (!this.beats) return;
    this.now = now;
    this.dt = this.gathered;
    this.gathered = 0;
  }
}
