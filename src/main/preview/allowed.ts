// What an agent's browser tool may tell the browser. It reaches the agent's own page, and nothing of the person's but
// what that page shows.

/** Commands by their domain; true for all of it. */
const ALLOWED: Record<string, true | readonly string[]> = {
  Accessibility: true,
  CSS: true,
  Console: true,
  DOMSnapshot: true,
  Log: true,
  Overlay: true,
  Performance: true,
  DOM: [
    ...["enable", "disable", "getDocument", "describeNode", "resolveNode", "requestNode", "requestChildNodes"],
    ...["getBoxModel", "getContentQuads", "getNodeForLocation", "getFrameOwner", "scrollIntoViewIfNeeded", "focus"],
    ...["querySelector", "querySelectorAll", "getAttributes", "getOuterHTML", "performSearch", "getSearchResults"],
    ...["discardSearchResults", "pushNodesByBackendIdsToFrontend", "getFlattenedDocument", "setAttributeValue"],
  ],
  Emulation: [
    ...["setTouchEmulationEnabled", "setEmitTouchEventsForMouse", "setUserAgentOverride", "setEmulatedMedia"],
    ...["setLocaleOverride", "setTimezoneOverride", "setFocusEmulationEnabled", "setCPUThrottlingRate"],
    ...["setDefaultBackgroundColorOverride", "setGeolocationOverride", "clearGeolocationOverride"],
    ...["setScriptExecutionDisabled", "setAutoDarkModeOverride"],
  ],
  Input: [
    ...["dispatchMouseEvent", "dispatchKeyEvent", "dispatchTouchEvent", "insertText", "imeSetComposition"],
    ...["synthesizeScrollGesture", "synthesizeTapGesture", "synthesizePinchGesture"],
  ],
  Network: [
    ...["enable", "disable", "setCacheDisabled", "setExtraHTTPHeaders", "setUserAgentOverride"],
    ...["emulateNetworkConditions", "getResponseBody", "getRequestPostData"],
  ],
  Page: [
    ...["enable", "disable", "navigate", "reload", "stopLoading", "getFrameTree", "getLayoutMetrics", "bringToFront"],
    ...["getNavigationHistory", "navigateToHistoryEntry", "captureScreenshot", "handleJavaScriptDialog"],
    ...["createIsolatedWorld", "addScriptToEvaluateOnNewDocument", "removeScriptToEvaluateOnNewDocument"],
    ...["setLifecycleEventsEnabled", "startScreencast", "stopScreencast", "screencastFrameAck", "printToPDF"],
  ],
  Runtime: [
    ...["enable", "disable", "evaluate", "callFunctionOn", "getProperties", "awaitPromise", "addBinding"],
    ...["removeBinding", "releaseObject", "releaseObjectGroup", "runIfWaitingForDebugger", "getIsolateId"],
    ...["discardConsoleEntries", "globalLexicalScopeNames"],
  ],
  Target: ["setAutoAttach"],
};

export function isAllowed(method: string): boolean {
  const [domain = "", command = ""] = method.split(".");
  const allowed = Object.hasOwn(ALLOWED, domain) ? ALLOWED[domain] : undefined;
  return allowed === true || !!allowed?.includes(command);
}

/** Tools set these as they connect. Here they stay as they are, which is no reason to fail. */
export const KEPT: ReadonlySet<string> = new Set([
  ...["Browser.setDownloadBehavior", "Page.setDownloadBehavior", "Page.setInterceptFileChooserDialog"],
  ...["Browser.setContentsSize", "Browser.setWindowBounds", "Target.activateTarget", "WebMCP.enable"],
  ...["Page.setBypassCSP", "Network.setBypassServiceWorker", "ServiceWorker.enable"],
  ...["Page.setFontFamilies", "Inspector.enable"],
]);

/** A command's parameters without those that reach past the page. */
export function withoutPowers(method: string, params: Record<string, unknown>): Record<string, unknown> {
  switch (method) {
    // Such a world could be allowed to read every other site.
    case "Page.createIsolatedWorld":
      return { frameId: params.frameId, worldName: params.worldName };
    // New windows are closed, and some workers are shared with pages of other agents.
    case "Target.setAutoAttach":
      return { ...params, filter: [{ type: "iframe" }, { type: "worker" }] };
    default:
      return params;
  }
}

const SECRET = /^(?:cookie|set-cookie|authorization|proxy-authorization)$/i;

/** An event as the tool may hear it: without the person's sign-ins. */
export function withoutSecrets(event: string, params: Record<string, unknown>): Record<string, unknown> {
  if (!event.startsWith("Network.") || !event.endsWith("ExtraInfo")) return params;
  const { headersText: _text, ...rest } = params;
  const headers = Object.entries((params.headers ?? {}) as Record<string, string>);
  return {
    ...rest,
    headers: Object.fromEntries(headers.filter(([name]) => !SECRET.test(name))),
    ...("associatedCookies" in params && { associatedCookies: [] }),
    ...("blockedCookies" in params && { blockedCookies: [] }),
    ...("exemptedCookies" in params && { exemptedCookies: [] }),
  };
}
