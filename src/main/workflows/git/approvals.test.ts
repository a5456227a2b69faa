// For which work the person's word on a push is good.
import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test, vi } from "vitest";
import { alongWith } from "../../../shared/workflows/along";
import { gitIn } from "../../git/fixture";
import { createGitRequests } from "../../git/requests";
import { flow } from "../fixture";
import { noteOwnCommit } from "./commitLog";
import { agentWithGit } from "./fixture";
import { createGoAhead } from "./goAhead";

// Each command runs several programs.
vi.setConfig({ testTimeout: 240_000 });

/**
 * The second step starts on Run, so a push needs the person's word even after the work is done.
 */
const PUSH = flow([
  { id: "build", kind: "work", name: "Build" },
  { id: "pr", kind: "pr", name: "Pull request", start: "run" },
]);
/**
 * One word serves as file name, content and subject. Each call appends a line, so there is
 * something to commit even when the file exists.
 */
const commit = (what = "door") => `echo ${what} >> ${what}.ts && git add ${what}.ts && git commit -qm ${what}`;
/**
 * Git stamps commits in whole seconds; after 1.1 of them the next commit is sure to have a later
 * stamp.
 */
const nextSecond = () => new Promise((resolve) => setTimeout(resolve, 1_100));

/**
 * Joins a real go-ahead to the fixture's engine and keeps what it says to the agent. A test calls
 * built() for a task with one finished commit, then run() with the id that it returns.
 */
async function pushing(inPlace = false) {
  const made = await agentWithGit({ workflow: PUSH, inPlace });
  const { engine, agent, attachCommits, byId } = made;
  const said: string[] = [];
  const { askForPr } = createGoAhead({
    ...{ workflows: engine, byId, attachCommits },
    itemsOf: () => [],
    say: (_, text) => void said.push(text),
  });
  const { mine, ctx, byId: runOf } = engine.core;
  /** They press Run on what a card shows them by then; gives what the agent is told. */
  async function run(task: string): Promise<string | undefined> {
    const read = () => alongWith(runOf(task)!, "pr", mine("fox"), ctx).read;
    // Taken before git is read again: if attaching commits changed it, the approval below would be
    // for something other than what the card showed.
    const shown = read();
    await attachCommits(agent);
    expect(read()).toBe(shown);
    engine.decisions.approveStep(task, "pr", "approved");
    await askForPr("fox");
    // Emptying the list keeps an earlier message from passing for this one's; it gives undefined
    // if nothing was said.
    return said.splice(0).at(-1);
  }
  // The task begins before the commit and the commit is attached before the step is done, so the
  // work is the task's by the time the push is asked for.
  async function built(title: string): Promise<string> {
    const task = engine.tasks.begin("fox", title);
    expect(await made.type(commit(title))).toBe("");
    await attachCommits(agent);
    engine.reports.stepDone("fox");
    await nextSecond();
    return task;
  }
  return { ...made, run, built };
}

test("a branch that was renamed goes out by its new name", async () => {
  const { engine, agent, type, run, built, origin, head } = await pushing();
  const task = await built("door");
  // A mere checkout says nothing of where the work lies.
  expect(await type("git checkout -q -b idea && git checkout -q qm/fox && git branch -D idea")).toBe("");
  expect(agent.branch).toBe("qm/fox");
  // Only the name changes, not the commits. By the time run() has attached them, the agent's
  // record has the new name, and the approval speaks of that one.
  expect(await type("git branch -m feature")).toBe("");
  expect(await run(task)).toContain("approved the push of feature (");
  expect(agent.branch).toBe("feature");
  expect(await type("git push -q origin feature")).toBe("");
  expect([gitIn(origin, "rev-parse", "feature").trim(), engine.core.byId(task)?.landed?.how]).toEqual([
    head(),
    "checked",
  ]);
});

test("in the project's own folder one Run is enough, for later tasks as well", async () => {
  const { type, run, built } = await pushing(true);
  // The second round starts with "door" already pushed, so its Run has to cover "window" on the
  // same branch.
  for (const title of ["door", "window"]) {
    const task = await built(title);
    expect(await run(task), title).toContain("approved the push of main (");
    expect(await type("git push -q origin main"), title).toBe("");
  }
});

/** The person commits in the Code tab. */
async function personCommits({ agent, engine }: Awaited<ReturnType<typeof agentWithGit>>, message: string) {
  // Only `committed` does real work here: it notes the commit as the person's own, which is what
  // lets it go out later.
  const handlers = createGitRequests({
    agent: () => agent,
    setBase() {},
    merged: async () => {},
    committed: (found, made) => noteOwnCommit(engine, found, made),
    identityFor: async () => ({}),
    listFolderFiles: async () => [],
  });
  writeFileSync(join(agent.cwd, message), "1\n");
  await handlers["code:commit"]!({ id: "window" }, agent.id, message);
}

test.each([
  ["a worktree", false],
  ["the project's own folder", true],
])("what the person committed themselves, in %s, goes out on their Run", async (_, inPlace) => {
  const made = await pushing(inPlace);
  const { type, run, built, head } = made;
  const task = await built("door");
  // The page may not have heard of it yet.
  await personCommits(made, "Theirs");
  // The message names the newest commit, so the Run covers the person's commit on top of the
  // agent's.
  expect(await run(task)).toContain(head().slice(0, 7));
  // This one comes after the Run and still needs no second one, since it is noted as the person's.
  await personCommits(made, "Theirs again");
  expect(await type("git push -q origin HEAD")).toBe("");
});

test("what the agent makes of the person's commit right away isn't taken for theirs", async () => {
  const made = await pushing();
  const { type, run, built, project, agent } = made;
  await run(await built("door"));
  const hook = join(project.dir, ".git/hooks/post-commit");
  const amends = "echo 3 > door.ts; git commit -q --amend --no-edit door.ts";
  // The hook deletes itself first, because its own amend would call it again without end. Git may
  // point GIT_INDEX_FILE at an index of its own during a commit; the amend has to use the folder's
  // usual one.
  writeFileSync(hook, `#!/bin/sh\nrm "$0"\nunset GIT_INDEX_FILE\n${amends}\n`, { mode: 0o755 });
  await personCommits(made, "Theirs");
  // The subject is still the person's, but door.ts is now in the commit, so it is no longer the
  // one that they made.
  expect(gitIn(agent.cwd, "show", "--format=%s", "--name-only").trim()).toBe("Theirs\n\nTheirs\ndoor.ts");
  expect(await type("git push -q origin HEAD")).toContain("'Pull request' has not been approved.");
});
