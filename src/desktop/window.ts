import { randomBytes } from "node:crypto";
import { HOOK } from "../shared/line";
import { createNews } from "../shared/news";
import { createBridge } from "./bridge";
import { guardDocuments, isIn } from "./documents";
import { pageAddress } from "./door";
import type { EmbeddedDeps, EmbeddedPages } from "./embedded";
import { guardFrames } from "./frames";
import { createGate } from "./gate";
import { type PageTools, pageScriptFor, type Told } from "./pageScript";
import type { Connection, Session } from "./protocol";
import type { Bounds, DesktopWindow, WindowEvents, WindowOptions } from "./types";
import { capture, createMenus, dataUrlOf, widthOf } from "./view";
import { createPlace } from "./windowPlace";

const BINDING = "__desktopTell";
/** Where the window begins, and where its screen ends. */
const SCREEN = `({
  left: screenX, top: screenY,
  right: screen.availLeft + screen.availWidth, bottom: screen.availTop + screen.availHeight,
})`;

/** How long a question of a hidden page waits for a driver's answer. */
const UNANSWERED_MS = 3_000;

interface WindowDeps {
  id: string;
  hidden: boolean;
  /** Nobody looks at the window, so it is drawn only for its pictures. */
  unseen: boolean;
  origin: string;
  onRequest(window: DesktopWindow, channel: string, args: unknown[]): unknown;
  onSend(window: DesktopWindow, channel: string, args: unknown[]): void;
  onExternal(window: DesktopWindow, url: string): void;
  onNoticeClick(notice: number): void;
  /** Gives the window's place to another one with the same page. */
  onStartAnew(why: string): void;
  embeddedOf(around: Pick<EmbeddedDeps, "window" | "picture" | "copyPicture">): EmbeddedPages;
  log(message: string): void;
}

export type OwnWindow = ReturnType<typeof createWindow>;

