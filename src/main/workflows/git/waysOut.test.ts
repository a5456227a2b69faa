// Work that the person hasn't let out, and the ways by which it could leave all the same.
import { readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, onTestFinished, test, vi } from "vitest";
import { useGit } from "../../git/git";
import { flow } from "../fixture";
import { agentWithGit } from "./fixture";

// Each command runs several programs.
vi.setConfig({ testTimeout: 240_000 });

const build = { id: "build", kind: "work", name: "Build" } as const;
const PUSH = flow([build, { id: "pr", kind: "pr", name: "Pull request", start: "run" }]);
const LAND = flow([build, { id: "merge", kind: "merge" }]);

/**
 * Joined by `&&`, so a failing step stops the chain, and the whole can be put into a longer
 * command. `commit("hinge")` appends a line to `hinge.ts` and commits it as "hinge". Each name has
 * its own file, so door and hinge merge or rebase without a conflict.
 */
const commit = (what = "door") => `echo ${what} >> ${what}.ts && git add ${what}.ts && git commit -qm ${what}`;
/**
 * There is no `m` flag, so the message has to open what `type` returns. It matches for a held push
 * as well as for a held merge or cherry-pick.
 */
const HELD = /^Quillmoor: this (push|change to a branch) is held\. Not yet: /;

test("refused work goes out with the next task's only when the person lets both", async () => {
  const { engine, type, agent, head, project, attachCommits } = await agentWithGit({ workflow: PUSH });
  const { decisions, core, reports, tasks } = engine;
  const door = tasks.begin("fox", "Door");
  expect(await type(commit())).toBe("");
  await attachCommits(agent);
  reports.stepDone("fox");
  decisions.declineStep(door, "pr");
  decisions.deferRefused(door, "pr");
  tasks.done("fox");

  const hinge = tasks.begin("fox", "Hinge");
  // Written anew on what others did, it is the same work.
  project.commit("Others", { "others.ts": "1\n" });
  // The rebase puts door on top of "Others", which gives it a new hash, and hinge follows. One
  // push of HEAD now carries the work of both tasks.
  expect(await type(`git rebase -q main && ${commit("hinge")}`)).toBe("");
  await attachCommits(agent);
  reports.stepDone("fox");
  // This push comes before the approval: its answer names Door, so the word given next for hinge
  // is given with that known.
  expect(await type("git push -q origin HEAD")).toMatch(/'Door' goes along: 'Pull request' was refused\./);
  decisions.approveStep(hinge, "pr", "approved");
  expect(await type("git push -q origin HEAD")).toBe("");
  // Both tasks land at the same commit, since one push took them out.
  expect([door, hinge].map((id) => core.byId(id)?.landed)).toMatchObject([
    { head: head(), how: "checked" },
    { head: head(), how: "checked" },
  ]);
});

