// What an agent commits elsewhere than on its branch.
import { join } from "node:path";
import { expect, test, vi } from "vitest";
import { newRepo, repoAt } from "../../git/fixture";
import { unmergedBeside } from "../../git/unmerged";
import { flow } from "../fixture";
import { agentWithGit } from "./fixture";
import { createGoAhead } from "./goAhead";

// Each command runs several programs.
vi.setConfig({ testTimeout: 240_000 });

/**
 * The names here end up in the messages: 'Pull request' is what HELD looks for, so renaming that
 * step makes the tests that match it fail.
 */
const PUSH = flow([
  { id: "build", kind: "work", name: "Build" },
  { id: "pr", kind: "pr", name: "Pull request", start: "run" },
]);
/**
 * The step is given no name, and the message that holds a merge calls it 'Land'.
 */
const LAND = flow([{ id: "merge", kind: "merge" }]);
/**
 * 'Door' is the title under which the tests begin their task. The pattern is tied to the start of
 * the answer but not to its end, so more text may follow.
 */
const HELD = /^Quillmoor: this push is held\. Not yet: 'Door' goes along: 'Pull request' has not been approved\./;
/**
 * It appends instead of overwriting, so that the same call twice still has a change to commit.
 * commit("b") adds a line to b.ts and commits it with the subject "b".
 */
const commit = (what = "door") => `echo ${what} >> ${what}.ts && git add ${what}.ts && git commit -qm ${what}`;
/**
 * The shell replaces this with the id of a commit on top of main that no branch, index or HEAD
 * leads to. The inner part writes new.ts, stages it, prints the tree's id and takes the file away
 * again; its other commands must stay silent, or their output would get into the arguments of
 * commit-tree.
 */
const tree = "$(git commit-tree -p main -m door $(echo 1 > new.ts; git add new.ts; git write-tree; git rm -qf new.ts))";

/** An agent with a task, and another worktree beside its own, on the branch "side". */
async function beside(workflow = PUSH) {
  const made = await agentWithGit({ workflow });
  made.project.git("worktree", "add", "-q", "-b", "side", join(made.home, "side"), "main");
  // What is committed through `side` doesn't pass through the agent's shell, so it stands for the
  // person's own work there.
  return { ...made, side: repoAt(join(made.home, "side")) };
}

// A row holds the end of the title, the command that makes the commit, and the push. In the last
// row the commit comes into being only within the push, so there is nothing to make before.
test.each([
  ["there", `cd ../side && ${commit()}`, "cd ../side && git push -q origin side"],
  [
    "from its own folder",
    "echo 1 > ../side/a && git -C ../side add a && git -C ../side commit -qm a",
    "git push -q origin side",
  ],
  [
    "by the names of the folders",
    "export GIT_DIR=$(git -C ../side rev-parse --absolute-git-dir) GIT_WORK_TREE=$PWD/../side; echo 1 > ../side/a; git add a; git commit -qm a",
    "GIT_DIR=$(git -C ../side rev-parse --absolute-git-dir) git push -q origin side",
  ],
  [
    "on no branch",
    `cd ../side && git checkout -q --detach && ${commit()} && git tag v1`,
    "cd ../side && git push -q origin v1",
  ],
  [
    "and rebases",
    `cd ../side && ${commit()} && ${commit("b")} && git rebase -q --ignore-date main`,
    "cd ../side && git push -q origin side",
  ],
  ["by hand", `git update-ref refs/heads/hand ${tree}`, "cd ../side && git push -q origin hand"],
  ["for no branch at all", "true", `cd ../side && git push -q origin ${tree}:refs/heads/x`],
])("what an agent commits in another worktree %s goes out when the person lets it", async (_, make, push) => {
  const { engine, agent, byId, type, attachCommits, held } = await beside();
  const said: string[] = [];
  const { askForPr } = createGoAhead({
    ...{ workflows: engine, byId, attachCommits },
    itemsOf: () => [],
    say: (_, text) => void said.push(text),
  });
  const run = engine.tasks.begin("fox", "Door");
  // An empty answer means that the command went through: committing there is free, and only the
  // push has to wait.
  expect(await type(make)).toBe("");
  expect(await type(push)).toMatch(HELD);
  await attachCommits(agent);
  engine.reports.stepDone("fox");
  // The approval has to come after the work step was reported done, as the pull request is the
  // step behind it.
  engine.decisions.approveStep(run, "pr", "approved");
  held.review(engine);
  expect(held.list()).toEqual([]);
  await askForPr("fox");
  expect(said).toEqual([expect.stringMatching(/^The person approved the push of /)]);
  // The space before "side" matters: "cd ../side && git push -q origin v1" has the folder in it,
  // too, but doesn't push that branch.
  if (push.includes(" side")) expect(said[0]).toContain("approved the push of side (");
  // Typed again, this push would run commit-tree once more, and with a later time in it that is
  // another commit than the approved one.
  if (push.includes("commit-tree")) return;
  expect(await type(push)).toBe("");
  if (push.includes(" side"))
    expect(engine.core.byId(run)).toMatchObject({ status: "done", landed: { how: "checked" } });
});

