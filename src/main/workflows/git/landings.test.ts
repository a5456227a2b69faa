import { existsSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test, vi } from "vitest";
import { flow, PLAN } from "../fixture";
import { syncRunCommits } from "./commitLog";
import { agentWithGit } from "./fixture";
import { createGoAhead } from "./goAhead";

// Each command runs several programs.
vi.setConfig({ testTimeout: 120_000 });

const PUSH = flow([
  { id: "build", kind: "work", name: "Build" },
  { id: "pr", kind: "pr", name: "Pull request", start: "run" },
]);
const MERGE = flow([
  { id: "build", kind: "work", name: "Build" },
  { id: "look", kind: "approve", name: "Your look" },
  { id: "merge", kind: "merge" },
]);
const PUSH_HELD = [
  "Quillmoor: this push is held. Not yet: 'Pull request' has not been approved.",
  "The person decides whether it is pushed anyway; tell them what holds it and ask.",
].join(" ");

const commit = (what = "door") => `echo ${what} >> door.ts && git commit -qam ${what}`;

test("no push of the agent's work goes out before the person lets it, whatever it is called", async () => {
  const { engine, held, type, head, project } = await agentWithGit({ workflow: PUSH });
  const run = engine.begin("fox", "Door");
  expect(await type(commit())).toBe("");
  for (const command of [
    "git push origin HEAD",
    "git push -u origin qm/fox",
    "git push origin qm/fox:feature",
    "git push origin HEAD:refs/heads/feature",
    "git checkout -q -b feature && git push -u origin feature",
    "git checkout -q qm/fox && cd packages && git push origin HEAD",
    // Nor does a merge here let it out.
    `git -C ${project.dir} merge -q qm/fox && git push origin HEAD`,
  ]) {
    expect(await type(command), command).toBe(PUSH_HELD);
  }
  expect(held.list()).toEqual([
    { agentId: "fox", head: head(), held: ['"Pull request" has not been approved.'], declined: false },
  ]);
  expect(await type("git push -q origin HEAD~1:refs/heads/old")).toMatch(/^Quillmoor: .* old holds commits the audit/);
  expect(await type("git push -q origin HEAD:refs/tags/v1 && git push -q origin :refs/tags/v1")).toBe("");

  engine.stepDone("fox", "build");
  engine.approveStep(run, "pr", "approved");
  // Neither one more commit is what the person approved, nor one that somebody made long ago.
  expect(await type(`${commit("more")} && git push origin HEAD`)).toBe(PUSH_HELD);
  engine.approveStep(run, "pr", "approved");
  const old = "GIT_COMMITTER_DATE='@1000000000 +0000' git commit-tree -p HEAD -m theirs HEAD^{tree}";
  expect(await type(`git merge -q --ff-only $(${old}) && git push origin HEAD`)).toBe(PUSH_HELD);
  engine.allowLanding("fox", head());
  expect(await type("git push -q origin HEAD:feature")).toBe("");
  expect(held.list()).toEqual([]);
  expect(engine.byId(run)).toMatchObject({
    status: "done",
    landed: { head: head(), how: "anyway", held: ['"Pull request" has not been approved.'] },
  });
  expect(await type("git push -q origin :feature")).toBe("");
});

test("a push past the hooks is recorded as one, and what others pushed is no push of the agent's", async () => {
  const { engine, type, head, origin } = await agentWithGit({ workflow: PUSH });
  const run = engine.begin("fox", "Door");
  expect(
    await type(`${commit()} && git push -q ${origin} HEAD:theirs --no-verify && git remote add other ${origin}`),
  ).toBe("");
  expect(await type("git fetch -q other && git fetch -q origin")).toBe("");
  expect(engine.byId(run)).toMatchObject({ status: "open" });
  expect(engine.byId(run)?.landed).toBeUndefined();

  expect(await type("git push -q --no-verify origin HEAD")).toBe("");
  expect(engine.byId(run)).toMatchObject({
    status: "done",
    landed: {
      head: head(),
      how: "anyway",
      held: ['"Pull request" has not been approved.', "Pushed without the hold: git push --no-verify."],
    },
  });
});

