/*
 * Serves one local page to an app with ten agents and to a plain browser, then measures three
 * things in order. The command-line tool takes snapshots through the first agent's browser and
 * through the plain one; a click is timed until the app's window gets a picture, against a click
 * and a screenshot by hand; and all ten agents browse at once while the app's stalls are recorded.
 * The agents must be awake before their browser addresses are read.
 */
import { execFile } from "node:child_process";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { promisify } from "node:util";
import { chromium } from "playwright-core";
import type { Qm } from "../src/bridge/qm";
import { findBrowser } from "../src/desktop/find";
import { BROWSER_COMMAND, type PreviewPoint } from "../src/shared/preview";
import { openApp } from "./app";
import { type Figure, median, timed } from "./measure";

const ROUNDS = 15;
const BROWSE_MS = 8_000;
const STALL_MS = 50;
const SIGHT = { width: 900, height: 700, scale: 1, touch: false };
/**
 * The middle of the view. It lies in the block that fills the first screen, so each click changes
 * its colour.
 */
const AT = { x: 450, y: 350 };

const run = promisify(execFile);
const links = Array.from(
  { length: 300 },
  (_, at) => `<li><a href="/${at}">Article ${at}</a> <button>Buy</button></li>`,
);
// Each click shows: two colours that lie close together give the same picture.
const PAGE = `<title>Shop</title><script>let hue = 0</script><body style="margin:0"><div style="height:100vh" onclick="style.background = 'hsl(' + (hue += 137) + ' 80% 50%)'"></div><ul>${links.join("")}</ul>`;

declare global {
  interface Window {
    qm: Qm;
  }
}

/** Runs in the window. */
async function clickUntilShown([id, at]: readonly [string, PreviewPoint]): Promise<number> {
  const began = performance.now();
  // Listens before the input is sent, so a fast picture isn't missed. Any next picture ends the
  // wait, which is why the caller lets earlier ones run out first.
  const shown = new Promise<void>((done) => {
    const stop = window.qm.onPreviewPicture(() => {
      stop();
      done();
    });
  });
  const mouse = { kind: "mouse", ...at, button: "left", clicks: 1, held: 0 } as const;
  window.qm.previewInput(id, { ...mouse, does: "down" });
  window.qm.previewInput(id, { ...mouse, does: "up" });
  await shown;
  return performance.now() - began;
}

/** An agent's tool and its person's tab, against a browser of their own. */
export default async function measure(): Promise<Figure[]> {
  const site = createServer((_request, response) => {
    response.setHeader("content-type", "text/html");
    response.end(PAGE);
  }).listen(0, "127.0.0.1");
  const ids = Array.from({ length: 10 }, (_, at) => `agent-${at}`);
  const app = await openApp(
    ids.map((id) => ({ id })),
    () => "",
    {},
  );
  // A port from 20,000 to 28,999, chosen ahead because the tool is given the number as the plain
  // browser's address.
  const port = 20_000 + Math.floor(Math.random() * 9_000);
  const plain = await chromium.launch({
    executablePath: findBrowser() ?? undefined,
    args: [`--remote-debugging-port=${port}`],
  });
  try {
    const { port: sitePort } = site.address() as AddressInfo;
    const url = `http://127.0.0.1:${sitePort}/`;
    await Promise.all(ids.map((id) => app.wake(id)));
    const [first = ""] = ids;
    const address = (id: string) => app.said(id, "QM_BROWSER_CDP");

    const [npx = "", ...rest] = BROWSER_COMMAND.split(" ");
    // npx is used once, to fetch the package and print where its program lies. The rounds then
    // start that program directly, so npx's own startup is not in the times.
    const found = await run(npx, ["-y", `--package=${rest.at(-1)}`, "-c", "command -v agent-browser"]);
    // The session name holds the process id and the side, which keeps the two browsers, and two
    // runs of the benchmark, apart.
    const tool = (cdp: string, session: string, ...args: string[]) =>
      run(found.stdout.trim(), args, {
        env: { ...process.env, AGENT_BROWSER_CDP: cdp, AGENT_BROWSER_SESSION: `bench-${process.pid}-${session}` },
      });
    const sides = { own: address(first), plain: String(port) };
    const snapshots: Record<keyof typeof sides, number[]> = { own: [], plain: [] };
    for (const [name, cdp] of Object.entries(sides)) await tool(cdp, name, "open", url);
    // The sides alternate within each round, so a change in the machine's speed meets both.
    for (let round = 0; round < ROUNDS; round++) {
      for (const name of ["own", "plain"] as const) {
        snapshots[name].push(await timed(() => tool(sides[name], name, "snapshot")));
      }
    }
    for (const [name, cdp] of Object.entries(sides)) await tool(cdp, name, "close");

    const page = await plain.newPage({ viewport: SIGHT });
    await page.goto(url);
    await app.page.evaluate(([id, sight]) => window.qm.watchPreview(id, sight), [first, SIGHT] as const);
    const clicks: number[] = [];
    const shots: number[] = [];
    for (let round = 0; round < ROUNDS; round++) {
      // Until the sharp picture was taken.
      await page.waitForTimeout(700);
      clicks.push(await app.page.evaluate(clickUntilShown, [first, AT] as const));
      const click = async () => {
        await page.mouse.click(AT.x, AT.y);
        await page.screenshot({ type: "jpeg" });
      };
      shots.push(await timed(click));
    }
    // Ends the watching with `null`, so the pictures of this tab don't weigh on the stall measured
    // next.
    await app.page.evaluate((id) => window.qm.watchPreview(id, null), first);

    const start = Date.now();
    await Promise.all(
      ids.map(async (id) => {
        const browser = await chromium.connectOverCDP(address(id));
        // Takes the page that the agent's browser already has and opens no new one.
        const own = browser.contexts()[0]!.pages()[0]!;
        // The time is checked between rounds only, so an agent finishes the round it has begun and
        // may run a little past eight seconds.
        while (Date.now() - start < BROWSE_MS) {
          await own.goto(url);
          await own.screenshot();
          await own.mouse.click(AT.x, AT.y);
        }
        await browser.close();
      }),
    );
    // Asks from one second after the start, which leaves the beginning of the ten connections out
    // of the figure.
    const stall = app.stallSince(start + 1_000);

    // Our median over the other's: 120 ms against 100 ms gives 1.2, within the snapshots' limit of
    // 1.3 but above the clicks' limit of 1.
    const pair = (own: number[], other: number[]) => ({
      ratio: median(own) / median(other),
      detail: `${median(own).toFixed(0)} ms against ${median(other).toFixed(0)} ms`,
    });
    return [
      {
        name: "an agent's snapshot of its page / of a plain browser's",
        limit: 1.3,
        ...pair(snapshots.own, snapshots.plain),
      },
      { name: "a click until the tab shows it / until a screenshot does", limit: 1, ...pair(clicks, shots) },
      {
        name: "longest stall while ten agents browse / 50 ms",
        ...{ ratio: stall / STALL_MS, limit: 1, detail: `${stall.toFixed(0)} ms` },
      },
    ];
  } finally {
    await plain.close();
    await app.close();
    site.close();
  }
}