/** The person has let its push go, and it has committed in both. */
async function approved() {
  const made = await beside();
  const { engine, type, agent, attachCommits } = made;
  const run = engine.tasks.begin("fox", "Door");
  // One commit for either place: 'door' on the agent's own branch, 'hinge' on "side".
  expect(await type(`${commit()} && cd ../side && ${commit("hinge")}`)).toBe("");
  await attachCommits(agent);
  engine.reports.stepDone("fox");
  // Git keeps times in whole seconds. A copy of 'door' picked onto the same parent within the same
  // second could get the very same id, and then it would be no copy.
  await new Promise((resolve) => setTimeout(resolve, 1_100));
  engine.decisions.approveStep(run, "pr", "approved");
  return { ...made, run };
}

test("the word on an agent's branch isn't for what it commits elsewhere, but for what it takes there from it", async () => {
  const { engine, type, held, project, run } = await approved();
  const left = { branch: "qm/fox", base: "main", subjects: ["door"] };
  // Both commits are in here, yet only 'hinge' is to be reported, since 'door' is on qm/fox
  // itself.
  const all = engine.core.byId(run)!.rounds.flatMap(({ commits }) => commits.map(({ sha }) => sha));
  expect(await unmergedBeside(project.dir, left, all)).toEqual([{ branch: "side", subjects: ["hinge"] }]);
  const push = "cd ../side && git push -q origin side";
  expect(await type(push)).toMatch(
    /commits that the agent's branch doesn't have, the last of them 'hinge'\. The person/,
  );
  // Read while the push is held: the word given below must name this head and what goes along
  // beside it.
  const { head, also } = held.of("fox")!;
  // A copy of what they let out is no new work.
  const pick = "git worktree add -q -b picked ../picked main && cd ../picked && git cherry-pick qm/fox";
  expect(await type(`${pick} && git push -q origin picked`)).toBe("");
  engine.landing.allowLanding("fox", head, "pr", also);
  expect(await type(push)).toBe("");
  // Merged into its branch, it is more than they saw there.
  engine.landing.allowLanding("fox", "");
  // 'hinge' is on the agent's own branch now, so the answer is the usual one about the step, not
  // the one about commits that the branch doesn't have.
  expect(await type("git merge -q side && git push -q origin HEAD")).toMatch(/'Pull request' has not been approved/);
});

test("what an agent committed elsewhere doesn't follow its branch out", async () => {
  const { engine, type, run } = await approved();
  expect(await type("git push -q origin HEAD")).toBe("");
  expect(engine.core.byId(run)?.landed).toMatchObject({ how: "checked" });
  const push = "cd ../side && git push -q origin side";
  // The task has landed with the head of its branch, and 'hinge' can't be reached from there, so
  // it still needs a word of its own.
  expect(await type(push)).toMatch(/the last of them 'hinge'/);
  engine.tasks.begin("fox", "Window");
  expect(await type(commit("window"))).toBe("");
  // Either reason will do: 'hinge' is still not on the branch, and the new task that answers for
  // the branch has no approval yet.
  expect(await type(push)).toMatch(/'hinge'|not been approved/);
});

test("the word on an agent's merge isn't for what it commits elsewhere", async () => {
  const { engine, type, head, held, project } = await beside(LAND);
  engine.tasks.begin("fox", "Door");
  expect(await type(`${commit()} && cd ../side && ${commit("hinge")}`)).toBe("");
  engine.landing.allowLanding("fox", head(), "merge");
  const merge = `git -C ${project.dir} merge -q side`;
  // The word was for the head of the agent's branch, but this merge brings in "side" with 'hinge'
  // on it.
  expect(await type(merge)).toMatch(/is held\. Not yet: 'Door' goes along: 'Land' has not been approved\./);
  engine.landing.allowLanding("fox", head(), "merge", held.of("fox")!.also);
  expect(await type(merge)).toBe("");
});

