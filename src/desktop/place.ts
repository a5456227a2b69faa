/*
 * Keeps a window's bounds and state and passes them between app and browser. `want` only notes a
 * wish and `apply` sends it; what the browser reports comes back through `read`, which updates the
 * shared `wish` and `state`. `target` is asked anew each time, so without a browser changes do
 * nothing and reads give the last wish.
 */
import type { Emitter } from "./emitter";
import type { Connection } from "./protocol";
import type { Bounds, Size, WindowEvents } from "./types";

/** A window told of every step on its way to a new place would tell the app of each. */
const ARRIVED_MS = 200;
const SIZE = { width: 1440, height: 900 };

type State = "normal" | "minimized" | "maximized" | "fullscreen";
export type Wish = Partial<Bounds> & Size;

/** Where a window stands on the screen. Without a browser it keeps what it last was. */
export interface Place {
  /** What the window should have, or had last. */
  readonly wish: Wish;
  state(): State;
  want(wish: Partial<Bounds>): void;
  apply(): Promise<void>;
  read(): Promise<Bounds>;
  set(state: "normal" | "minimized" | "fullscreen"): Promise<void>;
  moved(): void;
}

export function createPlace(
  target: () => { browser: Connection; target: string } | undefined,
  events: Emitter<WindowEvents>,
): Place {
  let wish: Wish = SIZE;
  let state: State = "normal";
  let arriving: NodeJS.Timeout | undefined;

  async function read(): Promise<Bounds> {
    const at = target();
    if (!at) return { x: 0, y: 0, ...wish };
    const { bounds } = await at.browser.send("Browser.getWindowForTarget", { targetId: at.target });
    const { left: x = 0, top: y = 0, width = wish.width, height = wish.height, windowState = "normal" } = bounds;
    const full = windowState === "fullscreen";
    // Must be worked out before `state` is overwritten. From normal to maximized both sides are
    // false, so nothing is emitted.
    const changed = full !== (state === "fullscreen");
    state = windowState;
    // A maximized window's 1920 by 1080 would be returned but not kept: `wish` stays at, say, 1440
    // by 900.
    if (state === "normal") wish = { x, y, width, height };
    if (changed) events.emit("fullScreen", full);
    return { x, y, width, height };
  }

  async function change(bounds: { left?: number; top?: number; width?: number; height?: number; windowState?: State }) {
    const at = target();
    if (!at) return;
    const { windowId } = await at.browser.send("Browser.getWindowForTarget", { targetId: at.target });
    await at.browser.send("Browser.setWindowBounds", { windowId, bounds });
  }

  return {
    get wish() {
      return wish;
    },
    state: () => state,
    want(next) {
      wish = { ...wish, ...next };
    },
    // While no position is known, `x` and `y` are undefined and drop out of the JSON that is sent.
    apply: () => change({ left: wish.x, top: wish.y, width: wish.width, height: wish.height }),
    read,
    async set(next) {
      await change({ windowState: next });
      await read();
    },
    moved() {
      // Steps at 0, 50 and 100 ms restart the timer, so a single read starts at about 300 ms.
      clearTimeout(arriving);
      arriving = setTimeout(() => {
        // With the browser gone meanwhile, `read` would give the old wish, and that would be told
        // as new bounds.
        if (!target()) return;
        read().then(
          (bounds) => events.emit("bounds", bounds),
          () => {},
        );
      }, ARRIVED_MS);
    },
  };
}
