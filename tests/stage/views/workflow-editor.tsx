// The Workflows window's third tab: the project's workflows, and the builder with its draft.

import { parseWorkflow } from "../../../src/main/workflows/checker";
import { App } from "../../../src/renderer/shell/App";
import { open } from "../../../src/renderer/state/open";
import { Refusal } from "../../../src/shared/refusal";
import { STANDARD, type WorkflowDef, type WorkflowStep } from "../../../src/shared/workflows/definition";
import { changeCount, workflowDiff } from "../../../src/shared/workflows/diff";
import type { DraftView } from "../../../src/shared/workflows/drafts";
import type { WorkflowEntry } from "../../../src/shared/workflows/entries";
import { crew, FOLDER, makeAgents } from "../crew";
import { library } from "../library";
import type { Scene } from "../stage";

const pause = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));
/**
 * Matches the beginning of the label, or of the text if there is no label, so "Billing" finds
 * "Billing with a second pair of eyes". Of several visible matches the last in the document is
 * pressed. If none is found it still waits its 500 ms, and the scene goes on.
 */
const press = async (words: string) => {
  const all = [...document.querySelectorAll<HTMLElement>(".workflows :is(button, [role=tab], .react-flow__node)")];
  const named = (one: HTMLElement) => one.getAttribute("aria-label") ?? one.textContent ?? "";
  // A narrow window shows the steps as a list, with no card to press.
  all.findLast((one) => one.checkVisibility() && named(one).startsWith(words))?.click();
  await pause(500);
};

const work = (id: string, name: string, more: Partial<WorkflowStep> = {}): WorkflowStep => ({
  id,
  kind: "work",
  name,
  ...more,
});
/**
 * The base that the other definitions spread or compare with. They have to copy and never change
 * it, or the saved side of a diff would change with the draft.
 */
const BILLING: WorkflowDef = {
  version: 1,
  id: "billing",
  name: "Billing with a second pair of eyes",
  when: "Every change that touches money: prices, tax, invoices, refunds.",
  steps: [
    { id: "plan", kind: "plan", skills: ["money"] },
    work("tests", "Write the tests first", { brief: "Tests that fail before the change and pass after it." }),
    work("build", "Build", { skills: ["house-style"] }),
    work("security", "Security review", { brief: "Read the diff for what a customer could abuse.", start: "run" }),
    work("try", "Try it", { by: "person", brief: "Start the shop with test cards.", optional: true }),
    { id: "pr", kind: "pr", start: "run" },
  ],
};
/**
 * Eleven steps with the ids s0 to s10, named "Step 1" to "Step 11".
 */
const LONG: WorkflowDef = {
  ...BILLING,
  id: "release",
  name: "Release",
  steps: [...Array(11).keys()].map((at) => work(`s${at}`, `Step ${at + 1} of the release`, { brief: "Do it." })),
};
// Makes twelve steps in all. The push is harmless to `BILLING`, because `LONG` was given an array
// of its own.
LONG.steps.push({ id: "merge", kind: "merge" });

const ENTRIES: WorkflowEntry[] = [
  { id: "standard", scope: "built-in", workflow: STANDARD },
  {
    id: "billing",
    scope: "project",
    file: `${FOLDER}/.quillmoor/workflows/billing.json`,
    workflow: BILLING,
    hash: "1",
  },
  { id: "release", scope: "global", file: "/home/kim/.quillmoor/workflows/release.json", workflow: LONG, hash: "2" },
  { id: "old", scope: "project", file: `${FOLDER}/.quillmoor/workflows/old.json`, problems: ["steps: at least one."] },
];
// Set by position, so the order of the entries above matters. The second entry is also the one
// that the other project, "notes", offers.
ENTRIES[1]!.skills = { money: "ready", "house-style": "granted" };
ENTRIES[2]!.skills = { "old-deploys": "gone" };

/**
 * Two differences from `BILLING`: "build" gets a brief, and "load" goes in at index 4, as the
 * fifth step, in front of "try". `map` and `toSpliced` both give new arrays, so `BILLING` keeps
 * its six steps.
 */
const CHANGED: WorkflowDef = {
  ...BILLING,
  steps: BILLING.steps
    .map((step) => (step.id === "build" ? { ...step, brief: "Small commits, each with its test." } : step))
    .toSpliced(4, 0, work("load", "Measure it", { brief: "You check the figures and approve them." })),
};
/**
 * Without `saved` the workflow is a new one: it is compared with nothing, and the keys `saved` and
 * `edited` are left out altogether, not set to undefined.
 */
const draft = (workflow: WorkflowDef, saved?: WorkflowDef): DraftView => ({
  workflow,
  diff: workflowDiff(saved, workflow),
  ...(saved && { saved: { scope: "project" as const } }),
  stale: false,
  skills: { money: "ready", "house-style": "granted" },
  commands: [],
  ...(saved && { edited: 1 }),
  at: 1,
});

/**
 * Made like any other agent, then given a fixed id and the builder's mark. The id must stay the
 * same everywhere, as the pushed events in `waits` name it.
 */
const BUILDER = { ...makeAgents(1, FOLDER, ["builder"])[0]!, id: "builder", builder: true as const };

/**
 * `view` is the draft that waits, or null for none. The presses are made in order, after the one
 * on the "Workflows" tab that every scene from here starts with.
 */
