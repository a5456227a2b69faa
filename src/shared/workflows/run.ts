// A run: one task's way through its workflow, as the log tells it.
import type { RunWorkflow } from "./definition";
import type {
  AuditFinding,
  CheckRecord,
  Elsewhere,
  ModelCost,
  PlanAnswer,
  PlanCheck,
  PlanReadback,
  RunOwner,
  StepLogEntry,
  TroubleKind,
} from "./events";

export interface Run extends RunOwner {
  id: string;
  agent: string;
  title: string;
  /** The app began it from a commit that belonged to no task. */
  auto?: true;
  workflow?: RunWorkflow;
  status: "open" | "done" | "stopped";
  startedAt: number;
  /** Only while it isn't open. */
  endedAt?: number;
  /** The first request, and one more for each that followed when the run was over. Never empty. */
  rounds: Round[];
  /** How often it was opened again after it was done. */
  reopened?: number;
  summary?: string;
  /** The numbers of the todos it is linked to. */
  todos: string[];
  audit?: RunAudit;
  troubles: RunTrouble[];
  /** The agent's question to skip steps, while it waits. */
  skipAsk?: { steps: string[]; why: string; t: number };
  /** What its agent is still to be told, with the names of skipped steps. */
  owed?: { text: string; skipped?: string }[];
  /** Work that was added while it was open; the first is item 2. */
  items: { title: string; t: number }[];
  /** What the person took into the plan afterwards. */
  additions: { text: string; t: number }[];
  /** Where its commits are, when they aren't on its agent's branch. */
  stands?: Elsewhere;
  /** The agents to whom the person handed its work. */
  heirs?: string[];
  /** The latest push or merge of its branch. */
  landed?: { t: number; head: string; how: "checked" | "anyway"; held: string[]; merged?: true };
}

export interface Round {
  n: number;
  startedAt: number;
  endedAt?: number;
  commits: RunCommit[];
  steps: StepLogEntry[];
  checks: CheckRecord[];
  plan?: RunPlan;
  /** When the person pressed Run, by step. */
  starts?: Record<string, number>;
}

export interface RunCommit {
  sha: string;
  subject: string;
  t: number;
  /** Made outside the task. */
  flagged?: true;
  /** The person committed it: they know of it. */
  byPerson?: true;
}

export interface RunPlan {
  state: "submitted" | "approved" | "changes" | "released";
  path: string;
  readback: PlanReadback;
  check?: PlanCheck;
  submittedAt: number;
  decidedAt?: number;
  /** How long the person let it wait, over all their decisions. */
  waitedMs?: number;
  sentBack?: number;
  note?: string;
  answers?: PlanAnswer[];
}

export interface AuditResult extends ModelCost {
  findings: (AuditFinding & { seen: boolean })[];
  /** How much of the diff was read. */
  files: number;
  lines: number;
  truncated: boolean;
}

type RunAudit = { head: string; t: number } & ({ state: "failed"; reason: string } | ({ state: "done" } & AuditResult));

/** A command that failed while the run was open. */
export interface RunTrouble {
  t: number;
  step?: string;
  label: TroubleKind;
  command: string;
  error: string;
}

/** What a run cost; of one that the app began from a commit nobody knows. */
export interface RunSpend {
  usd: number;
  tokens: number;
  known: boolean;
  rounds: { usd: number; tokens: number }[];
}

export const latestRound = (run: Run): Round => run.rounds.at(-1)!;

/** Oldest first. */
export const commitsOf = (run: Run | undefined): RunCommit[] => run?.rounds.flatMap(({ commits }) => commits) ?? [];

/** Whether the work of its latest round was pushed or merged; an earlier round's landing says nothing of it. */
export const hasLanded = (run: Run): boolean => !!run.landed && run.landed.t >= latestRound(run).startedAt;
