import { spawn } from "node:child_process";
import { rmSync } from "node:fs";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { join } from "node:path";
import { findBrowser } from "../src/desktop/find";
import { exitOf, freshHome, launch, removeHome } from "../tests/support/app";
import { startStandins } from "../tests/support/standins";
import { driveWindow } from "../tests/support/window";
import { median } from "./measure";

const ROUNDS = 7;

/** Time until the window can be used, against the same browser opening an empty page in application mode. */
export default async function start() {
  const home = freshHome();
  const standins = await startStandins();
  const appStart = () => startOnce(home, standins.env);
  try {
    // The first start of each makes its profile, which only happens once in a life.
    await appStart();
    await emptyStart(join(home, "empty"));
    const app: number[] = [];
    const empty: number[] = [];
    for (let round = 0; round < ROUNDS; round++) {
      app.push(await appStart());
      empty.push(await emptyStart(join(home, "empty")));
    }
    const [ours, theirs] = [median(app), median(empty)];
    const detail = `${Math.round(ours)} ms against ${Math.round(theirs)} ms for an empty page`;
    return [{ name: "Window can be used after start", ratio: ours / theirs, limit: 2, detail }];
  } finally {
    await removeHome(home);
    await standins.close();
  }
}

/** From the start script's first moment until the first screen takes clicks and keys. */
async function startOnce(home: string, env: Record<string, string>): Promise<number> {
  const from = Date.now();
  const app = launch(home, { ...env, QM_NO_SETUP: "1" });
  // The page keeps the moment: whoever attached sooner would slow down what is measured.
  await new Promise((resolve) => setTimeout(resolve, 3_000));
  const { page } = await driveWindow(home);
  const usable = await page.waitForFunction(() => {
    const [mark] = performance.getEntriesByName("usable");
    return mark && performance.timeOrigin + mark.startTime;
  });
  const at = (await usable.jsonValue()) as number;
  app.kill("SIGTERM");
  await exitOf(app);
  return at - from;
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
