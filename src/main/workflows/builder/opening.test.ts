/*
 * Drives createOpening against a real store, drafts and history in a temporary folder, with agents
 * replaced by stubs that write what they were asked to do into one list. The tests open the
 * builder and then compare that list and the name of the current draft, which together show
 * whether a conversation went on or began afresh. Each test starts from two saved project
 * workflows, "one" and "two", and no agents.
 */
import { mkdirSync } from "node:fs";
import { join } from "node:path";
import { beforeEach, expect, test } from "vitest";
import type { AgentRecord } from "../../../shared/agents";
import type { WorkflowDef } from "../../../shared/workflows/definition";
import type { Newcomer } from "../../agents/crew/hire";
import { claudeProgram } from "../../providers/claude";
import type { AgentProvider } from "../../providers/provider";
import { createApprovals } from "../approvals";
import { tempFolder } from "../fixture";
import { createStore, type WorkflowStore } from "../store";
import { type Builder, createBuilder } from "./builder";
import { createDrafts } from "./drafts";
import { createHistory } from "./history";
import { createOpening } from "./opening";

let home: string;
let project: string;
let store: WorkflowStore;
let builder: Builder;
let opening: ReturnType<typeof createOpening>;
let records: AgentRecord[];
/** What was done with the agents, in words. */
let done: string[];
let ready: string[];
let preferred: string;

const flow = (id: string, name = id): WorkflowDef => ({ version: 1, id, name, steps: [{ id: "a", kind: "work" }] });
/**
 * A second program that differs from the first in its id and in lacking the mail capability, so
 * whether it reaches the office depends on the connection status set below.
 */
const agy = { ...claudeProgram, id: "agy" as const, capabilities: { ...claudeProgram.capabilities, mail: false } };
let agyConnected = true;
// The status is worked out at each call, so a test switches the connection by setting
// agyConnected. beforeEach leaves that flag alone, which does no harm while the other tests have
// only claude ready.
agy.mail = { status: () => (agyConnected ? "connected" : "missing") } as AgentProvider["mail"];

/** A quick computer does much within one. */
let moment = 0;

/**
 * Also serves as a restart in the middle of a test: builder and opening are made anew over the
 * same files, while the store and the records stay. What opening keeps in memory is lost, so it
 * has to recognise the workflow by the saved draft.
 */
function start() {
  moment += 1;
  builder = createBuilder({
    store,
    approvals: createApprovals(join(home, "approvals.json")),
    drafts: createDrafts(join(home, "drafts.json")),
    history: createHistory(join(home, "history")),
    skills: { items: async () => [], playbook: () => new Set(), statesOf: () => ({}) },
    // The clock stands still until the next start, so changes made within one run all see the same
    // time.
    now: () => moment,
  });
  // Looks records up at each call, because beforeEach puts a new array in its place.
  const all = { all: () => records, byId: (id: string) => records.find((record) => record.id === id) };
  const takeOn = async ({ folder, name, provider, options, builder }: Newcomer) => {
    // The id follows from the name, so the first builder is "id-builder", which the helpers below
    // rely on.
    const record = { id: `id-${name}`, name, provider, options, builder, repoPath: folder } as AgentRecord;
    records.push(record);
    done.push(`hire ${name}`);
    return record;
  };
  opening = createOpening({
    agents: {
      hiring: { takeOn },
      launch: async () => void done.push("launch"),
      renew: async () => void done.push("renew"),
      mailbox: { fromPerson: (_id: string, text: string) => void done.push(`say ${text}`) },
    } as never,
    records: all,
    builder,
    providers: [claudeProgram, agy],
    detect: async ({ id }) => ({ state: ready.includes(id) ? "ready" : "not-installed" }),
    defaultProvider: () => preferred,
    rememberProject: () => {},
    changed: () => {},
  });
}

beforeEach(() => {
  home = tempFolder();
  project = join(home, "shop");
  mkdirSync(project);
  store = createStore(join(home, "workflows"));
  for (const id of ["one", "two"]) store.save(project, flow(id), "project");
  [records, done, ready, preferred] = [[], [], ["claude"], "claude"];
  start();
});

const open = (editing = "", more: { first?: string; drop?: number; project?: string } = {}) =>
  opening.open({ project, first: "", editing, ...more });