test("the base takes no work of the agent's before the person lets it", async () => {
  const { engine, held, type, head, project } = await agentWithGit({ workflow: MERGE });
  const run = engine.begin("fox", "Door");
  expect(await type(commit())).toBe("");
  engine.stepDone("fox", "build");
  const inProject = `cd ${project.dir} && git reset -q --hard &&`;
  const before = head("main");
  for (const command of [
    `${inProject} git merge -q qm/fox`,
    `${inProject} git merge -q --no-ff -m Merged qm/fox`,
    `${inProject} git merge -q --squash qm/fox && git commit -qm Squashed`,
    `${inProject} git cherry-pick qm/fox`,
    `${inProject} git checkout -q --detach; cd -; git branch -f main HEAD`,
    "git push -q . HEAD:main",
    "git push -q origin HEAD:main",
  ]) {
    expect(await type(command), command).toMatch(/Quillmoor: .* is held\. Not yet: 'Your look' has not/);
    expect(head("main"), command).toBe(before);
  }
  expect(held.list()).toMatchObject([{ head: head() }]);

  // The agent reports a merge that never was.
  const move = `"refs":["refs/heads/main"],"olds":["${before}"],"news":["${head()}"]`;
  const told = `{"cwd":"'$PWD'","repo":"'$(git rev-parse --absolute-git-dir)'",${move}}`;
  const post = `curl -sf -H "Authorization: Bearer $QM_AGENT_TOKEN" -d '${told}' "\${QM_MCP_URL%/mcp}/hook/git-landed"`;
  expect(await type(post)).toBe("");
  expect(engine.byId(run)?.landed).toBeUndefined();

  // Following its remote, it takes nothing of the agent's.
  project.git("checkout", "-qf", "main");
  expect(
    await type(
      "git push -q origin main:main && git clone -q $(git remote get-url origin) ../c && cd ../c && echo 1 > w && git add w && git commit -qm others && git push -q",
    ),
  ).toBe("");
  expect(await type(`cd ${project.dir} && git pull -q --ff-only origin main`)).toBe("");
  expect(head("main")).not.toBe(before);
  project.git("reset", "-q", "--hard", before);
  project.commit("The person's", { "own.ts": "1\n" });
  expect(await type(`git -C ${project.dir} pull -q --rebase origin main`)).toBe("");
  expect(project.git("log", "-2", "--format=%s")).toBe("The person's\nothers\n");
  expect(engine.byId(run)?.landed).toBeUndefined();

  engine.allowLanding("fox", head());
  expect(await type(`cd ${project.dir} && git merge -q --squash qm/fox && git commit -qm Squashed`)).toBe("");
  expect(held.list()).toEqual([]);
  expect(engine.byId(run)?.landed).toMatchObject({
    head: head(),
    how: "anyway",
    held: ['"Your look" has not been approved.'],
  });
});

test("a merge that is held leaves the project's folder as it was, with the person's unsaved work in it", async () => {
  const { engine, type, head, project } = await agentWithGit({ workflow: MERGE });
  engine.begin("fox", "Door");
  for (const name of ["new", "newer"]) {
    expect(await type(`echo 1 > ${name}.ts && git add . && git commit -qm ${name}`)).toBe("");
  }
  engine.stepDone("fox", "build");
  writeFileSync(join(project.dir, "door.ts"), "unsaved\n");
  const state = () => [project.git("status", "--porcelain"), project.git("diff"), project.git("stash", "list")];
  const before = state();
  for (const how of ["", "--no-ff", "--squash", "--no-commit --no-ff", "--autostash"]) {
    const merge = `git -C ${project.dir} merge -q ${how} qm/fox`;
    expect(await type(merge), merge).toMatch(/^Quillmoor: .* is held\. Not yet: 'Your look' has not/);
    expect(state(), merge).toEqual(before);
    expect(existsSync(join(project.dir, ".git/MERGE_HEAD")), merge).toBe(false);
  }
  // These write the files before git asks.
  for (const command of [
    "cherry-pick qm/fox",
    "cherry-pick main..qm/fox",
    "reset --keep qm/fox",
    "checkout -B main qm/fox",
    "rebase --autostash qm/fox",
    "rebase --autostash --onto qm/fox main",
  ]) {
    expect(await type(`git -C ${project.dir} ${command}`), command).toMatch(
      /^Quillmoor: .* is held\. Not yet: 'Your look' has not/,
    );
    expect(state(), command).toEqual(before);
    expect(project.git("status"), command).not.toMatch(/cherry-pick|rebas/);
  }
  // The office gave no answer when the merge began.
  const late = "QM_AGENT_TOKEN= git merge -q --no-ff --no-commit qm/fox; git commit -qm merged";
  expect(await type(`cd ${project.dir} && ${late}`)).toMatch(/^Quillmoor: .* is held\. Not yet: 'Your look' has not/);
  expect(state()).toEqual(before);
  expect(existsSync(join(project.dir, ".git/MERGE_HEAD"))).toBe(false);
  engine.allowLanding("fox", head());
  expect(await type(`git -C ${project.dir} merge -q qm/fox`)).toBe("");
  expect(state()).toEqual(before);
  expect(head("main")).toBe(head());
});

test("a landing that waits for the review of the branch has it begun", async () => {
  const steps = [{ id: "plan", kind: "plan" } as const, { id: "audit", kind: "audit" } as const];
  const workflow = flow([...steps, { id: "merge", kind: "merge" }]);
  const { engine, type, head, project, reviewed } = await agentWithGit({ workflow });
  const run = engine.begin("fox", "Door");
  engine.submitPlan("fox", ".quillmoor/plan.md", PLAN);
  engine.decide(run, "approved");
  expect(await type(`${commit()} && cd ${project.dir} && git merge -q qm/fox`)).toContain("The review has not run");
  expect(reviewed).toEqual([head()]);
});

