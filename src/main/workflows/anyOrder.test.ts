// Tasks in any order of what agents and the person do: nothing leaves the branch before the person let it, and once both go
// on as they are told, every task comes to its end.
import { expect, test } from "vitest";
import type { LandingKind, WorkflowStep } from "../../shared/workflows/definition";
import { openLane } from "../../shared/workflows/lanes";
import { isToMerge } from "../../shared/workflows/steps";
import { taskWaits } from "../../shared/workflows/waits";
import { flow, PLAN, testAnswers, testEngine } from "./fixture";
import { createHeldMerges } from "./heldMerges";
import { createReplyGates } from "./replyGates";

const build: WorkflowStep = { id: "build", kind: "work", name: "Build" };
const pr: WorkflowStep = { id: "pr", kind: "pr", name: "Pull request", start: "run" };
const merge: WorkflowStep = { id: "merge", kind: "merge" };
const FLOWS = [
  [build, pr],
  [{ id: "plan", kind: "plan" }, build, { id: "review", kind: "work", name: "Review" }, pr],
  [build, pr, { id: "tell", kind: "work", name: "Tell" }],
  [build, pr, merge],
  [build, merge],
  [build, { id: "look", kind: "work", name: "Look", by: "person", gate: "approve" }, merge],
  [build, { id: "ship", kind: "work", name: "Ship", start: "run", optional: true }, merge],
] satisfies WorkflowStep[][];
const YES = ["approve", "allow", "skip"];

function office(seed: number) {
  let state = seed;
  const any = (below: number) => {
    state = (state * 48_271) % (2 ** 31 - 1);
    return state % below;
  };
  let made = 0;
  const { engine } = testEngine({
    pick: (_, id) => flow(FLOWS[Number(id ?? 0)]!, { id: String(id ?? 0) }),
    newId: () => `run${++made}`,
  });
  const held = createHeldMerges();
  const gates = createReplyGates({
    ...{ workflows: engine, held, answers: testAnswers(engine, { held }) },
    isRemote: () => true,
    attachCommits: async () => {},
    codes: new Map(),
  });
  let head = "";
  engine.decisions.branchAt("fox", []);
  const out = new Set<string>();
  const letOut = new Set<string>();
  const unasked: string[] = [];

  /** A refusal says what comes first; it is tried again later. */
  const tries = (act: () => unknown): boolean => {
    try {
      act();
      return true;
    } catch {
      return false;
    }
  };
  const steps = (item?: number) => {
    for (let n = 0; n < 5 && tries(() => engine.reports.stepDone("fox", undefined, { ...(item && { item }) })); n++);
  };
  /** The person answers the first thing that takes one of these words. */
  function answer(verbs: readonly string[]): void {
    for (const { code, label, replies } of gates.gatesFor("fox")) {
      const verb = verbs.find((word) => replies.some((reply) => reply.verb === word));
      if (!verb) continue;
      if (verb === "allow" || (verb === "approve" && label.includes('"Pull request"')))
        letOut.add(`${label.includes("merge")} ${head}`);
      gates.reply("fox", `${verb} ${code}${verb === "changes" ? ": more" : ""}`);
      return;
    }
  }
  /** The agent pushes or merges, as far as git lets it. */
  function land(by: LandingKind): void {
    const task = engine.core.taskOf("fox", by, head);
    const reasons = head && engine.landing.landingHold("fox", head, { by });
    if (reasons) held.hold("fox", head, reasons, by);
    if (!head || reasons || !task) return;
    const way = `${by === "merge"} ${head}`;
    // What follows a landing that the person let goes the same way.
    if (task.workflow && (!task.landed || isToMerge(task)) && !out.has(way) && !letOut.has(way))
      unasked.push(`${by} of ${task.title}`);
    out.add(way);
    if (!engine.landing.landedHead("fox", head)) engine.landing.landing("fox", head, { by, anyway: true });
    held.clear("fox");
  }
  const commit = () => {
    if (engine.gates.commitBlock("fox", "/work", [])) return;
    head = `c${++made}`;
    engine.commits.commit("fox", head, head);
    engine.decisions.branchAt("fox", [head]);
  };
  /** The person commits what lies in the folder. What the agent has committed just before is told of later. */
  const personCommits = (isLate: boolean) => {
    const before = head;
    const late = isLate ? [`c${++made}`] : [];
    head = `c${++made}`;
    engine.commits.commit("fox", head, head, undefined, { byPerson: true });
    for (const sha of late) engine.commits.commit("fox", sha, sha);
    engine.decisions.branchAt("fox", [...late, head]);
    for (const way of ["true", "false"]) if (!isLate && letOut.has(`${way} ${before}`)) letOut.add(`${way} ${head}`);
  };
  /** The branch moves on to what somebody else made. */
  const takeUp = () => {
    head = `c${++made}`;
    engine.decisions.branchAt("fox", [head]);
  };
  const begin = () =>
    engine.tasks.addition("fox", "More") ?? engine.tasks.begin("fox", "Task", { workflow: String(any(FLOWS.length)) });
  const plan = () => engine.plans.submitPlan("fox", "plan.md", PLAN);
  const done = () => engine.tasks.done("fox");
  const again = () => engine.tasks.begin("fox", "Again", { followUp: true });
  const waits = () => taskWaits(engine.core.mine("fox"), engine.core.ctx);
  /** What was added to a task that is over, and never reported. */
  const unbuilt = () => engine.core.mine("fox").flatMap((run) => openLane(run, engine.core.ctx(run)) ?? []);
  const deeds = [
    ...[begin, again, commit, takeUp, steps, steps, plan, done, () => land("pr"), () => land("merge")],
    ...[() => answer(YES), () => answer(["changes", "decline", "keep"])],
    ...[() => personCommits(false), () => personCommits(true)],
  ];

  /** Of those that are to be pushed and merged, what counts as merged and never was. */
  const unmerged = () =>
    engine.core.mine("fox").filter((run) => {
      const ended = engine.core
        .states(run)
        .filter(({ kind, state }) => ["pr", "merge"].includes(kind) && state === "passed");
      return ended.length === 2 && !run.landed?.merged;
    });

  return {
    unmerged,
    unasked,
    mess: () => tries(deeds[any(deeds.length)]!),
    /** Both do what they are told; gives what is left then. */
    settle() {
      const left = () => [engine.core.openRun("fox"), ...waits(), ...unbuilt()].filter(Boolean);
      for (let round = 0; round < 12 && left().length > 0; round++) {
        const run = engine.core.openRun("fox");
        engine.decisions.turnOver("fox", () => true);
        if (run && engine.tasks.planRequired(run)) tries(plan);
        for (let n = 0; n < 6; n++) answer(YES);
        for (const item of [undefined, 2, 3, 4, 5, 6, 7, 8, 9]) steps(item);
        if (engine.landing.emptyPush("fox", head) !== undefined)
          tries(() => engine.reports.askSkip("fox", ["pr"], "Nothing to push"));
        land("pr");
        if (waits().some(({ kind }) => kind === "land"))
          engine.landing.landing("fox", head, { by: "merge", anyway: true });
        tries(done);
      }
      return left();
    },
  };
}

test("in any order of events nothing goes out unasked, and each task gets done", () => {
  for (let seed = 1; seed <= 300; seed++) {
    const { mess, settle, unasked, unmerged } = office(seed);
    for (let deed = 0; deed < 25; deed++) mess();
    expect({ seed, left: settle(), unasked, unmerged: unmerged() }).toEqual({
      seed,
      left: [],
      unasked: [],
      unmerged: [],
    });
  }
}, 60_000);
