// How the app ends while agents have work that isn't saved yet.
import { execFileSync } from "node:child_process";
import { existsSync, mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import { exitOf, freshHome, launch, processesOf, removeHome, startApp } from "./support/app";
import { type Standins, startStandins } from "./support/standins";
import { until } from "./support/window";

let home: string;
let project: string;
let standins: Standins;
let env: Record<string, string>;
/**
 * Runs git in `project` as it stands at the time of the call, so it works for the new folder of
 * each test. It returns the output with its final newline and throws if git exits with an error.
 */
const git = (...args: string[]) => execFileSync("git", ["-C", project, ...args], { encoding: "utf8" });

beforeEach(async () => {
  home = freshHome();
  project = join(home, "app");
  mkdirSync(project);
  git("init", "-q", "-b", "main");
  // Set in the repository itself and before the first commit, because git refuses to commit
  // without a name and an address, and the machine may have none.
  for (const [key, value] of [
    ["user.name", "Ann"],
    ["user.email", "ann@example.com"],
  ] as const)
    git("config", key, value);
  git("commit", "-q", "--allow-empty", "-m", "first");
  standins = await startStandins();
  env = standins.env;
});
afterEach(async () => {
  await standins.close();
  await removeHome(home);
});

/**
 * Brings the app to the state that the first two tests start from: one agent, its program running,
 * and a file in the agent's folder that git doesn't know yet. The file is written after the
 * program has started, so nothing has had a reason to commit it.
 */
async function appWithWork() {
  const app = await startApp(home, env);
  const agent = await app.ask((qm, folder) => qm.addAgent(folder), project);
  const program = await standins.run(1);
  writeFileSync(join(agent.cwd, "new.txt"), "half done");
  return { app, agent, program };
}

test("work in a worktree is committed before the app ends; a start meanwhile becomes the next app", async () => {
  const { app, agent, program } = await appWithWork();
  app.process.kill("SIGINT");
  // Neither signal is waited for, so the second one and the new start both arrive while the app is
  // still ending. The exit code must be 0 all the same.
  app.process.kill("SIGTERM");
  const next = launch(home, env);
  expect(await exitOf(app.process)).toBe(0);
  expect(program.ended).toBe(true);
  expect(git("log", "-1", "--format=%s", agent.branch!)).toBe(`chore(${agent.name}): work in progress\n`);
  expect(git("show", `${agent.branch}:new.txt`)).toBe("half done");

  // Restarted at once, it brings the agent back.
  expect((await standins.run(2)).cwd).toBe(agent.cwd);
  next.kill("SIGTERM");
  expect(await exitOf(next)).toBe(0);
});

test("killed, it takes the agents' programs along and loses nothing", async () => {
  const { app, agent, program } = await appWithWork();
  // What the person had typed in the message box and in a file.
  await app.ask(async (qm, id) => {
    qm.keepUnsent(id, { boxed: ["half a message"], leaving: [] });
    qm.code.keepUnsaved(id, "new.txt", { text: "more", saved: "half done" });
    // The two calls above aren't awaited. This one is and comes after them, so the kill below
    // waits for an answer that was asked for later.
    await qm.code.unsaved(id, "new.txt");
  }, agent.id);
  // SIGKILL can't be caught: no handler of the app runs, so whatever was kept must have been kept
  // before.
  app.process.kill("SIGKILL");
  await until(() => program.ended, 60_000, "the program's end");
  const again = await startApp(home, env);
  expect((await again.ask((qm) => qm.listAgents())).map(({ id }) => id)).toEqual([agent.id]);
  expect((await standins.run(2)).cwd).toBe(agent.cwd);
  expect(await again.ask((qm) => qm.takeUnsent())).toEqual([{ agent: agent.id, boxed: ["half a message"], back: [] }]);
  expect(await again.ask((qm, id) => qm.code.unsaved(id, "new.txt"), agent.id)).toMatchObject({ text: "more" });
  await again.quit();
});

test("killed, it takes the command of a check along, which then runs anew", async () => {
  const first = await startApp(home, env);
  const agent = await first.ask((qm, folder) => qm.addAgent(folder), project);
  await first.quit();
  const at = { t: Date.now(), run: "task" };
  const ran = join(home, "ran");
  // Each start of the command adds one newline, so the length of the file is the number of starts.
  // The sleep outlasts the waits below, and the `true` after it keeps a shell waiting above it,
  // which makes more than one process to end.
  const steps = [{ id: "test", kind: "check", name: "Tests", run: `echo >> ${ran}; (sleep 300; true)` }];
  const workflow = { id: "checked", name: "Checked", hash: "1", steps };
  const begin = { k: "begin", ...at, agent: agent.id, name: agent.name, project, title: "Mend the door", workflow };
  writeFileSync(join(home, "runs.jsonl"), `${JSON.stringify(begin)}\n`);
  for (const count of [1, 2]) {
    const app = await startApp(home, env);
    await until(() => existsSync(ran) && readFileSync(ran, "utf8").length === count, 60_000, "the check");
    app.process.kill("SIGKILL");
    // Nothing of the first round may be left when the second begins. There the file must grow from
    // length 1 to 2, which shows that the check was started again.
    await until(() => processesOf(home).length === 0, 60_000, "the end of all that it started");
  }
});
