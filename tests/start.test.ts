// The app as a whole: it starts, keeps what it has, and ends without leaving anything behind.
import { spawn } from "node:child_process";
import { existsSync, readdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import { exitOf, freshHome, launch, processesOf, removeHome, startApp, surroundings } from "./support/app";
import { driveWindow, until } from "./support/window";

let home: string;
beforeEach(() => {
  home = freshHome();
});
afterEach(() => removeHome(home));

test("starts once, remembers its window and leaves nothing behind", async () => {
  const app = await startApp(home);
  expect((await app.ask((qm) => qm.appInfo())).version).toBe(JSON.parse(readFileSync("package.json", "utf8")).version);
  await app.page.evaluate(() => localStorage.setItem("layout", "mine"));

  expect(await exitOf(launch(home))).toBe(0);
  expect(app.process.exitCode).toBeNull();
  expect(processesOf(home).length).toBeGreaterThan(0);

  expect(await app.quit()).toBe(0);
  await until(() => processesOf(home).length === 0, 10_000, "the browser to end");

  const again = await startApp(home);
  expect(await again.page.evaluate(() => localStorage.getItem("layout"))).toBe("mine");
  await again.quit();
});

test("damaged files cost only their own settings", async () => {
  const files = {
    "preferences.json": '{"keepAwake": false, "wrapUp"',
    "identity.json": "[1",
    "workspaces.json": "\0\0",
  };
  for (const [name, text] of Object.entries(files)) writeFileSync(join(home, name), text);
  writeFileSync(join(home, "roles.json"), JSON.stringify([{ id: "mine", title: "Mine", blurb: "", options: {} }]));

  const app = await startApp(home);
  expect((await app.ask((qm) => qm.getPrefs())).keepAwake).toBe(true);
  expect((await app.ask((qm) => qm.getWorkspaces())).active).toBeNull();
  expect((await app.ask((qm) => qm.listRoles())).some(({ id }) => id === "mine")).toBe(true);
  for (const name of Object.keys(files)) {
    expect(
      readdirSync(home).some((each) => each.startsWith(`${name}.corrupt-`)),
      name,
    ).toBe(true);
  }
  await app.quit();
});

test("ends with the npm that started it", async () => {
  const npm = spawn("npm", ["start"], { env: surroundings(home), stdio: "ignore" });
  await driveWindow(home, 60_000);
  npm.kill("SIGKILL");
  await until(() => processesOf(home).length === 0, 15_000, "the app's end");
});

test("killed at any moment, it starts again with whole stores and no browser left over", async () => {
  for (const moment of [60, 300, 700, 1_200]) {
    const child = launch(home);
    await new Promise((resolve) => setTimeout(resolve, moment * (0.7 + Math.random() * 0.6)));
    child.kill("SIGKILL");
    await exitOf(child);
  }
  let app = await startApp(home);
  // The second browser, that of the Preview, is up with the answer.
  await app.ask((qm) => qm.previewSites());
  const saving = app
    .ask(async (qm) => {
      for (let i = 1; ; i++) await qm.setPrefs({ sleepIdleMinutes: i % 1440 });
    })
    .catch(() => {});
  await until(() => existsSync(join(home, "preferences.json")), 10_000, "a saved file");
  await new Promise((resolve) => setTimeout(resolve, Math.random() * 200));
  app.process.kill("SIGKILL");
  await saving;
  await until(() => processesOf(home).length === 0, 10_000, "the browser to end");

  app = await startApp(home);
  expect((await app.ask((qm) => qm.getPrefs())).sleepIdleMinutes).toBeGreaterThan(0);
  expect(readdirSync(home).filter((name) => name.includes("corrupt"))).toEqual([]);
  await app.quit();
});
