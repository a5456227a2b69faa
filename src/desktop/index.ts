import { rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import type { Ahead } from "./ahead";
import type { Browser } from "./browser";
import { createClipboard } from "./clipboard";
import { createNotices } from "./notices";
import { type DesktopServer, startServer } from "./server";
import { onShortcut } from "./shortcut";
import { debuggerAddress, keepAwake, openExternal, openPath, showInFolder } from "./system";
import type { Bounds, Desktop, DesktopOptions } from "./types";
import { createWindows } from "./windows";

export type { Ahead } from "./ahead";
export { lockInstance } from "./lock";
export type * from "./types";
export { createWebPages } from "./web";
export * from "./web/types";

/** The browser refuses a page whatever isn't given here. */
const PERMISSIONS = ["notifications", "clipboardReadWrite", "clipboardSanitizedWrite", "windowManagement"] as const;

/**
 * Starts the app's loopback server and, in the background, the browser; resolves as soon as the server's address is
 * known, so that the rest of the start goes on while the browser comes up. What was begun `ahead` is taken over.
 */
export async function createDesktop(options: DesktopOptions, ahead?: Ahead): Promise<Desktop> {
  const log = options.log ?? ((message: string) => console.error(`desktop: ${message}`));
  const debugFile = join(options.home, "debug.json");
  let server: DesktopServer;
  let running: Browser | undefined;

  // An address from a former run leads nowhere.
  rmSync(debugFile, { force: true });

  async function onBrowser(browser: Browser): Promise<void> {
    running = browser;
    const { origin } = server;
    await browser.send("Browser.grantPermissions", { origin, permissions: [...PERMISSIONS] });
    await browser.send("Browser.setDownloadBehavior", { behavior: "deny" });
    const address = options.debug && debuggerAddress(browser.folder);
    if (address) writeFileSync(debugFile, JSON.stringify({ browser: address }), { mode: 0o600 });
  }

  const windows = createWindows({
    options,
    server: () => server,
    onNoticeClick: (notice) => notices.clicked(notice),
    onBrowser,
    ahead: ahead?.browser,
    log,
  });
  const notices = createNotices(windows.all);
  server = await startServer({
    home: options.home,
    door: ahead?.door,
    page: options.page,
    lineFor: (secret) => windows.bySecret(secret)?.connect,
    readyFor: windows.readyFor,
  });

  windows.begin(options.size);

  return {
    origin: server.origin,
    port: server.port,
    loaded: windows.loaded,
    openWindow: windows.open,
    windows: () => windows.all().map((own) => own.window),
    screens: async () => {
      const own = windows.all().find((one) => one.target);
      return ((await own?.tool("screens").catch(() => [])) ?? []) as Bounds[];
    },
    serve: server.serve,
    openExternal,
    openPath,
    showInFolder,
    notify: notices.show,
    async setBadge() {
      throw new Error("The browser can't show a number at the app's icon.");
    },
    clipboard: createClipboard(windows.all),
    onShortcut,
    keepAwake,
    processes: async () => (await running?.send("SystemInfo.getProcessInfo"))?.processInfo ?? [],
    onLost: windows.onLost,
    async close() {
      await windows.close();
      await server.close();
      rmSync(debugFile, { force: true });
      await options.lock.release();
    },
  };
}
