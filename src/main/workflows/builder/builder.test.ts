/*
 * Runs a builder against real store, draft, approval and history files in a temporary home folder;
 * only the skills come from an array in memory. Before each test the folder, store, library and
 * builder are set up anew, and the helpers act for one agent, "b", in one project. Most tests
 * follow a draft from proposal through the person's edits to a save, and check who may write over
 * whom. Calling start again on the same files plays a restart of the app, since what the builder
 * has seen lives only in memory.
 */
import { mkdirSync, readdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { beforeEach, expect, test } from "vitest";
import type { BUILDER_TOOLS } from "../../../shared/mcp/office";
import { STANDARD, type WorkflowDef } from "../../../shared/workflows/definition";
import { createApprovals } from "../approvals";
import { parseWorkflow } from "../checker";
import { tempFolder } from "../fixture";
import { skillStates } from "../skillStates";
import { createStore, type WorkflowStore } from "../store";
import { builderTools } from "./agentTools";
import { type Builder, createBuilder } from "./builder";
import { createDrafts } from "./drafts";
import { createHistory } from "./history";
import { builderInstructions, EXAMPLE } from "./instructions";
import { skillList } from "./skills";

let home: string;
let project: string;
let store: WorkflowStore;
let builder: Builder;
let library: { id: string; kind: "skill" | "prompt"; description: string }[];

const skills = {
  // Reads the variable when called, so a test can put another library in place after the builder
  // was made.
  items: async () => library,
  playbook: () => new Set(["tdd"]),
  statesOf: (workflow: WorkflowDef) => skillStates(workflow, library, new Set(["tdd"])),
};
/**
 * Each call gives a builder that has seen no draft yet but finds the stored ones, because the
 * files under home stay the same.
 */
const start = () =>
  createBuilder({
    store,
    approvals: createApprovals(join(home, "workflow-approvals.json")),
    drafts: createDrafts(join(home, "workflow-proposals.json")),
    history: createHistory(join(home, "workflow-history")),
    skills,
  });

beforeEach(() => {
  home = tempFolder();
  // Only a path: the folder isn't made here, so a test can tell whether anything wrote into the
  // project.
  project = join(home, "shop");
  store = createStore(join(home, "workflows"));
  // Each item is a case of its own: "tdd" is in the playbook, "lint" isn't and has a description
  // too long for the list, and "hello" is a prompt, which a step can't name as a skill.
  library = [
    { id: "tdd", kind: "skill", description: "Tests first" },
    { id: "lint", kind: "skill", description: "x".repeat(101) },
    { id: "hello", kind: "prompt", description: "" },
  ];
  builder = start();
});

const fix: WorkflowDef = {
  version: 1,
  id: "fix-flow",
  name: "Fix",
  steps: [
    { id: "fix", kind: "work" },
    { id: "pr", kind: "pr" },
  ],
};
const named = (name: string, id = fix.id): WorkflowDef => ({ ...fix, id, name });
const propose = (workflow: object) => builder.propose("b", project, JSON.stringify(workflow));
/**
 * The view is null without a draft, so edit and save below, which take their default time from it,
 * need a proposed or opened one first.
 */
const view = () => builder.view("b", project)!;
/**
 * The default is worked out at each call, so an edit normally carries the time of the draft as it
 * stands. Passing undefined would also bring in the default; a test of a missing time has to call
 * the builder itself.
 */
const edit = (workflow: object, at = view().at) => builder.edit("b", project, workflow, at);
const save = (how: Parameters<Builder["save"]>[2], at = view().at) => builder.save("b", project, how, at);
const tool = (name: (typeof BUILDER_TOOLS)[number], args = {}) => {
  // The tools read nothing but repoPath from the record, so the rest can be left out; the cast
  // quiets the type check.
  const byId = () => ({ repoPath: project }) as never;
  const tools = builderTools({ builder, skills, list: store.list, byId, changed: () => {} });
  return tools[name].run("b", args);
};

test("a draft is proposed, changed by the person and saved; the history tells of it", async () => {
  expect(await propose(fix)).toMatch(/^Proposed "Fix" \(new, 2 steps\)\. The person sees it/);
  expect(view()).toMatchObject({ diff: { isNew: true }, stale: false, skills: {}, commands: [] });
  expect(view()).not.toHaveProperty("edited");
  expect((await edit(named("Fix it"))).edited).toBe(1);
  expect(builder.undoEdits("b", project)).toMatchObject({ workflow: fix });
  await edit(named("Fix it"));
  expect(save("project")).toMatchObject({ id: "fix-flow", scope: "project", workflow: { name: "Fix it" } });
  expect(builder.view("b", project)).toBeNull();
  // Calls the builder directly, because the save helper would fail on the null view before
  // reaching this refusal.
  expect(() => builder.save("b", project, "project", 0)).toThrow("Nothing is proposed.");

  expect(await propose(named("Fix it"))).toBe(
    '"Fix it" is the saved workflow unchanged, so there is nothing to propose.',
  );
  expect(await propose(named("Mend"))).toContain("(a change to the saved one, 2 steps)");
  // The refusal comes before the draft is cleared, so the next line can still save the same draft
  // as a replacement.
  expect(() => save("project")).toThrow('There is already a workflow "fix-flow" in that place.');
  save("replace");
  // Newest first: the replacement stands above the creation. The dot doesn't match a line break,
  // so each part of the pattern keeps to its own line.
  expect(await tool("workflow_history", { id: "fix-flow" })).toMatch(
    /^\d{4}-\d\d-\d\d \d\d:\d\d · replaced the saved one · renamed to "Mend"\n.* · saved to the project · created with 2 steps$/,
  );
  expect(await tool("workflow_history", { id: "standard" })).toMatch(/^No change has been saved/);
});

test("what the person changed isn't written over: the builder gets it first, also after a restart", async () => {
  await propose(fix);
  // Goes through although a draft is there: the builder handed that one in itself, so it counts as
  // seen.
  await propose(named("Fix more"));
  await edit(named("Mine"));
  await expect(propose(named("Theirs"))).rejects.toThrow(/isn't as you last saw it[\s\S]*"name": "Mine"/);
  expect(view().workflow.name).toBe("Mine");
  // The refusal above showed the person's version and marked it as seen, so the next proposal may
  // replace it.
  await propose(named("Mine and theirs"));
  builder = start();
  // After the restart even the builder's own draft counts as unseen. It is refused once, with the
  // draft shown, and the same call then passes.
  await expect(propose(named("Other"))).rejects.toThrow('"name": "Mine and theirs"');
  await propose(named("Other"));

  // A workflow that was only opened holds nothing of anybody's.
  builder.startEdit("b", project, "standard");
  builder = start();
  // Accepted at once despite the restart: an opened copy that still equals its origin has no work
  // in it to protect.
  await propose(named("Free way"));
});

test("what the person decided over an older draft doesn't touch the new one", async () => {
  await propose(fix);
  const { at } = view();
  await edit(named("One"), at);
  // The answer to the first edit may still be on its way.
  await edit(named("Two"), at);
  // This refusal also shows the builder the draft "Two", without which the proposal after it would
  // be refused as well.
  await expect(propose(fix)).rejects.toThrow();
  await propose(named("New"));
  // The time is from before "New" replaced the draft. Stamps always grow by at least 1, so this
  // holds even within one millisecond.
  await expect(edit(named("Late"), at)).rejects.toThrow(
    'The builder has handed in another draft since. Press "Undo edits"',
  );
  expect(() => save("project", at)).toThrow("The builder has handed in another draft since. Look at it");
  // Undo takes no time and isn't refused: it goes back to the origin, which is now the builder's
  // new draft.
  expect(builder.undoEdits("b", project).workflow.name).toBe("New");
  // Who doesn't say what they had before them means the draft as it is.
  await builder.edit("b", project, named("Newer"));
  expect(view().workflow.name).toBe("Newer");
  // Proposing, editing and undoing wrote nothing into the project; its folder doesn't even exist.
  expect(readdirSync(home)).not.toContain("shop");
});

test("a saved workflow that changed meanwhile is never replaced", async () => {
  store.save(project, fix, "project");
  builder.startEdit("b", project, "fix-flow");
  // Opening a workflow adds nothing that could be lost, so there is nothing to warn about until
  // the edit below.
  expect(builder.unsaved("b", project)).toBeUndefined();
  await edit(named("Mine"));
  expect(builder.unsaved("b", project)).toMatchObject({ name: "Mine" });
  const file = join(project, ".quillmoor", "workflows", "fix-flow.json");
  // Changes the file behind the draft's back: its hash no longer matches the base kept when the
  // editing began, and the view turns stale.
  writeFileSync(file, JSON.stringify(named("By hand")));
  expect(view()).toMatchObject({ stale: true, workflow: { name: "Mine" } });
  expect(() => save("replace")).toThrow("The saved workflow changed since the builder proposed this.");
  expect(readFileSync(file, "utf8")).toContain("By hand");
});

// Each row has the case, the file handed in and a part of the refusal, as toThrow looks for a
// substring. In the last row the 30,000 characters of when plus the JSON around them pass the
// limit, which is checked before parsing.
test.each<[string, object, string]>([
  [
    "all its problems",
    { ...fix, extra: 1, steps: [{ id: "a", kind: "x" }] },
    '- Unknown field "extra". Allowed: version, id, name, when, steps.\n- Step 1 ("a"): "kind" must be',
  ],
  [
    "a skill that isn't there",
    { ...fix, steps: [{ id: "a", kind: "work", skills: ["gone", "hello"] }] },
    '- Step 1 ("a"): there is no skill "gone" in the library. Skills you can name: tdd, lint.\n- Step 1 ("a"): there is no skill "hello"',
  ],
  ["its length", { ...fix, when: "x".repeat(30_000) }, "The file is too long (over 30 thousand characters)."],
])("a draft is refused for %s, and the one before stays", async (_, workflow, why) => {
  await propose(fix);
  await expect(propose(workflow)).rejects.toThrow(why);
  expect(view().workflow).toEqual(fix);
});

test("an edit keeps the id, and the push its own Run", async () => {
  await propose({ ...fix, steps: [{ id: "a", kind: "work", skills: ["lint"] }, ...fix.steps] });
  // "lint" is in the library but not in the playbook, so naming it on a step is what grants it.
  expect(view().skills).toEqual({ lint: "granted" });
  await expect(edit(named("Fix", "other"))).rejects.toThrow("The id cannot change");
  await expect(edit({ ...fix, steps: [] })).rejects.toThrow('The edit has problems:\n- "steps" must be');
  // Only the work step is sent with a start; the pr step goes in without one and has to come back
  // with "run".
  const asked = await edit({ ...fix, steps: [{ id: "fix", kind: "work", start: "run" }, fix.steps[1]] });
  expect(asked.workflow.steps).toEqual([
    { id: "fix", kind: "work", start: "run" },
    { id: "pr", kind: "pr", start: "run" },
  ]);
});

test("what a save would drop of an old file stands in the review", async () => {
  mkdirSync(join(home, "workflows"), { recursive: true });
  const steps = [{ id: "test", kind: "check", run: "npm test", gate: "pass", retries: 1 }, fix.steps[1]];
  // Written by hand to get a file with a check step and its older fields, which reading turns into
  // the work step expected below.
  writeFileSync(join(home, "workflows", "fix-flow.json"), JSON.stringify({ ...fix, steps }));
  const { diff, untouched, workflow } = builder.startEdit("b", project, "fix-flow");
  expect(workflow.steps[0]).toEqual({
    ...{ id: "test", kind: "work", name: "Check" },
    brief: "Run `npm test`. Mend what fails, and report this step only once it passes.",
  });
  // Nobody edited the draft, hence untouched, yet the diff isn't empty: the view compares with the
  // file as written, so what reading converted shows up as changes.
  expect([untouched, diff.unchanged, diff.changed[0]?.fields]).toEqual([
    true,
    ["Pull request"],
    [
      "kind check → work",
      "name none → Check",
      "gate pass → none",
      "brief rewritten",
      "run npm test → none",
      "retries 1 → none",
    ],
  ]);
  save("replace");
  // The save wrote the converted form, so opening it again finds no difference.
  expect(builder.startEdit("b", project, "fix-flow").diff.same).toBe(true);
});

test("a draft is saved where the saved one lies, or beside it", async () => {
  await propose({ ...STANDARD, name: "Ours" });
  // The saved "standard" is the built-in one, which has no file, so it can only be saved to a
  // place first.
  expect(() => save("replace")).toThrow("There is no saved file to replace.");
  expect(save("global")).toMatchObject({ id: "standard", scope: "global" });
  await propose({ ...STANDARD, name: "Ours again" });
  mkdirSync(join(project, ".quillmoor", "workflows"), { recursive: true });
  // A file that doesn't read still takes its id, so the copy below skips standard-2 and becomes
  // standard-3. The name gets "(2)" all the same, and the place follows the saved one, global.
  writeFileSync(join(project, ".quillmoor", "workflows", "standard-2.json"), "broken");
  expect(save("copy")).toMatchObject({ id: "standard-3", scope: "global", workflow: { name: "Ours again (2)" } });
  expect(builder.historyOf(project, "standard-3")[0]?.summary).toBe('a copy of standard; renamed to "Ours again"');

  // Cut after 36 characters, this id would end with a dash.
  const long = `${"a".repeat(35)}-bcde`;
  // The id has 40 characters: 35 letters and "-bcde". Its first 36 end with the dash, and the copy
  // must still get "-2" and not "--2".
  await propose(named("Long", long));
  save("project");
  builder.startEdit("b", project, long);
  expect(save("copy")).toMatchObject({ id: `${"a".repeat(35)}-2`, workflow: {} });
  // The draft equals the saved workflow, so the summary names only the copy and no changes.
  expect(builder.historyOf(project, `${"a".repeat(35)}-2`)[0]?.summary).toBe(`a copy of ${long}`);
});

test("the builder reads what there is", async () => {
  store.save(project, { ...fix, when: "Small ones." }, "global");
  // Valid JSON but not an object, so the workflow is listed with its problem instead of being left
  // out.
  writeFileSync(join(home, "workflows", "bad.json"), "[]");
  expect(await tool("workflow_list")).toBe(
    [
      `- standard (built in): Standard. When: ${STANDARD.when} Steps: Plan, Build, Review, Pull request`,
      "- fix-flow (everything): Fix. When: Small ones. Steps: Build, Pull request",
      "- bad (everything): does not read (The file must be one JSON object.)",
      "",
      "Skills you can name on a work step:",
      "- tdd: Tests first",
      `- lint: ${"x".repeat(99)}… (not in this project's playbook; a step that names it lets agents read it)`,
    ].join("\n"),
  );
  expect(await tool("workflow_get", { id: "standard" })).toMatch(/^\(This one is built in\..*\)\n\{/);
  expect(await tool("workflow_get", { id: "bad" })).toBe(
    "The file bad.json does not read:\n- The file must be one JSON object.",
  );
  // The malformed id is refused before any lookup. Both refusals are thrown at once and not as a
  // rejected promise, hence the plain toThrow.
  expect(() => tool("workflow_get", { id: "../x" })).toThrow("Not a valid workflow id.");
  expect(() => tool("workflow_get", { id: "none" })).toThrow('No workflow "none".');
  // Ids run from s10 to s54. The first 40 get a line each and one more line names the other five,
  // s50 to s54, which makes 41.
  library = Array.from({ length: 45 }, (_, n) => ({ id: `s${n + 10}`, kind: "skill" as const, description: "d" }));
  const lines = (await skillList(skills)).text.split("\n");
  expect([lines.length, lines.at(-1)]).toEqual([41, "and 5 more, by id: s50, s51, s52, s53, s54"]);
});

test("the instructions offer only what a draft keeps", () => {
  // The lazy match stops at the first closing fence, so this is the content of the first JSON
  // block.
  const example = /```json\n([\s\S]*?)\n```/.exec(builderInstructions())![1]!;
  // Parsed as propose parses a draft; equality shows that nothing in the example is refused,
  // dropped or added.
  expect(parseWorkflow(example, true)).toEqual({ ok: true, workflow: EXAMPLE });
  expect(builderInstructions()).not.toMatch(/\b(?:audit|retries)\b|"check"/);
});

test("a history keeps the last hundred changes, and each project its own", () => {
  const history = createHistory(join(home, "workflow-history"));
  // Adds times 1 to 101, one over the limit, so time 1 falls out and the list runs from 101 down
  // to 2.
  for (let at = 1; at <= 101; at += 1) history.add("global-x", { at, how: "global", by: "you", summary: "s" });
  expect(history.list("global-x").map(({ at }) => at)).toEqual(Array.from({ length: 100 }, (_, n) => 101 - n));
  // An object where a list belongs reads as an empty history and doesn't throw.
  writeFileSync(join(home, "workflow-history", "global-x.json"), "{}");
  expect(history.list("global-x")).toEqual([]);
});
