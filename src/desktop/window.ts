import { randomBytes } from "node:crypto";
import type { WebSocket } from "ws";
import { HOOK } from "../shared/line";
import { createPeer, type Peer } from "../shared/wire";
import { guardDocuments } from "./documents";
import type { EmbeddedPages } from "./embedded";
import { createEmitter } from "./emitter";
import { type PageTools, pageScriptFor, type Told } from "./pageScript";
import type { Connection, Session } from "./protocol";
import type { Bounds, DesktopWindow, WindowEvents, WindowOptions } from "./types";
import { capture, edit } from "./view";

const SIZE = { width: 1440, height: 900 };
const BINDING = "__desktopTell";
const MOVED_MS = 200;
const GONE = "The window is closed.";
const PAGE_GONE = "The page is gone.";

export interface WindowDeps {
  id: string;
  options: WindowOptions;
  origin: string;
  socketAddress: string;
  onRequest(window: DesktopWindow, channel: string, args: unknown[]): unknown;
  onSend(window: DesktopWindow, channel: string, args: unknown[]): void;
  onExternal(window: DesktopWindow, url: string): void;
  onNoticeClick(notice: number): void;
  embeddedOf(window: DesktopWindow): EmbeddedPages;
  log(message: string): void;
}

/** A window with what only the layer may do to it. */
export interface OwnWindow {
  readonly window: DesktopWindow;
  readonly secret: string;
  readonly address: string;
  readonly place: Partial<Bounds> & typeof SIZE;
  readonly target: string | undefined;
  /** Resolves when the page's document may be sent. */
  ready(): Promise<void>;
  /** The browser made the window's page: puts everything in place before it loads. */
  attach(browser: Connection, session: Session, target: string): Promise<void>;
  /** The page's end of the bridge; a new one takes the place of the page's before it. */
  connect(socket: WebSocket): void;
  /** Calls one of the desktop's tools in the page. */
  tool<Name extends keyof PageTools>(name: Name, ...args: Parameters<PageTools[Name]>): Promise<unknown>;
  pageCrashed(): Promise<unknown>;
  browserCrashed(): void;
  /** The app closes the window: whatever ends it from now on, it wasn't a person. */
  closing(): void;
  /** The window is no more. */
  gone(): void;
}

