// Whether a text is a workflow file. Every problem is named at once, so that a writer can mend all in one go.
import { isRecord } from "../../shared/clean";
import {
  BRIEF_MAX,
  GATES,
  isWorkflowId,
  OPTIONAL_KINDS,
  SKILL_KINDS,
  SKIPPABLE_KINDS,
  START_KINDS,
  STEP_ID_MAX,
  STEP_KINDS,
  STEPS_MAX,
  type StepKind,
  type WorkflowDef,
  type WorkflowStep,
} from "../../shared/workflows/definition";
import { STEP_FIELDS } from "../../shared/workflows/diff";
import { modernSteps } from "../../shared/workflows/modern";

/**
 * Only words the message. What is unknown is decided by the destructuring in fileProblems, so a
 * new top field has to be added in both places.
 */
const TOP = ["version", "id", "name", "when", "steps"];
/**
 * Unlike TOP, this both decides which step fields are unknown and words the message.
 */
const FIELDS: readonly string[] = ["id", ...STEP_FIELDS];

type ParsedWorkflow = { ok: true; workflow: WorkflowDef } | { ok: false; problems: string[] };

/**
 * Goes from text to JSON, to a record, to a list of problems, and stops at the first stage that
 * fails. `isDraft` has no say in what is a problem; it is only handed to modernSteps.
 */
export function parseWorkflow(text: string, isDraft = false): ParsedWorkflow {
  let raw: unknown;
  try {
    raw = JSON.parse(text);
  } catch (error) {
    return { ok: false, problems: [`Not valid JSON: ${(error as Error).message}`] };
  }
  if (!isRecord(raw)) return { ok: false, problems: ["The file must be one JSON object."] };
  const problems = fileProblems(raw);
  if (problems.length > 0) return { ok: false, problems };
  // The cast holds only because fileProblems found nothing; it must not move above that check.
  const workflow = raw as unknown as WorkflowDef;
  // The steps may differ from those in the text: a check step, for one, comes out as a work step.
  return { ok: true, workflow: { ...workflow, steps: modernSteps(workflow.steps, isDraft) } };
}

function fileProblems({ version, id, name, when, steps, ...rest }: Record<string, unknown>): string[] {
  const problems: string[] = [];
  if (version !== 1) problems.push('"version" must be 1.');
  if (!isWorkflowId(id)) {
    problems.push('"id" must be lowercase letters, digits and dashes (like "bug-fix"), up to 40 characters.');
  }
  if (!isText(name, 60)) problems.push('"name" is required: a short title, up to 60 characters.');
  if (when !== undefined && !isText(when, 300)) problems.push('"when" must be text of up to 300 characters.');
  for (const key of Object.keys(rest)) problems.push(`Unknown field "${key}". Allowed: ${TOP.join(", ")}.`);
  // Steps that are missing or no list count as none, so the message on the number of steps covers
  // them. A list that is too long is still looked at in full: with 13 entries, the thirteenth gets
  // its own problems as well.
  const entries = Array.isArray(steps) ? steps : [];
  if (entries.length < 1 || entries.length > STEPS_MAX) {
    problems.push(`"steps" must be a list of 1 to ${STEPS_MAX} steps.`);
  }
  // One map for the whole file, filled while the steps are gone through in order. Each step sees
  // only the ids before it.
  const seen = new Map<string, number>();
  return [...problems, ...entries.flatMap((step, at) => stepProblems(step, at + 1, seen))];
}

/** `seen` has the steps before this one: their ids, and where they stand. */
function stepProblems(raw: unknown, n: number, seen: Map<string, number>): string[] {
  if (!isRecord(raw)) return [`Step ${n} must be an object.`];
  const problems: string[] = [];
  const { id, kind } = raw;
  const isId = isWorkflowId(id, STEP_ID_MAX);
  // An id is quoted only if it is valid; a step with the id "A" is called just "Step 1".
  const at = isId ? `Step ${n} ("${id}")` : `Step ${n}`;
  const say = (problem: string) => problems.push(`${at}: ${problem}`);

  // Places start at 1, so an id that was found is never falsy. The first holder stays in the map:
  // with a, b, c, b, step 4 is told of step 2.
  const earlier = isId && seen.get(id);
  if (!isId) say(`"id" must be lowercase letters, digits and dashes, up to ${STEP_ID_MAX} characters.`);
  else if (earlier) say(`the id is already used by step ${earlier}.`);
  else seen.set(id, n);
  // fieldProblems looks up the gates by kind, so it may only be called with a known one. For an
  // unknown kind just the fields that no step has are named besides.
  if (STEP_KINDS.includes(kind as StepKind)) fieldProblems(raw, kind as StepKind).forEach(say);
  else say(`"kind" must be one of ${STEP_KINDS.join(", ")}.`);
  for (const key of Object.keys(raw)) {
    if (!FIELDS.includes(key)) say(`unknown field "${key}". Allowed: ${FIELDS.join(", ")}.`);
  }
  return problems;
}

