// An engine for tests: over a log of its own, with a clock that stands still until it is told to go on.
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { onTestFinished } from "vitest";
import { type RunWorkflow, STANDARD, toRunWorkflow, type WorkflowStep } from "../../shared/workflows/definition";
import type { StepView } from "../../shared/workflows/steps";
import type { WorkflowsDeps } from "./core";
import { createWorkflows, type Workflows } from "./engine";
import { createHeldMerges } from "./heldMerges";
import { createPersonAnswers, type PersonAnswersDeps } from "./personAnswers";

export function tempFolder(): string {
  const folder = mkdtempSync(join(tmpdir(), "qm-workflows-"));
  // Vitest takes this hook only while a test runs, so `tempFolder` can't be called at the top
  // level of a test file. `force` lets the removal pass when the test has moved or deleted the
  // folder itself.
  onTestFinished(() => rmSync(folder, { recursive: true, force: true }));
  return folder;
}

/**
 * `more` is spread last and so wins over what `toRunWorkflow` set, as when a test gives its own
 * `scope` and `hash`.
 */
export const flow = (steps: WorkflowStep[], more: Partial<RunWorkflow> = {}): RunWorkflow => ({
  ...toRunWorkflow({ version: 1, id: "flow", name: "Flow", steps }),
  ...more,
});

/** "plan passed, build running" */
export const standing = (states: readonly StepView[]): string =>
  states
    .map(({ id, state, toRun, awaiting, approved }) =>
      [id, state, toRun && "toRun", awaiting && "awaiting", approved && "approved"].filter(Boolean).join(" "),
    )
    .join(", ");

export function testEngine(given: Partial<WorkflowsDeps> & { workflow?: RunWorkflow; file?: string } = {}) {
  // The defaults are worked out only when needed: with a `file` given, no folder is made. What is
  // left in `deps` overrides the defaults below, even by an explicit `undefined`, so leave a key
  // out to keep its default.
  const { workflow = toRunWorkflow(STANDARD), file = join(tempFolder(), "runs.jsonl"), ...deps } = given;
  // Handed back to the test, which can set `now` forward to let time pass. The first reading is
  // 1_000_001, as each one adds a millisecond before it answers.
  const clock = { now: 1_000_000 };
  const ids = [1, 2, 3, 4, 5, 6, 7, 8, 9];
  const engine = createWorkflows(file, {
    approved: () => true,
    cwd: () => "/work",
    // Pays no heed to which workflow was asked for, so a request for another id falls back to this
    // one.
    pick: () => workflow,
    enabled: () => true,
    noWorkflow: () => false,
    since: () => 0,
    dial: () => "balanced",
    canAsk: async () => true,
    run: async () => ({ exit: 0, timedOut: false, tail: "", ms: 1 }),
    ask: async () => ({ text: "" }),
    // Two things never happen at the same moment.
    now() {
      clock.now += 1;
      return clock.now;
    },
    // Ids come in the order of the runs, `run1` to `run9`, and each engine begins again at `run1`.
    newId: () => `run${ids.shift()}`,
    todoOf: () => undefined,
    letGo: () => {},
    who: (id) => ({ name: id, project: "/project" }),
    letLand: new Map(),
    changed: () => {},
    ...deps,
  });
  return { engine, clock, file };
}

/** What the person answers, where neither windows nor agents hear of it. */
export const testAnswers = (workflows: Workflows, given: Partial<PersonAnswersDeps> = {}) =>
  createPersonAnswers({
    ...{ workflows, held: createHeldMerges() },
    push() {},
    wake() {},
    askForPr: async () => {},
    ...given,
  });

/**
 * A plan with its sections filled in and no open questions, so that submitting it yields a count
 * of 0 questions.
 */
export const PLAN = `## Goal
Mend the door.
## Assumptions
- [given] It is broken.
## Out of scope
none
## Open questions
none
`;
