import { spawn } from "node:child_process";
import { readFileSync, rmSync } from "node:fs";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { join } from "node:path";
import { findBrowser } from "../src/desktop/find";
import { exitOf, freshHome, launch, removeHome } from "../tests/support/app";
import { startStandins } from "../tests/support/standins";
import { driveWindow } from "../tests/support/window";
import { median } from "./measure";

const ROUNDS = 7;
/** Leaves in the home folder when each step of the main process's start was done. */
const NOTE_STEPS = `data:text/javascript,${encodeURIComponent(`
  import { writeFileSync } from "node:fs";
  if (process.argv[1]?.endsWith("start.mjs")) process.on("exit", () => {
    const steps = performance.getEntriesByType("mark").map((mark) => [mark.name, performance.timeOrigin + mark.startTime]);
    writeFileSync(process.env.QM_HOME + "/steps", JSON.stringify(Object.fromEntries(steps)));
  });`)}`;

/** What a start is made of, each in milliseconds; together they are the whole. */
interface Pieces {
  /** Until it starts the browser. */
  "main process": number;
  /** Until it asks for the page. */
  browser: number;
  /** Until that may load: its process runs, and the main process has put everything in place there. */
  readying: number;
  /** Until its code has run. */
  page: number;
  /** Until it can be used. */
  "first screen": number;
}

/** Time until the window can be used, against the same browser opening an empty page in application mode. */
export default async function start() {
  const home = freshHome();
  const standins = await startStandins();
  const appStart = () => startOnce(home, standins.env);
  try {
    // The first start of each makes its profile, which only happens once in a life.
    await appStart();
    await emptyStart(join(home, "empty"));
    const app: Pieces[] = [];
    const empty: number[] = [];
    for (let round = 0; round < ROUNDS; round++) {
      app.push(await appStart());
      empty.push(await emptyStart(join(home, "empty")));
    }
    const whole = (pieces: Pieces) => Object.values(pieces).reduce((sum: number, piece: number) => sum + piece, 0);
    const [ours, theirs] = [median(app.map(whole)), median(empty)];
    const pieces = (Object.keys(app[0]!) as (keyof Pieces)[]).map(
      (name) => `${name} ${Math.round(median(app.map((each) => each[name])))}`,
    );
    const detail = `${Math.round(ours)} ms (${pieces.join(", ")}) against ${Math.round(theirs)} ms for an empty page`;
    return [{ name: "Window can be used after start", ratio: ours / theirs, limit: 1.5, detail }];
  } finally {
    await removeHome(home);
    await standins.close();
  }
}

/** From the start script's first moment until the first screen takes clicks and keys. */
async function startOnce(home: string, env: Record<string, string>): Promise<Pieces> {
  const from = Date.now();
  const app = launch(home, { ...env, QM_NO_SETUP: "1", NODE_OPTIONS: `--import=${NOTE_STEPS}` });
  // The page keeps the moments: whoever attached sooner would slow down what is measured.
  await new Promise((resolve) => setTimeout(resolve, 3_000));
  const { page } = await driveWindow(home);
  const usable = await page.waitForFunction(() => {
    const [mark] = performance.getEntriesByName("usable");
    const [load] = performance.getEntriesByType("navigation") as PerformanceNavigationTiming[];
    if (!mark || !load) return;
    const at = [load.requestStart, load.responseStart, load.domContentLoadedEventStart, mark.startTime];
    return at.map((time) => performance.timeOrigin + time);
  });
  const [asked, answered, ran, done] = (await usable.jsonValue()) as [number, number, number, number];
  app.kill("SIGTERM");
  await exitOf(app);
  const { "started browser": began = 0 } = JSON.parse(readFileSync(join(home, "steps"), "utf8"));
  return {
    "main process": began - from,
    browser: asked - began,
    readying: answered - asked,
    page: ran - answered,
    "first screen": done - ran,
  };
}

/** The same browser with the same switches, and a page that only tells when it was loaded. */
async function emptyStart(folder: string): Promise<number> {
  let loaded = (_at: number) => {};
  const done = new Promise<number>((resolve) => {
    loaded = resolve;
  });
  const server = createServer((request, response) => {
    if (request.url === "/loaded") loaded(Date.now());
    response.setHeader("content-type", "text/html");
    response.end(`<!doctype html><title>Empty</title><script>onload = () => fetch("/loaded")</script>`);
  });
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
  const address = `http://127.0.0.1:${(server.address() as AddressInfo).port}/`;
  const root = process.getuid?.() === 0 ? ["--no-sandbox"] : [];
  const from = Date.now();
  const browser = spawn(
    findBrowser(process.env.QM_BROWSER)!,
    ["--headless=new", "--no-first-run", ...root, `--user-data-dir=${folder}`, `--app=${address}`],
    { stdio: "ignore" },
  );
  const at = await done;
  browser.kill();
  await exitOf(browser);
  server.closeAllConnections();
  server.close();
  rmSync(join(folder, "SingletonLock"), { force: true });
  return at - from;
}
