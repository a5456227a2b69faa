import { type ChildProcess, spawn } from "node:child_process";
import type { Readable, Writable } from "node:stream";
import { endsWithUs } from "./endsWithUs";
import { findBrowser } from "./find";
import { createLinks, type PassLinkOn } from "./links";
import { PAGES_PROFILE, prepareProfile, profileFolder, windowProfile } from "./profile";
import { type Connection, connectPipe, unlessGone } from "./protocol";
import type { BrowserOptions } from "./types";
import type { Wish } from "./windowPlace";

/** Of the app's pages, where nobody asks for another. */
export const ZOOM = 1.2;
/** What a hidden window shows first: some browsers answer nothing about a page that waits for its address. */
export const EMPTY = "about:blank";

export interface RunningBrowser extends Connection {
  readonly passLinkOn: PassLinkOn;
  close(): Promise<void>;
}

export interface Browser extends RunningBrowser {
  /** Opens one more app window; resolves when it was asked for, not when it is there. A dead browser opens none. */
  openApp(address: string, place: Wish): Promise<void>;
  /** Where the browser tells its debugging port. */
  readonly folder: string;
}

const QUIET = [
  "--no-first-run",
  "--no-default-browser-check",
  "--disable-background-networking",
  "--disable-component-update",
  "--disable-sync",
  "--disable-quic",
  "--hide-crash-restore-bubble",
  // It keeps no passwords, and would ask the person for those that the system keeps.
  "--password-store=basic",
  "--use-mock-keychain",
  // The office is drawn with WebGL, also on a computer without a graphics processor.
  "--enable-unsafe-swiftshader",
];
const FEATURES = [
  // `<link rel="prerender">` loads a page ahead past every policy, and past the setting that ends the other guesses.
  "NoStatePrefetchHoldback",
  // A frame takes the keyboard only when the person clicked in it.
  "BlockingFocusWithoutUserActivation",
];
const REFUSED = [
  // With it the browser keeps compiled code, finds it again, and compiles all anew beside it.
  "BackgroundResourceFetch",
  // Each window with an address bar, which nobody sees here, would load a page for the list under it.
  "WebUIOmniboxPopup",
  "WebUIOmniboxAimPopup",
];
/** The window asks for its page as soon as it is there, not only once another process runs that asks for it. */
const WINDOW_FEATURES = [...FEATURES, "NetworkServiceInProcess2"];
/** A process in reserve would come up beside that of the window's page, and take its time. */
const WINDOW_REFUSED = [...REFUSED, "SpareRendererForSitePerProcess"];
const HIDDEN = [
  "--headless=new",
  // Its windows are never in front, and work all the same.
  "--disable-background-timer-throttling",
  "--disable-renderer-backgrounding",
  "--disable-backgrounding-occluded-windows",
];
const NONE = "No browser was found to draw the window. Install Chromium or Google Chrome.";
const START_MS = 30_000;
const CLOSE_MS = 3_000;

/** Starts the browser with one app window; `signal` ends it at once, whatever it is at. */
export async function startBrowser(
  options: BrowserOptions,
  address: string,
  place: Wish,
  signal?: AbortSignal,
): Promise<Browser> {
  const program = programFor(options.browser);
  const folder = profileFolder(options.home, program);
  await prepareProfile(folder, windowProfile(options.zoom ?? ZOOM));
  const common = argsFor(folder, WINDOW_FEATURES, WINDOW_REFUSED);
  const args = [...common, ...windowArgs(address, place)];
  if (options.hidden) args.push(...HIDDEN);
  if (options.debug) args.push("--remote-debugging-port=0");
  const running = await launch(program, args, signal);

  return {
    ...running,
    folder,
    async openApp(next, where) {
      if (options.hidden) {
        const { width, height } = where;
        await running.send("Target.createTarget", { url: EMPTY, newWindow: true, width, height }).catch(unlessGone);
        return;
      }
      // A second start on the same folder hands the address to the running browser and ends.
      const helper = spawn(program, [...common, ...windowArgs(next, where)], { stdio: "ignore", detached: true });
      // One that finds no browser to hand over to would become one.
      const end = () => helper.kill("SIGKILL");
      const timer = setTimeout(end, START_MS);
      void running.ended.then(end);
      await new Promise<void>((resolve, reject) => {
        helper.once("exit", () => resolve());
        helper.once("error", reject);
      });
      clearTimeout(timer);
    },
  };
}

