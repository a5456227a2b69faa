import { setTimeout as pause } from "node:timers/promises";
import type { PreviewSize } from "../../shared/preview";
import { createGate } from "../gate";
import { Gone, type Session } from "../protocol";
import type { LivePicture } from "./types";

const REST_MS = 250;
/** A change that comes so long after the last one and whatever the person did is a caret that blinks, or the like. */
const ALONE_MS = 400;
/** Until the page is drawn as before. */
const SETTLE_MS = 120;
/** A page that goes elsewhere may never give its screenshot: neither pictures nor clicks wait longer for one. */
const SHOT_MS = 2_000;
/** Nor does a click wait longer until such a page is drawn. */
const DRAWN_MS = 500;
const DRAWN = "new Promise((done) => requestAnimationFrame(() => requestAnimationFrame(done)))";
const AGAIN_MS = 50;
/** Until the first picture is missed; each time twice as long, since a busy computer takes its time. */
const MISSED_MS = 250;
const QUALITY = 80;
const SHARP_QUALITY = 95;

export type Pictures = ReturnType<typeof createPictures>;

/** What a page shows, as long as somebody looks: small pictures while it moves, a sharp one once it rests. */
export function createPictures(
  session: Session,
  sizeNow: () => PreviewSize,
  /** Gives the page its scale again: a screenshot that never ended has left it another. */
  restore: () => Promise<void>,
) {
  const listeners = new Set<(picture: LivePicture) => Promise<unknown>>();
  let last = "";
  let cameAt = 0;
  let touchedAt = 0;
  let touching = 0;
  /** Nothing sharp has come of it yet: whoever opened the page waits for any picture. */
  let isNew = true;
  let resting: NodeJS.Timeout | undefined;
  let starting: NodeJS.Timeout | undefined;
  let missing: NodeJS.Timeout | undefined;
  let settling: NodeJS.Timeout | undefined;
  let shots = 0;
  let shooting: Promise<unknown> | undefined;
  /** A page that isn't made for phones is drawn smaller there, as a whole. */
  let pageScale = 1;
  /** The newest picture that came behind a screenshot. */
  let hidden: string | undefined;

  const show = (data: string, sharp: boolean) => {
    const { width, height } = sizeNow();
    const size = { width: width / pageScale, height: height / pageScale };
    const picture = { bytes: new Uint8Array(Buffer.from(data, "base64")), size, sharp };
    return Promise.all([...listeners].map((listener) => listener(picture).catch(() => {})));
  };

  let left = createGate();
  session.on("Page.frameNavigated", ({ frame }) => {
    if (frame.parentId) return;
    left.open();
    left = createGate();
    isNew = true;
    if (listeners.size) missAfter(MISSED_MS);
  });

  /**
   * Takes a screenshot. Meanwhile the page is drawn at another scale: nobody must see that, and a click would land
   * beside its place.
   */
  async function behind<T>(shoot: () => Promise<T>): Promise<T> {
    shots++;
    clearTimeout(settling);
    const shot = shoot();
    let ended = false;
    const end = () => {
      ended = true;
    };
    const over = Promise.race([shot.then(end, end), left.opened, pause(SHOT_MS)]).then(() =>
      ended ? undefined : restore().catch(() => {}),
    );
    shooting = Promise.all([shooting, over]);
    void over.then(() => {
      if (--shots > 0) return;
      shooting = undefined;
      settling = setTimeout(settle, SETTLE_MS);
    });
    return shot;
  }
  function settle(): void {
    clearTimeout(settling);
    settling = undefined;
    const data = hidden;
    hidden = undefined;
    if (data !== undefined) void take(data);
  }

  /** Before that, the browser looks for frames of other sites at the screenshot's scale, and a click misses what is in them. */
  const drawnAgain = () =>
    Promise.race([
      session.send("Runtime.evaluate", { expression: DRAWN, awaitPromise: true }).catch(() => {}),
      pause(DRAWN_MS),
    ]);

  async function sharpen(): Promise<void> {
    if (touching) return sharpenSoon();
    const params = { format: "jpeg", quality: SHARP_QUALITY, optimizeForSpeed: true } as const;
    const began = Date.now();
    const page = left;
    const { data } = await behind(() => session.send("Page.captureScreenshot", params));
    if (!listeners.size || Date.now() - began >= SHOT_MS) return;
    if (page === left) isNew = false;
    await show(data, true);
  }
  const sharpenSoon = () => {
    clearTimeout(resting);
    resting = setTimeout(() => {
      resting = undefined;
      sharpen().catch(() => {});
    }, REST_MS);
  };

  async function take(data: string): Promise<void> {
    if (data === last || !listeners.size) return;
    last = data;
    const now = Date.now();
    const isAlone = !isNew && now - cameAt > ALONE_MS && now - touchedAt > ALONE_MS;
    cameAt = now;
    if (isAlone) return void sharpen().catch(() => {});
    sharpenSoon();
    // A window that can't be reached must not stop the pictures for good.
    await Promise.race([show(data, false), pause(1_000)]);
  }

  session.on("Page.screencastFrame", async ({ data, metadata, sessionId }) => {
    clearTimeout(missing);
    pageScale = Math.min(1, metadata.pageScaleFactor);
    if (shots || settling) hidden = data;
    else await take(data);
    session.send("Page.screencastFrameAck", { sessionId }).catch(() => {});
  });

  const start = (patience = MISSED_MS) => {
    last = "";
    isNew = true;
    clearTimeout(starting);
    missAfter(patience);
    session.send("Page.startScreencast", { format: "jpeg", quality: QUALITY }).catch((error) => {
      clearTimeout(missing);
      // Between two documents there is nothing to picture.
      if (!(error instanceof Gone) && listeners.size) starting = setTimeout(start, AGAIN_MS);
    });
  };
  const stop = () => {
    clearTimeout(starting);
    clearTimeout(missing);
    clearTimeout(resting);
    session.send("Page.stopScreencast").catch(() => {});
  };
  /** Chromium may lose the only picture of a page that comes right behind another one's screenshot. */
  function missAfter(ms: number): void {
    clearTimeout(missing);
    missing = setTimeout(() => {
      stop();
      start(2 * ms);
    }, ms).unref();
  }

  return {
    watch(listener: (picture: LivePicture) => Promise<unknown>) {
      listeners.add(listener);
      // Who comes later needs the picture that stands.
      if (listeners.size > 1) stop();
      start();
      return () => {
        if (listeners.delete(listener) && !listeners.size) stop();
      };
    },
    behind,
    /** Does what the person does there. No sharp picture is taken until it has arrived. */
    async meanwhile(act: () => Promise<unknown>) {
      const touched = () => {
        touchedAt = Date.now();
        if (resting) sharpenSoon();
      };
      touching++;
      touched();
      await shooting;
      if (settling) {
        await drawnAgain();
        settle();
      }
      await act();
      touching--;
      touched();
    },
    /** The page has another size: its pictures begin anew. */
    restart() {
      if (!listeners.size) return;
      stop();
      start();
    },
  };
}