/**
 * Empties the list as it reads it, so each check sees only what happened since the one before.
 */
const did = () => done.splice(0).join(", ");
const draft = () => builder.view("id-builder", project)?.workflow.name;
/**
 * Passes back the time of the draft it has just read, as a window does with the draft it shows.
 */
const edit = (name: string) => {
  const { workflow, at } = builder.view("id-builder", project)!;
  return builder.edit("id-builder", project, { ...workflow, name }, at);
};

test("a project gets one builder, whose name no other agent has", async () => {
  records.push({ id: "x", name: "builder-2", repoPath: "/else" } as AgentRecord);
  // Both calls start before either has hired. They run in turn, so the second finds the first
  // one's record: one hire, two launches. The names "builder" and "builder-2" are then taken,
  // which makes the next project's "builder-3".
  const both = await Promise.all([open("", { first: "Make one" }), open()]);
  expect(both).toEqual([records[1], records[1]]);
  expect(did()).toBe("hire builder, launch, say Make one, launch");
  expect(records[1]!.options).toMatchObject({ role: "Workflow builder", inPlace: true, permissionMode: "manual" });
  mkdirSync(join(home, "other"));
  expect(await open("", { project: join(home, "other") })).toMatchObject({ name: "builder-3" });
  await expect(open("", { project: "" })).rejects.toThrow("Open a project first.");
});

// The columns are the ready programs, the preferred one, whether agy is connected, and the program
// expected. With "other" preferred, which no provider has, the default is taken; with claude
// preferred but not ready, the first usable one. The last row leaves none, so opening is refused
// before a record is made.
test.each([
  [["claude", "agy"], "agy", true, "agy"],
  [["claude", "agy"], "agy", false, "claude"],
  [["claude", "agy"], "other", true, "claude"],
  [["agy"], "claude", true, "agy"],
  [["agy"], "claude", false, undefined],
])("with %j ready and %s preferred it runs on what reaches the office", async (isReady, wanted, connected, program) => {
  [ready, preferred, agyConnected] = [isReady, wanted, connected];
  if (program) expect(await open()).toMatchObject({ provider: program });
  else {
    await expect(open()).rejects.toThrow("The builder needs Claude Code");
    expect(records).toEqual([]);
  }
});

test("it goes on with the same workflow, and begins afresh for another", async () => {
  await open("one");
  expect([did(), draft()]).toEqual(["hire builder, renew, launch", "one"]);
  expect(opening.takeIntro("id-builder")).toMatch(/^The person is changing the saved workflow "one"\./);
  expect(opening.takeIntro("id-builder")).toBeUndefined();
  builder.discard("id-builder");
  await open("one");
  expect([did(), draft()]).toEqual(["launch", "one"]);
  // Nobody changed anything in it, so it follows the file.
  store.rename(project, "one", "project", "One");
  await open("one");
  expect([did(), draft()]).toEqual(["launch", "One"]);
  await open("two");
  expect([did(), draft()]).toEqual(["renew, launch", "two"]);
  await open();
  expect([did(), draft()]).toEqual(["renew, launch", undefined]);
  // A proposed draft that was never saved belongs to no saved workflow, so opening without one
  // goes on with it instead of renewing.
  await builder.propose("id-builder", project, JSON.stringify(flow("new")));
  await open();
  expect([did(), draft()]).toEqual(["launch", "new"]);
});

test("a draft with changes goes only when the person says so, and stays over a restart", async () => {
  await open("one");
  await edit("Mine");
  start();
  await open("one");
  expect(draft()).toBe("Mine");
  did();
  const { at } = builder.view("id-builder", project)!;
  expect(await open("two")).toEqual({ unsaved: { name: "Mine", at } });
  await edit("Mine again");
  // They agreed to lose what it was before.
  expect(await open("two", { drop: at })).toMatchObject({ unsaved: { name: "Mine again" } });
  // The consent named the draft's earlier time, so it doesn't cover the later edit. The empty list
  // shows that the refusal came before any renewal or launch.
  expect([did(), draft()]).toEqual(["", "Mine again"]);
  await open("two", { drop: builder.view("id-builder", project)!.at });
  expect([did(), draft()]).toEqual(["renew, launch", "two"]);
});
