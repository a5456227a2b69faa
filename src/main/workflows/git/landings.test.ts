import { expect, test, vi } from "vitest";
import { flow, PLAN } from "../fixture";
import { syncRunCommits } from "./commitLog";
import { agentWithGit } from "./fixture";
import { createGoAhead } from "./goAhead";

// Each command runs several programs.
vi.setConfig({ testTimeout: 240_000 });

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
  const run = engine.tasks.begin("fox", "Door");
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
  expect(held.list()).toMatchObject([
    { agentId: "fox", head: head(), held: ['"Pull request" has not been approved.'], declined: false },
  ]);
  expect(await type("git push -q origin HEAD~1:refs/heads/old")).toBe("");
  expect(await type("git push -q origin origin/main:refs/tags/v1 && git push -q origin :refs/tags/v1")).toBe("");
  const beside =
    "git worktree add -q -b side ../side main && cd ../side && echo 2 > side.ts && git add . && git commit -qm side";
  expect(await type(`${beside} && cd - && git push origin side`)).toMatch(
    /^Quillmoor: .* side holds commits the audit/,
  );

  engine.reports.stepDone("fox", "build");
  engine.decisions.approveStep(run, "pr", "approved");
  // Neither one more commit is what the person approved, nor one that somebody made long ago.
  expect(await type(`${commit("more")} && git push origin HEAD`)).toBe(PUSH_HELD);
  engine.decisions.approveStep(run, "pr", "approved");
  const old = "GIT_COMMITTER_DATE='@1000000000 +0000' git commit-tree -p HEAD -m theirs HEAD^{tree}";
  expect(await type(`git merge -q --ff-only $(${old}) && git push origin HEAD`)).toBe(PUSH_HELD);
  engine.landing.allowLanding("fox", head());
  expect(await type("git push -q origin HEAD:feature")).toBe("");
  expect(held.list()).toEqual([]);
  expect(engine.core.byId(run)).toMatchObject({
    status: "done",
    landed: { head: head(), how: "anyway", held: ['"Pull request" has not been approved.'] },
  });
  expect(await type("git push -q origin :feature")).toBe("");
});

test("a push past the hooks is recorded as one, and what others pushed is no push of the agent's", async () => {
  const { engine, type, head, origin } = await agentWithGit({ workflow: PUSH });
  const run = engine.tasks.begin("fox", "Door");
  expect(
    await type(`${commit()} && git push -q ${origin} HEAD:theirs --no-verify && git remote add other ${origin}`),
  ).toBe("");
  expect(await type("git fetch -q other && git fetch -q origin")).toBe("");
  expect(engine.core.byId(run)).toMatchObject({ status: "open" });
  expect(engine.core.byId(run)?.landed).toBeUndefined();

  expect(await type("git push -q --no-verify origin HEAD")).toBe("");
  expect(engine.core.byId(run)).toMatchObject({
    status: "done",
    landed: {
      head: head(),
      how: "anyway",
      held: ['"Pull request" has not been approved.', "Pushed without the hold: git push --no-verify."],
    },
  });
});

test("a landing that waits for the review of the branch has it begun", async () => {
  const steps = [{ id: "plan", kind: "plan" } as const, { id: "audit", kind: "audit" } as const];
  const workflow = flow([...steps, { id: "merge", kind: "merge" }]);
  const { engine, type, head, project, reviewed } = await agentWithGit({ workflow });
  const run = engine.tasks.begin("fox", "Door");
  engine.plans.submitPlan("fox", ".quillmoor/plan.md", PLAN);
  engine.plans.decide(run, "approved");
  expect(await type(`${commit()} && cd ${project.dir} && git merge -q qm/fox`)).toContain("The review has not run");
  expect(reviewed).toEqual([head()]);
});

