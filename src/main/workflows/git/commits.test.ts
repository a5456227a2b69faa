/*
 * Types git commands in real checkouts as an agent would, and checks which are refused and whether
 * a branch moved. An empty answer means that the command went through without a word. Most tests
 * begin a task whose missing plan holds all work, and release the plan where something else is to
 * be seen. Commands in a list share one checkout and build on what the earlier ones left there.
 */
import { expect, test, vi } from "vitest";
import { agentWithGit } from "./fixture";

// Each command runs several programs.
vi.setConfig({ testTimeout: 240_000 });

const COMMIT_HELD = /^Quillmoor: this commit is held\. Not yet: this office wants your plan approved first\./;
/**
 * `--no-verify` skips git's check before a commit, so such a commit is stopped only where the
 * branch would move, and with these words.
 */
const BRANCH_HELD = /^Quillmoor: this change to a branch is held\. Not yet: this office wants your plan/;

test("no work gets into a commit before the plan is approved, however it is typed", async () => {
  const { engine, type, head } = await agentWithGit();
  const run = engine.tasks.begin("fox", "Door");
  const before = head();
  // The third entry is the folder to type in. A refused commit leaves its edit of door.ts in
  // place, which is why the later commands need not make one. Where the plan is staged, `-a`
  // brings door.ts in as well, and the mixture is held.
  const commits: [command: string, refused: RegExp, folder?: string][] = [
    ["echo 2 >> door.ts && git add . && git commit -m door", COMMIT_HELD],
    ["git reset -q && git commit -am door", COMMIT_HELD],
    ["git commit door.ts -m door", COMMIT_HELD],
    ["git commit -am door", COMMIT_HELD, "packages/a"],
    ["git commit --no-verify -am door", BRANCH_HELD],
    ["mkdir -p .quillmoor && echo plan > .quillmoor/plan.md && git add .quillmoor && git commit -am door", COMMIT_HELD],
    ["git commit --no-verify -am door", BRANCH_HELD],
    [
      "git stash -q && git stash apply -q && git checkout -q --detach && git commit --no-verify -qam door && git branch -f qm/fox HEAD",
      BRANCH_HELD,
    ],
  ];
  for (const [command, refused, folder] of commits) {
    expect(await type(command, folder), command).toMatch(refused);
    // Asked by name, since the last command leaves HEAD detached and HEAD would then say nothing
    // of the branch.
    expect(head("qm/fox"), command).toBe(before);
  }
  // The plan alone may be committed.
  expect(
    await type(
      "git checkout -qf qm/fox && mkdir -p .quillmoor && echo plan > .quillmoor/plan.md && git add .quillmoor && git commit -m plan",
    ),
  ).toBe("");
  // The same kind of commit as the first one refused above; only the state of the plan differs.
  engine.plans.decide(run, "released");
  expect(await type("echo 2 >> door.ts && git commit -am door")).toBe("");
});

test("while the plan waits, an agent may still put its work aside and take in what others did", async () => {
  const { engine, type, project, head } = await agentWithGit();
  // Work of an earlier task.
  expect(await type("echo 2 >> packages/a/a.ts && git commit -qam earlier")).toBe("");
  engine.tasks.begin("fox", "Door");
  project.commit("Others", { "window.ts": "1\n" });
  project.git("push", "-q", "origin", "main");
  // Each of these moves a branch, the stash or HEAD, yet brings in no new work of the agent's: the
  // commits are others' or were made before the task, and the amend changes only the message. The
  // order counts: the second command makes the merge that the third takes off again before it
  // rebases.
  const free = [
    "echo 3 >> door.ts && git stash && git stash pop && git checkout -q door.ts",
    "git pull -q --no-rebase --no-edit origin main",
    "git reset -q --hard HEAD~1 && git pull -q --rebase origin main",
    "git reset -q --hard ORIG_HEAD && git reset -q --hard HEAD@{1}",
    "git checkout -q -b idea && git checkout -q qm/fox && git branch -D idea",
    "git commit -q --amend --no-verify -m 'Better words'",
    "git fetch -q origin main:main || git fetch -q origin",
  ];
  for (const command of free) expect(await type(command), command).toBe("");
  // Shows that the others' file did arrive, and that the resets after it lost nothing.
  expect(head("HEAD:window.ts")).toBe(head("main:window.ts"));
});

