// Moving a branch onto a base that was written anew, with the whole app and real git.
import { chmodSync, existsSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterEach, expect, test } from "vitest";
import type { Qm } from "../src/bridge/qm";
import { newRepo, repoAt } from "../src/main/git/fixture";
import { exitOf, freshHome, removeHome, startApp } from "./support/app";
import { type Standins, startStandins } from "./support/standins";

let home: string;
let standins: Standins;
afterEach(async () => {
  await standins?.close();
  await removeHome(home);
});

test("an app that is killed in the midst of a move leaves the branch as it was; the next one moves it and puts it back", async () => {
  home = freshHome();
  const project = newRepo(join(home, "shop"));
  project.commit("start", { a: "1\n" });
  standins = await startStandins();
  const first = await startApp(home, standins.env);
  await first.ask((qm, folder) => qm.addAgent(folder), project.dir);
  await standins.run(1);
  const agent = await first.ask(async (qm) => (await qm.listAgents())[0]!);
  const work = repoAt(agent.cwd);
  const head = work.commit("door", { door: "1\n" });
  project.git("checkout", "-q", "--orphan", "anew");
  project.commit("start anew", { a: "1\n", b: "1\n" });
  project.git("branch", "-f", "main", "anew");
  project.git("checkout", "-q", "main");
  const status = await first.ask((qm, id) => qm.finishStatus(id, { readOnly: true }), agent.id);
  expect(status).toMatchObject({ unrelated: true, base: "main", merge: null });

  // Signing takes its time.
  const gpg = join(home, "gpg");
  writeFileSync(gpg, `#!/bin/sh\ntouch ${home}/signing\nsleep 60\n`);
  chmodSync(gpg, 0o755);
  project.git("config", "gpg.program", gpg);
  project.git("config", "commit.gpgsign", "true");
  const move = (qm: Qm, id: string) =>
    qm.finishMovePlan(id).then(({ mine, head }) =>
      qm.finishMove(
        id,
        mine.map(({ sha }) => sha),
        head,
      ),
    );
  first.ask(move, agent.id).catch(() => {});
  await expect.poll(() => existsSync(join(home, "signing"))).toBe(true);
  first.process.kill("SIGKILL");
  await exitOf(first.process);
  const state = () => [
    work.git("rev-parse", "HEAD", `qm/${agent.name}`).split("\n")[1],
    work.git("status", "--porcelain"),
  ];
  expect(state()).toEqual([head, ""]);

  project.git("config", "commit.gpgsign", "false");
  const second = await startApp(home, standins.env);
  await expect.poll(() => existsSync(`${agent.cwd}.move`), { timeout: 30_000 }).toBe(false);
  const moved = await second.ask(move, agent.id);
  if (!moved.ok) throw new Error(moved.message);
  expect(work.git("log", "--format=%s")).toBe("door\nstart anew\n");
  const after = await second.ask((qm, id) => qm.finishStatus(id, { readOnly: true }), agent.id);
  expect(after).toMatchObject({ unrelated: false, ahead: 1, baseReady: true });
  // It reads the note on its move first.
  const undo = () => second.ask((qm, id, { backup, head }) => qm.finishMoveUndo(id, backup, head), agent.id, moved);
  await expect.poll(undo, { timeout: 30_000 }).toEqual({ ok: true });
  expect(state()).toEqual([head, ""]);
  await second.quit();
});