test("in the project's own folder, too, a commit doesn't go out on an earlier approval", async () => {
  const { engine, type } = await agentWithGit({ workflow: PUSH, inPlace: true });
  const run = engine.tasks.begin("fox", "Door");
  engine.reports.stepDone("fox", "build");
  engine.decisions.approveStep(run, "pr", "approved");
  expect(await type(`${commit()} && git push -q origin main`)).toBe(PUSH_HELD);
  expect(
    await type("git checkout -q --detach && git commit -q --allow-empty -m x && git push -q origin HEAD:main"),
  ).toBe(PUSH_HELD);
  engine.decisions.approveStep(run, "pr", "approved");
  expect(await type("git checkout -q main && git push -q origin main")).toBe("");
  expect(engine.core.byId(run)).toMatchObject({ status: "done", landed: { how: "checked" } });
});

test.each([
  ["push", PUSH, "git push -q origin HEAD"],
  ["merge", MERGE, "git -C ../project merge -q qm/cub"],
])("a subagent takes out none of the work that its agent may not %s", async (_, workflow, land) => {
  const { engine, held, type, head, project } = await agentWithGit({ workflow });
  engine.tasks.begin("fox", "Door");
  expect(await type(`${commit()} && git worktree add -q -b qm/cub ../cub`)).toBe("");
  const asCub = (command: string) => type(`cd ../cub && ${command}`, "", { QM_AGENT_TOKEN: "cub-token" });
  expect(await asCub(`${commit("more")} && ${land}`)).toMatch(/^Quillmoor: .* is held\. Not yet: '/);
  expect(held.list()).toMatchObject([{ agentId: "fox", head: head() }]);
  project.git("reset", "-q", "--hard");
  engine.landing.allowLanding("fox", head(), undefined, held.of("fox")!.also);
  expect(await asCub(land)).toBe("");
});

test("the gate of an earlier task isn't opened by a later one that ends another way", async () => {
  const made = await agentWithGit({ pick: (_, id) => (id === "merge" ? MERGE : PUSH) });
  const { engine, held, type, head, project, agent } = made;
  const attachCommits = () => syncRunCommits(engine, agent);
  const said: string[] = [];
  const { askForPr } = createGoAhead({
    ...{ workflows: engine, byId: () => agent, attachCommits },
    itemsOf: () => [],
    say: (_, text) => void said.push(text),
  });
  const task = async (title: string, workflow: string) => {
    await attachCommits();
    const run = engine.tasks.begin("fox", title, { workflow });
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
  engine.landing.allowLanding("fox", head(), "pr");
  expect([await type(merge), held.list()[0]?.merges]).toEqual([expect.stringMatching(LOOK), true]);
  // What was pushed then is no work of the later task's, and the earlier one is still to be merged.
  expect(await type("git push -q origin HEAD")).toBe("");
  expect(held.list()[0]?.merges).toBe(true);
  expect([door, window].map((id) => engine.core.byId(id)?.landed)).toEqual([undefined, undefined]);
  expect(engine.core.byId(window)?.status).toBe("open");

  expect(await type(commit("window"))).toBe("");
  await task("Wall", "merge");
  expect(await type("git push -q origin HEAD")).toBe(PUSH_HELD);
  engine.reports.stepDone("fox");
  expect(await type(merge)).toMatch(LOOK);
  expect(said).toEqual([]);
});

test("a base that was renamed opens no gate", async () => {
  const pushes = await agentWithGit({ workflow: PUSH });
  const push = pushes.engine.tasks.begin("fox", "Door");
  await pushes.type(commit());
  pushes.engine.reports.stepDone("fox", "build");
  pushes.project.git("branch", "-m", "main", "trunk");
  pushes.engine.decisions.approveStep(push, "pr", "approved");
  expect(await pushes.type(`${commit("more")} && git push origin HEAD`)).toBe(PUSH_HELD);

  const merges = await agentWithGit({ workflow: MERGE });
  merges.engine.tasks.begin("fox", "Door");
  await merges.type(commit());
  merges.project.git("branch", "-m", "main", "trunk");
  expect(await merges.type(`git -C ${merges.project.dir} merge -q qm/fox`)).toMatch(/"?'Build' has not been reported/);
  expect(merges.project.git("log", "-1", "--format=%s", "trunk").trim()).toBe("Start");
});

test.each([
  // Within the same second it would be the very same commit.
  ["a patch", "git format-patch -q --stdout main..qm/fox | GIT_COMMITTER_DATE=@2000000000 git -C ../project am -q"],
  ["its files", "cd ../project && git checkout qm/fox -- door.ts new.ts && git commit -qm door"],
  ["their difference", "git diff main qm/fox | git -C ../project apply --index && git -C ../project commit -qm door"],
  ["its changes", "cd ../project && git cherry-pick -n qm/fox && git commit -qm door"],
])("held work that came into the person's folder as %s doesn't wait there for their next commit", async (_, bring) => {
  const { engine, type, project } = await agentWithGit({ workflow: MERGE });
  engine.tasks.begin("fox", "Door");
  const isPatch = bring.includes("am -q");
  // Both changed a file that doesn't come along: the person's stays as they staged it.
  const isNamed = bring.includes("checkout");
  if (isNamed) expect(await type("echo 2 > packages/a/a.ts")).toBe("");
  expect(await type("echo 2 > door.ts && echo 1 > new.ts && git add -A && git commit -qm door")).toBe("");
  project.write("packages/a/a.ts", "mine\n");
  if (!isPatch) project.write("staged.ts", "mine\n");
  if (!isPatch) project.git("add", "staged.ts", ...(isNamed ? ["packages/a/a.ts"] : []));
  const state = () => [project.git("status", "--porcelain"), project.git("rev-parse", "main")];
  const before = state();
  expect(await type(bring)).toMatch(/^Quillmoor: .* is held\. Not yet: 'Your look' has not been approved/m);
  expect(state()).toEqual(before);
  expect(project.git("show", "stash@{0}:door.ts", "stash@{0}:new.ts")).toBe("2\n1\n");
  expect(await type("test ! -d ../project/.git/rebase-apply")).toBe("");
});

test("what an agent takes in from a remote is no work of its own, wherever its own was pushed", async () => {
  const { engine, agent, type, project } = await agentWithGit();
  const run = engine.tasks.begin("fox", "Door");
  engine.plans.decide(run, "released");
  // The person's own branch stays behind.
  for (const name of ["one", "two", "three"]) project.commit(`Others' ${name}`, { [name]: "1\n" });
  project.git("push", "-q", "origin", "main");
  project.git("reset", "-q", "--hard", "HEAD~3");
  const subjects = async () => {
    await syncRunCommits(engine, agent);
    const all = engine.core.runs().flatMap(({ rounds }) => rounds.flatMap(({ commits }) => commits));
    return all.map(({ subject }) => subject);
  };
  expect(await type("git merge -q --ff-only origin/main")).toBe("");
  expect(await subjects()).toEqual([]);
  expect(await type(`${commit()} && git push -q --no-verify origin HEAD:feature`)).toBe("");
  expect(await subjects()).toEqual(["door"]);
});

test("a subagent's commits are a run of its own until they are merged into its agent's task", async () => {
  const { engine, agent, byId, type, head } = await agentWithGit();
  const run = engine.tasks.begin("fox", "Paint the door");
  engine.plans.decide(run, "released");
  const paint = (name: string) => `echo red > ${name} && git add ${name} && git commit -q -m ${name}`;
  const runs = async () => {
    await syncRunCommits(engine, byId("cub")!);
    await syncRunCommits(engine, agent);
    return engine.core
      .runs()
      .map(({ agent: by, rounds }) => [by, ...(rounds[0]?.commits.map(({ subject }) => subject) ?? [])]);
  };
  const asCub = `export QM_AGENT_TOKEN=cub-token; cd ../cub && ${paint("one")} && ${paint("two")}`;
  expect(await type(`git worktree add -q -b qm/cub ../cub && ${asCub}`)).toBe("");
  expect(await runs()).toEqual([["fox"], ["cub", "one", "two"]]);
  // Half of it stays with who made it as well: nothing else tells of the rest.
  expect(await type("git merge -q qm/cub~1")).toBe("");
  expect(await runs()).toEqual([
    ["fox", "one"],
    ["cub", "one", "two"],
  ]);
  expect(await type("git merge -q qm/cub")).toBe("");
  expect(await runs()).toEqual([["fox", "one", "two"]]);
  expect(engine.landing.mergeCheck("fox", head())).toMatchObject({ run: { id: run }, commits: 2, flagged: 0 });
});
