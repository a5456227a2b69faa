import type { PageHook } from "../shared/line";
import { type GuardConfig, type GuardTold, guards } from "./guards";

import type { Bounds, Size } from "./types";

/** What the script in a page tells the desktop. */
export type Told =
  | GuardTold
  | { kind: "focus"; on: boolean }
  | { kind: "moved" }
  | { kind: "path"; id: number }
  | { kind: "clicked"; notice: number };

interface ScreenDetails {
  screens: (Screen & { isPrimary: boolean; availLeft: number; availTop: number })[];
}

interface OnTopWindows {
  requestWindow(options: Size & { disallowReturnToOpener: boolean }): Promise<Window>;
}

/** What the desktop calls in a page. */
export interface PageTools {
  fileOf(id: number): File | undefined;
  pathIs(id: number, path: string): void;
  /** False when the person's desktop shows none. */
  notify(id: number, notice: { title: string; body: string; silent: boolean }): boolean;
  screens(): Promise<Bounds[]>;
  openOnTop(size: Size): Promise<void>;
  /** Whether this document opened a window that stays on top. */
  openedOnTop(): boolean;
  readText(): Promise<string>;
  writeText(text: string): Promise<void>;
  writeImage(dataUrl: string): Promise<void>;
  /** The picture at that width, as a PNG. */
  scaled(dataUrl: string, width: number): Promise<string>;
}

interface PageScriptConfig extends GuardConfig {
  socket: string;
  secret: string;
  hook: string;
  /** The browser's function that carries a text to the desktop. */
  binding: string;
  /** Where the tools stand in the page's global scope. */
  tools: string;
  title: string;
}

/** The script that runs in every document of a window before the page's own. */
export function pageScriptFor(config: PageScriptConfig): string {
  return `(${pageScript.toString()})(${JSON.stringify(config)}, ${guards.toString()})`;
}

/**
 * Runs in the page, so it can use nothing from outside itself. Frames of the same process get it too: it does nothing
 * there, and the secret never leaves it.
 */
function pageScript(config: PageScriptConfig, guard: typeof guards): void {
  if (self !== top || origin !== config.origin) return;
  const scope = globalThis as unknown as Record<string, unknown>;
  const carry = scope[config.binding] as (text: string) => void;
  delete scope[config.binding];
  const tell = (told: Told) => carry(JSON.stringify([config.secret, told]));
  const Socket = WebSocket;
  const leave = (name: string, value: unknown) =>
    Object.defineProperty(scope, name, { value, configurable: true, enumerable: false });

  const files = new Map<number, { file: File; done(path: string): void }>();
  const notices = new Map<number, Notification>();
  let lastFile = 0;
  let openedOnTop = false;
  const connect = () => new Socket(config.socket, [config.secret]);
  // It opens while the page's code loads.
  let early: WebSocket | undefined = connect();
  const hook: PageHook = {
    connect() {
      const socket = early && early.readyState <= Socket.OPEN ? early : connect();
      early = undefined;
      return socket;
    },
    pathOf: (file) =>
      new Promise((done) => {
        files.set(++lastFile, { file: file as File, done });
        tell({ kind: "path", id: lastFile });
      }),
  };
  async function painted(dataUrl: string, width?: number): Promise<HTMLCanvasElement> {
    const image = new Image();
    image.src = dataUrl;
    await image.decode();
    const canvas = document.createElement("canvas");
    canvas.width = width ?? image.naturalWidth;
    canvas.height = Math.round((image.naturalHeight * canvas.width) / image.naturalWidth);
    const context = canvas.getContext("2d")!;
    context.imageSmoothingQuality = "high";
    context.drawImage(image, 0, 0, canvas.width, canvas.height);
    return canvas;
  }
  const tools: PageTools = {
    fileOf: (id) => files.get(id)?.file,
    pathIs(id, path) {
      files.get(id)?.done(path);
      files.delete(id);
    },
    notify(id, { title, ...rest }) {
      if (Notification.permission !== "granted") return false;
      const notice = new Notification(title, rest);
      notices.set(id, notice);
      notice.onclick = () => tell({ kind: "clicked", notice: id });
      notice.onclose = () => notices.delete(id);
      return true;
    },
    readText: () => navigator.clipboard.readText(),
    writeText: (text) => navigator.clipboard.writeText(text),
    scaled: async (dataUrl, width) => (await painted(dataUrl, width)).toDataURL(),
    async writeImage(dataUrl) {
      const canvas = await painted(dataUrl);
      const png = new Promise<Blob>((resolve, reject) =>
        canvas.toBlob((blob) => (blob ? resolve(blob) : reject(new Error("The picture is empty.")))),
      );
      await navigator.clipboard.write([new ClipboardItem({ "image/png": png })]);
    },
    async openOnTop(size) {
      const windows = (window as unknown as { documentPictureInPicture?: OnTopWindows }).documentPictureInPicture;
      if (!windows) throw new Error("This browser has no windows that stay on top.");
      await windows.requestWindow({ ...size, disallowReturnToOpener: true });
      openedOnTop = true;
    },
    openedOnTop: () => openedOnTop,
    async screens() {
      const { screens } = await (
        window as unknown as { getScreenDetails(): Promise<ScreenDetails> }
      ).getScreenDetails();
      const sorted = [...screens].sort((a, b) => Number(b.isPrimary) - Number(a.isPrimary));
      return sorted.map((one) => ({
        x: one.availLeft,
        y: one.availTop,
        width: one.availWidth,
        height: one.availHeight,
      }));
    },
  };
  leave(config.hook, hook);
  leave(config.tools, tools);
  if (config.title) addEventListener("DOMContentLoaded", () => (document.title = config.title), { once: true });

  guard(config, tell);
  window.open = (url) => {
    if (url) tell({ kind: "external", url: new URL(String(url), document.baseURI).href });
    return null;
  };

  // A frame that takes the focus takes it from the page, not from the window, and tells nothing when it loses it.
  let focused = false;
  let watch: ReturnType<typeof setInterval> | undefined;
  const look = () => {
    const now = document.hasFocus();
    if (now !== focused) {
      focused = now;
      tell({ kind: "focus", on: now });
    }
    const inFrame = now && document.activeElement instanceof HTMLIFrameElement;
    if (inFrame) watch ??= setInterval(look, 500);
    else {
      clearInterval(watch);
      watch = undefined;
    }
  };
  addEventListener("focus", look);
  addEventListener("blur", () => setTimeout(look));
  look();

  // No event tells that a window was moved. It may have been before its page was there.
  let place = "";
  const moved = () => {
    const next = [screenX, screenY, outerWidth, outerHeight, document.visibilityState].join();
    if (next !== place) tell({ kind: "moved" });
    place = next;
  };
  addEventListener("resize", moved);
  document.addEventListener("visibilitychange", moved);
  setInterval(moved, 1_000);
  moved();
}