type Field = Exclude<keyof WorkflowStep, "id" | "kind">;

/** What is wrong with the fields of a step of that kind. */
function fieldProblems(step: Partial<Record<Field, unknown>>, kind: StepKind): string[] {
  const problems: string[] = [];
  // A field that is missing is fine, as all of these are optional. A null is not missing and has
  // to fit like any other value.
  const check = (field: Field, fits: (value: unknown) => boolean, must: string) => {
    if (step[field] !== undefined && !fits(step[field])) problems.push(`"${field}" must be ${must}.`);
  };
  /** A field that only some kinds have; elsewhere nothing more is said of it. */
  const only = (field: Field, kinds: readonly StepKind[], fits: (value: unknown) => boolean, must: string) => {
    // On a kind without the field, its value is not judged, so one field never gives two problems
    // here.
    if (kinds.includes(kind)) check(field, fits, must);
    else if (step[field] !== undefined) problems.push(`"${field}" only belongs on ${anyOf(kinds)} step.`);
  };
  // These give a test and its wording as a pair, to be spread into check and only as their last
  // two arguments.
  const text = (max: number) => [(value: unknown) => isText(value, max), `text of up to ${max} characters`] as const;
  const oneOf = (...values: string[]) => [(value: unknown) => values.includes(value as string), or(values)] as const;
  const flag = [(value: unknown) => typeof value === "boolean", "true or false"] as const;

  check("name", ...text(40));
  // Not done with check, because the message names the kind as well.
  const [fits, gates] = oneOf(...GATES[kind]);
  if (step.gate !== undefined && !fits(step.gate)) problems.push(`"gate" for ${a(kind)} step must be ${gates}.`);
  only("run", ["check"], ...text(300));
  only("retries", ["check"], isRetries, "a whole number from 0 to 5");
  only("model", ["audit"], (value) => isText(value, 40), "a model name of up to 40 characters");
  check("brief", ...text(BRIEF_MAX));
  only("optional", OPTIONAL_KINDS, ...flag);
  only("skippable", SKIPPABLE_KINDS, ...flag);
  only("by", ["work"], ...oneOf("agent", "person"));
  for (const field of ["confirm", "reject"] as const) {
    // Hangs on the value of "by", not on the kind. A check step with "by": "person" is told that
    // "by" doesn't belong there, but its "confirm" is then judged only as text.
    if (step.by === "person") check(field, ...text(40));
    else if (step[field] !== undefined) problems.push(`"${field}" only belongs on a step with "by": "person".`);
  }
  only("start", START_KINDS, ...oneOf("auto", "run"));
  only("skills", SKILL_KINDS, isSkills, "a list of up to 8 names, each up to 60 characters");
  return problems;
}

/** Not blank, and no longer than that. */
const isText = (value: unknown, max: number): value is string =>
  typeof value === "string" && value.trim() !== "" && value.length <= max;
/**
 * Number.isInteger refuses 2.5 and also a number written as text.
 */
const isRetries = (value: unknown) => Number.isInteger(value) && (value as number) >= 0 && (value as number) <= 5;
/**
 * An empty list passes, and a name that is there twice is not a problem.
 */
const isSkills = (value: unknown) =>
  Array.isArray(value) && value.length <= 8 && value.every((name) => isText(name, 60));

/**
 * Three words give "auto, pass or approve". With a single one the first part is empty and filtered
 * out, which leaves "approve" without an "or".
 */
const or = (words: readonly string[]) => [words.slice(0, -1).join(", "), words.at(-1)].filter(Boolean).join(" or ");
const a = (kind: StepKind) => `${/^[aeiou]/.test(kind) ? "an" : "a"} ${kind}`;
/**
 * The article follows the first kind alone: "a work, check, audit or approve step".
 */
const anyOf = (kinds: readonly StepKind[]) => `${/^[aeiou]/.test(kinds[0] ?? "") ? "an" : "a"} ${or(kinds)}`;
