// Where a run's steps stand.
import type { StepKind } from "./definition";

export type StepState = "passed" | "skipped" | "failed" | "waiting" | "running" | "pending";

export interface StepCtx {
  /** Audits are asked for: the care dial isn't at economy. */
  auditOn: boolean;
  /** The workflow may run its check commands. */
  approved: boolean;
  /** A check's pass counts for this commit only. */
  head?: string;
}

export interface StepView {
  id: string;
  kind: StepKind;
  name: string;
  state: StepState;
  /** The failed tries of a check since it was last asked for. */
  tries?: number;
  /** It waits for the person's Run. */
  toRun?: true;
  /** It waits for the person's approval. */
  awaiting?: true;
  /** A landing that the person approved as the branch is now. */
  approved?: true;
  /** A landing that still needs the person's approval, reached or not. */
  gated?: true;
}

/** Work added to an open run, with its own way through the first steps. */
export interface Lane {
  /** From 2: the run's first request is item 1. */
  item: number;
  title: string;
  at: number;
  /** The last step of the main line that had begun by then. */
  fork?: string;
  /** The first step that all the work shares. */
  join?: string;
  steps: StepView[];
}

/** The step that follows, as an agent is told of it. */
export interface NextStep {
  id: string;
  name: string;
  optional: boolean;
  /** It starts only on the person's Run. */
  start: boolean;
  by?: "person";
  brief?: string;
}
