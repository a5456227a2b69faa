// A look under which the window gets stuck: the way out works without it.
import { mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import type { Qm } from "../src/bridge/qm";
import { freshHome, type RunningApp, removeHome, startApp, wholeBrowser } from "./support/app";

/**
 * Puts a look into the home's history, switches to it and blocks the page, then checks that the
 * look is set aside, stays so after a restart and goes when the person asks. app is replaced at
 * the restart, so afterAll ends the newer one.
 */
let home: string;
let app: RunningApp;

const CSS = ".msg { color: inherit }";

beforeAll(async () => {
  home = freshHome();
  const history = join(home, "mods", "chat", "history");
  mkdirSync(history, { recursive: true });
  const meta = { n: 1, by: "ann", why: "More of it", at: 1, name: "Heavy" };
  writeFileSync(join(history, "000001.json"), JSON.stringify({ layout: { rules: [] }, css: CSS, widgets: [], meta }));
  app = await startApp(home, wholeBrowser);
});
// app is missing if the setup failed before the start; the folder goes all the same.
afterAll(async () => {
  await app?.quit();
  await removeHome(home);
});

const shown = async (page: Page) => {
  await page.getByText('The window got stuck under the look "Heavy", so it isn\'t shown.').waitFor();
  return page.evaluate(() => (window as unknown as { qm: Qm }).qm.chatModState());
};

test("a look under which the window gets stuck is set aside, also after a restart, until the person wants it", async () => {
  // Listened for before the block, as a close that came earlier would be missed.
  const closed = new Promise((done) => app.page.once("close", done));
  await app.ask((qm) => qm.chatModSwitch(1));
  // As long as a heavy sheet would keep it at work.
  void app.page
    .evaluate(() => {
      // The loop never returns, so the test doesn't wait for it, and the catch takes the error
      // when the page closes.
      for (;;);
    })
    .catch(() => {});
  await closed;
  // The old page is closed, so the check needs that of the new window.
  const [page] = await app.windows(1);
  expect(await shown(page!)).toMatchObject({ current: { css: CSS }, aside: { current: true } });

  await app.quit();
  app = await startApp(home, wholeBrowser);
  expect((await shown(app.page)).aside.current).toBe(true);
  // The questions of a first start lie over it.
  await app.page.getByRole("button", { name: "Switch to the system look" }).dispatchEvent("click");
  await expect.poll(() => app.ask(async (qm) => (await qm.chatModState()).current.css)).toBe("");
});
