// For which work the person's word on a push is good.
import { expect, test, vi } from "vitest";
import { alongWith } from "../../../shared/workflows/along";
import { gitIn } from "../../git/fixture";
import { flow } from "../fixture";
import { noteOwnCommit } from "./commitLog";
import { agentWithGit } from "./fixture";
import { createGoAhead } from "./goAhead";

// Each command runs several programs.
vi.setConfig({ testTimeout: 240_000 });

const PUSH = flow([
  { id: "build", kind: "work", name: "Build" },
  { id: "pr", kind: "pr", name: "Pull request", start: "run" },
]);
const commit = (what = "door") => `echo ${what} >> ${what}.ts && git add ${what}.ts && git commit -qm ${what}`;
const nextSecond = () => new Promise((resolve) => setTimeout(resolve, 1_100));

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
    const shown = read();
    await attachCommits(agent);
    expect(read()).toBe(shown);
    engine.decisions.approveStep(task, "pr", "approved");
    await askForPr("fox");
    return said.splice(0).at(-1);
  }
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
  for (const title of ["door", "window"]) {
    const task = await built(title);
    expect(await run(task), title).toContain("approved the push of main (");
    expect(await type("git push -q origin main"), title).toBe("");
  }
});

test.each([
  ["a worktree", false],
  ["the project's own folder", true],
])("what the person committed themselves, in %s, goes out on their Run", async (_, inPlace) => {
  const { engine, agent, type, run, built, head } = await pushing(inPlace);
  const task = await built("door");
  // "Commit all"; the page may not have heard of it yet.
  gitIn(agent.cwd, "commit", "-q", "--allow-empty", "-m", "Theirs");
  await noteOwnCommit(engine, agent);
  expect(await run(task)).toContain(head().slice(0, 7));
  gitIn(agent.cwd, "commit", "-q", "--allow-empty", "-m", "Theirs again");
  await noteOwnCommit(engine, agent);
  expect(await type("git push -q origin HEAD")).toBe("");
});
