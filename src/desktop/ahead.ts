import { type Browser, startBrowser } from "./browser";
import { type Door, FIRST_WINDOW, openDoor, pageAddress, pageOrigin } from "./door";
import { lockInstance } from "./lock";
import type { BrowserOptions, InstanceLock } from "./types";
import { SIZE } from "./windowPlace";

/** What `createDesktop` otherwise begins itself. */
export interface Ahead {
  lock: InstanceLock;
  door: Door;
  /** Comes up with the first window, which waits for its page. */
  browser: Promise<Browser>;
  /** Nothing of it is left, as if it had never begun. */
  callOff(): Promise<void>;
}

/** Starts the browser, which takes longest, before the rest of the app is loaded. Undefined where the app runs already. */
export async function beginAhead(options: BrowserOptions): Promise<Ahead | undefined> {
  const lock = await lockInstance(options.home);
  if (!lock) return undefined;
  const door = await openDoor(options.home).catch(async (error) => {
    await lock.release();
    throw error;
  });
  const off = new AbortController();
  const browser = startBrowser(options, pageAddress(pageOrigin(door.port), FIRST_WINDOW), SIZE, off.signal);
  // Whoever takes it over hears of it.
  browser.catch(() => {});
  // What follows may keep this process busy: its program is to run by then.
  await new Promise(setImmediate);
  return {
    lock,
    door,
    browser,
    async callOff() {
      off.abort();
      await door.close();
      // Until then it works on the profile, which belongs to whoever has the lock.
      await browser.catch(() => {});
      await lock.release();
    },
  };
}
