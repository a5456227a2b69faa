// Windows that stay above all others. The browser has one kind of them: a page opens it, and it goes when that page does.
import { setTimeout as pause } from "node:timers/promises";
import type { OwnWindow } from "./window";

const TRIES = 50;
const AGAIN_MS = 200;

/** `openers` are the windows that one can hang on. */
export function createOnTop(openers: () => OwnWindow[]) {
  const asked = new Map<string, OwnWindow>();
  const hangsOn = new Map<OwnWindow, OwnWindow>();

  /** Right after its start or a reload a window's page isn't there yet. */
  const hasPage = (own: OwnWindow) =>
    own.tool("openedOnTop").then(
      () => true,
      () => false,
    );

  async function findOpener(): Promise<OwnWindow> {
    for (let left = TRIES; left > 0; left--) {
      for (const one of openers()) if (await hasPage(one)) return one;
      await pause(AGAIN_MS);
    }
    throw new Error("There is no window that another could stay on top with.");
  }

  return {
    /** Has the page of another window open this one. */
    async open(own: OwnWindow) {
      const opener = await findOpener();
      const target = opener.target!;
      asked.set(target, own);
      hangsOn.set(own, opener);
      try {
        const { width, height } = own.place.wish;
        await opener.tool("openOnTop", { width, height });
        await own.ready();
        if (own.window.destroyed) throw new Error("The window was closed before it was there.");
        await own.place.apply();
      } catch (error) {
        asked.delete(target);
        hangsOn.delete(own);
        throw error;
      }
    },
    /** The window that the page with this target was just asked for. */
    takeAsked(opener = "") {
      const own = asked.get(opener);
      asked.delete(opener);
      return own;
    },
    has: (own: OwnWindow) => hangsOn.has(own),
    /** What the browser made of it is no more: tells the window so, and whether a person closed it. */
    async closed(own: OwnWindow) {
      // A page that is still the same didn't take it along.
      const page = hangsOn.get(own)?.tool("openedOnTop");
      const byPerson = await page?.catch(() => false);
      hangsOn.delete(own);
      if (!byPerson) own.closing();
      own.gone();
    },
  };
}