/** A second browser, which nobody sees, with a profile of its own. */
export async function startPageBrowser(home: string, wanted?: string): Promise<RunningBrowser> {
  const program = programFor(wanted);
  const folder = profileFolder(home, program, "pages");
  await prepareProfile(folder, PAGES_PROFILE);
  return launch(program, [...argsFor(folder, FEATURES, REFUSED), ...HIDDEN, EMPTY]);
}

function programFor(wanted?: string): string {
  const program = findBrowser(wanted);
  if (!program) throw new Error(wanted ? `There is no browser at ${wanted}.` : NONE);
  return program;
}

function argsFor(folder: string, features: string[], refused: string[]): string[] {
  const chosen = [`--enable-features=${features.join()}`, `--disable-features=${refused.join()}`];
  const args = [`--user-data-dir=${folder}`, ...chosen, ...QUIET];
  // The browser's sandbox refuses to work for root, and without it the window would carry a warning.
  if (process.getuid?.() === 0) args.push("--no-sandbox", "--test-type");
  return args;
}

/** A browser may be started by a script, which would end alone: what goes on then would keep the profile to itself. */
function killWhole(child: ChildProcess): void {
  try {
    if (child.pid && process.platform !== "win32") process.kill(-child.pid, "SIGKILL");
    else child.kill("SIGKILL");
  } catch {
    // It ended just now.
  }
}

/** Starts it at the end of a debugging pipe, with which it ends: so it never outlives this process. */
async function launch(program: string, args: string[], signal?: AbortSignal): Promise<RunningBrowser> {
  signal?.throwIfAborted();
  // One with a busy page doesn't always notice that its pipe was closed. It gets time to save what it keeps.
  const child = endsWithUs(
    () =>
      // A group of its own: Ctrl+C in the terminal that the app runs in is for the app, which then closes the browser.
      spawn(program, ["--remote-debugging-pipe", ...args], {
        env: namesReadable(process.env),
        stdio: ["ignore", "ignore", "pipe", "pipe", "pipe"],
        detached: true,
      }),
    CLOSE_MS,
  );
  signal?.addEventListener("abort", () => killWhole(child));
  const said = lastWords(child);
  const connection = connectPipe(child.stdio[3] as Writable, child.stdio[4] as Readable);
  const exited = new Promise<void>((resolve) => {
    child.once("exit", () => resolve());
    child.once("error", () => resolve());
  });

  let timer: NodeJS.Timeout | undefined;
  const late = new Promise<never>((_, reject) => {
    timer = setTimeout(() => reject(new Error("it didn't answer")), START_MS);
  });
  try {
    await Promise.race([connection.send("Browser.getVersion"), late]);
  } catch (error) {
    killWhole(child);
    throw new Error(`The browser ${program} could not be started: ${said() || (error as Error).message}`);
  } finally {
    clearTimeout(timer);
  }

  return {
    ...connection,
    passLinkOn: createLinks(connection, program),
    async close() {
      connection.send("Browser.close").catch(() => {});
      const killer = setTimeout(() => killWhole(child), CLOSE_MS);
      await exited;
      clearTimeout(killer);
    },
  };
}

/** Without any language the browser loses the paths of files whose names have other letters than English ones. */
function namesReadable(env: NodeJS.ProcessEnv): NodeJS.ProcessEnv {
  return env.LC_ALL || env.LC_CTYPE || env.LANG ? env : { ...env, LC_CTYPE: "C.UTF-8" };
}

function windowArgs(address: string, { x, y, width, height }: Wish): string[] {
  const args = [`--window-size=${width},${height}`];
  if (x !== undefined && y !== undefined) args.push(`--window-position=${x},${y}`);
  return [...args, `--app=${address}`];
}

/** The end of what the browser wrote on its standard error: why it didn't start. */
function lastWords(child: ChildProcess): () => string {
  let text = "";
  child.stderr?.setEncoding("utf8").on("data", (chunk: string) => {
    text = (text + chunk).slice(-4_000);
  });
  return () => {
    if (/platform failed to initialize|Missing X server/.test(text)) {
      const { WAYLAND_DISPLAY, DISPLAY } = process.env;
      return `the display ${WAYLAND_DISPLAY || DISPLAY} doesn't answer. Without one, start with QM_HIDDEN=1.`;
    }
    // It goes on without these, and complains of them each time.
    const lines = text.split("\n").filter((line) => line.trim() && !/dbus|zygote/.test(line));
    return lines.at(-1)?.replace(/^\[[\d:/.]+:ERROR:\S+\] /, "") ?? "";
  };
}
