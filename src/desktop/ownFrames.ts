import { guardDocuments, isIn } from "./documents";
import { type Frame, guardFrames, watchFrames } from "./frames";
import type { Connection } from "./protocol";

/**
 * No policy stops these connections, nor a click from filling the clipboard. Taken away beside every document, a frame
 * inside it doesn't bring them back.
 */
const TAKEN_AWAY = `delete globalThis.RTCPeerConnection; delete globalThis.webkitRTCPeerConnection;
  delete Document.prototype.execCommand;`;

/**
 * Keeps a frame on one of the app's other host names: it shares the window's zoom, goes to no other site, opens nothing,
 * and talks to nobody but the page around it.
 */
export async function holdFrame(
  browser: Connection,
  frame: Frame,
  origin: string,
  log: (message: string) => void,
): Promise<void> {
  const { session } = frame;
  await Promise.all([
    session.send("Page.enable"),
    session.send("Page.addScriptToEvaluateOnNewDocument", { source: TAKEN_AWAY }),
    guardFrames(session, { keys: [], exceptTop: false }, () => {}),
    guardDocuments(session, (url) => isIn(origin, url)),
    watchFrames(
      browser,
      frame,
      async (inner) => {
        await holdFrame(browser, inner, origin, log);
        return () => {};
      },
      log,
    ),
  ]);
}
