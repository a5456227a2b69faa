/*
 * Checks what a person is asked for, given a task's workflow, the events told of it and perhaps a
 * push that git holds. The fixture's `runOf` turns workflow and events into a run, `taskWaits`
 * derives the waits, and `words` flattens them into one string, so that a row checks kinds, order
 * and absence together. The last test goes through `checkPanels` instead, for the details of a
 * failing or unapproved check.
 */
import { expect, test } from "vitest";
import { waitWord } from "../waits";
import { type RunWorkflow, STANDARD, toRunWorkflow } from "./definition";
import { flow, runOf, step, submitted, type Told } from "./fixture";
import type { HeldMerge } from "./landing";
import { checkPanels, taskWaits } from "./waits";

const standard = toRunWorkflow(STANDARD);
/**
 * Each list extends the one before: with `built`, the standard workflow has got as far as its
 * push.
 */
const planned = [submitted(), { k: "plan", state: "approved" } as const];
const built = [...planned, step("build"), step("review")];
const both = flow({ id: "a", kind: "work" }, { id: "pr", kind: "pr" }, { id: "go", kind: "merge", gate: "approve" });
/**
 * With no retries, a single failure is enough to bring the check to the person.
 */
const tested = flow({ id: "test", kind: "check", run: "npm test", retries: 0 });
const failed: Told = { k: "check", step: "test", ok: false, head: "h", tail: "1 failed" };
const reviewed = flow({ id: "a", kind: "audit" }, { id: "go", kind: "merge" });
const found: Told = { k: "audit", head: "h", state: "done", findings: [{ kind: "goal-unmet", text: "x" }] };
/**
 * Told after `found`, this makes the review outdated: a commit later than the audit ends the
 * question about its findings.
 */
const changed: Told = { k: "commit", sha: "i", subject: "Open the door" };
/**
 * It has neither `merges` nor `also`, so a landing that already waits for the person's word can
 * absorb it.
 */
const held = (declined = false): HeldMerge => ({ agentId: "ann", head: "h", held: [], declined, since: 0 });

/**
 * `approved: false` is what makes the check in `tested` ask for its commands.
 */
const ctxFor = () => ({ auditOn: true, approved: false });
const words = (runs: ReturnType<typeof runOf>[], hold?: HeldMerge) =>
  taskWaits(runs, ctxFor, hold)
    .map(({ kind, run }) => `${waitWord(kind)}${run ? "" : " without a task"}`)
    .join(", ");

// The fifth entry is what git holds. It adds "push" at the end unless it was put off, a merge is
// already asked for, or the latest task's landing awaits the same answer. With `also` set that
// last exception falls away, hence "approval, push".
test.each<[string, RunWorkflow | undefined, Told[], string, HeldMerge?]>([
  ["a plan", standard, [submitted()], "plan"],
  ["not the plan of a stopped run", standard, [submitted(), { k: "stop" }], ""],
  ["a push to approve", standard, built, "approval"],
  ["not an approved push, which the agent makes", standard, [...built, step("pr", "approved")], ""],
  ["of two landings the one that is reached", both, [step("a"), step("pr", "skipped")], "merge", held()],
  ["a verdict", flow({ id: "a", kind: "work", by: "person", gate: "approve" }), [step("a")], "approval"],
  ["a Run", flow({ id: "a", kind: "work", start: "run" }), [], "start"],
  ["how it goes on after a refusal", standard, [...built, step("pr", "declined")], "decision", held()],
  ["steps to skip, and nothing else of them", standard, [...built, { k: "skipask", steps: ["pr"], why: "" }], "skip"],
  ["one word for a push that git held until then", standard, built, "approval", held()],
  ["others' work, too, that a held push takes along", standard, built, "approval, push", { ...held(), also: ["i"] }],
  ["commands nobody approved", tested, [], "check"],
  ["a review's findings", flow({ id: "a", kind: "audit" }), [found], "review"],
  ["the merge, once the branch has changed since its review", reviewed, [found, changed], "merge"],
  [
    "nothing more once that is done",
    reviewed,
    [found, changed, { k: "merge", head: "i", how: "checked", held: [] }],
    "",
  ],
  [
    "nothing, where the agent pushes it then",
    flow({ id: "a", kind: "audit" }, { id: "pr", kind: "pr" }),
    [found, changed],
    "",
  ],
  ["what git holds", standard, planned, "push", held()],
  ["not what was put off", standard, planned, "", held(true)],
  ["an approved push that git holds all the same", standard, [...built, step("pr", "approved")], "push", held()],
])("waits for the person: %s", (_, workflow, events, expected, hold) => {
  expect(words([runOf(workflow, events)], hold)).toBe(expected);
});

test("an earlier task waits for what still has a card, and git holds back agents without a task, too", () => {
  const merged = flow({ id: "a", kind: "work" }, { id: "go", kind: "merge" });
  const older = [runOf(standard, built, { run: "r1" }), runOf(merged, [step("a")], { run: "r0" })];
  // Runs go in newest first. r0 is ready to land, but landing is a matter of the whole branch and
  // r0 isn't the latest, so no "merge" appears; r1's approval belongs to its own task and stays.
  expect(words([runOf(standard, [submitted()], { run: "r2" }), ...older])).toBe("plan, approval");
  expect(words([], held())).toBe("push without a task");
});

test("a check tells why it needs the person", () => {
  const panels = (events: Told[], approved = true) =>
    checkPanels([runOf(tested, events)], () => ({ auditOn: true, approved })).map(({ kind, tries, tail }) => [
      kind,
      tries,
      tail,
    ]);
  expect(panels([], false)).toEqual([["approval", 0, undefined]]);
  // A refused check is in state failed, too; zero tries tell it from one that ran and failed.
  expect(panels([step("test", "declined")], false)).toEqual([["declined", 0, undefined]]);
  expect(panels([failed])).toEqual([["failed", 1, "1 failed"]]);
  // Asking for a rerun takes the panel away, though the failure is still among the events.
  expect(panels([failed, step("test", "rerun")])).toEqual([]);
});
