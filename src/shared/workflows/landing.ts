// What stands between the head of an agent's branch and its landing.
import type { FinishReadiness } from "../code";
import type { LandingKind } from "./definition";
import type { PlanReadback } from "./events";
import type { AuditResult, Run } from "./run";
import type { StepState } from "./steps";

export type AuditState =
  | { state: "off"; reason: "gate" | "workflow" | "economy" | "no-model" | "no-plan" }
  | { state: "running"; since: number }
  | { state: "not-run" }
  | { state: "failed"; reason: string }
  | ({ state: "done"; head: string; t: number } & AuditResult);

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

/** What the task of an agent's branch says to its landing; null when nothing could hold it. */
export interface BranchCheck extends Pick<FinishReadiness, "unrelated"> {
  branch: string;
  base: string;
  merge: MergeCheck | null;
}

/** The same with how the branch stands, for which all files are looked at. */
export interface FinishStatus extends BranchCheck, FinishReadiness {}

/** How the person lands a branch. */
export interface FinishOptions {
  /** Whatever still holds it. */
  anyway?: boolean;
  squash?: boolean;
  /** The squashed commit's. */
  message?: string;
  /** The agent goes once its work has landed. */
  cleanup?: boolean;
}

/** A push or a merge that git held back until the person decides. */
export interface HeldMerge {
  agentId: string;
  head: string;
  held: string[];
  /** The person said not yet. */
  declined: boolean;
  /** When the person was asked. */
  since: number;
  /** It was to go into the base; otherwise out, by a push. */
  merges?: true;
  /** The newest commits of other tasks that were to go along; `head` is one of them where nothing of the agent's own was. */
  also?: string[];
}

/** The person's word that these commits may land although something holds them. */
export interface LetLand {
  heads: readonly string[];
  at: number;
  /** In that way only, when one is named. */
  by?: LandingKind;
}

export const heldBy = ({ merges }: HeldMerge): LandingKind => (merges ? "merge" : "pr");

/** Nothing is to be waited for from the review. */
export const auditSettled = (audit: AuditState): boolean =>
  audit.state === "done" || (audit.state === "off" && audit.reason === "workflow");

/** What the agent said it would do: of its latest plan that has a goal. */
export const planOf = (run: Run): PlanReadback | undefined =>
  run.rounds.findLast(({ plan }) => plan?.readback.goal)?.plan?.readback;

/** All that holds the landing, with a review that hasn't answered. */
export function holdsOf({ blocking, audit, asideAudit }: MergeCheck): string[] {
  if (asideAudit) return blocking;
  if (audit.state === "not-run") return [...blocking, "The review has not run for this branch yet."];
  if (audit.state === "running") return [...blocking, "The review is still running."];
  return blocking;
}