test("no ordinary command gets unapproved work out, from whichever folder and by whichever agent", async () => {
  const { engine, held, type, project } = await agentWithGit({ workflow: PUSH });
  engine.tasks.begin("fox", "Door");
  // `old` is set before the commit and so carries nothing that is held. `v1` names the commit
  // itself, `v2` a tag object that points at it.
  expect(await type(`git tag old && ${commit()} && git tag v1 && git tag -a -m Two v2`)).toBe("");
  expect(await type("git worktree add -q -b qm/owl ../owl main && git worktree add -q -b side ../side main")).toBe("");
  const asOwl = (command: string) => type(`cd ../owl && ${command}`, "", { QM_AGENT_TOKEN: "owl-token" });
  // The commands build on each other, so their order counts. The cherry-pick leaves a copy of door
  // on `side`, which a later one pushes as `v3`; the last one tags the loose commit that the one
  // before it made, then goes back to qm/fox.
  for (const command of [
    "git push origin v1",
    "git push origin v2",
    "git push --tags origin",
    "git push origin HEAD:refs/for/main",
    "git push origin HEAD:refs/heads/x",
    "cd ../side && git cherry-pick qm/fox && git push origin side",
    "cd ../side && git push origin side:refs/tags/v3",
    `cd ${project.dir} && git push origin qm/fox`,
    `git checkout -q --detach main && ${commit("loose")} && git push origin HEAD:refs/for/main`,
    "git tag loose && git checkout -q qm/fox && git push origin loose",
  ])
    expect(await type(command), command).toMatch(HELD);
  // qm/owl still stands at main, so the merge just moves it forward to fox's commit. From then on
  // owl's own HEAD is work that fox's task keeps back.
  for (const command of ["git push origin qm/fox", "git merge -q qm/fox && git push origin HEAD", "git push origin v1"])
    expect(await asOwl(command), command).toMatch(HELD);
  // The entry is kept for the agent that pushed, though the reason names the other one's task.
  expect(held.of("owl")).toMatchObject({ held: [expect.stringContaining('"Door"')] });

  // What nobody waits for stays free.
  for (const command of [
    "git push -q origin old",
    "git push -q origin :refs/tags/old",
    "git branch mine main && cd ../side && git reset -q --hard main && git push -q origin side",
  ])
    expect(await type(command), command).toBe("");
  // The reset drops fox's commit, which the merge above brought in. What is left on top of main is
  // owl's own empty commit.
  expect(await asOwl("git reset -q --hard main && git commit -q --allow-empty -m Own && git push -q origin HEAD")).toBe(
    "",
  );

  // The word is for a commit, not for a ref: owl's last held push was of `v1`, and the same commit
  // then goes out from qm/fox under a new name.
  engine.landing.allowLanding("owl", held.of("owl")!.head);
  expect(await asOwl("git push -q origin qm/fox:refs/heads/let")).toBe("");

  // Handed over, it goes by the other one's approval.
  engine.tasks.handOver("fox", "owl");
  expect(await type(commit("more"))).toBe("");
  const own = engine.tasks.begin("owl", "Go on");
  engine.reports.stepDone("owl");
  expect(await asOwl(`git merge -q qm/fox && ${commit("own")} && git push -q origin HEAD`)).toMatch(HELD);
  // Exactly one reason: owl's own step. Door and "more" are in the push too, but after the
  // handover they add no reason of their own.
  expect(held.of("owl")!.held).toEqual(['"Pull request" has not been approved.']);
  engine.decisions.approveStep(own, "pr", "approved");
  expect(await asOwl("git push -q origin HEAD")).toBe("");
});

test("work that an agent merged by itself is known to be there, and goes out with nobody's push of the base", async () => {
  const { engine, agent, type, project, attachCommits } = await agentWithGit({ workflow: PUSH });
  const run = engine.tasks.begin("fox", "Door");
  const stands = () => engine.core.byId(run)?.stands;
  expect(await type(`${commit()} && git -C ${project.dir} merge -q qm/fox`)).toBe("");
  await attachCommits(agent);
  expect(stands()).toBe("base");
  // main was moved forward by one commit, so `main~1` is where it stood before door. Owl starts
  // without that work and gets it by merging main below.
  expect(await type("git worktree add -q -b qm/owl ../owl main~1")).toBe("");
  const asOwl = (command: string) => type(`cd ../owl && ${command}`, "", { QM_AGENT_TOKEN: "owl-token" });
  expect(await asOwl("git push origin main")).toMatch(HELD);
  // What stands on the base is no matter of this one's.
  expect(await asOwl(`git merge -q main && ${commit("own")} && git push -q origin HEAD`)).toBe("");
  // Takes the base back to where it was before the agent's merge. The next look has to notice that
  // the work no longer stands there, not keep what it found earlier.
  project.git("reset", "-q", "--hard", "HEAD~1");
  await attachCommits(agent);
  expect(stands()).toBeUndefined();
});

test("what another agent commits in the project's own folder goes out with that branch alone", async () => {
  const { engine, type, project, byId } = await agentWithGit({ workflow: PUSH, inPlace: true });
  engine.tasks.begin("fox", "Door");
  expect(await type(commit())).toBe("");
  // The agent works in the project's folder here, so the project's HEAD is the commit that fox has
  // just made.
  engine.commits.commit("fox", project.git("rev-parse", "HEAD").trim(), "door");
  Object.assign(byId("owl")!, { branch: "qm/owl", base: "main" });
  expect(await type("git worktree add -q -b qm/owl ../owl main")).toBe("");
  const asOwl = (command: string) => type(`cd ../owl && ${command}`, "", { QM_AGENT_TOKEN: "owl-token" });
  expect(await asOwl("git push -q origin main")).toMatch(HELD);
  // qm/owl was cut from main after door, so its history has that commit as well. It passes all the
  // same, while a push of main itself is held.
  expect(await asOwl(`${commit("own")} && git push -q origin HEAD`)).toBe("");
});

