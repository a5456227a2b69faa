// What stands between the head of an agent's branch and its landing.
import type { AuditResult } from "./run";
import type { StepState } from "./steps";

export type AuditState =
  | { state: "off"; reason: "gate" | "workflow" | "economy" | "no-model" | "no-plan" }
  | { state: "running"; since: number }
  | { state: "not-run" }
  | { state: "failed"; reason: string }
  | ({ state: "done"; t: number } & AuditResult);

export interface MergeCheck {
  run: { id: string; title: string };
  /** The run ends with a pushed branch. */
  land?: "pr";
  plan: "approved" | "released" | "waiting" | "changes" | "none" | "not-needed";
  planned: { goal: string; outOfScope: string[] } | null;
  commits: number;
  /** Those made outside the task. */
  flagged: number;
  audit: AuditState;
  /** The person set the review aside. */
  asideAudit: boolean;
  checks: { id: string; name: string; run: string; state: StepState; tries?: number; ms?: number; tail?: string }[];
  /** What holds the landing, and what the person should know besides: sentences. */
  blocking: string[];
  notes: string[];
}

/** A push or a merge that git held back until the person decides. */
export interface HeldMerge {
  agentId: string;
  head: string;
  held: string[];
  /** The person said not yet. */
  declined: boolean;
}