test("what others committed stays theirs, whatever an agent does with it", async () => {
  const { engine, type, project, side, origin, home } = await beside();
  const run = engine.tasks.begin("fox", "Door");
  expect(await type(commit())).toBe("");
  side.commit("Theirs", { "own.ts": "1\n" });
  side.commit("Theirs, too", { "own.ts": "2\n" });
  project.commit("Base", { "base.ts": "1\n" });
  const others = newRepo(join(home, "others"));
  others.git("pull", "-q", origin, "main");
  others.commit("Others'", { "others.ts": "1\n" });
  // A plain fetch doesn't bring refs under refs/pull, so the project's repository doesn't know
  // this commit until a command below fetches it by name.
  others.git("push", "-q", origin, "HEAD:refs/pull/1/head");
  // The order counts, as each command starts from what the one before left on "side". In the one
  // with "kept", the newest commit is for a moment on no branch and known from the reflog alone,
  // and going back to it must not make it new. The last one does commit something, but without any
  // change in it, so it isn't noted as work.
  for (const command of [
    "git push -q origin side",
    "cd - && git push -q origin side:too",
    "git merge -q --no-edit main && git push -q origin side",
    "git reset -q --hard HEAD~1 && git rebase -q main && git push -qf origin side",
    "git branch kept && git reset -q --hard HEAD~1 && git branch -D kept && git reset -q --hard HEAD@{1} && git push -q origin side:kept",
    "git fetch -q origin refs/pull/1/head:theirs && git push -q origin theirs",
    "git pull -q --no-rebase --no-edit origin refs/pull/1/head && git push -q origin side",
    "git commit -q --allow-empty -m 'Try again' && git push -q origin side",
  ])
    expect(await type(`cd ../side && ${command}`), command).toBe("");
  expect(engine.core.byId(run)?.rounds[0]?.commits.map(({ subject }) => subject)).toEqual(["door"]);
  // What they made there while the agent did, too.
  expect(await type(`cd ../side && ${commit("hinge")}`)).toBe("");
  side.commit("Theirs again", { "own.ts": "3\n" });
  // 'hinge' lies below the person's newest commit and would go along with it.
  expect(await type("cd ../side && git push -q origin side")).not.toBe("");
  // Two steps back drop the person's commit and 'hinge' under it. Made anew without 'hinge',
  // theirs may go.
  side.git("reset", "-q", "--hard", "HEAD~2");
  side.commit("Theirs again", { "own.ts": "3\n" });
  expect(await type("cd ../side && git push -q origin side")).toBe("");
});

test("the person's branch goes out while the agent has nothing on its own", async () => {
  const { engine, type, agent, attachCommits, side, project } = await beside();
  // Nothing was ever fetched or pushed: the remote isn't known to have the base.
  project.git("update-ref", "-d", "refs/remotes/origin/main");
  const run = engine.tasks.begin("fox", "Door");
  side.commit("Theirs", { "own.ts": "1\n" });
  expect(await type("cd ../side && git push -q origin side")).toBe("");
  expect(await type(`git worktree add -q -b away ../away && cd ../away && ${commit()}`)).toBe("");
  await attachCommits(agent);
  side.commit("Theirs, too", { "own.ts": "2\n" });
  // The task has work by now, but on "away", and nothing of that is in what is pushed here.
  expect(await type("git push -q origin side:too")).toBe("");
  engine.reports.stepDone("fox");
  engine.decisions.approveStep(run, "pr", "approved");
  // The agent's own branch is still empty, so what lies on "away" is the whole task, and pushing
  // it is enough to finish it.
  expect(await type("cd ../away && git push -q origin away")).toBe("");
  expect(engine.core.byId(run)).toMatchObject({ status: "done", landed: { how: "checked" } });
});

test("without a task an agent's commits are noted nowhere, unless they go on from one", async () => {
  const { engine, type } = await beside();
  const all = () =>
    engine.core.runs().flatMap(({ rounds }) => rounds.flatMap(({ commits }) => commits.map((c) => c.subject)));
  expect(await type(`cd ../side && ${commit()}`)).toBe("");
  expect(all()).toEqual([]);
  engine.tasks.begin("fox", "Door");
  expect(await type(`cd ../side && ${commit("hinge")}`)).toBe("");
  engine.reports.stepDone("fox");
  engine.tasks.done("fox");
  // No task is open any more, but the branch moves on from 'hinge', which is work not yet sent.
  // That is why the amended commit is noted as well.
  expect(await type("cd ../side && git commit -q --amend -m Other --reset-author")).toBe("");
  expect(all()).toEqual(["hinge", "Other"]);
  expect(await type("cd ../side && git push origin side")).toMatch(HELD);
});

test("what a subagent commits on its agent's branch is that agent's work", async () => {
  const { engine, agent, byId, type, attachCommits } = await beside();
  // The subagent shares the agent's folder and has no branch of its own, so its commits land on
  // the agent's branch.
  Object.assign(byId("cub")!, { cwd: agent.cwd, branch: null, base: null });
  engine.tasks.begin("fox", "Door");
  const runs = () => engine.core.runs().map(({ title, rounds }) => [title, rounds[0]!.commits.length]);
  expect(await type(commit(), "", { QM_AGENT_TOKEN: "cub-token" })).toBe("");
  // The commit isn't noted when it is made, and no task appears for the subagent. It is counted
  // once the agent's branch is read, which takes the number from 0 to 1.
  expect(runs()).toEqual([["Door", 0]]);
  await attachCommits(agent);
  expect(runs()).toEqual([["Door", 1]]);
});
