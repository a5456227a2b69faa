/*
 * Runs landings, pushes and merges in real git repositories and checks when a task counts as
 * landed and what stays held. `setUp` makes an agent with its branch, a project and an engine, and
 * hands the same engine, `landed` and `held` to each part, so that one sees what another recorded.
 * A test begins a task, commits in the agent's folder and then lands through `land`, or acts with
 * plain git and calls `noticePushes` to have that found out. Commands given to `type` are the
 * agent's and meet the office's hooks; those through `gitIn` and `project.git` stand for the
 * person and pass.
 */
import { chmodSync, mkdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { expect, test, vi } from "vitest";
import { gitIn, repoAt, type TestRepo } from "../../git/fixture";
import { useGit } from "../../git/git";
import { flow, standing, testAnswers } from "../fixture";
import { syncOutgoing, syncRunCommits } from "../git/commitLog";
import { agentWithGit } from "../git/fixture";
import { createLand } from "./land";
import { createNoticePushes } from "./noticePushes";
import { createStatus } from "./status";

// Four minutes for each test: they start many git programs, and some sleep over a full second on
// purpose.
vi.setConfig({ testTimeout: 240_000 });

const build = { id: "build", kind: "work", name: "Build" } as const;
/**
 * Only the push itself waits for the person here, so with the build done nothing but "Pull
 * request" holds it. MERGE has an approval in between, which can be missing on its own.
 */
const PUSH = flow([build, { id: "pr", kind: "pr", name: "Pull request", start: "run" }]);
const MERGE = flow([build, { id: "look", kind: "approve", name: "Your look" }, { id: "merge", kind: "merge" }]);

/** Git tells whole seconds: a push in that of its task's beginning seems to be from before. */
const nextSecond = () => new Promise((resolve) => setTimeout(resolve, 1_100));

/**
 * `enabled` is a function so that a test can switch workflows off midway. With `inPlace` the agent
 * works in the project's own folder, on its main branch, instead of on qm/fox in a folder beside
 * it.
 */
async function setUp(workflow = MERGE, enabled = () => true, inPlace = false) {
  const at = await agentWithGit({ workflow, enabled, inPlace });
  const { engine, agent, landed, held, byId, home } = at;
  const removed: string[][] = [];
  /** What happens while a push or a merge begins. */
  const meanwhile: (() => unknown)[] = [];
  const bin = join(home, "bin");
  mkdirSync(bin);
  const shared = { workflows: engine, landed, held, byId, attachCommits: async () => {}, canAsk: async () => false };
  const land = createLand({
    ...shared,
    // Only notes what would be removed, so the agent's folder is still there for the checks that
    // follow.
    remove: async (...gone) => {
      removed.push(gone);
      return { ok: true };
    },
    // The test's own `bin` comes first, so a `gh` written there is the one that is found. Until a
    // test writes one, there must be none in the two system folders either: one test counts on its
    // absence.
    environment: async () => ({ ...process.env, PATH: `${bin}:/usr/bin:/bin` }),
    // A landing asks for this identity on its way, which gives tests a moment in the middle of it.
    // Each call takes one waiting action off the list, so an action runs once.
    identityFor: async () => {
      meanwhile.pop()?.();
      return { GH_TOKEN: "fox's" };
    },
  });
  /** Who was looked at for a push that may go. */
  const free: string[] = [];
  // Makes a new watcher for every call, so nothing that an earlier one kept in memory helps. What
  // carries over lies in the engine, `landed`, `held` and the repositories, much as after a
  // restart of the app.
  const noticePushes = (all = [agent]) =>
    createNoticePushes({ ...shared, agents: () => all, askForPr: async (id) => void free.push(id) })();
  /** Work of the agent's, committed past the office's hooks. */
  const work = (text = "2\n") => repoAt(agent.cwd).commit(`door ${text.trim()}`, { "door.ts": text });
  const gh = (script: string) => {
    writeFileSync(join(bin, "gh"), `#!/bin/sh\n${script}\n`);
    // A newly written file may not be executed, and the search through PATH would pass it over
    // without this.
    chmodSync(join(bin, "gh"), 0o755);
  };
  return { ...at, ...shared, land, removed, meanwhile, free, noticePushes, work, gh };
}

test("a landing is refused first, then merged, then recorded", async () => {
  const { engine, land, held, agent, project, work, removed } = await setUp();
  const run = engine.tasks.begin("fox", "Door");
  const landing = (options = {}) => land.run("fox", options);
  await expect(landing()).rejects.toThrow("qm/fox has nothing that main does not already have.");
  const head = work();
  engine.reports.stepDone("fox", "build");
  // A file that git doesn't track yet counts as uncommitted, too. `git clean` takes it away again
  // below, so that the next refusal can only come from the missing approval.
  writeFileSync(join(agent.cwd, "new"), "1");
  await expect(landing()).rejects.toThrow("fox has 1 uncommitted file(s); commit them first (Code tab).");
  gitIn(agent.cwd, "clean", "-fq");
  const before = project.git("rev-parse", "main");
  await expect(landing()).rejects.toThrow('Not ready to land:\n- "Your look" has not been approved.');
  expect(project.git("rev-parse", "main")).toBe(before);

  // The merge would have to overwrite this edit in the project's folder. `anyway` overrides the
  // workflow's steps but not git, and as nothing was merged, nothing may be recorded as landed.
  project.write("door.ts", "mine\n");
  await expect(landing({ anyway: true })).rejects.toThrow("has uncommitted changes");
  expect(engine.core.byId(run)?.landed).toBeUndefined();
  project.git("checkout", "-q", "--", "door.ts");

  // Something held for the same commit has to go with the landing, or the person would still be
  // asked about work that is already in main.
  held.hold("fox", head, ["x"]);
  expect(await landing({ anyway: true, cleanup: true })).toEqual({ base: "main", removed: true });
  expect(removed).toEqual([["fox", head]]);
  // The record keeps which step was passed over: `how` is "anyway" just because "Your look" was
  // still open.
  expect(engine.core.byId(run)?.landed).toMatchObject({
    head,
    how: "anyway",
    held: ['"Your look" has not been approved.'],
  });
  expect(held.list()).toEqual([]);
});

test("a merge from the Code tab lands a task that ends with one", async () => {
  const { engine, land, held, agent, work, finished } = await setUp(flow([build, { id: "merge", kind: "merge" }]));
  const run = engine.tasks.begin("fox", "Door");
  engine.reports.stepDone("fox", "build");
  const head = work();
  held.hold("fox", head, ["x"]);
  // Tells of a merge that was made elsewhere; `land.run` has no part in it. With the build done,
  // the merge step was all that was left, so the task ends and its hold is dropped.
  await land.merged(agent, head);
  expect([engine.core.byId(run)?.landed?.head, held.list()]).toEqual([head, []]);
  expect([engine.core.byId(run)?.status, finished]).toEqual(["done", ["7"]]);
});

test("a task that waits for its push is over once the person merged the branch", async () => {
  const { engine, land, agent, project, work, noticePushes } = await setUp(PUSH);
  const run = engine.tasks.begin("fox", "Door");
  const first = work();
  // The same commit is reported twice. The first time the build is still open and the merge says
  // nothing about the task; after `stepDone` the very same call ends it.
  await land.merged(agent, first);
  // The agent still builds.
  expect(engine.core.byId(run)?.landed).toBeUndefined();
  engine.reports.stepDone("fox", "build");
  await land.merged(agent, first);
  expect(engine.core.byId(run)).toMatchObject({ status: "done", landed: { head: first, merged: true } });

  const next = engine.tasks.begin("fox", "Window");
  engine.reports.stepDone("fox", "build");
  const head = work("3\n");
  // Ties the commit to the open task. From here on nobody calls `land.merged`: `noticePushes` must
  // find the merge by looking at the branch.
  engine.commits.commit("fox", head, "window");
  await noticePushes();
  expect(engine.core.byId(next)?.landed).toBeUndefined();
  project.git("merge", "-q", "qm/fox");
  await noticePushes();
  expect(engine.core.byId(next)).toMatchObject({ status: "done", landed: { head } });
});

// The squashed merge gives main a commit with another id but the same content, so both ways of
// recognising merged work are tried. In neither may the agent's own merge stand in for the
// person's yes to the push.
test.each(["merge -q qm/fox", "merge -q --squash qm/fox && git commit -qm Door"])(
  "an agent that merges its branch by itself gets no push out by that: %s",
  async (merge) => {
    const { engine, type, head, project, noticePushes } = await setUp(PUSH);
    const run = engine.tasks.begin("fox", "Door");
    expect(await type("echo 2 > door.ts && git commit -qam door")).toBe("");
    engine.commits.commit("fox", head(), "door");
    engine.reports.stepDone("fox", "build");
    expect(await type(`cd ${project.dir} && git ${merge}`)).toBe("");
    await noticePushes();
    expect(engine.core.byId(run)?.landed).toBeUndefined();
    // The hold must still be there after the merge was noticed: otherwise an agent could get
    // around the approval by merging first.
    expect(await type("git push -q origin HEAD")).toContain("'Pull request' has not been approved.");
  },
);

// Each case brings the last commit into main in another form. Only the plain merge keeps the
// agent's commit id; the squashed merge and the copy make new ones. The `+` merely runs two
// commands in one expression.
test.each<[string, (project: TestRepo) => unknown]>([
  ["merge", ({ git }) => git("merge", "-q", "qm/fox")],
  ["squashed merge", ({ git }) => git("merge", "-q", "--squash", "qm/fox") + git("commit", "-q", "-m", "Door")],
  ["copy", ({ git }) => git("cherry-pick", "qm/fox")],
])("what is built after a merge waits for another one, also for a %s from the person's terminal", async (_, take) => {
  const { engine, land, agent, project, work, noticePushes } = await setUp(
    flow([build, { id: "merge", kind: "merge" }]),
  );
  const run = engine.tasks.begin("fox", "Door");
  const commit = (text: string) => {
    const head = work(text);
    engine.commits.commit("fox", head, text);
    return head;
  };
  // Commit "2" is merged while the agent still builds, and "3" comes after it. The first merge
  // must not be taken for the landing of both, so the merge step waits again.
  await land.merged(agent, commit("2\n"));
  project.git("merge", "-q", "qm/fox");
  const head = commit("3\n");
  engine.reports.stepDone("fox", "build");
  expect(standing(engine.core.states(engine.core.byId(run)!))).toBe("build passed, merge waiting");
  await noticePushes();
  expect(engine.core.byId(run)?.status).toBe("open");
  take(project);
  await noticePushes();
  // What is recorded is the agent's own commit, also where main got the work under another id.
  expect(engine.core.byId(run)).toMatchObject({ status: "done", landed: { head } });
});

test("the person's own push is recorded as one, also where gh can't open a pull request", async () => {
  const { engine, land, agent, project, work, meanwhile, gh, home, origin } = await setUp(PUSH);
  const run = engine.tasks.begin("fox", "Door");
  const before = gitIn(agent.cwd, "rev-parse", "HEAD").trim();
  const head = work();
  // The second argument is the commit that the person had before them. The branch has moved on
  // since `before`, so nothing is pushed.
  await expect(land.openPr("fox", before)).rejects.toThrow("The agent has committed more since.");
  // Nobody has seen what comes this late.
  meanwhile.push(() => work("3\n"));
  await expect(land.openPr("fox", head)).rejects.toThrow(
    "qm/fox is pushed to origin, but no pull request was opened: gh, GitHub's program, is not installed.",
  );
  // The commit made while the push was beginning stays at home: origin has the one that was
  // checked, not the branch's newest.
  expect(gitIn(origin, "rev-parse", "qm/fox").trim()).toBe(head);
  // The push did go out, so the task has landed although opening the pull request failed.
  expect(engine.core.byId(run)?.landed).toMatchObject({ head, held: ['"Pull request" has not been approved.'] });
  expect(gitIn(agent.cwd, "rev-parse", "--abbrev-ref", "@{upstream}").trim()).toBe("origin/qm/fox");

  gh('echo "already exists" >&2; exit 1');
  await expect(land.openPr("fox")).rejects.toThrow("but no pull request was opened: already exists");
  // A base that is itself a branch of the remote: `gh` wants the bare name, so "origin/next" has
  // to arrive as `--base next`.
  project.git("update-ref", "refs/remotes/origin/next", "main");
  agent.base = "origin/next";
  // Writes down its token and arguments, then prints the address between other lines, so that the
  // answer must pick it out from the rest.
  gh(`echo "$GH_TOKEN" "$@" > ${home}/said; echo Creating; echo https://example.org/pull/1; echo`);
  // Another git is writing its settings: that is no reason to call the push a failure.
  const lock = join(project.dir, ".git/config.lock");
  // While this file exists, git refuses to write the repository's settings, such as which branch
  // is followed on origin.
  writeFileSync(lock, "");
  expect(await land.openPr("fox")).toBe("https://example.org/pull/1");
  rmSync(lock);
  expect(readFileSync(join(home, "said"), "utf8")).toBe("fox's pr create --head qm/fox --base next --fill\n");

  const by = ["-c", "user.name=Col", "-c", "user.email=col@example.org"];
  // A commit with the same files but no parent, so it shares no history with the agent's branch.
  // Origin then has something that a push would have to throw away.
  const other = gitIn(origin, ...by, "commit-tree", `${head}^{tree}`, "-m", "Other work").trim();
  gitIn(origin, "update-ref", "refs/heads/qm/fox", other);
  await expect(land.openPr("fox")).rejects.toThrow("Not pushed: qm/fox has commits on origin that are missing here.");
  // Without the foreign commit on origin, only the hook below can be the reason for the next
  // refusal.
  gitIn(origin, "update-ref", "-d", "refs/heads/qm/fox");
  const hook = join(gitIn(origin, "rev-parse", "--absolute-git-dir").trim(), "hooks/pre-receive");
  mkdirSync(dirname(hook), { recursive: true });
  writeFileSync(hook, "#!/bin/sh\necho Not on Fridays >&2\nexit 1\n", { mode: 0o755 });
  // The pattern is tied to both ends: a plain string would also match if git's own lines around
  // the hook's words had slipped into the message.
  await expect(land.openPr("fox")).rejects.toThrow(/^Not pushed: origin refuses qm\/fox: Not on Fridays$/);
});

test("a push from elsewhere lands the task, one from before it doesn't", async () => {
  const { engine, noticePushes, agent, work } = await setUp(PUSH);
  // Goes to a branch of another name each time, so the push can't be recognised by looking for
  // qm/fox on origin.
  const push = (to: string) => gitIn(agent.cwd, "push", "-q", "origin", `HEAD:${to}`);
  work();
  push("feature");
  await nextSecond();
  const run = engine.tasks.begin("fox", "Door");
  await noticePushes();
  expect(engine.core.byId(run)?.landed).toBeUndefined();
  // Commits alone land nothing. Only the push to "other", at least a second after the task began,
  // does, and it counts as "anyway" because the steps were still open.
  const head = work("3\n");
  await noticePushes();
  expect(engine.core.byId(run)?.landed).toBeUndefined();
  await nextSecond();
  push("other");
  await noticePushes();
  expect(engine.core.byId(run)).toMatchObject({ status: "done", landed: { head, how: "anyway" } });
});

test("an agent in the project's own folder is told of its Run by the next start, too", async () => {
  const { engine, noticePushes, free } = await setUp(PUSH, undefined, true);
  const run = engine.tasks.begin("fox", "Door");
  engine.reports.stepDone("fox", "build");
  await noticePushes();
  // The first look finds the push waiting for approval and leaves the agent alone. Once approved,
  // a new watcher has to come to the agent without having seen the change itself.
  expect(free).toEqual([]);
  engine.decisions.approveStep(run, "pr", "approved");
  await noticePushes();
  expect(free).toEqual(["fox"]);
});

test("what the person pushes from the project's own folder is no longer asked about", async () => {
  const { engine, agent, noticePushes, held, type, head, project } = await setUp(PUSH, undefined, true);
  const run = engine.tasks.begin("fox", "Door");
  // Status, landed commit and number of holds in one value, so that each stage is compared as a
  // whole.
  const told = () => [engine.core.byId(run)?.status, engine.core.byId(run)?.landed?.head, held.list().length];
  expect(await type("echo 2 > door.ts && git commit -qam door")).toBe("");
  await syncOutgoing(engine, agent);
  // The person pushes there for themselves: the agent still builds.
  project.git("push", "-q", "origin", "main");
  await noticePushes();
  expect(told()).toEqual(["open", undefined, 0]);
  // That it was to push somebody else's work, too, says nothing of its own.
  const other = project.git("commit-tree", "-m", "Theirs", "HEAD^{tree}").trim();
  // This commit is on no branch and never pushed, so its hold has to outlast the looks that
  // follow.
  held.hold("fox", other, ["It goes along."], "pr", [other]);
  await noticePushes();
  expect(told()).toEqual(["open", undefined, 1]);

  expect(await type("echo 3 > door.ts && git commit -qam more")).toBe("");
  const more = head();
  expect(await type("git push -q origin main")).toContain("'Pull request' has not been approved.");
  // A remote that leads back here took nothing out.
  project.git("remote", "add", "here", project.dir);
  // The fetch makes a remote branch that has the agent's commit, though it never left this
  // machine. Having a remote branch is thus not enough to count as pushed.
  project.git("fetch", "-q", "here");
  await noticePushes();
  expect(told()).toEqual(["open", undefined, 1]);
  project.commit("Mine", { mine: "1\n" });
  project.git("push", "-q", "origin", "main");
  await noticePushes();
  // The build was never called done here. The person's push ends the task all the same, as the
  // agent had tried to push by then; the landed commit is the agent's `more`, not the person's own
  // on top.
  expect(told()).toEqual(["done", more, 0]);

  const next = engine.tasks.begin("fox", "Window");
  expect(await type("echo 4 > door.ts && git commit -qam window")).toBe("");
  await syncOutgoing(engine, agent);
  // This time the agent tries no push: with the build done, the person's push is enough.
  engine.reports.stepDone("fox", "build");
  project.git("push", "-q", "origin", "main");
  await noticePushes();
  expect(engine.core.byId(next)).toMatchObject({ status: "done", landed: { head: head() } });
});

test.each([
  ["in their base", ["merge", "-q", "qm/fox"]],
  ["below theirs, on a branch of their own", ["checkout", "-q", "-b", "mine", "qm/fox"]],
])("a push that git held is no longer asked about once the person pushed its work %s", async (_, take) => {
  const { engine, noticePushes, held, type, project } = await setUp(PUSH);
  const run = engine.tasks.begin("fox", "Door");
  const told = () => [engine.core.byId(run)?.status, held.list().length];
  expect(await type("echo 2 > door.ts && git commit -qam door")).toBe("");
  const push = () => type("git push -q origin HEAD");
  expect(await push()).toContain("'Pull request' has not been approved.");
  // That it isn't to go out yet doesn't end the task, whatever they push for themselves.
  testAnswers(engine, { held }).landing("fox", false);
  project.git(...take);
  project.commit("Mine", { mine: "1\n" });
  project.git("push", "-q", "origin", "HEAD");
  await noticePushes();
  expect(told()).toEqual(["open", 1]);
  // The agent asks once more, and that alone changes the outcome: the work is already on origin,
  // so the next look ends the task without another push from the person.
  expect(await push()).toContain("'Pull request' has not been approved.");
  await noticePushes();
  expect(told()).toEqual(["done", 0]);
});

test("what the agent has on another branch still waits when the person pushes the rest", async () => {
  const { engine, noticePushes, type, project } = await setUp(PUSH, undefined, true);
  const run = engine.tasks.begin("fox", "Door");
  // Both branches start from main and neither contains the other. Pushing main therefore leaves
  // the commit on `next` at home, and the task has to stay open until that is out, too.
  expect(await type("git checkout -qb next && echo 3 > door.ts && git commit -qam next")).toBe("");
  expect(await type("git checkout -q main && echo 2 > door.ts && git commit -qam door")).toBe("");
  engine.reports.stepDone("fox", "build");
  project.git("push", "-q", "origin", "main");
  await noticePushes();
  expect(engine.core.byId(run)?.status).toBe("open");
  expect(await type("git push -q origin next")).toContain("'Pull request' has not been approved.");
  project.git("push", "-q", "origin", "next");
  await noticePushes();
  expect(engine.core.byId(run)?.status).toBe("done");
});

test("a merge that git held is no longer asked about once the person merged that themselves", async () => {
  const { engine, noticePushes, held, type, head, project } = await setUp(MERGE);
  const run = engine.tasks.begin("fox", "Door");
  expect(await type("echo 2 > door.ts && git commit -qam door")).toBe("");
  expect(await type(`git -C ${project.dir} merge -q qm/fox`)).toContain("'Your look' has not been approved.");
  // Puts the project's files back to main after the refused merge, so that the person's own merge
  // starts afresh.
  project.git("reset", "-q", "--hard");
  expect(held.list()).toHaveLength(1);
  project.git("merge", "-q", "qm/fox");
  await noticePushes();
  // The hold is settled but the task isn't over: neither the build nor "Your look" is through.
  expect([held.list(), engine.core.byId(run)?.status]).toEqual([[], "open"]);

  // Nor about a push that was to take others' work along, once they pushed that.
  held.hold("fox", head(), ["It goes along."], "pr", [head()]);
  await noticePushes();
  expect(held.list()).toHaveLength(1);
  project.git("push", "-q", "origin", "main");
  await noticePushes();
  expect(held.list()).toEqual([]);
});

test("a held merge of another agent's work is settled by that one's base", async () => {
  const { engine, agent, noticePushes, held, type, project, byId, home } = await setUp(MERGE);
  const there = join(home, "dev");
  project.git("worktree", "add", "-q", "-b", "dev", there, "main");
  // Changes the agent's own record rather than a copy, so whoever looks up "owl" finds the new
  // base as well.
  const owl = Object.assign(byId("owl")!, { base: "dev" });
  project.git("worktree", "add", "-q", "-b", "qm/owl", owl.cwd, "dev");
  engine.tasks.begin("owl", "Window");
  repoAt(owl.cwd).commit("Window", { "window.ts": "1\n" });
  // It is fox who tries this merge, into owl's base `dev`. Fox's own base is main, and looking
  // there would never show that the person has merged the work.
  expect(await type(`git -C ${there} merge -q qm/owl`)).toContain("owl's 'Window' goes along");
  const both = () => noticePushes([agent, owl]);
  await both();
  expect(held.list()).toHaveLength(1);
  gitIn(there, "merge", "-q", "qm/owl");
  await both();
  expect(held.list()).toEqual([]);
});

test("what an agent merged by itself is out once the person pushes its base", async () => {
  const { engine, noticePushes, type, project, head, agent } = await setUp(PUSH);
  const run = engine.tasks.begin("fox", "Door");
  expect(await type("echo 2 > door.ts && git commit -qam door")).toBe("");
  await syncRunCommits(engine, agent);
  engine.reports.stepDone("fox", "build");
  expect(await type(`git -C ${project.dir} merge -q qm/fox`)).toBe("");
  await noticePushes();
  // Merging into the base is only half the way for a task that ends with a push: the engine notes
  // where the work stands, and the task stays open until main itself is pushed.
  expect([engine.core.byId(run)?.stands, engine.core.byId(run)?.status]).toEqual(["base", "open"]);
  project.git("push", "-q", "origin", "main");
  await noticePushes();
  expect(engine.core.byId(run)).toMatchObject({ status: "done", landed: { head: head() } });
});

test("where nothing has moved, no program is started for each branch that waits", async () => {
  const { engine, noticePushes, work, home } = await setUp(PUSH);
  engine.tasks.begin("fox", "Door");
  const head = work();
  engine.commits.commit("fox", head, "door");
  engine.reports.stepDone("fox", "build");
  // Takes in everything that is new, so that the counted look after it finds nothing changed.
  await noticePushes();
  const [bin, starts] = [join(home, "counted"), join(home, "starts")];
  writeFileSync(bin, `#!/bin/sh\necho "$1" >> '${starts}'\nexec git "$@"\n`, { mode: 0o755 });
  useGit({ source: "system", bin, env: {}, pathDirs: [] });
  // The replaced git holds for the whole process, so it is put back even if the look fails; later
  // tests would otherwise run through the counting script.
  await noticePushes().finally(() => useGit(null));
  // What the remotes have is asked once for all.
  expect(readFileSync(starts, "utf8")).toBe("for-each-ref\nconfig\n");
});

test("a push that the person let out counts as such, also when the app was killed before it was through", async () => {
  const { engine, workflows, agent, work, landed, held, startedAnew, attachCommits } = await setUp(PUSH);
  const run = engine.tasks.begin("fox", "Door");
  const head = work();
  engine.commits.commit("fox", head, "door");
  engine.reports.stepDone("fox", "build");
  engine.decisions.approveStep(run, "pr", "approved");
  // Remembers that this commit may go. The push then happens with nobody watching, and
  // `startedAnew()` stands for what the next start of the app still knows of it.
  landed.mayPush("fox", head);
  await nextSecond();
  gitIn(agent.cwd, "push", "-q", "origin", "HEAD:feature");
  const atNextStart = {
    workflows,
    held,
    landed: startedAnew(),
    agents: () => [agent],
    askForPr: async () => {},
    attachCommits,
  };
  await createNoticePushes(atNextStart)();
  // "checked" with nothing held, unlike other pushes found afterwards: the person's yes was there
  // before the commit went out.
  expect(engine.core.byId(run)).toMatchObject({ status: "done", landed: { head, how: "checked", held: [] } });
  expect(agent.letThrough).toBeUndefined();
});

test("looking at a branch begins its review and checks only when asked to", async () => {
  const workflow = flow([
    build,
    { id: "check", kind: "check", name: "Tests", run: "true" },
    { id: "merge", kind: "merge" },
  ]);
  const { engine, workflows, byId, canAsk, work, project } = await setUp(workflow);
  engine.tasks.begin("fox", "Door");
  const head = work();
  engine.commits.commit("fox", head, "door");
  engine.reports.stepDone("fox", "build");
  const begun: string[] = [];
  const { status: look, check } = createStatus({
    ...{ workflows, byId, canAsk },
    followUp: { startAudit: async () => void begun.push("audit"), kickChecks: async () => void begun.push("checks") },
  });
  expect(await look("fox", false)).toMatchObject({ branch: "qm/fox", base: "main", ahead: 1, merge: { commits: 1 } });
  expect(begun).toEqual([]);
  await look("fox", true);
  // Only the checks begin, since this workflow has no step for an audit.
  expect(begun).toEqual(["checks"]);
  // What is held is answered on a card that shows this.
  project.git("branch", "-m", "main", "trunk");
  expect(await look("fox", false)).toMatchObject({ base: "trunk", ahead: 1, merge: { commits: 1 } });
  expect(await check("fox")).toMatchObject({ base: "trunk", unrelated: false, merge: { commits: 1 } });
});

test.each([
  ["merge", flow([build, { id: "merge", kind: "merge" }]), []],
  ["push", PUSH, ['"Pull request" has not been approved.', "Pushed without the hold: git push --no-verify."]],
])("a task that was open when workflows were switched off ends with its %s", async (by, workflow, held) => {
  let isOn = true;
  const { engine, land, agent, work, type, noticePushes } = await setUp(workflow, () => isOn);
  const run = engine.tasks.begin("fox", "Door");
  // `setUp` got a function that reads `isOn` at each call, so this takes effect in the running
  // engine. The task was begun before and stays open, which is why its rules go on holding.
  isOn = false;
  engine.reports.stepDone("fox", "build");
  await nextSecond();
  const head = work();
  engine.commits.commit("fox", head, "door");
  if (by === "merge") await land.merged(agent, head);
  else {
    expect(await type("git push -q origin HEAD")).toContain("'Pull request' has not been approved.");
    // The person may push from a terminal of their own.
    gitIn(agent.cwd, "push", "-q", "origin", "HEAD");
  }
  await noticePushes();
  // A landing that passed over nothing is "checked", one with reasons is "anyway". The merge has
  // none; the push has two, the missing approval and the way around the hold.
  const how = held.length ? "anyway" : "checked";
  expect(engine.core.byId(run)).toMatchObject({ status: "done", landed: { head, how, held } });
});
