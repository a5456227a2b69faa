// An agent's Workflow tab: its latest task as a chart or a rail, and its week.

import { watchWaits } from "../../../src/renderer/state/waits";
import { workflows } from "../../../src/renderer/workflows/entry";
import { WorkflowTab } from "../../../src/renderer/workflows/tab/WorkflowTab";
import { STANDARD, toRunWorkflow } from "../../../src/shared/workflows/definition";
import { runOf, step, submitted, type Told } from "../../../src/shared/workflows/fixture";
import type { Run } from "../../../src/shared/workflows/run";
import { FOLDER, waitsIn } from "../crew";
import type { Scene } from "../stage";

/**
 * Gives "build" a brief with bold, italic and code marks. Only that step is copied and changed;
 * `STANDARD` stays as it is for others who import it.
 */
const standard = toRunWorkflow({
  ...STANDARD,
  steps: STANDARD.steps.map((one) =>
    one.id === "build"
      ? { ...one, brief: "**Tests first.** Use `npm test` and mend `cart_total` *before* you go on." }
      : one,
  ),
});
/**
 * A plan that has been handed in but not approved. `asks` uses it alone, so its run stops at the
 * question; the others add the approval through `planned`.
 */
const plan = submitted({ goal: "Pay with one or two cards", assumptions: [], outOfScope: [], questions: [] });
const planned: Told[] = [plan, { k: "plan", state: "approved" }];
const failed: Told = {
  k: "trouble",
  step: "build",
  label: "tests",
  command: "npm test",
  error:
    "Exit code 1\n\n> shop@2.1.0 test\n> vitest run\n\n RUN  v4.1\nFAIL cart/total.test.ts > rounds once\nTests 1 failed",
};

/**
 * The run is worked out from its events, and then its start is moved to now, whatever time the
 * fixture gave it, so it counts as part of the current week. The end is moved only if there is
 * one; setting it always would make an open run look finished.
 */
const task = (run: string, title: string, events: Told[]): Run => {
  const one = runOf(standard, events, { run, agent: "agent-0", name: "ann", project: FOLDER, title });
  const now = Date.now();
  return { ...one, startedAt: now, ...(one.endedAt && { endedAt: now }) };
};

/**
 * The same runs feed both the summary and the waits, so what the tab shows and what it says is
 * waiting agree.
 */
const scene = (runs: Run[], press?: string): Scene => ({
  answers: {
    "workflows:summary": () => ({ version: "1", runs, open: 1, spend: {}, unapproved: [], letOut: [] }),
    "landing:holds": () => [],
    "workflows:stale": () => [],
    "agents:waits": () => waitsIn(runs),
  },
  // Half of the window, at most 620 px: 500 in a window of 1000, and 620 in one of 1400.
  view: () => (
    <main style={{ display: "flex", width: Math.min(innerWidth / 2, 620), height: "100%" }}>
      <WorkflowTab agentId="agent-0" agentName="ann" folder={FOLDER} />
    </main>
  ),
  // The tab stands here without the app around it, so the scene itself starts the workflows and
  // the watch on waits. The buttons are looked up after 800 ms, and without `press` none is
  // touched.
  async play() {
    workflows.start!();
    watchWaits();
    await new Promise((resolve) => setTimeout(resolve, 800));
    const buttons = [...document.querySelectorAll<HTMLElement>(".seg button")];
    if (press) buttons.find(({ textContent }) => textContent === press)?.click();
  },
});

const past = task("r1", "Round the total once", [
  ...planned,
  step("build"),
  step("review"),
  { k: "merge", head: "a1", how: "checked", held: [] },
  { k: "done" },
]);
/**
 * The failed test comes before the step is done, so the run has trouble behind it and not in
 * front. "Refunds" is added last.
 */
const built = task("r2", "Gift cards at checkout", [
  ...planned,
  failed,
  step("build"),
  { k: "item", title: "Refunds" },
]);

/**
 * The second commit is marked as a person's, so both kinds stand side by side.
 */
const committed: Told[] = [
  { k: "commit", sha: "a1", subject: "Take gift cards" },
  { k: "commit", sha: "a2", subject: "Mind the tax", byPerson: true },
];

/**
 * `flow` and `rail` hold the same runs and differ only in the button pressed.
 */
export const scenes: Record<string, Scene> = {
  flow: scene([past, built]),
  asks: scene([past, task("r3", "Gift cards at checkout", [plan])]),
  push: scene([task("r4", "Gift cards at checkout", [...planned, ...committed, step("build"), step("review")])]),
  rail: scene([past, built], "Rail"),
  none: scene([]),
};
