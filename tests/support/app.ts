// Starts the whole app, hidden, in a home folder of its own, and attaches to its first window.
import { type ChildProcess, spawn } from "node:child_process";
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { fileURLToPath } from "node:url";
import type { Page } from "playwright-core";
import type { Qm } from "../../src/bridge/qm";
import { drawn, driveWindow } from "./window";

const START = fileURLToPath(new URL("../../scripts/start.mjs", import.meta.url));
/** The app ends with the tests that started it, however those end. */
const WATCH = `data:text/javascript,const parent = process.ppid;
  setInterval(() => process.ppid === parent || process.kill(process.pid, "SIGKILL"), 500).unref();`;

export interface RunningApp {
  process: ChildProcess;
  /** The page of its first window. */
  page: Page;
  /** Waits until it has that many windows, each with its page. */
  windows(count: number): Promise<Page[]>;
  /** Asks the main process from inside the first window's page; the question may use nothing from outside but what it is given. */
  ask<T, Given extends unknown[]>(question: (qm: Qm, ...given: Given) => Promise<T>, ...given: Given): Promise<T>;
  /** Everything it printed so far. */
  output(): string;
  /** Ends it as the system would; gives its exit code. */
  quit(): Promise<number | null>;
}

/** A home folder with nothing in it, and a person's home folder inside. */
export function freshHome(): string {
  const home = mkdtempSync(join(tmpdir(), "quillmoor-home-"));
  mkdirSync(join(home, "person"));
  return home;
}

/** Ends what a failed test left running, then removes the folder. */
export async function removeHome(home: string): Promise<void> {
  for (const pid of processesOf(home)) {
    try {
      process.kill(pid, "SIGKILL");
    } catch {
      // It ended with one before it.
    }
  }
  rmSync(home, { recursive: true, force: true, maxRetries: 20, retryDelay: 100 });
}

/** What a test's app is told of its surroundings. */
export const surroundings = (home: string) => ({
  ...process.env,
  // Whatever the start-up files of the person at this computer do isn't what a test waits for.
  HOME: join(home, "person"),
  QM_HOME: home,
  QM_USER_HOME: join(home, "person"),
  QM_HIDDEN: "1",
  QM_DEBUG: "1",
});

/** For tests of what only the whole browser has: sites beside the app's page, its own start and end. */
export const wholeBrowser = { QM_BROWSER: process.env.QM_BROWSER ?? "" };
const lightBrowser = { QM_BROWSER: process.env.QM_LIGHT_BROWSER ?? wholeBrowser.QM_BROWSER };

/** Runs the start script; the app's output goes to `onOutput`. */
export function launch(home: string, env: Record<string, string> = {}, onOutput = (_text: string) => {}): ChildProcess {
  const child = spawn(process.execPath, ["--import", WATCH, START], {
    env: { ...surroundings(home), ...lightBrowser, ...env },
    stdio: ["ignore", "pipe", "pipe"],
  });
  child.stdout?.on("data", (data) => onOutput(String(data)));
  child.stderr?.on("data", (data) => onOutput(String(data)));
  return child;
}

export const exitOf = (child: ChildProcess): Promise<number | null> =>
  new Promise((resolve) => {
    if (child.exitCode !== null || child.signalCode !== null) resolve(child.exitCode);
    else child.once("exit", resolve);
  });

export async function startApp(home: string, env: Record<string, string> = {}): Promise<RunningApp> {
  rmSync(join(home, "debug.json"), { force: true });
  let output = "";
  const child = launch(home, env, (text) => {
    output += text;
  });
  const ended = exitOf(child).then((code) => {
    throw new Error(`The app ended with ${code}:\n${output}`);
  });
  const { page, windows } = await Promise.race([ended, driveWindow(home)]);
  ended.catch(() => {});
  await drawn(page);
  return {
    process: child,
    page,
    windows,
    ask: (question, ...given) => page.evaluate(`(${question})(window.qm, ...${JSON.stringify(given)})`) as never,
    output: () => output,
    quit() {
      child.kill("SIGTERM");
      return exitOf(child);
    },
  };
}

/** Waits until the window takes clicks and keys: before that, something stands over it. */
export const usable = (page: Page) => page.waitForFunction(() => performance.getEntriesByName("usable").length > 0);

/** For tests that don't look at the office: drawn without a graphics card it takes a processor of its own. */
export async function withoutOffice(page: Page): Promise<void> {
  await usable(page);
  if (!(await page.evaluate(() => localStorage.getItem("qm.officeHidden")))) await page.keyboard.press("Control+Alt+o");
}

/** Turns the window to that project, and the office off. */
export async function openProject({ ask, page }: RunningApp, folder: string): Promise<void> {
  await ask(async (qm, folder) => {
    await qm.activateWorkspace(folder);
    localStorage.setItem("qm.officeHidden", "1");
  }, folder);
  await page.reload();
}

/** The processes that belong to the app of that home folder: itself, its browser, the agents' programs. */
export function processesOf(home: string): number[] {
  return readdirSync("/proc").flatMap((name) => {
    if (!/^\d+$/.test(name)) return [];
    try {
      const tells = (file: string) => readFileSync(`/proc/${name}/${file}`, "utf8").includes(home);
      return tells("cmdline") || tells("environ") ? [Number(name)] : [];
    } catch {
      return [];
    }
  });
}
