import type { Protocol } from "devtools-protocol";
import { guardDocuments } from "./documents";
import type { Connection } from "./protocol";
import { openInOwnBrowser } from "./system";

/** Passes a page on that the browser was asked for from outside; false when it is none. */
export type PassLinkOn = (target: Protocol.Target.TargetInfo) => boolean;

/**
 * A Mac hands what is clicked in another program to any running browser of that name, so to the app's, too. Only the
 * person's own asks the site for it: some links work once.
 */
export function createLinks(browser: Connection, program: string): PassLinkOn {
  const passed = new Set<string>();
  guardDocuments(browser, (_url, frame) => !passed.has(frame)).catch(() => {});
  return ({ targetId, url, openerId }) => {
    // The address is known at once only where no page wants it, whatever that hides of itself.
    if (openerId || !/^(https?|file):/.test(url)) return false;
    passed.add(targetId);
    browser.send("Target.closeTarget", { targetId }).catch(() => {});
    openInOwnBrowser(program, url).catch((error) => console.error(`desktop: a link was not opened: ${error.message}`));
    return true;
  };
}
