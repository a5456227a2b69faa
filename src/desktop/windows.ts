import { setTimeout as pause } from "node:timers/promises";
import { MINUTE } from "../shared/times";
import { type Browser, EMPTY, startBrowser, ZOOM } from "./browser";
import { isIn } from "./documents";
import { FIRST_WINDOW } from "./door";
import { createEmbedded } from "./embedded";
import { createGate } from "./gate";
import { createOnTop } from "./onTop";
import { attachToAll, Gone, unlessGone } from "./protocol";
import type { DesktopServer } from "./server";
import type { DesktopOptions, Size, WindowOptions } from "./types";
import { createWindow, type OwnWindow } from "./window";
import type { Wish } from "./windowPlace";

/** When so much dies within a minute, nothing is opened again. */
const DEATHS = 4;
/** So long after a page has loaded the app works for its first screen alone: each program that it starts holds answers up. */
const FIRST_SCREEN_MS = 200;
const LEAVING_MS = 1_500;
/** How long a window may take to be ready for its page, also on a computer with much else to do. */
const READY_MS = 15_000;
/** How long the app's end waits for pages that may hang. */
const LAST_WORDS_MS = 1_000;

interface WindowsDeps {
  options: DesktopOptions;
  server: () => DesktopServer;
  onNoticeClick(notice: number): void;
  /** The browser is up, again too: what it forgets with each start is told anew. */
  onBrowser(browser: Browser): Promise<void>;
  /** The first browser, when it was started already. */
  ahead?: Promise<Browser>;
  log(message: string): void;
}