export function createWindow(deps: WindowDeps): OwnWindow {
  const { id, options } = deps;
  const secret = randomBytes(32).toString("hex");
  const toolsName = `__desktopTools${randomBytes(8).toString("hex")}`;
  const events = createEmitter<WindowEvents>();
  const query = new URLSearchParams({ ...options.query, window: id });
  const fragment = options.fragment ? `#${options.fragment}` : "";
  const address = `${deps.origin}/?${query}${fragment}`;

  let page: { browser: Connection; session: Session; target: string } | undefined;
  let line: { peer: Peer; socket: WebSocket } | undefined;
  let attached = createGate();
  let destroyed = false;
  let closing = false;
  let reloading = false;
  let focused = false;
  let moving: NodeJS.Timeout | undefined;
  let state: string | undefined = "normal";
  let place: Partial<Bounds> & typeof SIZE = { ...SIZE, ...options.size, ...options.position };

  const here = () => {
    if (!page) throw new Error(destroyed ? GONE : PAGE_GONE);
    return page;
  };

  async function readBounds(): Promise<Bounds> {
    const { browser, target } = here();
    const { bounds } = await browser.send("Browser.getWindowForTarget", { targetId: target });
    const before = state;
    state = bounds.windowState;
    if ((state === "fullscreen") !== (before === "fullscreen")) events.emit("fullScreen", state === "fullscreen");
    const { left: x = 0, top: y = 0, width = SIZE.width, height = SIZE.height } = bounds;
    if (state === "normal") place = { x, y, width, height };
    return { x, y, width, height };
  }

  async function putInPlace(): Promise<void> {
    const { browser, target } = here();
    const { windowId } = await browser.send("Browser.getWindowForTarget", { targetId: target });
    const { x: left, y: top, width, height } = place;
    await browser.send("Browser.setWindowBounds", { windowId, bounds: { left, top, width, height } });
  }

  async function setState(next: "normal" | "minimized" | "fullscreen"): Promise<void> {
    const { browser, target } = here();
    const { windowId } = await browser.send("Browser.getWindowForTarget", { targetId: target });
    await browser.send("Browser.setWindowBounds", { windowId, bounds: { windowState: next } });
    await readBounds();
  }

  async function pathOfFile(id: number): Promise<void> {
    const { session } = here();
    let path = "";
    const { result } = await session.send("Runtime.evaluate", { expression: `${toolsName}.fileOf(${id})` });
    if (result.objectId) {
      // A file made in the page, such as a pasted picture, has no place on disk.
      const info = await session.send("DOM.getFileInfo", { objectId: result.objectId }).catch(() => ({ path: "" }));
      path = info.path;
      void session.send("Runtime.releaseObject", { objectId: result.objectId });
    }
    await own.tool("pathIs", id, path);
  }

  function onTold(told: Told): void {
    switch (told.kind) {
      case "focus":
        focused = told.on;
        events.emit(told.on ? "focus" : "blur");
        break;
      case "moved":
        // A window on its way to a new place is told of where it arrives.
        clearTimeout(moving);
        moving = setTimeout(() => {
          readBounds().then(
            (bounds) => events.emit("bounds", bounds),
            () => {},
          );
        }, MOVED_MS);
        break;
      case "external":
        deps.onExternal(window, told.url);
        break;
      case "menu":
        events.emit("contextMenu", told.at);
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
    id,
    get destroyed() {
      return destroyed;
    },
    push: (channel, ...args) => line?.peer.tell(channel, args),
    async ask(channel, ...args) {
      try {
        return await line?.peer.ask(channel, args);
      } catch (error) {
        if ((error as Error).message === PAGE_GONE) return undefined;
        throw error;
      }
    },
    async focus() {
      if (state === "minimized") await setState("normal");
      await here().session.send("Page.bringToFront");
    },
    async show() {
      if (state === "minimized") await setState("normal");
    },
    minimize: () => setState("minimized"),
    restore: () => setState("normal"),
    isFocused: () => focused && !destroyed,
    isMinimized: () => state === "minimized",
    isFullScreen: () => state === "fullscreen",
    setFullScreen: (on) => setState(on ? "fullscreen" : "normal"),
    bounds: readBounds,
    async setBounds(next) {
      if (state !== "normal") await setState("normal");
      place = { ...(await readBounds()), ...next };
      await putInPlace();
    },
    async reload() {
      reloading = true;
      await here().session.send("Page.reload");
    },
    async close() {
      if (destroyed) return;
      closing = true;
      const { browser, target } = here();
      const closed = new Promise<void>((resolve) => void events.on("closed", () => resolve()));
      await browser.send("Target.closeTarget", { targetId: target });
      await closed;
    },
    capture: async () => capture(here().session),
    edit: async (command) => edit(here().session, command),
    async copyImageAt(x, y) {
      const { result } = await here().session.send("Runtime.evaluate", {
        expression: `document.elementFromPoint(${Number(x)}, ${Number(y)})?.closest("img")?.currentSrc ?? ""`,
      });
      if (!result.value) throw new Error("There is no picture at that place.");
      await own.tool("copyPicture", result.value);
    },
    embedded: () => embedded.all(),
    on: events.on,
  };
  const embedded = deps.embeddedOf(window);

  const own: OwnWindow = {
    window,
    secret,
    address,
    get place() {
      return place;
    },
    get target() {
      return page?.target;
    },
    ready: () => attached.opened,

    async attach(browser, session, target) {
      page = { browser, session, target };
      session.on("Runtime.bindingCalled", ({ name, payload }) => {
        if (name !== BINDING) return;
        const [given, told] = JSON.parse(payload) as [string, Told];
        // Frames of the same process could call it too.
        if (given === secret) onTold(told);
      });
      session.on("Page.javascriptDialogOpening", ({ type }) => {
        // The person is asked only about what the person does.
        if (type === "beforeunload" && (closing || reloading))
          void session.send("Page.handleJavaScriptDialog", { accept: true });
      });
      session.on("Page.domContentEventFired", () => {
        reloading = false;
        events.emit("loaded");
      });
      const script = pageScriptFor({
        origin: deps.origin,
        socket: deps.socketAddress,
        secret,
        hook: HOOK,
        binding: BINDING,
        tools: toolsName,
        mac: process.platform === "darwin",
        title: options.title ?? "",
      });
      await Promise.all([
        session.send("Page.enable"),
        session.send("Runtime.enable"),
        session.send("Runtime.addBinding", { name: BINDING }),
        session.send("Page.addScriptToEvaluateOnNewDocument", { source: script }),
        guardDocuments(session, {
          // The page stays itself. A frame that shows another site gets a guard of its own once it does.
          allows: (url, frame) => frame !== target || url === address.split("#")[0],
          embedded: (frame) => frame !== target,
        }),
        embedded.watch(browser, session),
        // A browser that runs already gives a further window the place of the last one.
        putInPlace(),
      ]);
      attached.open();
    },

    connect(socket) {
      line?.peer.drop(PAGE_GONE);
      line?.socket.terminate();
      const peer = createPeer({
        send: (frame) => socket.send(frame),
        onAsk: (channel, args) => deps.onRequest(window, channel, args),
        onTell(channel, args) {
          try {
            deps.onSend(window, channel, args);
          } catch (error) {
            deps.log(`${channel}: ${(error as Error).message}`);
          }
        },
      });
      line = { peer, socket };
      socket.on("message", (data: Buffer<ArrayBuffer>, binary) => {
        try {
          peer.receive(binary ? new Uint8Array(data) : data.toString("utf8"));
        } catch (error) {
          deps.log(`A page sent what can't be read: ${(error as Error).message}`);
          socket.terminate();
        }
      });
      socket.on("error", () => {});
      socket.on("close", () => {
        peer.drop(PAGE_GONE);
        if (line?.socket === socket) line = undefined;
      });
    },

    async tool(name, ...args) {
      const { result, exceptionDetails } = await here().session.send("Runtime.evaluate", {
        expression: `${toolsName}.${name}(${args.map((arg) => JSON.stringify(arg)).join()})`,
        awaitPromise: true,
        returnByValue: true,
        userGesture: true,
      });
      if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text);
      return result.value;
    },

    async pageCrashed() {
      events.emit("crashed");
      await here().session.send("Page.reload");
    },

    closing() {
      closing = true;
    },

    browserCrashed() {
      attached = createGate();
      page = undefined;
      events.emit("crashed");
    },

    gone() {
      destroyed = true;
      page = undefined;
      clearTimeout(moving);
      events.emit("closed", { byPerson: !closing });
    },
  };
  return own;
}

/** A promise that others wait for until it is opened. */
function createGate(): { opened: Promise<void>; open(): void } {
  let open = () => {};
  const opened = new Promise<void>((resolve) => {
    open = resolve;
  });
  return { opened, open };
}
