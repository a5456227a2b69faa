// A workflow: the steps that an agent's task goes through, as files hold them and as a task keeps its copy.

export const STEP_KINDS = ["plan", "work", "check", "audit", "approve", "pr", "merge"] as const;
export type StepKind = (typeof STEP_KINDS)[number];
type GateRule = "auto" | "pass" | "approve";

export interface WorkflowStep {
  id: string;
  kind: StepKind;
  name?: string;
  /** Where the step stops. */
  gate?: GateRule;
  /** What the agent is told the step is for. */
  brief?: string;
  /** "run": nothing of it starts before the person presses Run. */
  start?: "auto" | "run";
  /** The agent may leave it out, saying why. */
  optional?: boolean;
  /** The person may skip it; one that starts on Run can be skipped unless this says no. */
  skippable?: boolean;
  /** "person": the agent does it, and the person has the last word. */
  by?: "agent" | "person";
  /** The words on the person's buttons for that. */
  confirm?: string;
  reject?: string;
  /** Library skills to read for it. */
  skills?: string[];
  /** A check's command, and how often a failed one goes back to the agent. */
  run?: string;
  retries?: number;
  /** Whom an audit asks. */
  model?: string;
}

export interface WorkflowDef {
  version: 1;
  id: string;
  name: string;
  /** For which tasks it is, in a sentence that agents read. */
  when?: string;
  steps: WorkflowStep[];
}

export type Scope = "built-in" | "global" | "project";

/** A task's own copy of its workflow: later changes of the file don't touch it. */
export interface RunWorkflow {
  id: string;
  name: string;
  /** Of the file it came from; the built-in one has none. */
  hash?: string;
  scope?: Exclude<Scope, "built-in">;
  /** The one that the task should have followed, and why it couldn't. */
  missing?: { id: string; why: string };
  steps: RunStep[];
}

export type RunStep = WorkflowStep & { name: string };

const KIND_NAME: Record<StepKind, string> = {
  plan: "Plan",
  work: "Build",
  check: "Check",
  audit: "Audit",
  approve: "Your approval",
  pr: "Pull request",
  merge: "Land",
};

/** The gates that each kind of step can have. */
export const GATES: Record<StepKind, readonly GateRule[]> = {
  plan: ["auto", "approve"],
  work: ["auto", "approve"],
  check: ["auto", "pass", "approve"],
  audit: ["auto", "approve"],
  approve: ["approve"],
  pr: ["auto", "approve"],
  merge: ["auto", "approve"],
};

/** The kinds that a new step can take: testing and reviewing are work, and any step can wait for the person. */
export const OFFERED = ["plan", "work", "pr", "merge"] as const satisfies readonly StepKind[];

/** The most steps that a workflow has. */
export const STEPS_MAX = 12;

// The kinds on which a field may stand.
export const START_KINDS: readonly StepKind[] = ["plan", "work", "check", "audit", "pr"];
export const OPTIONAL_KINDS: readonly StepKind[] = ["work", "check", "audit", "approve"];
export const SKIPPABLE_KINDS: readonly StepKind[] = ["work", "check", "audit", "approve", "pr"];
export const SKILL_KINDS: readonly StepKind[] = ["plan", "work", "pr"];

export const STANDARD: WorkflowDef = {
  version: 1,
  id: "standard",
  name: "Standard",
  when: "The fallback, for work that none of this project's other workflows describes.",
  steps: [
    { id: "plan", kind: "plan" },
    { id: "build", kind: "work", name: "Build" },
    {
      id: "review",
      kind: "work",
      name: "Review",
      brief: "Read your own branch against the plan and report what you found. Fix what is wrong before the next step.",
    },
    { id: "pr", kind: "pr", name: "Pull request", start: "run" },
  ],
};

/** Lowercase letters and digits in groups joined by single dashes, as in "standard" or "none". */
export function isWorkflowId(value: unknown, max = WORKFLOW_ID_MAX): value is string {
  return typeof value === "string" && value.length <= max && /^[a-z0-9]+(?:-[a-z0-9]+)*$/.test(value);
}

export const WORKFLOW_ID_MAX = 40;
export const STEP_ID_MAX = 30;
export const BRIEF_MAX = 600;

/** The id with that ending, cut where the two would be too long: a valid one again. */
export const endedId = (id: string, end: string, max: number): string =>
  id.slice(0, max - end.length).replace(/-$/, "") + end;

export const stepName = (step: Pick<WorkflowStep, "name" | "kind">): string => step.name ?? KIND_NAME[step.kind];

/** It holds the push or the merge of the agent's branch. */
export const isLanding = (kind: StepKind): kind is LandingKind => kind === "pr" || kind === "merge";

const asksPerson = ({ kind, start, gate }: RunStep) =>
  kind !== "plan" && (start === "run" || gate === "approve" || kind === "approve" || isLanding(kind));

/** The steps that work added to a task goes through by itself: those before the first that asks the person. */
export function laneSteps({ steps }: Pick<RunWorkflow, "steps">): RunStep[] {
  const join = steps.findIndex(asksPerson);
  return join < 0 ? steps : steps.slice(0, join);
}

/** How work leaves its branch: by a push, or into its base. */
export type LandingKind = "pr" | "merge";

/** Whether the task ends with a pushed branch or a merged one; undefined when its workflow says nothing of that. */
export function landingKind(workflow: Pick<WorkflowDef, "steps"> | undefined): LandingKind | undefined {
  return workflow?.steps.map((step) => step.kind).find(isLanding);
}

export function isSkippable({ kind, skippable, start }: WorkflowStep): boolean {
  return SKIPPABLE_KINDS.includes(kind) && (skippable ?? start === "run");
}

export function toRunWorkflow(workflow: WorkflowDef, hash?: string, scope?: RunWorkflow["scope"]): RunWorkflow {
  return {
    id: workflow.id,
    name: workflow.name,
    ...(hash && { hash }),
    ...(scope && { scope }),
    steps: workflow.steps.map((step) => ({ ...step, name: stepName(step) })),
  };
}

/** The skills that the steps name, each once, in the order first named. */
export const namedSkills = (workflow: Pick<WorkflowDef, "steps"> | undefined): string[] => [
  ...new Set(workflow?.steps.flatMap((step) => step.skills ?? [])),
];

const ASKS =
  /\b(?:approve|approval|verdict|send (?:it )?back)\b|\b(?:you|the person|they) (?:try|tries|tests?|checks?|reviews?)\b/i;

/** Its brief asks the person for a decision, but nothing ever stops for one. */
export const asksYouButNever = ({ kind, by, gate, start, brief }: WorkflowStep): boolean =>
  kind === "work" && by !== "person" && gate !== "approve" && start !== "run" && ASKS.test(brief ?? "");
