import { setTimeout as pause } from "node:timers/promises";
import type { News } from "../shared/news";
import type { Connection } from "./protocol";
import type { Bounds, Size, WindowEvents } from "./types";

/** A window told of every step on its way to a new place would tell the app of each. */
const ARRIVED_MS = 200;
/** So long a desktop may take to do what a window was asked for; some never do it. */
const CHANGE_MS = 1_000;
const AGAIN_MS = 25;
export const SIZE = { width: 1440, height: 900 };

type State = "normal" | "minimized" | "maximized" | "fullscreen";
export type Wish = Partial<Bounds> & Size;

/**
 * Where a window stands on the screen. Without a browser it keeps what it last was. One that rests is never shown: it
 * stays minimized, since the browser draws no such page, and nobody is told so.
 */
export type Place = ReturnType<typeof createPlace>;

export function createPlace(
  target: () => { browser: Connection; target: string } | undefined,
  events: News<WindowEvents>,
  rests: boolean,
) {
  let wish: Wish = SIZE;
  let state: State = "normal";
  /** What the browser was asked for and hasn't done yet: whoever asks next means that. */
  let asked: State | undefined;
  let arriving: NodeJS.Timeout | undefined;
  let looking = 0;
  let least: Size = { width: 0, height: 0 };
  let refused = "";

  async function read(): Promise<Bounds> {
    const at = target();
    if (!at) return { x: 0, y: 0, ...wish };
    const { bounds } = await at.browser.send("Browser.getWindowForTarget", { targetId: at.target });
    const { left: x = 0, top: y = 0, width = wish.width, height = wish.height, windowState = "normal" } = bounds;
    if (rests) return { x, y, width, height };
    const full = windowState === "fullscreen";
    const changed = full !== (state === "fullscreen");
    state = windowState;
    if (state === "normal") wish = { x, y, width, height };
    if (changed) events.tell("fullScreen", full);
    return { x, y, width, height };
  }

  type Change = { left?: number; top?: number; width?: number; height?: number; windowState?: State };

  async function change(...changes: Change[]) {
    const at = target();
    if (!at) return;
    const { windowId } = await at.browser.send("Browser.getWindowForTarget", { targetId: at.target });
    for (const bounds of changes) await at.browser.send("Browser.setWindowBounds", { windowId, bounds });
  }

  /** Asked once for each size: some desktops give a window the size they like. */
  async function grow({ width, height }: Size) {
    const fits = width >= least.width && height >= least.height;
    const size = fits ? "" : `${width}×${height}`;
    if (state !== "normal" || size === refused) return;
    refused = size;
    if (fits) return;
    await change({ width: Math.max(width, least.width), height: Math.max(height, least.height) });
  }

  return {
    /** What the window should have, or had last. */
    get wish() {
      return wish;
    },
    state: () => asked ?? state,
    want(next: Partial<Bounds>) {
      wish = { ...wish, ...next };
    },
    /** The browser has no least size of its own. */
    limit(next: Size) {
      least = next;
    },
    apply() {
      const bounds = { left: wish.x, top: wish.y, width: wish.width, height: wish.height };
      return rests ? change({ windowState: "normal" }, bounds, { windowState: "minimized" }) : change(bounds);
    },
    /** Sees to it that the browser draws the window while `use` runs. */
    async drawn<T>(use: () => Promise<T>) {
      if (!rests) return use();
      if (looking++ === 0) await change({ windowState: "normal" });
      try {
        return await use();
      } finally {
        if (--looking === 0) await change({ windowState: "minimized" });
      }
    },
    read,
    async set(next: "normal" | "minimized") {
      if (rests) return;
      asked = next;
      try {
        await change({ windowState: next });
        await read();
        for (let left = CHANGE_MS; left > 0 && asked === next && state !== next; left -= AGAIN_MS) {
          await pause(AGAIN_MS);
          await read();
        }
      } finally {
        if (asked === next) asked = undefined;
      }
    },
    moved() {
      clearTimeout(arriving);
      arriving = setTimeout(() => {
        if (!target()) return;
        read()
          .then((bounds) => {
            events.tell("bounds", bounds);
            return grow(bounds);
          })
          .catch(() => {});
      }, ARRIVED_MS);
    },
  };
}
