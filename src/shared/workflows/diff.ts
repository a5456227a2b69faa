// What differs between two versions of a workflow, step by step. Steps are matched by their ids.
import { counted } from "../words";
import { type CommandChange, checkCommands, commandDiff } from "./commands";
import { type StepKind, stepName, type WorkflowDef, type WorkflowStep } from "./definition";

interface DiffStep {
  id: string;
  name: string;
  kind: StepKind;
}

export interface WorkflowDiff {
  /** Nothing is saved under this id. */
  isNew: boolean;
  /** Something is saved, and nothing differs from it. */
  same: boolean;
  name?: { from: string; to: string };
  /** The sentence about when it fits reads differently. */
  when?: true;
  /** `after` names the step before it. */
  added: (DiffStep & { after?: string })[];
  removed: DiffStep[];
  /** `fields` has a text for each field. */
  changed: { id: string; name: string; fields: string[] }[];
  /** The steps that both have stand in another order. */
  reordered: boolean;
  unchanged: string[];
  commands: CommandChange[];
}

/** All that a step has besides its id. */
export const STEP_FIELDS = [
  ...["kind", "name", "gate", "brief", "start", "optional", "skippable"],
  ...["by", "confirm", "reject", "skills", "run", "retries", "model"],
] as (keyof WorkflowStep)[];
const LONG = 60;

export function workflowDiff(saved: WorkflowDef | undefined, proposed: WorkflowDef): WorkflowDiff {
  const before = new Map(saved?.steps.map((step) => [step.id, step]));
  const after = new Set(proposed.steps.map(({ id }) => id));
  const diff: WorkflowDiff = {
    isNew: !saved,
    same: false,
    added: [],
    removed: [...before.values()].filter(({ id }) => !after.has(id)).map(short),
    changed: [],
    reordered: false,
    unchanged: [],
    commands: commandDiff(saved ? checkCommands(saved) : [], checkCommands(proposed)),
  };
  for (const [at, step] of proposed.steps.entries()) {
    const was = before.get(step.id);
    const previous = proposed.steps[at - 1];
    if (!was) {
      diff.added.push({ ...short(step), ...(previous && { after: stepName(previous) }) });
      continue;
    }
    const fields = fieldChanges(was, step);
    if (fields.length > 0) diff.changed.push({ id: step.id, name: stepName(was), fields });
    else diff.unchanged.push(stepName(step));
  }
  if (!saved) return diff;

  const kept = [...before.keys()].filter((id) => after.has(id));
  const now = [...after].filter((id) => before.has(id));
  diff.reordered = kept.some((id, at) => id !== now[at]);
  if (saved.name !== proposed.name) diff.name = { from: saved.name, to: proposed.name };
  if ((saved.when ?? "") !== (proposed.when ?? "")) diff.when = true;
  diff.same = changeCount(diff) === 0;
  return diff;
}

/** How many things differ; a step with several changed fields is one. */
export const changeCount = ({ name, when, added, removed, changed, reordered }: WorkflowDiff): number =>
  added.length + removed.length + changed.length + [name, when, reordered].filter(Boolean).length;

/** A text for each field that differs between two versions of a step. */
export function fieldChanges(before: WorkflowStep, after: WorkflowStep): string[] {
  return STEP_FIELDS.flatMap((field) => {
    const [from, to] = [before[field], after[field]];
    if (shown(from) === shown(to)) return [];
    const rewritten = field === "brief" || (isLong(from) && isLong(to));
    return rewritten ? `${field} rewritten` : `${field} ${shown(from)} → ${shown(to)}`;
  });
}

/** One line for the history of a workflow. */
export function diffSummary(diff: WorkflowDiff): string {
  const { added, removed, changed } = diff;
  if (diff.isNew) return `created with ${counted(added.length, "step")}`;
  const names = (steps: DiffStep[]) => steps.map(({ name }) => name).join(", ");
  const parts = [
    diff.name && `renamed to "${diff.name.to}"`,
    diff.when && '"when" reworded',
    added.length > 0 && `added ${names(added)}`,
    ...changed.map(({ name, fields }) => `changed ${name} (${fields.join(" · ")})`),
    removed.length > 0 && `removed ${names(removed)}`,
    diff.reordered && "steps reordered",
  ];
  return parts.filter(Boolean).join("; ") || "no change";
}

const short = (step: WorkflowStep): DiffStep => ({ id: step.id, name: stepName(step), kind: step.kind });
const shown = (value: WorkflowStep[keyof WorkflowStep]) =>
  Array.isArray(value) ? value.join(", ") : String(value ?? "none");
const isLong = (value: unknown) => typeof value === "string" && value.length > LONG;
