import { setTimeout as pause } from "node:timers/promises";
import type { PreviewSize } from "../../shared/preview";
import { Gone, type Session } from "../protocol";
import type { Off } from "../types";
import type { LivePicture } from "./types";

const REST_MS = 250;
const AGAIN_MS = 50;
const QUALITY = 80;
const SHARP_QUALITY = 95;

export interface Pictures {
  watch(listener: (picture: LivePicture) => Promise<unknown>): Off;
  /** The person is about to do something there: resolves once no picture is in the way, and puts off the next sharp one. */
  makeWay(): Promise<unknown>;
  /** The page has another size: its pictures begin anew. */
  restart(): void;
}

/** What a page shows, as long as somebody looks: small pictures while it moves, a sharp one once it rests. */
export function createPictures(session: Session, sizeNow: () => PreviewSize): Pictures {
  const listeners = new Set<(picture: LivePicture) => Promise<unknown>>();
  let last = "";
  let resting: NodeJS.Timeout | undefined;
  let starting: NodeJS.Timeout | undefined;
  /** Meanwhile the page is drawn at another scale, and a click would land beside its place. */
  let sharpening: Promise<unknown> | undefined;

  const show = (data: string, sharp: boolean) => {
    const picture = { bytes: new Uint8Array(Buffer.from(data, "base64")), size: sizeNow(), sharp };
    return Promise.all([...listeners].map((listener) => listener(picture).catch(() => {})));
  };

  async function sharpen() {
    resting = undefined;
    const before = last;
    const params = { format: "jpeg", quality: SHARP_QUALITY, optimizeForSpeed: true } as const;
    const shot = session.send("Page.captureScreenshot", params);
    sharpening = shot.catch(() => {});
    const { data } = await shot;
    sharpening = undefined;
    if (last === before && listeners.size) await show(data, true);
  }
  const sharpenSoon = () => {
    clearTimeout(resting);
    resting = setTimeout(() => void sharpen().catch(() => {}), REST_MS);
  };

  session.on("Page.screencastFrame", async ({ data, sessionId }) => {
    // Taking the sharp picture brings the same one again.
    if (data !== last) {
      last = data;
      sharpenSoon();
      // A window that can't be reached must not stop the pictures for good.
      await Promise.race([show(data, false), pause(1_000)]);
    }
    session.send("Page.screencastFrameAck", { sessionId }).catch(() => {});
  });

  const start = () => {
    last = "";
    clearTimeout(starting);
    session.send("Page.startScreencast", { format: "jpeg", quality: QUALITY }).catch((error) => {
      // Between two documents there is nothing to picture.
      if (!(error instanceof Gone) && listeners.size) starting = setTimeout(start, AGAIN_MS);
    });
  };
  const stop = () => {
    clearTimeout(starting);
    clearTimeout(resting);
    session.send("Page.stopScreencast").catch(() => {});
  };

  return {
    watch(listener) {
      listeners.add(listener);
      // Who comes later needs the picture that stands.
      if (listeners.size > 1) stop();
      start();
      return () => {
        if (listeners.delete(listener) && !listeners.size) stop();
      };
    },
    async makeWay() {
      if (resting) sharpenSoon();
      await sharpening;
    },
    restart() {
      if (!listeners.size) return;
      stop();
      start();
    },
  };
}
