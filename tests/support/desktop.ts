// A desktop with a small page of its own, for tests of the layer under the app.
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { createServer, type RequestListener } from "node:http";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { build } from "vite";
import { type Ahead, createDesktop, type Desktop, type DesktopOptions, lockInstance } from "../../src/desktop";
import { type Driver, driveWindow } from "./window";

/** Builds the test page: it leaves its line to the main process on `line`. */
export async function buildPage(): Promise<string> {
  const folder = mkdtempSync(join(tmpdir(), "desktop-page-"));
  const source = join(folder, "source");
  mkdirSync(source);
  writeFileSync(
    join(source, "index.html"),
    `<!doctype html><title>Test page</title><textarea id="field">some text</textarea>
     <a id="link" href="https://example.org/">away</a> <a id="tab" href="https://example.org/tab" target="_blank">tab</a>
     <input type="file" id="file"><div id="zone">drop here</div>
     <iframe id="frame" name="view" style="width:60%;height:300px"></iframe>
     <script type="module" src="./main.ts"></script>`,
  );
  // The page's source stands in a temporary folder, so the import gets an absolute path, quoted by
  // JSON.stringify so that it is a valid string literal. "slow" gives a promise that never
  // settles, for requests that stay open. "leave" closes the window 50 ms later, which leaves its
  // own answer time to get out before pagehide tells "bye".
  writeFileSync(
    join(source, "main.ts"),
    `import { openLine } from ${JSON.stringify(join(import.meta.dirname, "../../src/shared/line"))};
     window.line = openLine();
     line.answer("add", (a, b) => a + b);
     line.answer("slow", () => new Promise(() => {}));
     line.answer("hidden", () => document.hidden);
     line.answer("fragment", () => location.hash);
     line.answer("leave", () => {
       addEventListener("pagehide", () => line.tell("bye", [1]));
       setTimeout(() => close(), 50);
     });
     window.pushes = [];
     line.hear("push", (...args) => pushes.push(args));`,
  );
  // The built page lies beside the source folder, outside Vite's root, where Vite empties a folder
  // only when emptyOutDir says so.
  const outDir = join(folder, "built");
  await build({ root: source, configFile: false, logLevel: "error", build: { outDir, emptyOutDir: true } });
  return outDir;
}

export interface TestDesktop extends Driver {
  home: string;
  desktop: Desktop;
  end(): Promise<void>;
}

export const freshFolder = () => mkdtempSync(join(tmpdir(), "desktop-home-"));

/** A hidden desktop on the test page. */
export async function openDesktop(
  page: string,
  options: Partial<DesktopOptions> = {},
  home = freshFolder(),
  ahead?: Ahead,
): Promise<Desktop> {
  // A lock taken ahead is used as it is; otherwise the folder is locked here, and a falsy result
  // stops the start.
  const lock = ahead?.lock ?? (await lockInstance(home));
  if (!lock) throw new Error("The folder is locked.");
  // Options come last, so a test can replace the lock, the folder or the handlers given below, and
  // even show the window.
  const given = { lock, home, hidden: true, page: { folder: page }, ...options };
  return createDesktop({ onRequest: () => undefined, onSend: () => {}, log: () => {}, ...given }, ahead);
}

/** Starts a desktop and attaches to its first window. */
export async function startDesktop(
  page: string,
  options: Partial<DesktopOptions> = {},
  home = freshFolder(),
): Promise<TestDesktop> {
  const desktop = await openDesktop(page, { debug: true, ...options }, home);
  await desktop.openWindow();
  // The driver gets nothing but the home folder to find the window by, so the window has to be
  // open before this.
  const driver = await driveWindow(home);
  // The page's module sets window.line when it runs. Without this wait, a test's first call could
  // come before it.
  await driver.page.waitForFunction(() => "line" in window);
  return {
    ...driver,
    home,
    desktop,
    // The desktop closes before its folder goes, and the removal is tried again for files that are
    // still held for a moment.
    async end() {
      await desktop.close();
      rmSync(home, { recursive: true, force: true, maxRetries: 10, retryDelay: 100 });
    },
  };
}

/** Another web site, on a loopback address of its own. */
export async function startSite(answer: RequestListener): Promise<{ url: string; close(): void }> {
  // Port 0 lets the system pick a free one, which can be read once the server listens; hence the
  // wait before address().
  const server = createServer(answer);
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
  return { url: `http://127.0.0.1:${(server.address() as AddressInfo).port}`, close: () => server.close() };
}