/** A window with what only the layer may do to it. */
export function createWindow(deps: WindowDeps) {
  const secret = randomBytes(32).toString("hex");
  const toolsName = `__desktopTools${randomBytes(8).toString("hex")}`;
  const events = createNews<WindowEvents>();
  const settled = createGate();
  const ready = createGate();
  let address = pageAddress(deps.origin, deps.id);
  let title = "";
  let onTop = false;
  let shownTitle = "";
  let page: { browser: Connection; session: Session; target: string } | undefined;
  let destroyed = false;
  let closing = false;
  let focused = false;
  let asking = false;

  const place = createPlace(() => page, events, deps.unseen);
  const bridge = createBridge({
    onRequest: (channel, args) => deps.onRequest(window, channel, args),
    onSend: (channel, args) => deps.onSend(window, channel, args),
    log: deps.log,
  });
  const here = () => {
    if (!page) throw new Error("The window is closed.");
    return page;
  };

  const picture = (clip?: Bounds) => place.drawn(async () => capture(here().session, clip));
  const copyPicture = (dataUrl: string) => own.tool("writeImage", dataUrl);
  const menus = createMenus(() => here().session, copyPicture);

  async function pathOfFile(id: number): Promise<void> {
    const { session } = here();
    const { result } = await session.send("Runtime.evaluate", { expression: `${toolsName}.fileOf(${id})` });
    let path = "";
    if (result.objectId) {
      // A file made in the page, such as a pasted picture, has no place on disk.
      const info = await session.send("DOM.getFileInfo", { objectId: result.objectId }).catch(() => ({ path: "" }));
      path = info.path;
      void session.send("Runtime.releaseObject", { objectId: result.objectId });
    }
    await own.tool("pathIs", id, path);
  }

  /** On a small screen the window ends where the screen does. */
  async function fitScreen(session: Session): Promise<void> {
    const { result } = await session.send("Runtime.evaluate", { expression: SCREEN, returnByValue: true });
    const { left, top, right, bottom } = result.value;
    const { x = left, y = top, width, height } = place.wish;
    // One that is to stand on another screen stays as it is.
    const fitting = (size: number, from: number, end: number) => (from < end ? Math.min(size, end - from) : size);
    place.want({ width: fitting(width, x, right), height: fitting(height, y, bottom) });
  }

  /** A window on top has an empty document that may go nowhere: the page is written into it. */
  async function fill(session: Session, script: string): Promise<void> {
    const [path, fragment = ""] = address.split("#");
    const expression = `(async () => {
      const page = await (await fetch(${JSON.stringify(path)})).text();
      document.open();
      location.hash = ${JSON.stringify(fragment)};
      ${script};
      document.write(page);
      document.close();
    })()`;
    const { exceptionDetails } = await session.send("Runtime.evaluate", { expression, awaitPromise: true });
    if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text);
  }

  function onTold(told: Told): void {
    switch (told.kind) {
      case "focus":
        focused = told.on;
        events.tell(told.on ? "focus" : "blur");
        break;
      case "moved":
        place.moved();
        break;
      case "external":
        deps.onExternal(window, told.url);
        break;
      case "menu":
        menus.opened(here().session, told.at);
        events.tell("contextMenu", told.at);
        break;
      case "path":
        pathOfFile(told.id).catch(() => {});
        break;
      case "clicked":
        deps.onNoticeClick(told.notice);
        break;
      default:
        told satisfies never;
    }
  }

  const window: DesktopWindow = {
    id: deps.id,
    get destroyed() {
      return destroyed;
    },
    push: (channel, ...args) => bridge.push(channel, args),
    taken: bridge.taken,
    ask: (channel, ...args) => bridge.ask(channel, args),
    async focus() {
      await window.show();
      await page?.session.send("Page.bringToFront");
    },
    async show() {
      if (place.state() === "minimized") await place.set("normal");
    },
    minimize: () => place.set("minimized"),
    restore: () => place.set("normal"),
    isFocused: () => focused && !destroyed,
    isMinimized: () => place.state() === "minimized",
    bounds: place.read,
    async setBounds(bounds) {
      if (place.state() !== "normal") await place.set("normal");
      place.want(bounds);
      await place.apply();
    },
    async reload() {
      if (onTop) await window.close();
      else await page?.session.send("Page.reload");
    },
    startAnew: deps.onStartAnew,
    get asking() {
      return asking;
    },
    async close() {
      closing = true;
      if (!page) return;
      const closed = new Promise<void>((resolve) => void events.on("closed", () => resolve()));
      await page.browser.send("Target.closeTarget", { targetId: page.target });
      await closed;
    },
    async capture(widest = Number.POSITIVE_INFINITY) {
      const png = await picture();
      if (widthOf(png) <= widest) return png;
      const scaled = (await own.tool("scaled", dataUrlOf(png), widest)) as string;
      return Buffer.from(scaled.slice(scaled.indexOf(",") + 1), "base64");
    },
    edit: menus.edit,
    copyImageAt: menus.copyImageAt,
    embedded: () => embedded.all(),
    on: events.on,
  };
  const embedded = deps.embeddedOf({ window, picture, copyPicture });

  const own = {
    window,
    secret,
    place,
    /** The address of its page. */
    get address() {
      return address;
    },
    connect: bridge.connect,
    /** The browser's name for the window's page, while there is one. */
    get target() {
      return page?.target;
    },

    /** Says what the window is for. Until then its page waits. */
    settle(options: WindowOptions): void {
      const query = new URLSearchParams({ ...options.query, window: deps.id });
      address = `${deps.origin}/?${query}${options.fragment ? `#${options.fragment}` : ""}`;
      title = options.title ?? "";
      place.want({ ...options.size, ...options.position });
      if (options.least) place.limit(options.least);
      onTop = !deps.hidden && (options.onTop ?? false);
      settled.open();
    },

    get isReady() {
      return ready.isOpen;
    },
    /** Resolves when the window's page may load, or never will. */
    ready: () => ready.opened,

    /** The browser made the window, which has `asked` for a page: puts everything in place before that loads. */
    async attach(browser: Connection, session: Session, target: string, asked: string): Promise<void> {
      page = { browser, session, target };
      // Its answer comes with the page's process, which then finds all that follows.
      session.send("Runtime.runIfWaitingForDebugger").catch(() => {});
      await settled.opened;
      session.on("Runtime.bindingCalled", ({ name, payload }) => {
        if (name !== BINDING) return;
        const [given, told] = JSON.parse(payload) as [string, Told];
        // Frames of the same process could call it too.
        if (given === secret) onTold(told);
      });
      asking = false;
      session.on("Page.javascriptDialogClosed", () => {
        asking = false;
      });
      session.on("Page.javascriptDialogOpening", ({ type }) => {
        asking = true;
        const answer = (accept: boolean) =>
          void session.send("Page.handleJavaScriptDialog", { accept }).catch(() => {
            // A test's driver was quicker.
          });
        // The person is asked only about what the person does, and nobody where no window is shown.
        if (type === "beforeunload" && closing) answer(true);
        else if (deps.hidden) setTimeout(answer, UNANSWERED_MS, false);
      });
      session.on("Page.domContentEventFired", () => events.tell("loaded"));
      const script = pageScriptFor({
        origin: deps.origin,
        socket: `${deps.origin.replace("http", "ws")}/bridge`,
        secret,
        hook: HOOK,
        binding: BINDING,
        tools: toolsName,
        mac: process.platform === "darwin",
        title,
      });
      await Promise.all([
        session.send("Page.enable"),
        session.send("Runtime.enable"),
        session.send("Runtime.addBinding", { name: BINDING }),
        onTop || session.send("Page.addScriptToEvaluateOnNewDocument", { source: script }),
        // The page stays itself, and stands in no frame. Frames that show another site get guards of their own.
        guardDocuments(session, (url, frame) =>
          frame === target ? !onTop && url === address.split("#")[0] : !isIn(deps.origin, url),
        ),
        embedded.watch(browser, session),
        // Frames of the page's own site share its session.
        guardFrames(session, { keys: [], exceptTop: true }, (told) => {
          if (told.kind === "external" || told.kind === "menu") onTold(told);
        }),
        // A browser that runs already gives a further window the place of the last one.
        onTop || (deps.hidden ? Promise.resolve() : fitScreen(session)).then(place.apply),
      ]);
      // Another was asked for meanwhile.
      if (page?.session !== session) return;
      // The first window was opened before anyone said what for.
      const elsewhere =
        address !== asked && (onTop ? fill(session, script) : session.send("Page.navigate", { url: address }));
      ready.open();
      await elsewhere;
    },

    /** Calls one of the desktop's tools in the page. */
    async tool<Name extends keyof PageTools>(name: Name, ...args: Parameters<PageTools[Name]>): Promise<unknown> {
      const { result, exceptionDetails } = await here().session.send("Runtime.evaluate", {
        expression: `${toolsName}.${name}(${args.map((arg) => JSON.stringify(arg)).join()})`,
        awaitPromise: true,
        returnByValue: true,
        userGesture: true,
      });
      if (!exceptionDetails) return result.value;
      throw new Error(exceptionDetails.exception?.description?.split("\n")[0] ?? exceptionDetails.text);
    },

    titled(next: string): void {
      if (next === shownTitle) return;
      shownTitle = next;
      events.tell("title", next);
    },

    /** Its page loads, in place of the one that was there. */
    loads: bridge.gone,

    /** What the browser made of the window is no more; it gets another. */
    lost(): void {
      bridge.gone();
      page = undefined;
      ready.close();
    },

    /** The app closes the window: whatever ends it from now on, it wasn't a person. */
    closing(): void {
      closing = true;
    },

    /** The window is no more. */
    gone(): void {
      destroyed = true;
      bridge.gone();
      page = undefined;
      ready.open();
      events.tell("closed", { byPerson: !closing });
    },
  };
  return own;
}