test("in the project's own folder, too, a commit doesn't go out on an earlier approval", async () => {
  const { engine, type } = await agentWithGit({ workflow: PUSH, inPlace: true });
  const run = engine.begin("fox", "Door");
  engine.stepDone("fox", "build");
  engine.approveStep(run, "pr", "approved");
  expect(await type(`${commit()} && git push -q origin main`)).toBe(PUSH_HELD);
  expect(
    await type("git checkout -q --detach && git commit -q --allow-empty -m x && git push -q origin HEAD:main"),
  ).toBe(PUSH_HELD);
  engine.approveStep(run, "pr", "approved");
  expect(await type("git checkout -q main && git push -q origin main")).toBe("");
  expect(engine.byId(run)).toMatchObject({ status: "done", landed: { how: "checked" } });
});

test.each([
  ["push", PUSH, "git push -q origin HEAD"],
  ["merge", MERGE, "git -C ../project merge -q qm/cub"],
])("a subagent takes out none of the work that its agent may not %s", async (_, workflow, land) => {
  const { engine, held, type, head, project } = await agentWithGit({ workflow });
  engine.begin("fox", "Door");
  expect(await type(`${commit()} && git worktree add -q -b qm/cub ../cub`)).toBe("");
  const asCub = (command: string) => type(`cd ../cub && ${command}`, "", { QM_AGENT_TOKEN: "cub-token" });
  expect(await asCub(`${commit("more")} && ${land}`)).toMatch(/^Quillmoor: .* is held\. Not yet: '/);
  expect(held.list()).toMatchObject([{ agentId: "fox", head: head() }]);
  project.git("reset", "-q", "--hard");
  engine.allowLanding("fox", head());
  expect(await asCub(land)).toBe("");
});

test("the gate of an earlier task isn't opened by a later one that ends another way", async () => {
  const made = await agentWithGit({ pick: (_, id) => (id === "merge" ? MERGE : PUSH) });
  const { engine, held, type, head, project, agent } = made;
  const attachCommits = () => syncRunCommits(engine, agent);
  const said: string[] = [];
  const { askForPr } = createGoAhead({
    ...{ workflows: engine, byId: () => agent, attachCommits },
    say: (_, text) => void said.push(text),
  });
  const task = async (title: string, workflow: string) => {
    await attachCommits();
    const run = engine.begin("fox", title, { workflow });
    await askForPr("fox");
    return run;
  };
  const merge = `cd ${project.dir} && git reset -q --hard && git merge -q qm/fox`;
  const LOOK = /^Quillmoor: .* is held\. Not yet: 'Your look' has not been approved/;

  const door = await task("Door", "merge");
  expect(await type(commit())).toBe("");
  const window = await task("Window", "push");
  expect(said).toEqual([]);
  expect([await type("git push -q origin HEAD"), held.list()[0]?.merges]).toEqual([PUSH_HELD, undefined]);
  engine.allowLanding("fox", head(), "pr");
  expect([await type(merge), held.list()[0]?.merges]).toEqual([expect.stringMatching(LOOK), true]);
  // What was pushed then is no work of the later task's, and the earlier one is still to be merged.
  expect(await type("git push -q origin HEAD")).toBe("");
  expect(held.list()[0]?.merges).toBe(true);
  expect([door, window].map((id) => engine.byId(id)?.landed)).toEqual([undefined, undefined]);
  expect(engine.byId(window)?.status).toBe("open");

  expect(await type(commit("window"))).toBe("");
  await task("Wall", "merge");
  expect(await type("git push -q origin HEAD")).toBe(PUSH_HELD);
  engine.stepDone("fox");
  expect(await type(merge)).toMatch(LOOK);
  expect(said).toEqual([]);
});

test("an agent merges its work only once its steps are reported and the person lets it", async () => {
  const workflow = flow([
    { id: "build", kind: "work", name: "Build" },
    { id: "merge", kind: "merge" },
  ]);
  const { engine, held, type, head, project } = await agentWithGit({ workflow });
  const run = engine.begin("fox", "Door");
  const merge = `git -C ${project.dir} merge -q qm/fox`;
  expect(await type(`${commit()} && ${merge}`)).toMatch(
    /held\. Not yet: 'Build' has not been reported\. 'Land' has not been approved\./,
  );
  engine.stepDone("fox");
  expect([held.review(engine), held.list()[0]?.held]).toEqual([true, ['"Land" has not been approved.']]);
  expect(await type(merge)).toMatch(/held\. Not yet: 'Land' has not been approved\./);
  // A push that was let out is no merge.
  engine.allowLanding("fox", head(), "pr");
  expect(await type(merge)).toMatch(/held/);
  engine.allowLanding("fox", head(), "merge");
  expect([await type(merge), head("main")]).toEqual(["", head()]);
  expect(engine.byId(run)).toMatchObject({ status: "done", landed: { how: "checked", held: [] } });
  // It is in: what the agent is asked to do there afterwards is none of that task's.
  expect(await type(`cd ${project.dir} && ${commit("note")}`)).toBe("");
  expect(await type(`${commit("more")} && ${merge}`)).toMatch(/held\. Not yet: 'Land' has not been approved\./);
});
