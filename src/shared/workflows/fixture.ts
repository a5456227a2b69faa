// Runs for tests and pictures, folded from events as the run log's.
import { type RunWorkflow, toRunWorkflow, type WorkflowStep } from "./definition";
import type { PlanReadback, RunEvent } from "./events";
import { createFold } from "./fold";
import type { Run } from "./run";

/**
 * An event without the run, round and time that `runOf` fills in; its fields are unchecked, as the
 * cast there accepts anything.
 */
export type Told = { k: RunEvent["k"]; [field: string]: unknown };

export const flow = (...steps: WorkflowStep[]): RunWorkflow =>
  toRunWorkflow({ version: 1, id: "flow", name: "Flow", steps });

/** The run after these events, which came one after the other. */
export function runOf(
  workflow: RunWorkflow | undefined,
  events: Told[],
  begun: { run?: string; [field: string]: unknown } = {},
): Run {
  const fold = createFold();
  const begin = { k: "begin", agent: "ann", name: "ann", project: "/p", title: "Door", workflow, ...begun };
  // Times count up from 1: the begin event gets 1, the first of `events` 2. An event's own fields
  // come last and win, so one for a second round must bring `round: 2`.
  for (const [t, event] of [begin, ...events].entries())
    fold.add({ run: begun.run ?? "r", round: 1, t: t + 1, ...event } as RunEvent);
  // A drop event takes the run out of the fold, and this would then be undefined.
  return fold.all()[0]!;
}

/**
 * The goal isn't empty because `planOf` passes over plans without one.
 */
const nothing: PlanReadback = { goal: "g", assumptions: [], outOfScope: [], questions: [] };
export const submitted = (readback = nothing): Told => ({ k: "plan", state: "submitted", path: "plan.md", readback });
export const step = (id: string, state = "done", more: object = {}): Told => ({ k: "step", step: id, state, ...more });