test("another agent takes no work into the base that its task still keeps back", async () => {
  const { engine, held, type, head, project } = await agentWithGit({ workflow: LAND });
  engine.tasks.begin("fox", "Door");
  expect(await type(`${commit()} && git worktree add -q -b qm/owl ../owl main`)).toBe("");
  const asOwl = (command: string) => type(`cd ../owl && ${command}`, "", { QM_AGENT_TOKEN: "owl-token" });
  const before = head("main");
  for (const command of [
    `git -C ${project.dir} merge -q qm/fox`,
    `git -C ${project.dir} merge -q --no-ff -m Merged qm/fox`,
    `git -C ${project.dir} cherry-pick qm/fox`,
    "git push -q origin qm/fox:main",
  ]) {
    // Each command has to leave main as it was, or the next one would start from another state and
    // could fail for another reason.
    expect(await asOwl(command), command).toMatch(HELD);
    expect(head("main"), command).toBe(before);
  }
  // Git writes the files of a cherry-pick before it asks about the branch, so holding the move
  // isn't enough: what it staged has to be taken out again. Empty output means that index and
  // folder are both as before.
  expect(project.git("status", "--porcelain")).toBe("");
  const { head: asked } = held.of("owl")!;
  engine.landing.allowLanding("owl", asked);
  // The merge commit is made anew here, so the word for `asked` has to hold for a move to a hash
  // that nobody knew when it was given.
  expect(await asOwl(`git -C ${project.dir} merge -q --no-ff -m Merged qm/fox`)).toBe("");
});

/**
 * `git am` makes new commits on `side`, with other hashes. It also strips bracketed prefixes from
 * the subject, so "[ui] The  door" arrives without its "[ui]": neither hash nor message leads back
 * to the agent's commit.
 */
const patch = "git format-patch -q --stdout main..HEAD | git -C ../side am -q";
/**
 * What follows runs in the subagent's folder and under its token. The open `&&` at the end needs a
 * command after it.
 */
const subagent = "export QM_AGENT_TOKEN=cub-token; cd ../cub &&";

// Each row gives the words for the title, the command that makes the work and the push that has to
// be held. In the last one, the fetch from `near` puts the work under `refs/remotes`; it would
// pass as sent if remotes that lead back here weren't left out.
test.each<[string, string, string, switchedOff?: true]>([
  [
    "was put on another branch",
    `${commit()} && git branch pr && git reset -q --hard main`,
    "cd ../side && git push origin pr",
  ],
  [
    "a subagent made",
    `git worktree add -q -b qm/cub ../cub && ${subagent} ${commit()}`,
    `${subagent} git push origin HEAD`,
  ],
  [
    "a subagent made after workflows were switched off",
    `git worktree add -q -b qm/cub ../cub && ${subagent} ${commit()}`,
    `${subagent} git push origin HEAD`,
    true,
  ],
  [
    "came as a patch",
    `${commit()} && git commit -q --amend -m '[ui] The  door' && ${patch}`,
    "cd ../side && git push origin side",
  ],
  [
    "a remote has that is this repository",
    `${commit()} && git tag v1 && ${commit("more")} && git remote add near ../project && git fetch -q near`,
    "git push origin v1",
  ],
])("work that %s goes out by no push either", async (_, make, push, switchedOff) => {
  let isOn = true;
  const { engine, held, type } = await agentWithGit({ workflow: PUSH, enabled: () => isOn });
  engine.tasks.begin("fox", "Door");
  // Switched off after the task has begun: `enabled` reads the variable at each call, so the task
  // starts under the workflow and the work is made without it.
  isOn = !switchedOff;
  expect(await type("git worktree add -q -b side ../side main")).toBe("");
  expect(await type(make)).toBe("");
  expect(await type(push)).toMatch(HELD);
  const { head, also, held: reasons } = held.of("fox")!;
  expect(reasons).toEqual([expect.stringMatching(/"Pull request" has not been approved\.$/)]);
  // Both values go back as the entry gave them. The work may lie elsewhere than on the agent's
  // branch: in the first row qm/fox is back at main and door lies on `pr`.
  engine.landing.allowLanding("fox", head, "pr", also);
  expect(await type(push)).toBe("");
});

