// What a step's card says, and the arrows between the cards.
import { type Edge, MarkerType } from "@xyflow/react";
import { counted } from "../../../shared/words";
import { asksYouButNever, type OFFERED, type StepKind, type WorkflowStep } from "../../../shared/workflows/definition";
import type { SkillState, SkillStates } from "../../../shared/workflows/entries";
import type { Doer } from "./stepEdit";

/** What a card calls each kind of step. */
export const KIND_LABEL: Record<StepKind, string> = {
  plan: "plan",
  work: "work",
  check: "check",
  audit: "review",
  approve: "your approval",
  pr: "pull request",
  merge: "land",
};

/** What a new step of that kind does. */
export const DOES: Record<(typeof OFFERED)[number], string> = {
  plan: "The agent plans first, and you can approve the plan",
  work: "The agent does the work, with skills: building, testing, reviewing, committing",
  pr: "The agent pushes the branch and opens a pull request",
  merge: "You land it into the base branch",
};

/**
 * A ready skill needs no words: `chipsOf` leaves `skill` off its chip.
 */
export const SKILL_WORDS: Record<SkillState, string> = {
  ready: "",
  granted: "this step grants it: not in the project's playbook",
  gone: "not in the library",
};

export const ACTOR_WORD: Record<Doer, string> = {
  agent: "agent",
  command: "command",
  reviewer: "reviewer",
  you: "you",
};

interface StepChip {
  text: string;
  /** "stop": the person has to act here; "run": it waits for their Run; "pass": it must pass. */
  tone: "warn" | "stop" | "pass" | "run" | "plain";
  /** Of a skill that agents don't simply have. */
  skill?: Exclude<SkillState, "ready">;
}

/**
 * The words for where the person comes in, or undefined if the step goes on without them. A check
 * with an approval gate gets nothing here, because `chipsOf` gives it a chip of its own.
 */
function stopOf({ kind, by, gate }: WorkflowStep): string | undefined {
  // Comes first, so work that the person finishes says so even when its gate is "approve".
  if (kind === "work" && by === "person") return "you finish it";
  // The defaults differ: a plan without a gate still stops for approval, while work and audits do
  // so only when their gate says "approve".
  const approves =
    kind === "approve" ||
    ((kind === "work" || kind === "audit") && gate === "approve") ||
    (kind === "plan" && gate !== "auto");
  if (approves) return "you approve";
  return kind === "merge" || (kind === "pr" && gate === "approve") ? "you confirm" : undefined;
}

/**
 * Lists the chips in the order in which they are written here. A check with the gate "approve" and
 * no `retries` gets "you approve", "must pass" and "2 retries", one after the other.
 */
export function chipsOf(step: WorkflowStep, states: SkillStates = {}): StepChip[] {
  const { kind, gate, retries = 2, start, optional, skippable, skills = [] } = step;
  const stop = stopOf(step);
  // A condition that doesn't hold leaves false or undefined in its place, which the filter at the
  // end takes out.
  const chips: (StepChip | false | undefined)[] = [
    asksYouButNever(step) && { text: "asks you, never stops", tone: "warn" },
    stop !== undefined && { text: stop, tone: "stop" },
    kind === "check" && gate === "approve" && { text: "you approve", tone: "stop" },
    kind === "check" && (gate === "pass" || gate === "approve") && { text: "must pass", tone: "pass" },
    kind === "check" && { text: retries === 1 ? "1 retry" : `${retries} retries`, tone: "plain" },
    start === "run" && { text: "starts when you press Run", tone: "run" },
    optional && { text: "optional", tone: "plain" },
    skippable === true && { text: "skippable", tone: "plain" },
    ...skills.map((id): StepChip => {
      // A skill without an entry counts as ready, so without `states` no chip is marked.
      const { [id]: state = "ready" } = states;
      return { text: `skill: ${id}`, tone: "plain", ...(state !== "ready" && { skill: state }) };
    }),
  ];
  return chips.filter((chip) => !!chip);
}

/**
 * `from` and `to` are indexes into the same list of steps, and `to` is the smaller one.
 */
interface StepLoop {
  from: number;
  to: number;
  kind: "retry" | "back";
}

/** From each step that can stop the work, back to the work step before it. */
function loopsOf(steps: readonly WorkflowStep[]): StepLoop[] {
  return steps.flatMap(({ kind, gate }, from): StepLoop[] => {
    // Narrower than `stopOf`: a plan without a gate or a plain merge stops for the person but gets
    // no arrow back.
    const stops = gate === "approve" || (kind === "check" && gate === "pass") || kind === "approve";
    // Only steps above are searched, so work with an approval gate points to earlier work and not
    // to itself. In plan, work, check, work, approve the last step goes back to index 3, and a
    // check that must pass goes back to 1.
    const to = steps.slice(0, from).findLastIndex((step) => step.kind === "work");
    // With no work above there is nowhere to go back to, and the arrow is left out.
    return stops && to >= 0 ? [{ from, to, kind: kind === "check" ? "retry" : "back" }] : [];
  });
}

const CHAIN = "#8a87a0";
const LOOP = { retry: "#5f9e5f", back: "#b38bff" };

/**
 * The arrowhead doesn't take the line's colour by itself, so callers pass the same colour to both.
 */
const head = (color: string) => ({ type: MarkerType.ArrowClosed, color });

/** Adds a step of that kind at that place, counted from 0. */
export type Insert = (place: number, kind: StepKind) => void;

/** With `insert` each arrow has a place to add a step. */
export const chainEdges = (ids: readonly string[], insert?: Insert): Edge[] =>
  ids.slice(1).map((target, at) => ({
    id: `c-${ids[at]}`,
    source: ids[at]!,
    target,
    sourceHandle: "bottom",
    targetHandle: "top",
    ...(insert ? { type: "insert", data: { at: at + 1, insert } } : { type: "straight" }),
    style: { stroke: CHAIN, strokeWidth: 2 },
    markerEnd: head(CHAIN),
  }));

/**
 * A step has at most one loop, so its id is enough to name the edge, and "l-" keeps that apart
 * from the "c-" of the chain. The handle names must match those on the cards, or React Flow can't
 * attach the arrow.
 */
export const loopEdges = (steps: readonly WorkflowStep[]): Edge[] =>
  loopsOf(steps).map(({ from, to, kind }) => ({
    id: `l-${steps[from]!.id}`,
    source: steps[from]!.id,
    target: steps[to]!.id,
    sourceHandle: "loop-out",
    targetHandle: "loop-in",
    type: "smoothstep",
    pathOptions: { offset: 36, borderRadius: 0 },
    style: { stroke: LOOP[kind], strokeWidth: 2, strokeDasharray: "5 4" },
    markerEnd: head(LOOP[kind]),
    label: kind === "retry" ? "retry" : "send back",
    labelStyle: {
      fill: LOOP[kind],
      fontFamily: "var(--mono)",
      fontSize: 10,
      letterSpacing: "0.05em",
      textTransform: "uppercase",
    },
    labelBgStyle: { fill: "#0c0b12" },
  }));

/**
 * `wordOf` in the run's cards uses it too, for "done after 2 failures".
 */
export const failures = (count: number): string => counted(count, "failure");
