import type { IncomingMessage, ServerResponse } from "node:http";
import type { KeyPress } from "../shared/keyPress";
import type { News } from "../shared/news";

/** What the browser starts with. */
export interface BrowserOptions {
  /** The app's home folder; the desktop keeps its own things in `desktop/` inside it. */
  home: string;
  /** No window is ever shown; pages, pictures and the bridge work the same. */
  hidden: boolean;
  /** The browser program to use (`QM_BROWSER`); looked for when absent. */
  browser?: string;
  /** Zoom of the app's pages, 1.2 when absent; an embedded page's 1 stays the browser's own 100%. */
  zoom?: number;
  /** Opens a debugging port and writes it to `debug.json` in the home folder (`QM_DEBUG`). */
  debug?: boolean;
}

export interface DesktopOptions extends BrowserOptions {
  /** The lock of `lockInstance`: nothing else of the desktop starts without it. */
  lock: InstanceLock;
  /** Where the page comes from: the folder of the built page, or a development server's address. */
  page: { folder: string } | { address: string };
  /** Size of the window that comes up with the browser, before the first `openWindow` asks for it. */
  size?: Size;
  /** Answers a page's request; what it throws reaches the page as that error's message. */
  onRequest(window: DesktopWindow, channel: string, args: unknown[]): unknown;
  /** Hears a page's one-way message. */
  onSend(window: DesktopWindow, channel: string, args: unknown[]): void;
  /** A page wants to leave for an address outside (a link, `target=_blank`, `window.open`); refused when absent. */
  onOpenExternal?(window: DesktopWindow, url: string): void;
  /** Rules for web pages embedded in the app's pages; without them only `http(s)` pages load and nothing is told. */
  embedded?: EmbeddedRules;
  /** Where the layer's own troubles are told; the console when absent. */
  log?(message: string): void;
}

export interface Desktop {
  /** `http://quillmoor.localhost:<port>`: the origin of the app's page. */
  readonly origin: string;
  /** The port of the app's own loopback server. */
  readonly port: number;
  /** Settles when the first page has loaded and had time for its first screen, or the browser can't be started. */
  readonly loaded: Promise<void>;
  /** Opens a window on the app's page; resolves once its page is attached and loading. */
  openWindow(options?: WindowOptions): Promise<DesktopWindow>;
  /** Every window that isn't destroyed, in the order they were opened. */
  windows(): DesktopWindow[];
  /** The work areas of the screens, the main one first; empty when the browser doesn't tell. */
  screens(): Promise<Bounds[]>;
  /**
   * Answers requests for `http://<name>.localhost:<port>/…` with `handler`; gives that origin. A name of its own is a
   * site of its own: its pages share nothing with the app's page. The host is checked before the handler is called.
   * In a frame of the app's page they are drawn in a process of their own, can't leave, and are no embedded web pages.
   */
  serve(name: string, handler: HostHandler): string;
  /** Hands an address to the system's program for it; `http`, `https` and `mailto` unless `schemes` says otherwise. */
  openExternal(url: string, schemes?: readonly string[]): Promise<void>;
  /** Opens a file or folder with the system's program for it; empty text, or what went wrong in a sentence. */
  openPath(path: string): Promise<string>;
  /** Shows a file or folder selected in the system's file manager. */
  showInFolder(path: string): Promise<void>;
  /** Shows a desktop notification; false when the desktop doesn't show it. */
  notify(notice: Notice): Promise<boolean>;
  /** The number at the app's icon. The browser has no such thing for an app window: refuses with a sentence. */
  setBadge(count: number): Promise<void>;
  readonly clipboard: Clipboard;
  /**
   * Hears keys such as "Alt+Ctrl+N" whichever program is in front. Undefined where another program holds them, or the
   * system lets nobody listen.
   */
  onShortcut(keys: string, listener: () => void): Promise<Off | undefined>;
  /** Keeps the computer from suspending until stopped. */
  keepAwake(reason: string): AwakeBlocker;
  /** The browser's processes, while it runs. */
  processes(): Promise<WindowProcess[]>;
  /** Called once the browser can't be started (again): the app has no window any more. */
  onLost(listener: (error: Error) => void): Off;
  /** Closes every window, the browser, the server and the lock; windows tell `closed` with `byPerson` false. */
  close(): Promise<void>;
}

export interface WindowProcess {
  type: string;
  id: number;
  /** The seconds of a processor's time that it used until now. */
  cpuTime: number;
}

/** The one running app of a home folder. */
export interface InstanceLock {
  /** Called for each later start of the app. */
  onSecondLaunch(listener: () => void): void;
  /** The app is ending: who starts it from now on waits for that end and then becomes the app. */
  leave(): void;
  release(): Promise<void>;
}

export interface Size {
  width: number;
  height: number;
}

export interface Bounds extends Size {
  x: number;
  y: number;
}

export interface WindowOptions {
  /** Added to the page's address as its query; kept over reloads and crashes. */
  query?: Record<string, string>;
  /** Added to the page's address behind the `#`. */
  fragment?: string;
  /** Before the page sets its own. */
  title?: string;
  /** 1440 × 900 when absent. */
  size?: Size;
  /** A window that the person makes smaller grows back to this. */
  least?: Size;
  /** Where the window goes; the system's choice when absent. */
  position?: { x: number; y: number };
  /**
   * Above all other windows, on every desktop. Such a window hangs on another one: when that closes, or one of the two
   * loads its page anew, it is closed, and not by a person. Hidden ones are like any other.
   */
  onTop?: boolean;
}

