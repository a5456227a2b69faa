/*
 * Checks which entries make missingWorkflow report a project's workflow, and with what reason.
 * Each row changes the same base prefs as it needs, asks for one id in "/shop" and compares only
 * `why`, so undefined means that nothing is reported.
 */
import { expect, test } from "vitest";
import type { WorkflowEntry } from "./entries";
import { missingWorkflow } from "./notices";

/**
 * An empty `workflow` object is enough: missingWorkflow asks only whether there is one, never what
 * is in it.
 */
const reads = (id: string) => ({ id, scope: "project", workflow: {} }) as WorkflowEntry;
const broken: WorkflowEntry = { id: "release", scope: "project", problems: ['"version" must be 1.'] };
const GONE = "It has no file on the branch that is checked out.";

test.each<[string, WorkflowEntry[], string, object, string | undefined]>([
  ["one that reads", [reads("release")], "release", {}, undefined],
  ["one with a mistake", [reads("standard"), broken], "release", {}, '"version" must be 1.'],
  ["one with a mistake before another of that name", [reads("release"), broken], "release", {}, '"version" must be 1.'],
  ["one that the branch lacks", [reads("standard")], "release", {}, GONE],
  ["one that is switched off", [broken], "release", { off: { "/shop": ["release"] } }, undefined],
  ["none", [], "none", {}, undefined],
])("a project's workflow is missed: %s", (_, entries, wanted, more, why) => {
  // `more` comes last, so the `off` of a row is added to choices that otherwise switch nothing
  // off.
  const prefs = { enabled: true, dial: "balanced", since: 0, defaults: {}, ...more } as const;
  expect(missingWorkflow(entries, prefs, "/shop", wanted)?.why).toBe(why);
});
