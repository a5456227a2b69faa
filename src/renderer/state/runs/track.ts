// An agent's latest run as a line of stations: where it stands, and what it waits for.
import { isLanding, type LandingKind } from "../../../shared/workflows/definition";
import type { HeldMerge } from "../../../shared/workflows/landing";
import { isOver, openLane } from "../../../shared/workflows/lanes";
import { latestRound, type Run, type RunTrouble } from "../../../shared/workflows/run";
import { endsBy, type StepCtx, type StepView, stepOn, stepStates } from "../../../shared/workflows/steps";
import { failedPush, isHeld } from "../../../shared/workflows/trouble";

export interface Station extends Pick<StepView, "id" | "name" | "kind" | "tries"> {
  /** "trouble": it was met, but not at once. */
  state: "done" | "trouble" | "skipped" | "failed" | "now" | "next";
}

export interface Track {
  run: string;
  title: string;
  workflow: string;
  /** How many rounds the run has. */
  round: number;
  stations: Station[];
  /** The place of the station that the run stands on. */
  at: number;
  /** The added work that is under way. */
  lane?: ReturnType<typeof openLane>;
  /** The refused step that the person can ask for again. */
  again?: string;
  /** A command that failed at the step it stands on. */
  trouble?: string;
  /** What the person is asked for, or what goes on without them. */
  waiting?: string;
  /** Shown only when nothing waits. */
  note?: string;
}

export interface LandingPill {
  /** "notyet": the person said so, and can open it again. */
  kind: "held" | "notyet";
  text: string;
  hint: string;
}

/** Where a merge step waits: the agent merges once it is told to. */
const LAND_ASK = "ready to land: ask the agent";

/** A run that is over has no track, nor has one without a workflow. */
export function trackOf(run: Run, ctx: StepCtx): Track | undefined {
  const { workflow } = run;
  if (!workflow || run.status === "stopped" || isOver(run, ctx)) return undefined;
  const states = stepStates(run, ctx);
  const open = stepOn(states);
  const here = open ?? states.at(-1);
  if (!here || (!open && run.status === "done")) return undefined;

  const { plan } = latestRound(run);
  const stations = states.map((step): Station => {
    const tries = step.kind === "check" ? step.tries : step.kind === "plan" ? plan?.sentBack : undefined;
    const { id, name, kind } = step;
    return { id, name, kind, ...(tries && { tries }), state: stationState(step, !!tries, step === here) };
  });
  const waiting = failedPush(run, here) ?? waitingFor(here, run.status === "done", endsBy(run));
  const trouble = here.state === "passed" ? undefined : troubleAt(run, here.id);
  const lane = openLane(run, ctx);
  return {
    run: run.id,
    title: run.title,
    workflow: workflow.name,
    round: run.rounds.length,
    stations,
    at: states.indexOf(here),
    ...(lane && { lane }),
    ...(here.state === "failed" && here.kind !== "check" && here.kind !== "audit" && { again: here.id }),
    ...(trouble && { trouble }),
    ...(waiting && { waiting }),
    ...(!waiting && here.kind === "plan" && plan?.state === "changes" && { note: "plan sent back: being revised" }),
  };
}

function stationState({ state }: StepView, tried: boolean, here: boolean): Station["state"] {
  if (state === "passed") return tried ? "trouble" : "done";
  if (state === "skipped" || state === "failed") return state;
  return here ? "now" : "next";
}

function waitingFor(here: StepView, runDone: boolean, landing: LandingKind): string | undefined {
  const { kind, state, name } = here;
  const waits = state === "waiting";
  if (here.toRun) return `press Run: ${name}`;
  if (waits && (kind === "plan" || kind === "approve" || kind === "work")) return "needs your approval";
  if (waits && kind === "check" && !here.awaiting) return "its commands need your approval";
  if (state === "failed") return kind === "check" ? "out of tries: your call" : "refused: ask again when you are ready";
  if (here.awaiting) return "needs your approval";
  if (kind === "audit" && runDone) return landing === "pr" ? "waiting for the audit" : LAND_ASK;
  if (!waits || !isLanding(kind)) return undefined;
  if (landing === "pr")
    return here.approved ? "approved: the agent pushes it" : "audit passed: the agent is told to push";
  return here.approved ? "approved: ask the agent to land" : LAND_ASK;
}

/** The newest failed command, when it is of this round and of that step. */
function troubleAt(run: Run, step: string): string | undefined {
  const last = run.troubles.at(-1);
  if (last?.step !== step || last.t < latestRound(run).startedAt) return undefined;
  // What holds a push is told for as long as it does.
  if (isHeld(last) && subjectOf(last) === "Push") return undefined;
  return isHeld(last) ? troubleWords(last) : `${troubleWords(last)}: ${last.label}`;
}

export const troubleWords = (trouble: RunTrouble, other?: string): string =>
  `${subjectOf(trouble, other)} ${isHeld(trouble) ? "held" : "failed"}`;

/** What failed, as a sentence begins. */
function subjectOf({ command, label }: RunTrouble, other = "A git command"): string {
  if (/git\s+commit/.test(command)) return "Commit";
  if (/git\s+push/.test(command)) return "Push";
  const subjects: Partial<Record<RunTrouble["label"], string>> = { tests: "Tests", build: "Build", lint: "Lint" };
  return subjects[label] ?? other;
}

export function landingPill(hold: HeldMerge | undefined): LandingPill | undefined {
  if (!hold) return undefined;
  const { merges, declined } = hold;
  const held = `${merges ? "Land" : "Push"} held`;
  if (declined)
    return { kind: "notyet", text: `${held} · not yet`, hint: `Open the held ${merges ? "merge" : "push"} again` };
  return {
    kind: "held",
    text: held,
    hint: `The ${merges ? "merge into the base branch" : "push"} is held: decide below`,
  };
}