test.each([
  [
    "it has put aside",
    `${commit()} && git branch aside && git reset -q --hard main`,
    "cd ../side && git push origin aside",
  ],
  [
    "a subagent made",
    `git worktree add -q -b qm/cub ../cub && ${subagent} ${commit()}`,
    `${subagent} git push origin HEAD`,
  ],
])("the word on an agent's branch is for what lies there, not for what %s", async (_, make, push) => {
  const { engine, agent, held, type, attachCommits } = await agentWithGit({ workflow: PUSH });
  const run = engine.tasks.begin("fox", "Door");
  expect(await type(`git worktree add -q ../side -b side main && ${make}`)).toBe("");
  expect(await type(commit("hinge"))).toBe("");
  await attachCommits(agent);
  engine.reports.stepDone("fox");
  // The approval covers hinge, which lies on the agent's branch. The work that `make` produced
  // lies on another one, so its push is still held.
  engine.decisions.approveStep(run, "pr", "approved");
  expect(await type(push)).toMatch(/commits that the agent's branch doesn't have/);
  // The person is still asked when the app looks again.
  held.review(engine);
  const { head, also } = held.of("fox")!;
  engine.landing.allowLanding("fox", head, "pr", also);
  expect(await type(push)).toBe("");
  expect(await type("git push -q origin HEAD")).toBe("");
});

test("a branch of the person's is theirs, though the agent's once stood there", async () => {
  const { engine, type, project } = await agentWithGit({ workflow: PUSH });
  project.git("checkout", "-q", "-b", "theirs");
  project.commit("Theirs", { "own.ts": "1\n" });
  // Git checks out a branch in one worktree at a time, so the project has to leave `theirs` before
  // it is added as `../side`.
  project.git("checkout", "-q", "main");
  engine.tasks.begin("fox", "Door");
  // These moves leave the person's commit in the past of qm/fox, with notes such as "merge theirs:
  // Fast-forward" and "reset: moving to theirs". `headsMade` leaves such entries out, so the
  // commit doesn't count as the agent's.
  const looks = ["git merge -q theirs", "git reset -q --hard main", "git reset -q --hard theirs", "git rebase -q main"];
  expect(await type([...looks, "git reset -q --hard main", commit()].join(" && "))).toBe("");
  expect(await type("git worktree add -q ../side theirs && cd ../side && git push -q origin theirs")).toBe("");
});

test("work is held where its base is gone and the project has no commit checked out", async () => {
  const { engine, type, project } = await agentWithGit({ workflow: PUSH });
  engine.tasks.begin("fox", "Door");
  const aside = `${commit()} && git branch aside && git reset -q --hard main`;
  expect(await type(`git worktree add -q -b side ../side main && ${aside}`)).toBe("");
  // The order matters: git won't delete a branch that is checked out. Afterwards neither main nor
  // the project's HEAD leads to a commit that the work could be compared with.
  project.git("checkout", "-q", "--orphan", "fresh");
  project.git("branch", "-q", "-D", "main");
  expect(await type("cd ../side && git push origin aside")).toMatch(HELD);
});

test("work that was put aside doesn't go out with a later task's on the Run for that one", async () => {
  const { engine, agent, type, attachCommits } = await agentWithGit({ workflow: PUSH });
  engine.tasks.begin("fox", "Door");
  expect(await type(`${commit()} && git branch aside`)).toBe("");
  await attachCommits(agent);
  engine.reports.stepDone("fox");
  engine.tasks.done("fox");
  const next = engine.tasks.begin("fox", "Hinge");
  expect(await type(`git reset -q --hard main && ${commit("hinge")}`)).toBe("");
  await attachCommits(agent);
  engine.reports.stepDone("fox");
  engine.decisions.approveStep(next, "pr", "approved");
  // The merge joins hinge, which is approved, with door from `aside`, which isn't. Pushed alone,
  // qm/fox has just hinge and goes out.
  const both = "git worktree add -q -b both ../both qm/fox && cd ../both && git merge -q -m Both aside";
  expect(await type(`${both} && git push origin both`)).toMatch(
    /'Door' goes along: 'Pull request' has not been approved/,
  );
  expect(await type("git push -q origin qm/fox")).toBe("");
});

test("an agent of another project in the same repository takes out no more than the others", async () => {
  for (const [workflow, command] of [
    [PUSH, "git push origin qm/fox"],
    [LAND, "git -C ../../../project merge -q qm/fox"],
  ] as const) {
    // Set up anew for each pair, since the workflow is given at the start.
    const { engine, type, project, byId } = await agentWithGit({ workflow });
    engine.tasks.begin("fox", "Door");
    expect(await type(`${commit()} && git worktree add -q -b qm/owl ../owl main`)).toBe("");
    const owl = byId("owl")!;
    // Owl's project is now a folder within the repository, not its top. Its paths differ from
    // fox's, though branches and commits are shared.
    Object.assign(owl, { repoPath: join(project.dir, "packages/a"), cwd: join(owl.cwd, "packages/a") });
    expect(await type(`cd ../owl/packages/a && ${command}`, "", { QM_AGENT_TOKEN: "owl-token" })).toMatch(HELD);
  }
});

