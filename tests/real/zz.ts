/*
 * Opens a shop with its running app and returns one object to drive that app's agents from a test:
 * hire, send, wait, restart, close. The running app is kept in a variable that a restart replaces,
 * so the helpers reach it through that variable and not through the shop. In the page, listeners
 * gather what the app reports in `window.heard`, which the test side reads back. Timed lines go to
 * a log file named after the lab.
 */
import { appendFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { type RunningApp, startApp } from "../support/app";
import { openShop } from "./shop";

export async function lab(name: string, options: Parameters<typeof openShop>[0] = {}) {
  const out = `/tmp/w/accounts/${name}.log`;
  // Empties the log of an earlier run. The folder has to exist by now, as writing a file makes
  // none.
  writeFileSync(out, "");
  const t0 = Date.now();
  const log = (...what: unknown[]) =>
    appendFileSync(
      out,
      `[${((Date.now() - t0) / 1000).toFixed(1)}] ${what.map((w) => (typeof w === "string" ? w : JSON.stringify(w))).join(" ")}\n`,
    );
  const shop = await openShop(options);
  let app: RunningApp = shop.app;
  // The listeners live in the page and go with it, so this runs again after a restart. An event is
  // kept as its name without "on", then its arguments: `onPermission` becomes `["Permission",
  // ...]`. They are in place before `resync` is called.
  const listen = () =>
    app.page.evaluate(`
      window.heard = [];
      for (const name of ["onPermission", "onPermissionSettled", "onTrustPrompt", "onTerminalMenu", "onQuestionMenu", "onPlanMenu", "onAgentEvent", "onComposerPrefill"])
        if (qm[name]) qm[name]((...args) => window.heard.push([name.slice(2), ...args]));
      qm.resync();
    `);
  await listen();
  const it = {
    ...shop,
    // A getter that comes after the spread, so it replaces the shop's own `app` and still gives
    // the right one after a restart.
    get app() {
      return app;
    },
    log,
    pause: (ms: number) => new Promise((d) => setTimeout(d, ms)),
    agents: () => app.ask((qm) => qm.listAgents()) as Promise<any[]>,
    agent: async (id: string) => (await it.agents()).find((a) => a.id === id),
    heard: () => app.page.evaluate("window.heard") as Promise<any[]>,
    async hire(name: string, options: object = {}, folder = shop.project) {
      return (await app.ask((qm, f, o, n) => qm.addAgent(f, o as never, n), folder, options, name)) as any;
    },
    // Resolves with "sent" or with the error as text, so a refused message can be logged and does
    // not end the test.
    send: (id: string, text: string) =>
      app.ask((qm, id, text) => qm.chatSend(id, text).then(() => "sent", String), id, text),
    screen: (id: string) => app.page.evaluate((id) => (window as any).qmDebug.screen(id), id) as Promise<string>,
    // Asks about every 100 ms and returns the first truthy answer, so 0, "" and false count as not
    // yet. Running out of time is logged and gives undefined; it does not throw, but an error in
    // `what` does.
    async until<T>(what: () => Promise<T> | T, ms = 30000, label = ""): Promise<T | undefined> {
      for (const end = Date.now() + ms; Date.now() < end; ) {
        const f = await what();
        if (f) return f;
        await it.pause(100);
      }
      log("TIMEOUT", label || String(what));
      return undefined;
    },
    rests: (id: string, ms = 30000) =>
      it.until(async () => ["idle", "blocked", "waiting"].includes((await it.agent(id))?.activity), ms, "rests"),
    said: (text: string, ms = 30000) =>
      it.until(() => shop.model.requests.find(({ prompt }) => prompt.includes(text)), ms, `said ${text}`),
    async restart(kill = false) {
      if (kill) {
        app.process.kill("SIGKILL");
      } else await app.quit();
      // The same home and environment are used, so the new app finds what the old one left on
      // disk. The heard list starts empty again.
      app = await startApp(shop.home, shop.env);
      await listen();
    },
    async close() {
      const { closeShop } = await import("./shop");
      // Passes the current app, which after a restart is no longer the one in `shop`.
      await closeShop({ app, model: shop.model, home: shop.home });
    },
    personal: (...names: string[]) => join(shop.home, "person", ...names),
  };
  return it;
}
