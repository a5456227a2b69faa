/** Frames a second by situation; stepped pixel art gains nothing from a fast display. */
export const FPS = { calm: 20, moving: 60, away: 5 };
const ACTIVE_MS = 800;
const REPACE_MS = 850;
/** A letter that was typed has shown by then, also on a busy machine. */
const LETTER_MS = 150;
/** However fast somebody types, the office isn't forgotten. */
const LONGEST_MS = 1000;

interface Situation {
  hidden: boolean;
  focused: boolean;
  lastActive: number;
  now: number;
  shown?: boolean;
  /** Somebody types, and drawing would be in the way. */
  typing?: boolean;
}

export function frameCap({ hidden, focused, lastActive, now, shown = true, typing = false }: Situation): number {
  if (hidden || !shown) return 0;
  if (!focused || typing) return FPS.away;
  return now - lastActive < ACTIVE_MS ? FPS.moving : FPS.calm;
}

/** The real time since the last frame; a machine that slept doesn't make everything happen at once. */
export function elapsedSince(now: number, last: number | null, cap = 120_000): number {
  return last === null ? 0 : Math.max(0, Math.min(cap, now - last));
}

/** Calls `frame` as often as the situation asks: on display frames while something moves, by a timer below that. */
export class Pacer {
  private cap = -1;
  private shown = true;
  /** Whether the window is the one that the person works in. */
  focused = true;
  private lastActive = Number.NEGATIVE_INFINITY;
  private lastFrame = Number.NEGATIVE_INFINITY;
  private lastKey = Number.NEGATIVE_INFINITY;
  private again: ReturnType<typeof setTimeout> | undefined;
  private stopLoop = () => {};
  private readonly repace = () => this.pace();
  private readonly onKey = () => {
    const now = performance.now();
    const paused = now - this.lastKey >= ACTIVE_MS;
    this.lastKey = now;
    if (paused) this.pace();
  };

  /** Without a graphics processor drawing gives way to keys: what is typed then waits for the same cores. */
  constructor(
    private readonly draw: (now: number) => void,
    private readonly publish: (cap: number) => void,
    givesWay: boolean,
  ) {
    if (givesWay) document.addEventListener("keydown", this.onKey, { capture: true });
    document.addEventListener("visibilitychange", this.repace);
    window.addEventListener("focus", this.repace);
    window.addEventListener("blur", this.repace);
  }

  /** Something moves or was touched. */
  active(now = performance.now()): void {
    const rested = now - this.lastActive >= ACTIVE_MS;
    this.lastActive = now;
    if (rested) this.pace();
  }

  /** Whether the office can be seen at all. */
  show(on: boolean): void {
    this.shown = on;
    this.pace();
  }

  get drawing(): boolean {
    return this.cap > 0;
  }

  pace(): void {
    const now = performance.now();
    const focused = document.hasFocus();
    this.focused = focused;
    const { lastActive, shown } = this;
    const typing = now - this.lastKey < ACTIVE_MS;
    const cap = frameCap({ hidden: document.hidden, focused, lastActive, now, shown, typing });
    const appears = this.cap === 0 && cap > 0;
    if (cap !== this.cap) {
      this.cap = cap;
      this.drive();
    }
    this.publish(cap);
    clearTimeout(this.again);
    const idle = now - Math.max(lastActive, this.lastKey);
    if (cap > 0 && focused && idle < ACTIVE_MS) this.again = setTimeout(this.repace, REPACE_MS - idle);
    // What is still there was drawn long ago.
    if (appears) this.frame(now);
  }

  private frame(now: number): void {
    if (now - this.lastKey < LETTER_MS && now - this.lastFrame < LONGEST_MS) return;
    this.lastFrame = now;
    this.draw(now);
  }

  private drive(): void {
    this.stopLoop();
    this.stopLoop = () => {};
    if (this.cap >= FPS.moving) {
      const loop = (now: number) => {
        request = requestAnimationFrame(loop);
        // A faster display's further frames are dropped; the margin keeps a 60 Hz one from losing every other.
        if (now - this.lastFrame < 1000 / FPS.moving - 4) return;
        this.frame(now);
      };
      let request = requestAnimationFrame(loop);
      this.stopLoop = () => cancelAnimationFrame(request);
    } else if (this.cap > 0) {
      const timer = setInterval(() => this.frame(performance.now()), 1000 / this.cap);
      this.stopLoop = () => clearInterval(timer);
    }
  }

  stop(): void {
    this.stopLoop();
    clearTimeout(this.again);
    document.removeEventListener("keydown", this.onKey, { capture: true });
    document.removeEventListener("visibilitychange", this.repace);
    window.removeEventListener("focus", this.repace);
    window.removeEventListener("blur", this.repace);
  }
}