test("what the person picked into the base is theirs, and what an agent did still waits there", async () => {
  const { engine, agent, type, project, attachCommits } = await agentWithGit({ workflow: PUSH });
  const run = engine.tasks.begin("fox", "Door");
  // Moves main on, so that a pick of qm/fox gets another parent and with it another hash than
  // fox's commit.
  project.commit("Theirs", { "own.ts": "1\n" });
  expect(await type(commit())).toBe("");
  project.git("cherry-pick", "qm/fox");
  expect(await type("git worktree add -q -b qm/owl ../owl main")).toBe("");
  const asOwl = (command: string) => type(`cd ../owl && ${command}`, "", { QM_AGENT_TOKEN: "owl-token" });
  expect(await asOwl(`${commit("own")} && git push -q origin HEAD`)).toBe("");

  // Drops the person's pick and leaves "Theirs". The same pick follows, this time by the agent:
  // who ran it is the whole difference between passing and being held.
  project.git("reset", "-q", "--hard", "HEAD~1");
  expect(await type(`git -C ${project.dir} cherry-pick qm/fox`)).toBe("");
  await attachCommits(agent);
  expect(engine.core.byId(run)?.stands).toBe("base");
  expect(await type(`git -C ${project.dir} push origin main`)).toMatch(HELD);
});

test("a push of many tags is looked through in a few steps: git doesn't wait for long", async () => {
  const { engine, home, type } = await agentWithGit({ workflow: PUSH });
  engine.tasks.begin("fox", "Door");
  expect(await type(`${commit()} && git tag v1 && ${commit("more")}`)).toBe("");
  // One process makes all 200 tags. They point at main, so `v1` is the one for which the push is
  // held.
  expect(await type("for i in $(seq 200); do echo create refs/tags/t$i main; done | git update-ref --stdin")).toBe("");
  const [bin, calls] = [join(home, "git"), join(home, "calls")];
  // Stands in for git and adds one line break to `calls` each time it is run, so the length of
  // that file is the number of runs.
  writeFileSync(bin, `#!/bin/sh\necho >> ${calls}\nexec git "$@"\n`, { mode: 0o755 });
  // Registered before the switch, so that git is put back even when an expectation below fails.
  onTestFinished(() => useGit(null));
  useGit({ source: "system", bin, env: {}, pathDirs: [] });
  expect(await type("git push --tags origin")).toMatch(HELD);
  // The push names over 200 tags; one run of git for each would go far beyond this limit.
  expect(readFileSync(calls, "utf8").length).toBeLessThan(60);
});

test("work that the person merged early still lies on its branch, until the agent goes on", async () => {
  const workflow = flow([{ id: "pr", kind: "pr", start: "run" }]);
  const { engine, agent, project, type, attachCommits } = await agentWithGit({ workflow });
  const standsAfter = async (command: string) => {
    expect(await type(command)).toBe("");
    await attachCommits(agent);
    // One pair for each of fox's tasks: how many commits its first round has, and where they
    // stand. The default fills in "there" when nothing is noted.
    return engine.core.mine("fox").map(({ rounds, stands = "there" }) => [rounds[0]?.commits.length, stands]);
  };
  const begin = async (title: string) => {
    // Git keeps the time of a commit in whole seconds. Without the wait, a task could begin in the
    // same second as the commit before it.
    await new Promise((resolve) => setTimeout(resolve, 1_000));
    engine.tasks.begin("fox", title);
  };
  const there = [1, "there"];
  await begin("Hinges");
  expect(await standsAfter("echo 0 > door.ts && git commit -qam hinges")).toEqual([there]);
  await begin("Door");
  expect(await standsAfter("echo 2 > door.ts && git commit -qam door")).toEqual([there, there]);
  project.git("merge", "-q", "--no-ff", "qm/fox");
  // `true` changes nothing, so this look sees the person's merge alone: it doesn't move the two
  // tasks off their branch.
  expect(await standsAfter("true")).toEqual([there, there]);
  await begin("Window");
  const away = [1, "away"];
  // The new commit is what turns the merged two to "away". Window, the newest, comes first in the
  // list.
  expect(await standsAfter("echo 3 > door.ts && git commit -qam window")).toEqual([there, away, away]);
});
