// What the real Claude Code writes, as the person sees it in the Code tab.
import { execFileSync } from "node:child_process";
import { mkdirSync, statSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterEach, expect, test } from "vitest";
import { freshHome, removeHome, startApp } from "../support/app";
import { type Model, startModel } from "../support/model";
import { claudeHome, installClaude } from "./program";

/**
 * The time a change may take to show, before the allowance for a slow machine is added.
 */
const SOON_MS = 2000;

let home: string;
let model: Model;
afterEach(async () => {
  await model?.close();
  await removeHome(home);
});

/**
 * The folder must not exist yet, or mkdirSync throws. The settings are written before the commit
 * and become part of it, so the project starts without changes of its own.
 */
function makeProject(folder: string): void {
  mkdirSync(folder);
  const git = (...args: string[]) => execFileSync("git", args, { cwd: folder });
  git("init", "-q", "-b", "main");
  git("config", "user.name", "Kim");
  git("config", "user.email", "kim@example.com");
  writeFileSync(join(folder, "total.ts"), "export const total = 1;\n");
  // Nobody is there to allow the command.
  mkdirSync(join(folder, ".claude"));
  writeFileSync(join(folder, ".claude/settings.json"), JSON.stringify({ permissions: { allow: ["Bash"] } }));
  git("add", ".");
  git("commit", "-q", "-m", "Start");
}

test("its edits, and what its commands write, stand among the changes within two seconds", async () => {
  home = freshHome();
  model = await startModel();
  const project = join(home, "shop");
  makeProject(project);
  const person = join(home, "person");
  const env = { ...claudeHome(person, model.url, [home, project]), QM_CLAUDE_BIN: await installClaude() };
  const app = await startApp(home, { ...env, QM_CLAUDE_PROJECTS: join(person, ".claude/projects") });
  const agent = await app.ask((qm, folder) => qm.addAgent(folder, { permissionMode: "acceptEdits" }, "ann"), project);
  const { page } = app;
  // The choice of folder and agent is stored first and the page loaded again after it, so that it
  // comes up with this agent selected.
  await page.evaluate(
    ([folder, id]) => {
      localStorage.setItem("qm.folder", folder!);
      localStorage.setItem("qm.selected", id!);
    },
    [project, agent.id],
  );
  await page.reload();
  await page.getByRole("tab", { name: "Code" }).click();
  await page.getByText("No changes yet.").waitFor();
  // Measures one full question for the changes, from the test to the app and back.
  const look = async () => {
    const start = Date.now();
    await app.ask(async (qm, id) => void (await qm.code.changes(id)), agent.id);
    return Date.now() - start;
  };
  const before = await look();
  // The waits of 2.5 seconds and the sleep of 5 keep the turn busy for longer than a change may
  // take to show. So the files have to appear while the agent is still at work, not when its turn
  // ends.
  const steps = [
    `call Write ${JSON.stringify({ file_path: join(agent.cwd, "written.ts"), content: "export {};\n" })}`,
    "then\nwait 2500",
    `call Bash ${JSON.stringify({ command: "echo made > made.txt && rm total.ts && sleep 5", description: "Make a file" })}`,
    "then\nwait 2500\nsay Done",
  ];
  await app.ask((qm, id, text) => qm.chatSend(id, text), agent.id, steps.join("\n"));

  // Looks inside the page every 50 ms and keeps the first sighting of each name, for 90 seconds at
  // most. A name never seen has no time, which makes its wait NaN, and that fails the comparison
  // below.
  const seen = await page.evaluate(
    async (names) => {
      const times: Record<string, number> = {};
      for (const end = Date.now() + 90_000; Date.now() < end && names.some((name) => !times[name]); ) {
        for (const name of names) if (document.querySelector(`.pick[title="${name}"]`)) times[name] ??= Date.now();
        await new Promise((resolve) => setTimeout(resolve, 50));
      }
      return times;
    },
    ["written.ts", "made.txt", "total.ts"],
  );
  const writtenAt = (name: string) => statSync(join(agent.cwd, name)).mtimeMs;
  // A deleted file has no time of its own to read. The same command writes made.txt right before
  // it deletes total.ts, so that file's time serves for both.
  const waits = {
    edit: seen["written.ts"]! - writtenAt("written.ts"),
    command: seen["made.txt"]! - writtenAt("made.txt"),
    deletion: seen["total.ts"]! - writtenAt("made.txt"),
  };
  // A busy machine looks slower: what a bare look takes there is allowed on top.
  const soon = SOON_MS + 4 * Math.max(before, await look());
  // With looks of 100 and 150 ms the limit is 2000 + 4 × 150 = 2600 ms. The message of a failure
  // shows the three waits together.
  for (const ms of Object.values(waits)) expect(ms, JSON.stringify(waits)).toBeLessThan(soon);
  await app.quit();
}, 240_000);
