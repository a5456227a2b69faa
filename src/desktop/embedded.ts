/*
 * Lets other sites into the frames of a window's page, and turns what those frames report into
 * events and calls of `rules`. `watch` hands each new frame to `enter`, which sets up its guards
 * while the frame still stands still, then does the same for frames within it, passing the outer
 * `OwnPage` along. `createPage` makes the handle that the rules receive and keeps its address,
 * zoom and end in closure variables. `pages` holds the outermost frames by id, from the moment
 * their guards stand until they are gone.
 */
import { createNews, type News } from "../shared/news";
import { guardDocuments, isIn, isWeb } from "./documents";
import type { FrameTold } from "./frameScript";
import { type Frame, guardFrames, watchFrames } from "./frames";
import { holdFrame } from "./ownFrames";
import type { Connection, Session } from "./protocol";
import type { Bounds, DesktopWindow, EmbeddedEvents, EmbeddedPage, EmbeddedRules } from "./types";
import { createMenus, type Menus } from "./view";

export type EmbeddedPages = ReturnType<typeof createEmbedded>;

export interface EmbeddedDeps {
  window: DesktopWindow;
  /** Of the app's page. */
  origin: string;
  /** Whether the app itself serves that address, under another host name than its page's. */
  isOwn(url: string): boolean;
  rules: EmbeddedRules;
  /** The app's zoom, which an embedded page doesn't share. */
  appZoom: number;
  /** A picture of a part of the window. */
  picture(clip: Bounds): Promise<Uint8Array>;
  copyPicture(dataUrl: string): Promise<unknown>;
  log(message: string): void;
}

/**
 * The handle that others get as `page`, together with what only this code uses to feed it and to
 * end it.
 */
interface OwnPage {
  page: EmbeddedPage;
  events: News<EmbeddedEvents>;
  menus: Menus;
  end(): void;
}

/** The web pages in the frames of a window's page. Frames inside an embedded page belong to it. */
export function createEmbedded(deps: EmbeddedDeps) {
  const { rules, log } = deps;
  const pages = new Map<string, EmbeddedPage>();

  function onTold({ page, events, menus }: OwnPage, frame: Frame, told: FrameTold): void {
    // Inner frames report under the same `OwnPage`, so their titles and full screen must not pass
    // for the page's own.
    const outermost = frame.id === page.id;
    switch (told.kind) {
      case "key":
        rules.onKey?.(page, told.press);
        break;
      case "external":
        rules.onNewWindow?.(page, told.url);
        break;
      case "menu":
        // The place has to be asked for, since the frame knows only its own coordinates. When the
        // frame is gone before the answer, the menu is dropped.
        frame.toWindow(told.at).then(
          (place) => {
            // The order counts: the window's x and y replace those of the frame, and the rest
            // stays.
            const at = { ...told.at, ...place };
            menus.opened(frame.session, at);
            rules.onContextMenu?.(page, at);
          },
          () => {},
        );
        break;
      case "title":
        if (outermost) events.tell("title", told.title);
        break;
      case "fullScreen":
        if (outermost) events.tell("fullScreen", told.on);
        break;
      default:
        told satisfies never;
    }
  }

  async function enter(browser: Connection, frame: Frame, within?: OwnPage): Promise<() => void> {
    const { id, session } = frame;
    if (!within) {
      const source = await frame.onElement<string>("function () { return this.src; }");
      // The app's own addresses are held to their origin and get no `EmbeddedPage`, so neither
      // `all` nor `onAttached` tells of them.
      if (deps.isOwn(source)) {
        await holdFrame(browser, frame, new URL(source).origin, log);
        return () => {};
      }
    }
    const { frameTree } = await session.send("Page.getFrameTree");
    const own = within ?? createPage(deps, frame, frameTree.frame);
    // Until someone zooms it, a site is as large as in any browser.
    if (!within) await own.page.setZoom(1);
    session.on("Page.windowOpen", ({ url }) => rules.onNewWindow?.(own.page, url));
    // All of this must stand before `enter` returns, because `watchFrames` lets the frame run
    // right after. If one part fails, the page is never listed. Documents from the app's own
    // origin are refused in every frame here; for the outermost frame `mayNavigate` decides, or
    // `isWeb` when it gives no answer, and other frames may load the rest.
    await Promise.all([
      session.send("Page.enable"),
      guardFrames(session, { keys: rules.keys ?? [], exceptTop: false }, (told) => onTold(own, frame, told)),
      // Frames inside it are the page's own matter. Nothing that is embedded becomes the app's own page.
      guardDocuments(
        session,
        (url, asked) =>
          !isIn(deps.origin, url) && (asked !== id || !!within || (rules.mayNavigate?.(own.page, url) ?? isWeb(url))),
      ),
      watchFrames(browser, frame, (inner) => enter(browser, inner, own), log),
    ]);
    // An inner frame has nothing to undo: the page lives on until its outermost frame goes.
    if (within) return () => {};
    pages.set(id, own.page);
    rules.onAttached?.(own.page);
    return () => {
      // Taken out first, so a listener of "destroyed" no longer finds the page in `all`.
      pages.delete(id);
      own.end();
    };
  }

  return {
    all: () => [...pages.values()],
    /** Watches over what the window's page embeds. */
    watch: (browser: Connection, session: Session) =>
      watchFrames(browser, { session, toWindow: async (point) => point }, (frame) => enter(browser, frame), log),
  };
}

function createPage(
  { window, appZoom, picture, copyPicture }: EmbeddedDeps,
  frame: Frame,
  now: { name?: string; url: string },
): OwnPage {
  const { id, session, onElement } = frame;
  const events = createNews<EmbeddedEvents>();
  const menus = createMenus(() => session, copyPicture);
  let { url } = now;
  let destroyed = false;
  let zoom = 1;
  const navigated = (where: string, to: string) => {
    // The session also tells of frames in the same process, whose moves don't change the page's
    // address.
    if (where !== id) return;
    url = to;
    events.tell("navigated", url);
  };
  session.on("Page.frameNavigated", ({ frame }) => navigated(frame.id, frame.url));
  session.on("Page.navigatedWithinDocument", ({ frameId, url: to }) => navigated(frameId, to));
  const page: EmbeddedPage = {
    id,
    name: now.name ?? "",
    window,
    get destroyed() {
      return destroyed;
    },
    url: () => url,
    async load(address) {
      const { errorText } = await session.send("Page.navigate", { url: address });
      // The browser reports a failed load in its answer instead of refusing the call, so it is
      // turned into an error here.
      if (errorText) throw new Error(errorText);
    },
    reload: () => session.send("Page.reload"),
    zoom: () => zoom,
    async setZoom(factor) {
      zoom = factor;
      // Dividing takes the app's zoom out again: at an app zoom of 1.25, a factor of 1 sets 0.8 on
      // the element, and 1.25 × 0.8 is 1.
      await onElement(`function () { this.style.zoom = ${Number(factor) / appZoom}; }`);
    },
    focus: () => onElement("function () { this.focus(); }"),
    // A frame can't be pictured alone, so its part of the window is.
    capture: async () =>
      picture(
        await onElement(
          "function () { const { x, y, width, height } = this.getBoundingClientRect(); return { x, y, width, height }; }",
        ),
      ),
    edit: menus.edit,
    copyImageAt: menus.copyImageAt,
    send: (method, params) => session.send(method as "Page.enable", params as never),
    on: events.on,
  };
  const end = () => {
    // Set before the news goes out, so that listeners already read `destroyed` as true.
    destroyed = true;
    events.tell("destroyed");
  };
  return { page, events, menus, end };
}