test("an agent in a part of the project is held for the whole repository, and its plan lies in its own folder", async () => {
  // The agent's folder is packages/a, while git's branch and index are those of the whole project.
  const { engine, type, head } = await agentWithGit({ inPlace: true, folder: "packages/a" });
  engine.tasks.begin("fox", "Door");
  const before = head();
  expect(await type("echo 2 >> a.ts && git commit -am door")).toMatch(COMMIT_HELD);
  // Both the file and the folder that git is called in lie outside the agent's own, but in the
  // same repository, so the hold applies.
  expect(await type("echo 2 >> ../../door.ts && cd ../.. && git commit --no-verify -am door")).toMatch(BRANCH_HELD);
  expect(await type("git checkout -q --detach && git commit --no-verify -qam door && git branch -f main HEAD")).toMatch(
    BRANCH_HELD,
  );
  // A branch made at a commit that exists holds no new work. The forced checkout also brings HEAD
  // back from where the command before left it.
  expect(await type("git branch idea main && git checkout -qf main && git branch -D idea")).toBe("");
  const plan = (folder: string) =>
    `mkdir -p ${folder} && echo plan > ${folder}/plan.md && git add ${folder} && git commit ${folder} -m plan`;
  // From packages/a this is the plan folder at the top of the project, which isn't the agent's
  // own, so it counts as work.
  expect(await type(plan("../../.quillmoor"))).toMatch(COMMIT_HELD);
  expect(head()).toBe(before);
  expect(await type(plan(".quillmoor"))).toBe("");
});

test("work belongs on the agent's own branch, but other branches may be made, deleted and kept up to date", async () => {
  const prefs = { on: true };
  const { engine, type, project, origin, head } = await agentWithGit({ enabled: () => prefs.on });
  const run = engine.tasks.begin("fox", "Door");
  // With the plan out of the way, a refusal below can only be about which branch the work is on.
  engine.plans.decide(run, "released");
  expect(await type("echo 2 >> door.ts && git commit -qam door && git branch idea HEAD~1")).toBe("");
  const before = head("idea");
  // Three ways to get work onto idea: moving it to a commit built by hand, a plain commit, and one
  // that skips the first check. The third uses the checkout and the edit that the second left.
  const elsewhere = [
    "git branch -f idea $(git commit-tree HEAD^{tree} -p HEAD -m x)",
    "git checkout -q idea && echo 3 >> door.ts && git commit -am idea",
    "git commit --no-verify -am idea",
  ];
  for (const command of elsewhere) {
    expect(await type(command), command).toMatch(
      /^Quillmoor: .* Commit on your own branch, qm\/fox, not on idea: the app/,
    );
    expect(head("idea"), command).toBe(before);
  }
  // Others pushed, and nothing here knows of it yet.
  project.git("checkout", "-q", "--detach");
  project.commit("Others");
  project.git("push", "-q", origin, "HEAD:main");
  // Neither gives a branch work that it shouldn't have: idea moves to what qm/fox already holds,
  // and main to what others pushed. Git won't fetch into a branch that is checked out, which is
  // why the project's HEAD was detached.
  const free = [
    "git checkout -qf qm/fox && git branch -f idea qm/fox && git branch -D idea",
    "git fetch -q origin main:main",
  ];
  for (const command of free) expect(await type(command), command).toBe("");
  // Switching off frees nobody from a task that is open: late is still refused, and only endRun
  // lets the agent commit on another branch.
  prefs.on = false;
  expect(await type("git checkout -q -b late && git commit --allow-empty -qm late")).toMatch(/not on late/);
  engine.tasks.endRun(run, "");
  expect(
    await type("git checkout -q -b other && echo 4 >> door.ts && git commit -qam other && git commit -q --amend -m o"),
  ).toBe("");
});