const scene = (view: DraftView | null, ...presses: string[]): Scene => {
  // One crew for the whole scene: the agents and the preferences below extend its answers and
  // don't replace them.
  const shop = crew({ count: 3 });
  return {
    answers: {
      ...shop,
      "list-agents": async () => [...(await shop["list-agents"]!()), BUILDER],
      ...library(),
      "prefs:get": async () => {
        // Both levels are spread, so switching workflows on leaves the other preferences, and the
        // other workflow settings, as the crew has them.
        const prefs = await shop["prefs:get"]!();
        return { ...prefs, workflows: { ...prefs.workflows, enabled: true } };
      },
      "workflows:summary": () => ({ version: "1", runs: [], open: 1, spend: {}, unapproved: [], letOut: [] }),
      "workflows:definitions": () => ENTRIES,
      "workflows:others": () => [{ project: "/home/kim/notes", name: "notes", workflows: [ENTRIES[1]!] }],
      "workflows:history": () => [{ at: 1, how: "project", by: "you", summary: "added Security review" }],
      "workflows:builder": () => BUILDER,
      "workflows:proposal": () => view,
      "workflows:propose-edit": () => view!,
      "workflows:stale": () => [],
    },
    memory: { "qm.officeHidden": "1" },
    view: () => <App />,
    // The presses run one after another, since each may look for something the one before has
    // opened. Run together, the later ones would find nothing and be skipped.
    async play() {
      await pause(700);
      open("workflows", {});
      await pause(700);
      for (const words of ["Workflows", ...presses]) await press(words);
      await pause(600);
    },
  };
};

/**
 * Goes through JSON because the checker reads text, so a step given as an object meets the same
 * rules as a file. Problems come out as one `Refusal` with a line for each.
 */
function taken(workflow: unknown): WorkflowDef {
  const checked = parseWorkflow(JSON.stringify(workflow), true);
  if (!checked.ok) throw new Refusal(checked.problems.join("\n"));
  return checked.workflow;
}

/** A draft that takes edits, as the main process does. */
function live(proposed: WorkflowDef): Scene {
  // Two baselines: the diff is taken against `saved`, while the count of edits and the undo go
  // back to `first`. Both are checked when the scenes are made, so a definition that breaks a rule
  // throws on loading, before any scene is shown.
  const first = taken(proposed);
  const saved = taken(BILLING);
  let view = draft(first, saved);
  // Replaces the current view. The `edited: 1` from `draft` is dropped for the real count of
  // changes since the proposal, and at zero the key is absent. `at` rises by one each time, so
  // even an undo gives a view with a new number.
  const become = (workflow: WorkflowDef) => {
    const edited = changeCount(workflowDiff(first, workflow));
    const { edited: _, ...rest } = draft(workflow, saved);
    view = { ...rest, ...(edited > 0 && { edited }), at: view.at + 1 };
    return view;
  };
  // Clears the `edited: 1` that `draft` put in, so the scene begins with no edits counted and `at`
  // at 2.
  become(first);
  // The null goes unused, since "workflows:proposal" is replaced below by one that reads `view` at
  // the time of the call and so gives the latest state.
  const { answers, ...rest } = scene(null, "Billing", "Edit with the builder");
  return {
    ...rest,
    answers: {
      ...answers,
      "workflows:proposal": () => view,
      "workflows:propose-edit": (_agent, _folder, workflow) => {
        // The check comes first: if it throws, `become` isn't reached and the view stays as it
        // was.
        return become(taken(workflow));
      },
      "workflows:propose-undo": () => become(first),
    },
  };
}

/**
 * One word without a space, so a line can't break between words. The step "wide" takes its first
 * 40 letters as its name.
 */
const CAPTAIN = "Donaudampfschifffahrtsgesellschaftskapitänsmützenabzeichen";
/** As long and odd as the checker lets it be. */
const ODD: WorkflowDef = {
  ...BILLING,
  name: CAPTAIN,
  when: "Whenever ".repeat(33),
  steps: [
    { id: "plan", kind: "plan", name: '<b>Bold</b> & "quoted" 計画を立てる🛳️', brief: "x".repeat(600) },
    work("wide", CAPTAIN.slice(0, 40), {
      ...{ brief: "You approve the ".repeat(30), optional: true, skippable: true },
      skills: ["money", "house-style", "x".repeat(60), "a", "b", "c", "d", "e"],
    }),
    ...[...Array(9).keys()].map((at) => work(`s${at}`, `Part ${at}`, { skills: ["money"], start: "run" })),
    { id: "pr", kind: "pr", start: "run" },
  ],
};

/**
 * `live` runs its checks here, on import. The scenes made with `scene` show their definitions
 * unchecked.
 */
export const scenes: Record<string, Scene> = {
  live: live(CHANGED),
  odd: live(ODD),
  list: scene(null, "Billing"),
  long: scene(null, "Release"),
  import: scene(null, "Import"),
  draft: scene(draft(CHANGED, BILLING), "Billing", "Edit with the builder"),
  step: scene(draft(CHANGED, BILLING), "Billing", "Edit with the builder", "Step 5"),
  // A click on the builder's notification leads to what it waits for.
  waits: {
    ...scene(null),
    // Replaces the usual play, so nothing here opens the Workflows window or presses a button. The
    // builder's prompt is pushed before the builder is selected; the other way round, nothing
    // would be waiting yet at the moment of selection.
    async play(stage) {
      await pause(700);
      stage.push("trust-prompt", BUILDER.id, FOLDER);
      stage.push("select-agent", BUILDER.id);
      await pause(1_500);
    },
  },
  fresh: scene(draft(BILLING), "New workflow", "Blank workflow"),
};