/** The windows and the browser that draws them, which is started with the first and again when it died. */
export function createWindows({ options, server, onNoticeClick, onBrowser, ahead, log }: WindowsDeps) {
  const windows = new Map<string, OwnWindow>();
  const lost = new Set<(error: Error) => void>();
  const deaths: number[] = [];
  /** What the running browser was asked to show: it comes back when that dies. */
  const asked = new Set<OwnWindow>();
  let browser: Promise<Browser> | undefined;
  let next = FIRST_WINDOW;
  let closing = false;
  /** What the running browser does for that. */
  let makeAnew = (_own: OwnWindow, _why: string) => {};
  const loaded = createGate();
  let waiting: { own: OwnWindow; asking: Promise<void> } | undefined;
  /** The first window's page can have been asked for before that. */
  const begun = createGate();

  function make(): OwnWindow {
    const own = createWindow({
      id: String(next++),
      hidden: options.hidden,
      // A driver at the debugging port may look at any time.
      unseen: options.hidden && !options.debug,
      origin: server().origin,
      onRequest: options.onRequest,
      onSend: options.onSend,
      onExternal: (window, url) => options.onOpenExternal?.(window, url),
      onNoticeClick,
      onStartAnew: (why) => makeAnew(own, why),
      embeddedOf: (around) =>
        createEmbedded({
          ...around,
          origin: server().origin,
          isOwn: server().serves,
          rules: options.embedded ?? {},
          appZoom: options.zoom ?? ZOOM,
          log,
        }),
      log,
    });
    own.window.on("loaded", () => void setTimeout(loaded.open, FIRST_SCREEN_MS));
    windows.set(own.window.id, own);
    return own;
  }

  /** What the running browser has on the screen, or will have. */
  const shown = () => [...windows.values()].filter((own) => asked.has(own));
  const onTop = createOnTop(shown);

  /** Asks for the window, from a new browser when none runs. When that dies, the next one is asked for it. */
  async function show(own: OwnWindow): Promise<void> {
    const running = await browser;
    // With its last window the browser leaves, except on a Mac; while it does, it takes no further one.
    if (running && !options.hidden && !shown().length) {
      await Promise.race([running.ended, pause(LEAVING_MS)]);
    }
    if (closing) return;
    asked.add(own);
    if (browser) await (await browser).openApp(own.address, own.place.wish);
    else {
      browser = start(own.address, own.place.wish);
      await browser;
    }
  }

  async function start(address: string, place: Wish): Promise<Browser> {
    const starting = ahead ?? startBrowser(options, address, place);
    ahead = undefined;
    const started = await starting.catch((error) => {
      browser = undefined;
      loaded.open();
      throw error;
    });
    const close = (targetId: string) => void started.send("Target.closeTarget", { targetId }).catch(() => {});
    makeAnew = (own, why) => {
      const { target } = own;
      if (!target || closing) return;
      if (onTop.has(own)) return close(target);
      asked.delete(own);
      void openAgain([own], why);
      close(target);
    };
    started.on("Target.attachedToTarget", ({ sessionId, targetInfo }) => {
      const session = started.session(sessionId);
      const { url, openerId } = targetInfo;
      const isEmpty = !openerId && (!url || url === EMPTY);
      const own = isEmpty ? shown().find((one) => !one.target) : (ownerOf(url) ?? onTop.takeAsked(openerId));
      if (own && !own.target) {
        // One that is reloaded before it is ready never will be: the browser then waits for the page, and that for us.
        const late = setTimeout(() => makeAnew(own, "A window didn't become ready."), READY_MS);
        own
          .attach(started, session, targetInfo.targetId, targetInfo.url)
          .catch((error) => {
            if (!(error instanceof Gone)) makeAnew(own, `A window could not be made ready: ${error.message}`);
          })
          .finally(() => clearTimeout(late));
      } else if (targetInfo.url.startsWith("devtools:")) void session.send("Runtime.runIfWaitingForDebugger");
      // Whatever else wants a window is a page's doing.
      else if (isIn(server().origin, url) || !started.passLinkOn(targetInfo)) close(targetInfo.targetId);
    });
    started.on("Target.targetInfoChanged", ({ targetInfo }) =>
      ownTarget(targetInfo.targetId)?.titled(targetInfo.title),
    );
    started.on("Target.targetDestroyed", ({ targetId }) => {
      const own = ownTarget(targetId);
      if (own) remove(own);
    });
    started.on("Target.targetCrashed", ({ targetId }) => {
      const own = ownTarget(targetId);
      // One on top shares the process of the page that it hangs on.
      if (!own || onTop.has(own)) return;
      // What was begun in a page that never loaded is lost with it.
      if (!own.isReady) return makeAnew(own, "A window's page crashed before it had loaded.");
      log("A window's page crashed; it is loaded again.");
      own.window.reload().catch((error) => log(`It could not be loaded again: ${(error as Error).message}`));
    });
    void started.ended.then(() => {
      browser = undefined;
      // Without any, the last window closed, and with it the browser.
      const left = shown();
      asked.clear();
      for (const own of windows.values()) if (onTop.has(own)) remove(own);
      if (left.length && !closing) void openAgain(left, "The browser crashed.");
    });
    await Promise.all([
      started.send("Target.setDiscoverTargets", { discover: true }),
      attachToAll(started, "page"),
      onBrowser(started),
    ]).catch(unlessGone);
    return started;
  }

  const ownTarget = (target: string) => [...windows.values()].find((own) => own.target === target);
  const ownerOf = (address: string) =>
    isIn(server().origin, address) ? windows.get(new URL(address).searchParams.get("window") ?? "") : undefined;

  function remove(own: OwnWindow): void {
    windows.delete(own.window.id);
    if (onTop.has(own)) void onTop.closed(own);
    else own.gone();
  }

  async function openAgain(all: OwnWindow[], why: string): Promise<void> {
    const now = Date.now();
    deaths.push(now);
    for (const own of all) own.lost();
    try {
      if (deaths.filter((at) => at > now - MINUTE).length >= DEATHS) throw new Error("The browser keeps crashing.");
      log(`${why} ${all.length > 1 ? "Its windows are" : "The window is"} opened again.`);
      for (const own of all) await show(own);
    } catch (error) {
      for (const listener of lost) listener(error as Error);
    }
  }

  return {
    /** Starts the browser with a window that waits for the first `open`. */
    begin(size?: Size) {
      const own = make();
      own.place.want(size ?? {});
      const asking = show(own);
      // The first `open` hears of it.
      asking.catch(() => {});
      waiting = { own, asking };
      begun.open();
    },
    /** Settles when a page has loaded and had time for its first screen, or none can load. */
    loaded: loaded.opened,
    async open(windowOptions: WindowOptions = {}) {
      const early = waiting?.own.window.destroyed ? undefined : waiting;
      waiting = undefined;
      const own = early?.own ?? make();
      own.settle(windowOptions);
      try {
        if (windowOptions.onTop && !options.hidden) await onTop.open(own);
        else await (early?.asking ?? show(own));
      } catch (error) {
        windows.delete(own.window.id);
        throw error;
      }
      await own.ready();
      return own.window;
    },
    all: () => [...windows.values()],
    /** Resolves when everything is in place for the page of the window with that number, which then loads. */
    async readyFor(id: string) {
      await begun.opened;
      const own = windows.get(id);
      await own?.ready();
      own?.loads();
    },
    bySecret: (secret: string) => [...windows.values()].find((own) => own.secret === secret),
    onLost(listener: (error: Error) => void) {
      lost.add(listener);
      return () => void lost.delete(listener);
    },
    async close() {
      closing = true;
      for (const own of windows.values()) own.closing();
      const running = await browser?.catch(() => undefined);
      // Pages say their last words as they go. The browser's own end wouldn't let them.
      const gone = Promise.all(shown().map((own) => own.window.close()));
      await Promise.race([gone.catch(() => {}), pause(LAST_WORDS_MS)]);
      await running?.close();
      for (const own of windows.values()) own.gone();
      windows.clear();
    },
  };
}
