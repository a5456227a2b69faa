/*
 * Tries `startBrowser` with a small Node script as the browser, and `findBrowser` on empty
 * programs in a temporary home. The script answers on the debugging pipe when it is started with
 * one, and otherwise just stays.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, expect, it, vi } from "vitest";
import { startBrowser } from "./browser";
import { findBrowser } from "./find";

const home = mkdtempSync(join(tmpdir(), "browser-"));
afterAll(() => rmSync(home, { recursive: true, force: true, maxRetries: 10, retryDelay: 100 }));

/** Without a pipe it stays, like a browser that found no other to hand its address to. */
const BROWSER = `#!${process.execPath}
const { createReadStream, writeSync } = require("node:fs");
if (!process.argv.includes("--remote-debugging-pipe")) setTimeout(() => {}, 60_000);
else createReadStream("", { fd: 3 }).on("data", (data) => {
  if (String(data).includes("Browser.close")) process.exit();
  writeSync(4, JSON.stringify({ id: 1, result: {} }) + "\\0");
});
`;

it("a further window that comes too late for the browser doesn't become a browser of its own", async () => {
  const program = join(home, "browser");
  writeFileSync(program, BROWSER, { mode: 0o755 });
  const size = { width: 800, height: 600 };
  const browser = await startBrowser(
    { home, hidden: false, zoom: 1, browser: program, debug: false },
    "http://a.test",
    size,
  );
  // Spawns the script a second time, now without a pipe, so it would run for 60 seconds.
  const opened = browser.openApp("http://b.test", size);
  await browser.close();
  // Settles only when that helper exits. Its own time limit is 30 seconds and the test's is 20, so
  // it passes only if the end of the first browser kills the helper.
  await opened;
}, 20_000);

it.skipIf(process.platform === "darwin")(
  "of a Mac's browsers the first in the list is taken, before any on the path",
  () => {
    const appOf = (name: string) => join(home, "Applications", `${name}.app`, "Contents/MacOS", name);
    // The expected one is created second, so neither the order of creation nor the path can be
    // what decides.
    for (const program of [appOf("Vivaldi"), appOf("Microsoft Edge"), join(home, "bin/chromium")]) {
      mkdirSync(join(program, ".."), { recursive: true });
      writeFileSync(program, "", { mode: 0o755 });
    }
    vi.stubEnv("HOME", home);
    // The platform is an argument, which lets the choice for a Mac be checked on other systems.
    expect(findBrowser(undefined, { PATH: join(home, "bin") }, "darwin")).toBe(appOf("Microsoft Edge"));
    vi.unstubAllEnvs();
  },
);
