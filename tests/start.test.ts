// The app as a whole: it starts, keeps what it has, and ends without leaving anything behind.
import { spawn, spawnSync } from "node:child_process";
import { chmodSync, cpSync, existsSync, readdirSync, readFileSync, rmSync, utimesSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { pathToFileURL } from "node:url";
import { afterEach, beforeEach, expect, test } from "vitest";
import {
  exitOf,
  freshHome,
  launch,
  processesOf,
  removeHome,
  startApp,
  surroundings,
  wholeBrowser,
} from "./support/app";
import { startSite } from "./support/desktop";
import { driveWindow, until } from "./support/window";

/**
 * Runs the real app or its start scripts, each test in a fresh home folder that is removed
 * afterwards. The home's path is also how processes are found: processesOf looks for it in command
 * lines and environments, so an empty list means that the app and its browser are gone. That list
 * is waited for apart from the app's own exit, as the browser may outlive it by a moment. The last
 * three tests copy the scripts into the home and use them there.
 */
let home: string;
beforeEach(() => {
  home = freshHome();
});
afterEach(() => removeHome(home));

test("starts once, remembers its window and leaves nothing behind", async () => {
  const app = await startApp(home, wholeBrowser);
  expect((await app.ask((qm) => qm.appInfo())).version).toBe(JSON.parse(readFileSync("package.json", "utf8")).version);
  await app.page.evaluate(() => localStorage.setItem("layout", "mine"));

  let said = "";
  // The second start has to step back on its own: exit code 0, one sentence, and the first app
  // still running, whose exitCode is null until it ends.
  expect(await exitOf(launch(home, {}, (text) => (said += text)))).toBe(0);
  expect(said).toBe("Quillmoor runs already.\n");
  expect(app.process.exitCode).toBeNull();
  expect(processesOf(home).length).toBeGreaterThan(0);

  expect(await app.quit()).toBe(0);
  await until(() => processesOf(home).length === 0, 60_000, "the browser to end");

  const again = await startApp(home, wholeBrowser);
  expect(await again.page.evaluate(() => localStorage.getItem("layout"))).toBe("mine");
  await again.quit();
});

test("damaged files cost only their own settings", async () => {
  // The first is cut off after a readable keepAwake: false, yet true is expected below: nothing is
  // picked out of a broken file. roles.json is whole and must still count.
  const files = {
    "preferences.json": '{"keepAwake": false, "wrapUp"',
    "identity.json": "[1",
    "workspaces.json": "\0\0",
  };
  for (const [name, text] of Object.entries(files)) writeFileSync(join(home, name), text);
  writeFileSync(join(home, "roles.json"), JSON.stringify([{ id: "mine", title: "Mine", blurb: "", options: {} }]));

  const app = await startApp(home, wholeBrowser);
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
  await driveWindow(home);
  // SIGKILL gives npm no chance to pass anything on, so the app has to notice by itself that its
  // parent is gone.
  npm.kill("SIGKILL");
  await until(() => processesOf(home).length === 0, 60_000, "the app's end");
});

test("killed at any moment, it starts again with whole stores and no browser left over", async () => {
  for (const moment of [60, 300, 700, 1_200]) {
    const child = launch(home, wholeBrowser);
    // Each moment varies by up to 30 percent either way, 60 ms being 42 to 78, so repeated runs
    // hit different points of the start.
    await new Promise((resolve) => setTimeout(resolve, moment * (0.7 + Math.random() * 0.6)));
    child.kill("SIGKILL");
    await exitOf(child);
  }
  let app = await startApp(home, wholeBrowser);
  // The second browser, that of the Preview, is up with the answer.
  await app.ask((qm) => qm.previewSites());
  // Not awaited here: the loop saves without end and stops only when the kill cuts off its answer,
  // an error that the catch swallows. Waiting for the file first makes sure that the kill falls
  // among the saves.
  const saving = app
    .ask(async (qm) => {
      for (let i = 1; ; i++) await qm.setPrefs({ sleepIdleMinutes: i % 1440 });
    })
    .catch(() => {});
  await until(() => existsSync(join(home, "preferences.json")), 60_000, "a saved file");
  await new Promise((resolve) => setTimeout(resolve, Math.random() * 200));
  app.process.kill("SIGKILL");
  await saving;
  await until(() => processesOf(home).length === 0, 60_000, "the browser to end");

  app = await startApp(home, wholeBrowser);
  expect((await app.ask((qm) => qm.getPrefs())).sleepIdleMinutes).toBeGreaterThan(0);
  expect(readdirSync(home).filter((name) => name.includes("corrupt"))).toEqual([]);
  await app.quit();
});

test("a killed app takes the Preview's browser along, also while its page never rests", async () => {
  const id = "11111111-1111-4111-8111-111111111111";
  const place = { repoPath: home, cwd: home, branch: null, base: null };
  writeFileSync(join(home, "agents.json"), JSON.stringify([{ id, name: "ann", sessionId: id, ...place }]));
  // Each alert holds the page until it is answered, and the loop then brings the next. The timer
  // lets the script itself finish before that begins.
  const site = await startSite((_request, response) =>
    response.setHeader("content-type", "text/html").end("<script>setTimeout(() => { for (;;) alert(1); })</script>"),
  );
  const app = await startApp(home, wholeBrowser);
  await app.ask((qm, agent, url) => qm.loadPreview(agent, url), id, site.url);
  const asks = () => app.ask(async (qm, agent) => (await qm.previewState(agent))?.questions.length, id);
  await expect.poll(asks).toBe(1);
  app.process.kill("SIGKILL");
  await until(() => processesOf(home).length === 0, 60_000, "both browsers to end");
  site.close();
});

test("one start installs at a time, an install ends with its start, and what went missing comes again", async () => {
  const log = join(home, "log");
  const list = "node_modules/.package-lock.json";
  cpSync("scripts", join(home, "scripts"), { recursive: true });
  cpSync("src/desktop/lock.js", join(home, "src/desktop/lock.js"));
  writeFileSync(join(home, "package.json"), "{}");
  writeFileSync(join(home, "package-lock.json"), '{"packages":{"node_modules/a":{"version":"1.0.0"}}}');
  // An install takes until the test says so.
  writeFileSync(
    join(home, "npm.js"),
    `const fs = require("node:fs");
    fs.appendFileSync("log", process.pid + "\\n");
    setInterval(() => {
      if (!fs.existsSync("go")) return;
      fs.mkdirSync("node_modules/a", { recursive: true });
      fs.writeFileSync("node_modules/a/package.json", "{}");
      fs.copyFileSync("package-lock.json", "${list}");
      process.exit();
    }, 10);`,
  );
  // npm_execpath puts the script above in npm's place, and the home as working folder makes the
  // import load the copied scripts.
  const start = () =>
    spawn(process.execPath, ["-e", 'import("./scripts/prepare.mjs").then((all) => all.preparePackages())'], {
      cwd: home,
      env: { ...process.env, npm_execpath: join(home, "npm.js") },
      stdio: "ignore",
    });
  const installs = () => (existsSync(log) ? readFileSync(log, "utf8").trim().split("\n") : []);
  // Without a number the path is /proc/ itself, which exists, so a missing install counts as still
  // running.
  const isOver = (install = "") => !existsSync(`/proc/${install}`);

  const first = start();
  await until(() => installs().length === 1, 60_000, "an install");
  first.kill("SIGKILL");
  // Two at once, after the first was killed in the middle: one of them installs, the other has to
  // wait and then find the work done, so the log stays at two.
  const others = [start(), start()];
  await until(() => installs().length === 2, 60_000, "the next install");
  expect(isOver(installs()[0])).toBe(true);
  writeFileSync(join(home, "go"), "");
  expect(await Promise.all(others.map(exitOf))).toEqual([0, 0]);
  expect(installs()).toHaveLength(2);

  // The list in node_modules still names the package; only its file is gone. As "go" still exists,
  // the third install ends without being told.
  rmSync(join(home, "node_modules/a/package.json"));
  expect(await exitOf(start())).toBe(0);
  expect(installs()).toHaveLength(3);
  expect(existsSync(join(home, "node_modules/a/package.json"))).toBe(true);
});

test("who may not write into the app's folder is told so, and not to check the network", async () => {
  cpSync("scripts", join(home, "scripts"), { recursive: true });
  cpSync("src/desktop/lock.js", join(home, "src/desktop/lock.js"));
  writeFileSync(join(home, "package.json"), "{}");
  // Read and enter for everybody, write for nobody, so that the other user below can still load
  // the scripts.
  chmodSync(home, 0o555);
  // The system lets its administrator write everywhere.
  const user = process.getuid?.() === 0 ? { uid: 65_534, gid: 65_534 } : {};
  const start = 'import("./scripts/prepare.mjs").then((all) => all.preparePackages())';
  const { stderr } = spawnSync(process.execPath, ["-e", start], { cwd: home, encoding: "utf8", ...user });
  // Given back before the check, so the folder can be removed even if that fails.
  chmodSync(home, 0o755);
  expect(stderr).toMatch(/^Quillmoor installs and builds itself .* you may not write into /);
});

test("a source that changed is never started from an old build, whatever its size and date say", async () => {
  cpSync("scripts", join(home, "scripts"), { recursive: true });
  cpSync("src/desktop/lock.js", join(home, "src/desktop/lock.js"));
  for (const name of ["package-lock.json", "vite.config.ts"]) writeFileSync(join(home, name), "{}");
  const source = join(home, "src/main.ts");
  // Both texts are three letters long and get the same date, so only the content tells them apart.
  const write = (text: string) => {
    writeFileSync(source, text);
    utimesSync(source, 1, 1);
  };
  write("one");
  const { buildFolder, sourcesHash } = await import(pathToFileURL(join(home, "scripts/build.mjs")).href);
  const one = buildFolder();
  // By then it goes by how the files look.
  await until(() => buildFolder() === one && existsSync(join(home, "dist/.sources")), 60_000, "a note of the sources");
  write("two");
  const two = buildFolder();
  expect(two).not.toBe(one);
  expect(two).toBe(join(home, "dist", sourcesHash()));
  write("one");
  // The folder goes by content, so the first text leads back to the first folder.
  expect(buildFolder()).toBe(one);
});
