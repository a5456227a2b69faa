import { randomUUID } from "node:crypto";
import { join } from "node:path";
import { setTimeout as pause } from "node:timers/promises";
import { type RunningBrowser, startPageBrowser } from "../browser";
import { attachToAll, type Session, unlessGone } from "../protocol";
import { keepSessionCookies, type SessionCookies } from "./cookies";
import { createWebPage, type OwnWebPage } from "./page";
import { countCookies, createVisitedSites } from "./sites";
import type { WebPageRules, WebPages } from "./types";

export type * from "./types";

/** A browser that a page keeps busy may never tell its cookies: those noted before have to do then. */
const LAST_COOKIES_MS = 1_000;

interface WebPagesOptions {
  /** The app's home folder, whose lock the app holds. */
  home: string;
  /** The browser program to use; looked for when absent. */
  browser?: string;
}

interface Running {
  browser: RunningBrowser;
  cookies: SessionCookies;
  userAgent: string;
  /** By their target; undefined while a page is being made ready. */
  pages: Map<string, OwnWebPage | undefined>;
  /** Addresses that only the pages opened here begin with, and who waits for them. */
  awaited: Map<string, (made: Promise<OwnWebPage>) => void>;
  rules: Map<string, WebPageRules>;
  /** The browser's own first page: without any it would end. */
  first?: Session;
}

export function createWebPages(options: WebPagesOptions): WebPages {
  const visited = createVisitedSites(join(options.home, "desktop", "visited.json"));
  let running: Promise<Running> | undefined;
  let closed = false;

  async function start(): Promise<Running> {
    const browser = await startPageBrowser(options.home, options.browser);
    const { userAgent } = await browser.send("Browser.getVersion");
    const up: Running = {
      browser,
      cookies: await keepSessionCookies(browser, join(options.home, "desktop", "sign-ins.json")),
      // Some sites turn a browser without a window away.
      userAgent: userAgent.replace("Headless", ""),
      pages: new Map(),
      awaited: new Map(),
      rules: new Map(),
    };
    watchTargets(up);
    void browser.ended.then(() => {
      running = undefined;
      up.cookies.stop();
      for (const own of up.pages.values()) own?.gone();
    });
    await Promise.all([
      browser.send("Browser.setDownloadBehavior", { behavior: "deny" }),
      // Whatever a page asks for is refused at once: nobody would see the browser's question.
      browser.send("Browser.grantPermissions", { permissions: [] }),
      browser.send("Target.setDiscoverTargets", { discover: true, filter: [{ type: "page" }] }),
      attachToAll(browser, "page"),
    ]);
    return up;
  }

  const ready = async () => {
    if (closed) throw new Error("The app is ending.");
    running ??= start().catch((error) => {
      running = undefined;
      throw error;
    });
    return running;
  };

  return {
    async open(rules) {
      const { browser, awaited, rules: allRules } = await ready();
      const url = `about:blank#${randomUUID()}`;
      const made = new Promise<OwnWebPage>((resolve) => void awaited.set(url, resolve));
      allRules.set(url, rules);
      const asked = browser.send("Target.createTarget", { url, newWindow: true, width: 1280, height: 800 });
      const own = await Promise.race([made, asked.then(() => made), browser.ended.then(() => undefined)]);
      if (!own) throw new Error("The browser of the Preview ended.");
      const { page } = own;
      page.onChange(() => visited.note(page.facts().url));
      return page;
    },
    async sites() {
      const { browser } = await ready();
      return new Map([...visited.hosts().map((host): [string, number] => [host, 0]), ...(await countCookies(browser))]);
    },
    async clear(host) {
      const { first, cookies } = await ready();
      if (first) await visited.clear(first, host);
      await cookies.keep();
    },
    async close() {
      closed = true;
      const up = await running?.catch(() => undefined);
      if (!up) return;
      await Promise.race([up.cookies.keep().catch(() => {}), pause(LAST_COOKIES_MS, undefined, { ref: false })]);
      await up.browser.close();
    },
  };
}

function watchTargets(up: Running): void {
  const { browser, pages, awaited, rules, userAgent, cookies } = up;
  browser.on("Target.attachedToTarget", ({ sessionId, targetInfo }) => {
    const { targetId: target, url } = targetInfo;
    // A visitor's session.
    if (pages.has(target)) return;
    const resolve = awaited.get(url);
    const pageRules = rules.get(url);
    if (!resolve || !pageRules) {
      if (browser.passLinkOn(targetInfo)) return;
      if (!up.first) up.first = browser.session(sessionId);
      // Any other is a page's doing.
      else closeUnseen(browser, sessionId, target).catch(() => {});
      return;
    }
    awaited.delete(url);
    rules.delete(url);
    pages.set(target, undefined);
    const session = browser.session(sessionId);
    const made = createWebPage({ browser, session, target, rules: pageRules, userAgent }).then(async (own) => {
      pages.set(target, own);
      own.page.onChange(cookies.keepSoon);
      await session.send("Runtime.runIfWaitingForDebugger");
      return own;
    });
    made.catch(unlessGone);
    resolve(made);
  });
  const gone = ({ targetId }: { targetId: string }) => {
    pages.get(targetId)?.gone();
    pages.delete(targetId);
  };
  browser.on("Target.targetDestroyed", gone);
  browser.on("Target.targetCrashed", (crash) => {
    gone(crash);
    browser.send("Target.closeTarget", { targetId: crash.targetId }).catch(() => {});
  });
}

/** It may share its process with the page that wanted it, which stands still until it runs. So it runs, and gets nothing. */
async function closeUnseen(browser: RunningBrowser, sessionId: string, targetId: string): Promise<void> {
  const session = browser.session(sessionId);
  await session.send("Fetch.enable");
  await session.send("Runtime.runIfWaitingForDebugger");
  await browser.send("Target.closeTarget", { targetId });
}
