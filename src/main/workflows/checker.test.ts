/*
 * Holds parseWorkflow to the exact problems it names for a bad file, and to the steps it gives for
 * a good one. The first table feeds texts through problemsOf and compares whole lists, so wording
 * and order both count. The later tests look at steps of kinds that are turned into others while
 * they are read. There, followed boils each step down to one line, and also reads the result a
 * second time to see that it no longer changes.
 */
import { expect, test } from "vitest";
import type { WorkflowStep } from "../../shared/workflows/definition";
import { parseWorkflow } from "./checker";

/**
 * A file that is right but for its steps. What is in `more` is spread last, so it can add a top
 * field or replace one.
 */
const file = (steps: unknown, more: object = {}) =>
  JSON.stringify({ version: 1, id: "flow", name: "Flow", steps, ...more });
/**
 * An accepted text gives an empty list, so a row that expects problems fails when the text is let
 * through.
 */
const problemsOf = (text: string) => {
  const read = parseWorkflow(text);
  return read.ok ? [] : read.problems;
};
/**
 * A work step unless `more` says otherwise. Spread last, `more` may also bring a kind of its own.
 */
const step = (id: string, more: object = {}) => ({ id, kind: "work", ...more });

// Problems of the file come before those of its steps. Within a step the id comes first, then the
// kind or the fields, then unknown fields. In the row with "color", `__proto__: 2` adds no key to
// the literal, as a number cannot be a prototype, so "color" alone is reported as unknown.
test.each<[string, string, string[]]>([
  ["a list", "[]", ["The file must be one JSON object."]],
  [
    "an empty record",
    "{}",
    [
      '"version" must be 1.',
      '"id" must be lowercase letters, digits and dashes (like "bug-fix"), up to 40 characters.',
      '"name" is required: a short title, up to 60 characters.',
      '"steps" must be a list of 1 to 12 steps.',
    ],
  ],
  [
    "what no file has",
    file([step("a")], { when: " ", color: 1, __proto__: 2 }),
    ['"when" must be text of up to 300 characters.', 'Unknown field "color". Allowed: version, id, name, when, steps.'],
  ],
  [
    "more steps than there may be, each of them looked at",
    file([...Array.from({ length: 12 }, (_, at) => step(`s${at}`)), 7]),
    ['"steps" must be a list of 1 to 12 steps.', "Step 13 must be an object."],
  ],
  [
    "an id used twice",
    file([step("a"), step("b"), step("c"), step("b")]),
    ['Step 4 ("b"): the id is already used by step 2.'],
  ],
  [
    "an unknown kind, of which no field can be judged",
    file([{ id: "a", kind: "test", gate: "never", foo: 1 }]),
    [
      'Step 1 ("a"): "kind" must be one of plan, work, check, audit, approve, pr, merge.',
      'Step 1 ("a"): unknown field "foo". Allowed: id, kind, name, gate, brief, start, optional, skippable, by, confirm, reject, skills, run, retries, model.',
    ],
  ],
  [
    "fields with wrong values",
    file([
      step("a", { name: " ", gate: "pass", brief: 1, start: "now", by: "you", skills: "x", optional: 1 }),
      { id: "b", kind: "check", run: "", retries: 2.5, gate: "never" },
      { id: "c", kind: "approve", gate: "auto" },
    ]),
    [
      'Step 1 ("a"): "name" must be text of up to 40 characters.',
      'Step 1 ("a"): "gate" for a work step must be auto or approve.',
      'Step 1 ("a"): "brief" must be text of up to 600 characters.',
      'Step 1 ("a"): "optional" must be true or false.',
      'Step 1 ("a"): "by" must be agent or person.',
      'Step 1 ("a"): "start" must be auto or run.',
      'Step 1 ("a"): "skills" must be a list of up to 8 names, each up to 60 characters.',
      'Step 2 ("b"): "gate" for a check step must be auto, pass or approve.',
      'Step 2 ("b"): "run" must be text of up to 300 characters.',
      'Step 2 ("b"): "retries" must be a whole number from 0 to 5.',
      'Step 3 ("c"): "gate" for an approve step must be approve.',
    ],
  ],
  [
    "fields of other kinds",
    file([
      { id: "A", kind: "merge", run: "x", retries: 1, model: "m", optional: true, skippable: true, start: "run" },
      { id: "b", kind: "check", by: "person", confirm: "Good enough", skills: [] },
      step("c", { reject: "No" }),
    ]),
    [
      'Step 1: "id" must be lowercase letters, digits and dashes, up to 30 characters.',
      'Step 1: "run" only belongs on a check step.',
      'Step 1: "retries" only belongs on a check step.',
      'Step 1: "model" only belongs on an audit step.',
      'Step 1: "optional" only belongs on a work, check, audit or approve step.',
      'Step 1: "skippable" only belongs on a work, check, audit, approve or pr step.',
      'Step 1: "start" only belongs on a plan, work, check, audit or pr step.',
      'Step 2 ("b"): "by" only belongs on a work step.',
      'Step 2 ("b"): "skills" only belongs on a plan, work or pr step.',
      'Step 3 ("c"): "reject" only belongs on a step with "by": "person".',
    ],
  ],
])("%s", (_, text, problems) => {
  // toEqual takes the list as a whole: a problem too many, one missing or two that changed places
  // fail the row.
  expect(problemsOf(text)).toEqual(problems);
});

