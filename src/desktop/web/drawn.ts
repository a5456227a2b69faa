import type { Connection } from "../protocol";
import type { Off } from "../types";

/** Tools look again and again. */
const LINGER_MS = 10_000;

/**
 * A browser without windows draws all its pages all the time, and a single spinning wheel costs a third of a processor.
 * So a page is drawn only while somebody uses it; its scripts run on.
 */
export function createDrawn(browser: Connection, targetId: string): { use(): Off; end(): void } {
  const users = new Set<object>();
  let isDrawn = true;
  let resting: NodeJS.Timeout | undefined;
  const window = browser.send("Browser.getWindowForTarget", { targetId });
  window.catch(() => {});

  async function draw(on: boolean): Promise<void> {
    if (isDrawn === on) return;
    isDrawn = on;
    const { windowId } = await window;
    await browser.send("Browser.setWindowBounds", { windowId, bounds: { windowState: on ? "normal" : "minimized" } });
  }
  const restSoon = () => {
    clearTimeout(resting);
    resting = setTimeout(() => users.size || draw(false).catch(() => {}), LINGER_MS);
  };
  restSoon();

  return {
    use() {
      const user = {};
      users.add(user);
      draw(true).catch(() => {});
      return () => {
        if (users.delete(user) && !users.size) restSoon();
      };
    },
    end: () => clearTimeout(resting),
  };
}