export interface WindowEvents {
  focus(): void;
  blur(): void;
  fullScreen(on: boolean): void;
  title(title: string): void;
  /** Moved or resized. */
  bounds(bounds: Bounds): void;
  /** A new document of the app's page is there: first load, reload, or after a crash. */
  loaded(): void;
  /** Gone for good. `byPerson` only when a person closed it. */
  closed(how: { byPerson: boolean }): void;
  /** A right click that the page left alone; the browser's own menu is kept out. */
  contextMenu(at: ContextMenu): void;
}

/** What a window's page and an embedded page have in common. */
export interface PageView {
  /** PNG of what it shows. */
  capture(): Promise<Uint8Array>;
  /** Does a command of the edit menu where the cursor is. */
  edit(command: EditCommand): Promise<void>;
  /** Puts the picture at that point of a `contextMenu` on the clipboard. */
  copyImageAt(x: number, y: number): Promise<void>;
}

export interface DesktopWindow extends PageView {
  /** PNG of what it shows, made smaller when it is wider than so many pixels. */
  capture(widest?: number): Promise<Uint8Array>;
  /** Stays the same over reloads and crashes. */
  readonly id: string;
  readonly destroyed: boolean;
  /** Sends a push to the page. Lost when no page is there, as for any page that doesn't listen yet. */
  push(channel: string, ...args: unknown[]): void;
  /** Settles once all pushes until now have arrived. */
  taken(): Promise<void>;
  /** Asks the page (a menu, a folder chooser) and waits for its answer; undefined when the page goes away first. */
  ask(channel: string, ...args: unknown[]): Promise<unknown>;
  /** Restores a minimized window, brings it to the front and focuses it. */
  focus(): Promise<void>;
  /** Shows a minimized window without more. */
  show(): Promise<void>;
  minimize(): Promise<void>;
  restore(): Promise<void>;
  isFocused(): boolean;
  isMinimized(): boolean;
  bounds(): Promise<Bounds>;
  setBounds(bounds: Partial<Bounds>): Promise<void>;
  reload(): Promise<void>;
  /** Loads the page in a new window in this one's place, whatever the page there is busy with. */
  startAnew(why: string): void;
  /** The browser asks the person something, and the page stands still meanwhile. */
  readonly asking: boolean;
  /** Closes without asking the page. A person who closes it is asked by the browser when the page's `beforeunload` says so. */
  close(): Promise<void>;
  /** The web pages embedded in this window now. */
  embedded(): EmbeddedPage[];
  on: News<WindowEvents>["on"];
}

/** Stops what the call that returned it began; a second call does nothing. */
export type Off = () => void;

export type EditCommand = "undo" | "redo" | "cut" | "copy" | "paste" | "selectAll";

/** Where and on what a right click was; x and y are page pixels of the window. */
export interface ContextMenu {
  x: number;
  y: number;
  pageUrl: string;
  /** Address of the link under the pointer, or empty. */
  link: string;
  /** Address of the picture under the pointer, or empty. */
  image: string;
  selection: string;
  editable: boolean;
  can: Record<EditCommand, boolean>;
}

/** A key that an embedded page never sees: `key` is compared in lower case, absent modifiers must not be held. */
export interface KeyRule {
  key?: string;
  code?: string;
  meta?: boolean;
  ctrl?: boolean;
  alt?: boolean;
  /** "any" takes the key with and without Shift. */
  shift?: boolean | "any";
}

export interface EmbeddedRules {
  /** The keys taken from embedded pages and told to `onKey`. */
  keys?: readonly KeyRule[];
  onKey?(page: EmbeddedPage, press: KeyPress): void;
  /** Whether an embedded page may go to that address; only `http` and `https` when absent. Other frames' rules are the page's own. */
  mayNavigate?(page: EmbeddedPage, url: string): boolean;
  /** The page asked for a new window, which is refused. */
  onNewWindow?(page: EmbeddedPage, url: string): void;
  onContextMenu?(page: EmbeddedPage, at: ContextMenu): void;
  /** A web page was embedded, before its own scripts run. */
  onAttached?(page: EmbeddedPage): void;
}

export interface EmbeddedEvents {
  navigated(url: string): void;
  title(title: string): void;
  fullScreen(on: boolean): void;
  destroyed(): void;
}

/** A web page in a frame of a window's page, on another site than the app's. */
export interface EmbeddedPage extends PageView {
  readonly id: string;
  /** The `name` of the frame element that holds it: how the app tells its frames apart. */
  readonly name: string;
  readonly window: DesktopWindow;
  readonly destroyed: boolean;
  url(): string;
  /** Loads an address; rejects with the browser's reason when it fails. */
  load(url: string): Promise<void>;
  reload(): Promise<void>;
  /** 1 is the browser's own 100%. */
  zoom(): number;
  setZoom(factor: number): Promise<void>;
  focus(): Promise<void>;
  /** A command of the browser's debugging protocol, for what has no word here. */
  send(method: string, params?: Record<string, unknown>): Promise<unknown>;
  on: News<EmbeddedEvents>["on"];
}

export interface Notice {
  title: string;
  body: string;
  silent?: boolean;
  onClick?(): void;
}

export interface Clipboard {
  readText(): Promise<string>;
  writeText(text: string): Promise<void>;
  /** A PNG. */
  writeImage(png: Uint8Array): Promise<void>;
}

export interface AwakeBlocker {
  /** False where the system has no program for it. */
  readonly held: boolean;
  stop(): void;
}

export type HostHandler = (request: IncomingMessage, response: ServerResponse) => void;
