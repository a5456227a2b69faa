import { guardDocuments, isIn } from "./documents";
import { type Frame, guardFrames, watchFrames } from "./frames";
import type { Connection } from "./protocol";

/** No policy stops these connections. Taken away beside every document, a frame inside it doesn't bring them back. */
const NO_CALLS = "delete globalThis.RTCPeerConnection; delete globalThis.webkitRTCPeerConnection;";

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
    session.send("Page.addScriptToEvaluateOnNewDocument", { source: NO_CALLS }),
    guardFrames(session, { keys: [], exceptTop: false }, () => {}),
    guardDocuments(session, { allows: (url) => isIn(origin, url), embedded: () => false }),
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
