/*
 * Checks against real repositories which commits the log hands to an agent's tasks as branches
 * grow, are reset or are looked at twice at once. The first test calls syncOutgoing with a stub
 * that keeps the subjects; the others go through a whole engine. Those put a shell script in git's
 * place, to notice, delay or fail its calls, and must put git back before they go on.
 */
import { existsSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterEach, expect, test } from "vitest";
import type { AgentRecord } from "../../../shared/agents";
import type { Commit } from "../../../shared/workflows/fold";
import { newRepo, removeTempFolders, repoAt } from "../../git/fixture";
import { useGit } from "../../git/git";
import type { Workflows } from "../engine";
import { syncOutgoing } from "./commitLog";
import { agentWithGit } from "./fixture";

afterEach(removeTempFolders);

test("a history that no remote has is read on as it grows, and anew where something of it is gone", async () => {
  const project = newRepo();
  const agent = { id: "fox", cwd: project.dir } as AgentRecord;
  let found: string[] = [];
  // It gets the whole list each time and not just what is new, so the last call alone tells what
  // the log holds.
  const onBranch = (_id: string, commits: readonly Commit[]) => {
    found = commits.map(({ subject }) => subject);
  };
  const workflows = { commits: { commit() {}, onBranch }, decisions: { branchAt() {} } } as unknown as Workflows;
  const told = () => syncOutgoing(workflows, agent).then(() => found);

  project.commit("one");
  project.commit("two");
  expect(await told()).toEqual(["one", "two"]);
  project.commit("three");
  // Both looks are for one agent, so they take turns; the second finds the same head and must not
  // add "three" twice.
  expect(await Promise.all([told(), told()])).toEqual([
    ["one", "two", "three"],
    ["one", "two", "three"],
  ]);
  // Two commits of the remembered history are gone from the new head, so it can't be extended and
  // is read anew.
  project.git("reset", "-q", "--hard", "HEAD~2");
  expect(await told()).toEqual(["one"]);
  project.commit("other");
  expect(await told()).toEqual(["one", "other"]);
  project.git("update-ref", "refs/remotes/origin/main", "HEAD");
  // Packing moves the remote's ref out of its own file, and it has to be noticed there, too.
  project.git("pack-refs", "--all");
  project.commit("last");
  expect(await told()).toEqual(["last"]);
});

test("git is started for an agent's branch only after that has moved, whatever else is checked out", async () => {
  const { engine, agent, home, attachCommits } = await agentWithGit();
  const run = engine.tasks.begin("fox", "Door");
  const fox = repoAt(agent.cwd);
  const subjects = () => engine.core.byId(run)!.rounds.flatMap(({ commits }) => commits.map(({ subject }) => subject));
  fox.git("switch", "-q", "-c", "trial");
  fox.commit("mine", { mine: "1\n" });
  await attachCommits(agent);
  expect(subjects()).toEqual([]);
  fox.git("switch", "-q", "qm/fox");
  // The commit itself is unchanged; it counts now because the agent's own branch has reached it.
  fox.git("merge", "-q", "--ff-only", "trial");
  await attachCommits(agent);
  expect(subjects()).toEqual(["mine"]);

  const [bin, started] = [join(home, "noticed"), join(home, "started")];
  // The script leaves a file behind before it becomes the real git, so a single start would show.
  writeFileSync(bin, `#!/bin/sh\ntouch '${started}'\nexec git "$@"\n`, { mode: 0o755 });
  useGit({ source: "system", bin, env: {}, pathDirs: [] });
  await attachCommits(agent).finally(() => useGit(null));
  expect(existsSync(started)).toBe(false);
});

test("a look that began before a commit, and ends after the next one, doesn't take that commit off the branch", async () => {
  const { engine, agent, home, attachCommits } = await agentWithGit();
  const fox = repoAt(agent.cwd);
  fox.commit("before", { before: "1\n" });
  // Puts the commit in an earlier second than the task, which must not get it.
  await new Promise((resolve) => setTimeout(resolve, 1_100));
  const run = engine.tasks.begin("fox", "Door");
  const [bin, asked] = [join(home, "slow"), join(home, "asked")];
  writeFileSync(bin, `#!/bin/sh\ntouch '${asked}'\nsleep 1\nexec git "$@"\n`, { mode: 0o755 });
  useGit({ source: "system", bin, env: {}, pathDirs: [] });
  const slow = attachCommits(agent);
  // The slow look has to be under way before the next commit is made, or it would see that commit
  // and prove nothing.
  await expect.poll(() => existsSync(asked)).toBe(true);
  useGit(null);
  fox.commit("mine", { mine: "1\n" });
  await Promise.all([slow, attachCommits(agent)]);
  const { rounds, stands } = engine.core.byId(run)!;
  expect([rounds[0]!.commits, stands]).toMatchObject([[{ subject: "mine" }], undefined]);
});

test("work that an agent took to its base isn't thought taken back where git can't tell", async () => {
  const { engine, agent, home, project, attachCommits } = await agentWithGit();
  const run = engine.tasks.begin("fox", "Door");
  repoAt(agent.cwd).commit("mine", { mine: "1\n" });
  await attachCommits(agent);
  engine.core.append({ k: "stands", t: Date.now(), run, at: "base" });
  project.commit("other", { other: "1\n" });
  // The copy has another parent, "other", and so another hash than the commit on qm/fox.
  project.git("cherry-pick", "qm/fox");
  const bin = join(home, "failing");
  const base = project.git("rev-parse", "main").trim();
  // Fails just the question what the base has that the branch lacks, where the copy would be
  // found. The other calls go through.
  writeFileSync(bin, `#!/bin/sh\ncase "$*" in *" ${base} --not "*) exit 1; esac\nexec git "$@"\n`, { mode: 0o755 });
  useGit({ source: "system", bin, env: {}, pathDirs: [] });
  await attachCommits(agent).finally(() => useGit(null));
  expect(engine.core.byId(run)!.stands).toBe("base");
  await attachCommits(agent);
  expect(engine.core.byId(run)!.stands).toBe("base");
});
