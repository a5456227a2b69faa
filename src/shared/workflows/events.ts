// The run log: everything that ever happened to a task, one event a line. What a run is follows from it alone.
import { isRecord } from "../clean";
import type { RunWorkflow } from "./definition";

type StepLogState = "done" | "skipped" | "declined" | "approved" | "changes" | "reopen" | "rerun";

/** "base": its agent took them there by itself. "away": nowhere that they could go out from. */
export type Elsewhere = "base" | "away";

export interface StepLogEntry {
  step: string;
  state: StepLogState;
  t: number;
  note?: string;
  /** Logged by the app when the task finished. */
  implicit?: true;
  /** The person marked it done. */
  byPerson?: true;
  /** The number of the added work it is about, from 2; absent for the task's own steps. */
  item?: number;
}

export interface CheckRecord {
  step: string;
  t: number;
  /** The commit that was checked. */
  head: string;
  attempt: number;
  ok: boolean;
  exit: number | null;
  timedOut: boolean;
  ms: number;
  /** The end of what it printed. */
  tail: string;
}

export interface PlanQuestion {
  text: string;
  options: string[];
  /** A model found it missing in the plan. */
  source?: "check";
}

export interface PlanReadback {
  goal: string;
  assumptions: { kind: "given" | "guessed"; text: string }[];
  outOfScope: string[];
  questions: PlanQuestion[];
}

export interface PlanAnswer {
  question: string;
  answer: string;
}

export type AuditFindingKind = "out-of-scope" | "goal-unmet" | "guess-wrong";

export interface AuditFinding {
  kind: AuditFindingKind;
  text: string;
  file?: string;
  files?: string[];
}

/** What a question to a model cost, as far as its program says. */
export interface ModelCost {
  cost?: number;
  tokens?: number;
  model?: string;
}

/** How a model's look at the plan went: the questions it added, or why there are none. */
export type PlanCheck = ({ added: number } & ModelCost) | { failed: string };

export type TroubleKind = "hook" | "identity" | "permission" | "network" | "other" | "tests" | "build" | "lint";

/** Who the agent of a run is, as it was when the run began. */
export interface RunOwner {
  name: string;
  project: string;
  /** Of a subagent: the ids of the agents that it works for, its parent first. */
  above?: string[];
}

type Event<K extends string, Fields = unknown> = { k: K; t: number; run: string } & Fields;
/** About one round of the run. */
type InRound<K extends string, Fields = unknown> = Event<K, { round: number } & Fields>;

export type RunEvent =
  | Event<"begin", RunOwner & { agent: string; title: string; workflow?: RunWorkflow; auto?: true }>
  | Event<"round">
  | Event<"workflow", { workflow: RunWorkflow }>
  | Event<"todo", { todo: string }>
  | Event<"done", { summary?: string }>
  | Event<"reopen">
  | Event<"stop">
  | Event<"drop">
  | Event<"item", { title: string }>
  | InRound<"plan", { state: "submitted"; path: string; readback: PlanReadback; check?: PlanCheck }>
  | InRound<"plan", { state: "approved" | "changes" | "released"; note?: string; answers?: PlanAnswer[] }>
  | InRound<"step", Omit<StepLogEntry, "t">>
  | InRound<"start", { step: string }>
  | InRound<"check", Omit<CheckRecord, "t">>
  /** Its time is the commit's own; `made` is when its work was first committed, which copies of it keep. */
  | InRound<"commit", { sha: string; subject: string; flagged?: true; made?: number; byPerson?: true }>
  /** Where its commits are, as long as it hasn't landed. */
  | Event<"stands", { at: "branch" | Elsewhere }>
  /** The person handed its work to that agent. */
  | Event<"handed", { to: string }>
  | Event<"audit", { head: string; state: "failed"; reason: string }>
  | Event<
      "audit",
      {
        head: string;
        state: "done";
        findings: AuditFinding[];
        files: number;
        lines: number;
        truncated: boolean;
      } & ModelCost
    >
  | Event<"seen", { head: string; which: number[] }>
  | Event<"scope", { text: string }>
  /** `merged`: by a merge, where its workflow ends with a push. */
  | Event<"merge", { head: string; how: "checked" | "anyway"; held: string[]; merged?: true }>
  | InRound<"skipask", { steps: string[]; why: string }>
  | InRound<"skipans", { state: "approved" | "declined" }>
  /** What its agent is still to be told of a decision; of a step that the person skipped, its name and their words. */
  | Event<"owed", { text: string; skipped?: string }>
  | Event<"told">
  | Event<"trouble", { step?: string; label: TroubleKind; command: string; error: string }>;

const KINDS: readonly unknown[] = [
  ...["begin", "round", "workflow", "todo", "done", "reopen", "stop", "drop", "item", "plan", "step", "start", "owed"],
  ...["told", "check", "commit", "stands", "handed", "audit", "seen", "scope", "merge", "skipask", "skipans"],
  "trouble",
];

/** The event that a line of the log holds; undefined for anything else. */
export function runEvent(line: unknown): RunEvent | undefined {
  if (!isRecord(line) || !KINDS.includes(line.k) || !Number.isFinite(line.t)) return undefined;
  const event = line as RunEvent;
  return isWhole(event) ? event : undefined;
}

/** Whoever reads a run goes through these; a line without them was not written by this app. */
function isWhole(event: RunEvent): boolean {
  switch (event.k) {
    case "begin":
      return (!event.workflow || Array.isArray(event.workflow.steps)) && (!event.above || Array.isArray(event.above));
    case "workflow":
      return Array.isArray(event.workflow?.steps);
    case "plan":
      return event.state !== "submitted" || Array.isArray(event.readback?.questions);
    case "audit":
      return event.state !== "done" || Array.isArray(event.findings);
    case "seen":
      return Array.isArray(event.which);
    case "merge":
      return Array.isArray(event.held);
    case "skipask":
      return Array.isArray(event.steps);
    default:
      return true;
  }
}
