/*
 * Paints the tiny picture on a monitor or laptop, chosen by the sitter's activity and moved by the
 * time. Each call of draw reduces the time to a step, and Latest compares activity and step with
 * those last painted; only a change leads to a repaint. Activities listed in SCROLLS show running
 * lines, the rest are drawn one by one in picture.
 */
import type { AgentActivity } from "../../../shared/agents";
import { Latest } from "../latest";
import type { Area, Paint } from "../paint";
import { LivePaint } from "../surface";

/**
 * Here speed is the time one step takes, so a smaller number scrolls faster.
 */
interface Scroll {
  ground: number;
  lines: readonly number[];
  speed: number;
}

const SCROLLS: Partial<Record<AgentActivity, Scroll>> = {
  researching: { ground: 0xe8ecf2, lines: [0x9aa4b4, 0xb4bcc8, 0x4a80d0, 0x9aa4b4], speed: 260 },
  implementing: { ground: 0x141830, lines: [0xf07ab0, 0x6ad8f0, 0xf2d860, 0x7ce08a], speed: 170 },
  running: { ground: 0x06100a, lines: [0x58f080, 0x2fa858], speed: 70 },
};

function scrolling(g: Paint, { x, y, w, h }: Area, { ground, lines, speed }: Scroll, t: number): void {
  g.rect(x, y, w, h, ground);
  for (let r = 0; r < h; r += 2) {
    // Rows are two pixels apart, so a line needs two steps to reach the row above. At a width of
    // 10, n = 3 gives 2 + 21 % 8 - 1 = 6 pixels, indented by one more for being odd.
    const n = Math.floor(t / speed) + r;
    const length = Math.min(2 + ((7 * n) % Math.max(1, w - 2)) - (n % 2), w - 1);
    g.rect(x + 1 + (n % 2), y + r, length, 1, lines[n % lines.length]!);
  }
}

/** How often a screen's picture changes, so that it is only painted when it does. */
function beat(activity: AgentActivity | null): number {
  // Dividing by infinity keeps the step at 0, so these still pictures are painted once per change
  // of activity.
  if (!activity || activity === "asleep" || activity === "delegating") return Number.POSITIVE_INFINITY;
  // The fallback must match the 150 in picture, or blinking would skip or repeat frames.
  return SCROLLS[activity]?.speed ?? 150;
}

/** A monitor or laptop that shows what its sitter is doing. */
export class Screen {
  readonly view = new LivePaint();
  private readonly shown = new Latest();

  constructor(
    private readonly area: Area,
    depth: number,
  ) {
    this.view.zIndex = depth;
  }

  draw(activity: AgentActivity | null, t: number): void {
    const step = Math.floor(t / beat(activity));
    // Asking also stores the new values, so ask just once per draw.
    if (!this.shown.differs(activity, step)) return;
    this.view.clear();
    this.picture(this.view, activity, t);
    this.view.done();
  }

  private picture(g: Paint, activity: AgentActivity | null, t: number): void {
    const { x, y, w, h } = this.area;
    const tick = Math.floor(t / 150);
    const scroll = activity && SCROLLS[activity];
    if (scroll) {
      scrolling(g, this.area, scroll, t);
      if (activity === "researching") g.rect(x, y, w, 1, 0x4a80d0);
      return;
    }
    switch (activity) {
      case null:
      case "asleep":
        g.rect(x, y, w, h, 0x15121c);
        g.rect(x + 1, y + 1, 2, 1, 0x4a4460);
        break;
      case "delegating": {
        g.rect(x, y, w, h, 0x16204a);
        const middle = x + Math.floor(w / 2) - 1;
        g.rect(middle, y + 2, 1, h - 3, 0x4a5aa0);
        g.rect(x + 2, y + h - 2, w - 4, 1, 0x4a5aa0);
        g.rect(middle, y, 2, 2, 0xf2d860);
        g.rect(x, y + h - 1, 2, 1, 0x6ad8f0);
        g.rect(x + w - 2, y + h - 1, 2, 1, 0x6ad8f0);
        break;
      }
      case "permission":
        g.rect(x, y, w, h, tick % 2 ? 0xe03c3c : 0xf0a030);
        // An exclamation mark: on a screen 7 high the bar fills rows 1 to 4, row 5 stays free and
        // the dot is in row 6.
        g.rect(x + Math.floor(w / 2), y + 1, 1, h - 3, 0xffffff);
        g.rect(x + Math.floor(w / 2), y + h - 1, 1, 1, 0xffffff);
        break;
      case "thinking":
        g.rect(x, y, w, h, 0x1c1830);
        if (tick % 4 < 2) g.rect(x + 1, y + 1, 2, 1, 0xd8d0f0);
        break;
      default:
        g.rect(x, y, w, h, 0x16204a);
        // At a width of 10 and height of 7, tick 10 puts the dot in column 1, row 2.
        g.rect(x + (tick % Math.max(1, w - 1)), y + (Math.floor(tick / 4) % Math.max(1, h - 1)), 1, 1, 0x8fc0f8);
    }
  }
}
