import { expect, test } from "vitest";
import { type RunWorkflow, STANDARD, toRunWorkflow } from "./definition";
import { flow, runOf, step, submitted, type Told } from "./fixture";
import type { HeldMerge } from "./landing";
import { checkPanels, waitSentence, waitsForPerson, waitWord } from "./waits";

const standard = toRunWorkflow(STANDARD);
const planned = [submitted(), { k: "plan", state: "approved" } as const];
const built = [...planned, step("build"), step("review")];
const both = flow({ id: "a", kind: "work" }, { id: "pr", kind: "pr" }, { id: "go", kind: "merge", gate: "approve" });
const tested = flow({ id: "test", kind: "check", run: "npm test", retries: 0 });
const failed: Told = { k: "check", step: "test", ok: false, head: "h", tail: "1 failed" };
const held = (agentId: string, declined = false): HeldMerge => ({ agentId, head: "h", held: [], declined });

const ctxFor = () => ({ auditOn: true, approved: false });
const words = (
  runs: ReturnType<typeof runOf>[],
  holds: HeldMerge[] = [],
  scope?: { project: string; agents: string[] },
) =>
  waitsForPerson(runs, ctxFor, holds, scope && { ...scope, agents: new Set(scope.agents) })
    .map(({ agentId, kind, run }) => `${agentId} ${waitWord(kind)}${run ? "" : " without a task"}`)
    .join(", ");

test.each<[string, RunWorkflow | undefined, Told[], string, HeldMerge[]?]>([
  ["a plan", standard, [submitted()], "ann plan"],
  ["not the plan of a stopped run", standard, [submitted(), { k: "stop" }], ""],
  ["a push to approve", standard, built, "ann approve"],
  ["an approved push, until it is out", standard, [...built, step("pr", "approved")], "ann push"],
  ["nothing once it is out", standard, [...built, { k: "merge", head: "h", how: "checked", held: [] }], ""],
  ["of two landings the one that is reached", both, [step("a"), step("pr", "skipped")], "ann land", [held("ann")]],
  ["a verdict", flow({ id: "a", kind: "work", by: "person", gate: "approve" }), [step("a")], "ann approve"],
  ["a Run", flow({ id: "a", kind: "work", start: "run" }), [], "ann run?"],
  ["how it goes on after a refusal", standard, [...built, step("pr", "declined")], "ann refused"],
  [
    "steps to skip, and nothing else of them",
    standard,
    [...built, { k: "skipask", steps: ["pr"], why: "" }],
    "ann skip?",
  ],
  ["one word for a push that git held until then", standard, built, "ann approve", [held("ann")]],
  ["commands nobody approved", tested, [], "ann check?"],
  [
    "a review's findings",
    flow({ id: "a", kind: "audit" }),
    [{ k: "audit", head: "h", state: "done", findings: [{ kind: "goal-unmet", text: "x" }] }],
    "ann audit",
  ],
  ["what git holds", undefined, [], "ann land", [held("ann")]],
  ["not what was put off", undefined, [], "", [held("ann", true)]],
  [
    "no second word for a push that waits already",
    standard,
    [...built, step("pr", "approved")],
    "ann push",
    [held("ann")],
  ],
])("waits for the person: %s", (_, workflow, events, expected, holds) => {
  expect(words([runOf(workflow, events)], holds)).toBe(expected);
});

test("only an agent's latest task counts, and in a project only its agents", () => {
  const older = runOf(standard, built);
  const newer = runOf(standard, [submitted()], { run: "r2", t: 5 });
  const other = runOf(standard, [submitted()], { agent: "bob", project: "/q" });
  expect(words([newer, older, other], [held("cid")])).toBe("ann plan, bob plan, cid land without a task");
  expect(words([newer, older, other], [held("cid")], { project: "/q", agents: ["bob"] })).toBe("bob plan");
  expect(words([newer, older, other], [held("cid")], { project: "/p", agents: [] })).toBe("");
});

test("a check tells why it needs the person", () => {
  const panels = (events: Told[], approved = true) =>
    checkPanels([runOf(tested, events)], () => ({ auditOn: true, approved })).map(({ kind, tries, tail }) => [
      kind,
      tries,
      tail,
    ]);
  expect(panels([], false)).toEqual([["approval", 0, undefined]]);
  expect(panels([step("test", "declined")], false)).toEqual([["declined", 0, undefined]]);
  expect(panels([failed])).toEqual([["failed", 1, "1 failed"]]);
  expect(panels([failed, step("test", "rerun")])).toEqual([]);
});

test("who looks at something else is told what a task waits for, but not of a push that the agent makes", () => {
  const told = (events: Told[]) => waitSentence(runOf(standard, events), ctxFor());
  expect([[submitted()], planned, built, [...built, step("pr", "approved")]].map(told)).toEqual([
    "Its plan waits for your approval.",
    "",
    "It waits for your approval.",
    "",
  ]);
});