test("a text that is no JSON", () => {
  // What follows the colon is the message of JSON.parse, which differs between engines, so the
  // test asks only that there is one.
  expect(problemsOf("")).toEqual([expect.stringMatching(/^Not valid JSON: ./)]);
});

/** As the engine follows them: "push: pr on Run". */
function followed(steps: object[]): string[] {
  // A row with a mistake in its steps throws with the problems named, instead of failing later on
  // an empty list.
  const read = parseWorkflow(file(steps));
  if (!read.ok) throw new Error(read.problems.join(" "));
  const again = parseWorkflow(JSON.stringify(read.workflow));
  // A workflow that is saved as it was read stays what it is.
  expect(again).toEqual(read);
  // Kind, gate and start are told with their values, the other fields only by name and in the
  // order of their keys. So "a: work name brief" says that the step has a name and a brief, not
  // what they are, and a gate that was dropped is simply missing from the line.
  const named = ({ id, kind, gate, start, ...rest }: WorkflowStep) =>
    [`${id}: ${kind}`, gate && `gate ${gate}`, start && `on ${start}`, ...Object.keys(rest)].filter(Boolean).join(" ");
  return read.workflow.steps.map(named);
}

// Each row has its steps as the file has them and the lines expected after reading. A check with
// gate "pass" comes out as "a: work name brief": kind, command, retries and gate are gone, and a
// brief has come in.
test.each<[string, object[], string[]]>([
  [
    "checks, audits and approvals are the agent's work",
    [
      { id: "a", kind: "check", run: "x", retries: 1, gate: "pass" },
      { id: "b", kind: "audit", model: "m", gate: "approve" },
      { id: "c", kind: "approve", optional: true },
    ],
    ["a: work name brief", "b: work on run name brief", "c: work on run optional name brief"],
  ],
  [
    "a plan keeps its gate and its start, a merge neither",
    [
      { id: "a", kind: "plan", gate: "auto", start: "auto" },
      { id: "b", kind: "merge", gate: "approve" },
    ],
    ["a: plan gate auto on auto", "b: merge"],
  ],
  [
    "the person's verdict needs no Run",
    [step("a", { by: "person", start: "run", confirm: "Yes" })],
    ["a: work gate approve by confirm"],
  ],
  [
    "the push right behind a Run is what that Run is for",
    [step("push", { start: "run", optional: true, by: "agent" }), { id: "pr", kind: "pr" }],
    ["push: pr on run", "pr: work name"],
  ],
  ["nothing is exchanged without one", [step("a"), { id: "pr", kind: "pr" }], ["a: work", "pr: pr"]],
  [
    "a push with a Run of its own stays where the file has it",
    [step("a", { start: "run" }), { id: "pr", kind: "pr", start: "run" }],
    ["a: work on run", "pr: pr on run"],
  ],
  [
    "but not behind an approval, which is no work in the file",
    [
      { id: "a", kind: "approve" },
      { id: "pr", kind: "pr", start: "run" },
    ],
    ["a: pr on run name brief", "pr: work on run name"],
  ],
])("%s", (_, steps, expected) => {
  // The order counts here too: in the last row "a" and "pr" keep their ids and places, but the
  // kinds are exchanged.
  expect(followed(steps)).toEqual(expected);
});

// The steps without a name show which one they are given: "Check", "Audit" and "Your approval".
test("a step of a kind that no new workflow has keeps its name, its command and what it is for", () => {
  const read = parseWorkflow(
    file([
      { id: "a", kind: "check", name: "Tests", run: "npm test", brief: "All of them." },
      { id: "b", kind: "check", run: "x", gate: "pass", brief: "y".repeat(600) },
      { id: "c", kind: "audit" },
      { id: "d", kind: "approve", brief: "Look at the colours." },
    ]),
  );
  // A file that is refused gives no steps, and the comparison below then fails.
  const steps = read.ok ? read.workflow.steps : [];
  // Cut at 60 characters, since the second brief brings 600 of its own. What counts is how the
  // text begins: the command first, and the file's own words behind it.
  expect(steps.map(({ name, brief }) => `${name}: ${brief?.slice(0, 60)}`)).toEqual([
    "Tests: Run `npm test`. Report how it went. All of them.",
    "Check: Run `x`. Mend what fails, and report this step only once it ",
    "Audit: Read your own branch against the plan, and mend what does no",
    "Your approval: Look at the colours.",
  ]);
});
