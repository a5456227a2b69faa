/*
 * Puts the landing rules to the test on an engine with a clock that the tests can move: what holds
 * a push or a merge, whose word lets it go, and what ends the task. Most tests begin a task for
 * one agent, report commits and finished steps, let the person answer, and then compare the
 * reasons for a hold, null meaning none. The order of calls matters throughout, since an approval
 * covers the commits reported before it and not those after. Later tests add the list of held
 * pushes and the requests by which the person answers them.
 */
import { expect, test, vi } from "vitest";
import type { WorkflowStep } from "../../shared/workflows/definition";
import type { WorkflowSummary } from "../../shared/workflows/summary";
import { taskWaits } from "../../shared/workflows/waits";
import { createSpending } from "../usage/spending";
import { flow, PLAN, standing, testAnswers, testEngine } from "./fixture";
import { createHeldMerges } from "./heldMerges";
import { landingRequests } from "./landingRequests";
import { createSummary } from "./summary";
import { createTaskWaits } from "./taskWaits";

const MIN = 60_000;
/**
 * Gives the engine a workflow of just these steps and opens the task "Door" for fox, so every
 * caller starts with an open run whose id comes back as run.
 */
const begun = (steps: WorkflowStep[], dial: "balanced" | "economy" = "balanced") => {
  const made = testEngine({ workflow: flow(steps), dial: () => dial });
  return { ...made, run: made.engine.tasks.begin("fox", "Door") };
};

test("a commit belongs to the task in whose time it was made", () => {
  const { engine, clock } = testEngine();
  const at = (minutes: number) => 1_000_000 + minutes * MIN;
  const tasks = () =>
    engine.core.runs().map(({ title, auto, rounds }) => [title, !!auto, rounds.flatMap(({ commits }) => commits)]);
  const commit = (sha: string, minutes: number) => {
    // Moves the clock forward to the commit's time but never back, so a commit with an earlier
    // time arrives late, as b1 does: made at minute 65, reported at minute 70.
    clock.now = Math.max(clock.now, at(minutes));
    engine.commits.commit("fox", sha, `Commit ${sha}`, at(minutes));
  };

  // Nothing is announced: what is made within ten minutes is one piece of work.
  commit("a1", 1);
  // Five minutes after a1, so both share one unannounced task. The next, a3, comes 24 minutes
  // after a2 and opens another.
  commit("a2", 6);
  commit("a3", 30);
  clock.now = at(60);
  const run = engine.tasks.begin("fox", "Door");
  clock.now = at(70);
  engine.tasks.finish(run);
  // Minute 65 lies between the start of "Door" at 60 and its finish at 70, so it belongs there
  // although the task is finished by now. The repeated report must not list it twice.
  commit("b1", 65);
  commit("b1", 65);
  // Made ten minutes after the finish, it still goes to "Door" but carries the flag. The one after
  // it, from before any of the tasks, is listed nowhere.
  commit("b2", 80);
  commit("old", -5);
  expect(tasks()).toEqual([
    ["Commit a1", true, [expect.objectContaining({ sha: "a1" }), expect.objectContaining({ sha: "a2" })]],
    ["Commit a3", true, [expect.objectContaining({ sha: "a3" })]],
    [
      "Door",
      false,
      [
        { sha: "b1", subject: "Commit b1", t: at(65) },
        { sha: "b2", subject: "Commit b2", t: at(80), flagged: true },
      ],
    ],
  ]);
});

test("the person lets a push whose commits are from a clock that was ahead, and nothing that comes after", () => {
  const { engine, run, clock } = begun([
    { id: "build", kind: "work", name: "Build" },
    { id: "pr", kind: "pr", start: "run" },
  ]);
  const hold = (head: string) => engine.landing.landingHold("fox", head);
  clock.now += 90 * MIN;
  // Its stamp lies an hour ahead of the clock, so it is later than the approval below. The
  // approval must count all the same, because the commit was known when the person gave it.
  engine.commits.commit("fox", "a1", "From elsewhere", clock.now + 60 * MIN);
  engine.reports.stepDone("fox", "build");
  engine.decisions.approveStep(run, "pr", "approved");
  expect(hold("a1")).toBeNull();
  // Stamped an hour ahead just as a1 was, but reported after the approval, so it is held. What
  // counts is the order in which things were told, not the stamps.
  engine.commits.commit("fox", "a2", "More", clock.now + 60 * MIN);
  expect(hold("a2")).toEqual(['"Pull request" has not been approved.']);
  // The second approval now carries an earlier time than the first: about 30 minutes after the
  // test began against 90, while a2 is stamped at 150. It must still replace what came before.
  clock.now -= 60 * MIN;
  engine.decisions.approveStep(run, "pr", "approved");
  expect(hold("a2")).toBeNull();
  clock.now += MIN;
  // Without a given time it takes the clock's, which is far earlier than the stamp of a2. It is
  // nevertheless new since the approval, and held.
  engine.commits.commit("fox", "a3", "Unseen");
  expect(hold("a3")).toEqual(['"Pull request" has not been approved.']);
});

test("a push waits for the person's Run, and ends the task when nothing comes after it", () => {
  const { engine, run } = begun([
    { id: "build", kind: "work", name: "Build" },
    { id: "pr", kind: "pr", start: "run" },
  ]);
  expect(engine.landing.landingHold("fox", "a1")).toEqual(['"Pull request" has not been approved.']);
  engine.reports.stepDone("fox", "build");
  engine.decisions.approveStep(run, "pr", "approved");
  expect(engine.landing.landingHold("fox", "a1")).toBeNull();
  expect(engine.landing.mayAskPush("fox")).toBe(true);

  // What is committed after the approval doesn't go out on it, not even in the same second.
  const approved = engine.core.byId(run)!.rounds[0]!.steps.at(-1)!.t;
  // Git keeps whole seconds, so the time is rounded down: an approval at 1,000,400 ms gives a
  // commit at 1,000,000 ms, seemingly before it. Comparing times alone would let this commit out.
  engine.commits.commit("fox", "a2", "One more", Math.floor(approved / 1000) * 1000);
  expect(engine.landing.landingHold("fox", "a2")).toEqual(['"Pull request" has not been approved.']);

  // Without anyway, landing checks the hold itself and throws with the reasons as a list, so a
  // caller that skipped landingHold still can't record a landing that is held.
  expect(() => engine.landing.landing("fox", "a2")).toThrow(
    'Not ready to land:\n- "Pull request" has not been approved.',
  );
  // The permission names one head: a2 may go, while a3 gets its reasons back.
  engine.landing.allowLanding("fox", "a2");
  expect([engine.landing.landingHold("fox", "a2"), engine.landing.landingHold("fox", "a3")]).toEqual([
    null,
    expect.any(Array),
  ]);
  // The permission made the hold null, yet the record still names the unapproved step, since
  // letting a push go is not the same as approving the step. The unchecked option adds the second
  // reason.
  engine.landing.landing("fox", "a2", { anyway: true, unchecked: true });
  expect(engine.core.byId(run)).toMatchObject({
    status: "done",
    landed: {
      head: "a2",
      how: "anyway",
      held: ['"Pull request" has not been approved.', "Pushed without the hold: git push --no-verify."],
    },
  });
  expect(engine.landing.landedHead("fox", "a2")).toBe(true);
});

test("work after the push keeps the task open, and a later task isn't ended by an earlier one's push", () => {
  const { engine, run } = begun([
    { id: "pr", kind: "pr" },
    { id: "tell", kind: "work", name: "Tell" },
  ]);
  expect(engine.landing.mergeCheck("fox", "a1")).toBeNull();
  engine.commits.commit("fox", "a1", "Door", engine.core.byId(run)!.startedAt);
  // This push step has no start of "run", so it needs no word from the person. That is why the
  // landing is recorded as checked with nothing held, even though anyway was passed.
  engine.landing.landing("fox", "a1", { anyway: true });
  expect(engine.core.byId(run)).toMatchObject({ status: "open", landed: { how: "checked", held: [] } });
  engine.reports.stepDone("fox", "tell");
  const next = engine.tasks.begin("fox", "Window");
  engine.landing.landing("fox", "a1", { anyway: true });
  expect(engine.core.byId(next)!.status).toBe("open");
});

test("what was pushed still has to be merged where the workflow says so, and only when the person lets it", () => {
  const { engine, run } = begun([
    { id: "pr", kind: "pr", start: "run" },
    { id: "tell", kind: "work", name: "Tell" },
    { id: "land", kind: "merge" },
  ]);
  const { landing, decisions, reports, core } = engine;
  const asked = { by: "merge" } as const;
  // The kinds of question the person still has to answer for this task, worked out from its
  // present state at each call.
  const waits = () => taskWaits([core.byId(run)!], core.ctx).map(({ kind }) => kind);
  engine.commits.commit("fox", "a1", "Door", core.byId(run)!.startedAt);
  decisions.approveStep(run, "pr", "approved");
  landing.landing("fox", "a1", { by: "pr", anyway: true });
  reports.stepDone("fox", "tell");
  // The agent calls the task done, but the merge step is still to come and keeps waiting for the
  // person.
  engine.tasks.done("fox");
  expect([standing(core.states(core.byId(run)!)), waits()]).toEqual(["pr passed, tell passed, land waiting", ["land"]]);
  // Pushed but not yet merged: the head doesn't count as landed, while the push itself is held no
  // more. The same head asked for as a merge is held on the step "Land".
  expect([landing.landedHead("fox", "a1"), landing.landingHold("fox", "a1", { by: "pr" })]).toEqual([false, null]);
  expect(landing.landingHold("fox", "a1", asked)).toEqual(['"Land" has not been approved.']);

  landing.allowLanding("fox", "a1", "merge");
  expect(landing.landingHold("fox", "a1", asked)).toBeNull();
  landing.landing("fox", "a1", { by: "merge", anyway: true });
  expect([standing(core.states(core.byId(run)!)), waits()]).toEqual(["pr passed, tell passed, land passed", []]);
  expect(landing.landedHead("fox", "a1")).toBe(true);
});

test("a push ends the task whose merge was skipped", () => {
  const { engine, run } = begun([
    { id: "pr", kind: "pr", start: "run" },
    { id: "land", kind: "merge", optional: true },
  ]);
  const { landing, decisions, reports, core } = engine;
  engine.commits.commit("fox", "a1", "Door", core.byId(run)!.startedAt);
  // The agent asks for the skip and the person grants it below. With the merge out of the way the
  // push is the last step, so it ends the task and its head counts as landed, unlike in the test
  // before.
  reports.askSkip("fox", ["land"], "It is merged on the server");
  decisions.answerSkip(run, true);
  decisions.approveStep(run, "pr", "approved");
  landing.landing("fox", "a1", { by: "pr", anyway: true });
  expect([core.byId(run)!.status, landing.landedHead("fox", "a1")]).toEqual(["done", true]);
});

test("a merge leaves the task open while its agent is at work that was added to it", () => {
  const { engine, run } = begun([
    { id: "build", kind: "work", name: "Build" },
    { id: "merge", kind: "merge" },
  ]);
  engine.reports.stepDone("fox", "build");
  expect(engine.landing.atLanding("fox")).toBe(true);
  // Adds a second item, so the build step has to be done once more for it. The agent is therefore
  // no longer at the landing, and merging a1 must leave the task open.
  engine.tasks.addition("fox", "Window");
  expect(engine.landing.atLanding("fox")).toBe(false);
  engine.landing.landing("fox", "a1", { anyway: true });
  expect(engine.core.byId(run)?.status).toBe("open");
  // With item 2 reported nothing but the merge is left, so landing a2 closes the task.
  engine.reports.stepDone("fox", "build", { item: 2 });
  engine.landing.landing("fox", "a2", { anyway: true });
  expect(engine.core.byId(run)?.status).toBe("done");
  // Its agent may still say so.
  engine.tasks.done("fox", "Both are in.");
});

test("nobody is asked to let a task go before what was added to it is done, but they may", () => {
  const { engine, run } = begun([
    { id: "build", kind: "work", name: "Build" },
    { id: "pr", kind: "pr", start: "run" },
  ]);
  const { core, decisions, reports, tasks } = engine;
  const waits = () => taskWaits([core.byId(run)!], core.ctx).map(({ kind }) => kind);
  tasks.addition("fox", "Window");
  // Reporting the build finishes it for the first item alone. The next step is the same build for
  // item 2, and start is false because the person isn't asked yet.
  expect(reports.stepDone("fox", "build").next).toMatchObject({ id: "build", item: 2, start: false });
  expect(core.nextLeft(core.byId(run)!)).toMatchObject({ id: "build", item: 2 });
  // The push step is marked early: no question is put to the person, but an approval given now is
  // accepted, as the next lines show.
  expect([waits(), core.states(core.byId(run)!).at(-1)]).toEqual([[], expect.objectContaining({ early: true })]);

  decisions.approveStep(run, "pr", "approved");
  expect(engine.landing.landingHold("fox", "a1")).toBeNull();
  expect(tasks.currentStep("fox")).toMatchObject({ item: 2, pushes: true });

  // Reported after the early approval, so it uses that up. Still nobody is asked, because item 2
  // isn't done; once it is, the question comes up for the first time.
  engine.commits.commit("fox", "a1", "One more");
  expect(waits()).toEqual([]);
  expect(reports.stepDone("fox", "build", { item: 2 }).next).toMatchObject({ id: "pr", start: true });
  expect(waits()).toEqual(["approve"]);
});

test("what was added to a task goes out after the first of it was pushed, on a word of its own", () => {
  const { engine, run } = begun([
    { id: "build", kind: "work", name: "Build" },
    { id: "pr", kind: "pr", start: "run" },
  ]);
  const pr = () => engine.core.states(engine.core.byId(run)!).find(({ id }) => id === "pr");
  // Reports the commit, asks for the hold and lands only if there is none. It returns the reasons,
  // so null means that the push went out.
  const push = (head: string) => {
    engine.commits.commit("fox", head, head);
    const held = engine.landing.landingHold("fox", head, { by: "pr" });
    if (!held) engine.landing.landing("fox", head, { anyway: true, by: "pr" });
    return held;
  };
  engine.reports.stepDone("fox", "build");
  engine.tasks.addition("fox", "Window");
  engine.commits.commit("fox", "a1", "Door");
  engine.decisions.approveStep(run, "pr", "approved");
  // The commit a1 was reported before the approval, and push reports it again. The repetition
  // doesn't count as new work, or the approval would be lost here.
  expect(push("a1")).toBeNull();
  expect([engine.core.byId(run)?.status, pr()?.state]).toEqual(["open", "passed"]);

  // The first push passed the step, but that word covered a1 and not a2. The task is still open
  // for item 2, so another addition joins the same run.
  expect(push("a2")).toEqual(['"Pull request" has not been approved.']);
  expect(engine.tasks.addition("fox", "Wall")?.id).toBe(run);
  engine.reports.stepDone("fox", "build", { item: 2 });
  expect(engine.reports.stepDone("fox", "build", { item: 3 })).toMatchObject({ next: { id: "pr", start: true } });
  // The step had passed with a1 and now waits again, because the added items are done and their
  // commits have not gone out. It needs a second approval, after which a2 lands and ends the task.
  expect(pr()).toMatchObject({ state: "waiting", awaiting: true });
  expect(push("a2")).toEqual(['"Pull request" has not been approved.']);
  engine.decisions.approveStep(run, "pr", "approved");
  expect([push("a2"), engine.core.byId(run)?.status]).toEqual([null, "done"]);
});

test("what earlier tasks left on the branch goes out on the person's word on a later one, and is asked for no more", () => {
  const { engine, run: door } = begun([
    { id: "build", kind: "work", name: "Build" },
    { id: "pr", kind: "pr", start: "run" },
  ]);
  engine.commits.commit("fox", "a1", "Door");
  engine.reports.stepDone("fox", "build");
  engine.tasks.done("fox");
  const waits = () => taskWaits(engine.core.mine("fox"), engine.core.ctx);
  const window = engine.tasks.begin("fox", "Window");
  // "Door" was called done without its push being approved, so its question stays. "Window" has
  // none yet because its build isn't reported.
  expect(waits()).toEqual([{ run: door, kind: "approve" }]);
  engine.commits.commit("fox", "b1", "Window");
  engine.reports.stepDone("fox", "build");
  engine.decisions.approveStep(window, "pr", "approved");
  // Passing without anyway shows that the approval of "Window" is enough for the whole branch.
  // Both tasks are then marked as landed with the head b1, which also settles the open question of
  // "Door".
  engine.landing.landing("fox", "b1", { by: "pr" });
  expect([engine.core.byId(door)?.landed, engine.core.byId(window)?.landed]).toMatchObject([
    { head: "b1", how: "checked" },
    { head: "b1", how: "checked" },
  ]);
  expect(waits()).toEqual([]);
});

test("a merge is held by the plan, the review and the person", () => {
  const { engine, run } = begun([
    { id: "plan", kind: "plan" },
    { id: "build", kind: "work", name: "Build" },
    { id: "audit", kind: "audit" },
    { id: "ok", kind: "approve", name: "Your look" },
    { id: "merge", kind: "merge" },
  ]);
  const held = () => engine.landing.landingHold("fox", "a1");
  // Without a plan the missing plan is the sole reason given. Once one is submitted, the wait for
  // its approval and the missing review are both named.
  expect(held()).toEqual(["No plan was approved for this task."]);
  engine.plans.submitPlan("fox", ".quillmoor/plan.md", PLAN);
  expect(held()).toEqual([
    "The plan is still waiting for your approval.",
    "The review has not run for this branch yet.",
  ]);
  engine.plans.decide(run, "approved");
  engine.reports.stepDone("fox", "build");
  const at = { t: engine.core.deps.now(), run };
  const findings = [{ kind: "goal-unmet", text: "It still squeaks." } as const];
  // A finished review is not enough: its one finding holds the landing until the person has seen
  // it. The entry further down marks it by its index in the list, 0.
  engine.core.append({ k: "audit", ...at, head: "a1", state: "done", findings, files: 1, lines: 1, truncated: false });
  expect(held()).toEqual(["1 audit finding has not been seen."]);
  engine.core.append({ k: "seen", ...at, head: "a1", which: [0] });
  // The approval is named once the review no longer stands in the way, so the reasons follow the
  // order of the steps.
  expect(held()).toEqual(['"Your look" has not been approved.']);
  engine.decisions.approveStep(run, "ok", "approved");
  expect(held()).toBeNull();
  // Another head has not been reviewed; the person may do without.
  expect(engine.landing.landingHold("fox", "a2")).toEqual(["The review has not run for this branch yet."]);
  // Takes a fresh time from the clock in place of the one that the spread brings along from before
  // the review.
  engine.core.append({ k: "step", ...at, t: engine.core.deps.now(), round: 1, step: "audit", state: "skipped" });
  expect(engine.landing.landingHold("fox", "a2")).toBeNull();
  // Goes through without anyway, since the skipped review holds nothing. The record still says
  // "anyway" and why, so that doing without the review stays visible.
  engine.landing.landing("fox", "a2");
  expect(engine.core.byId(run)).toMatchObject({
    status: "done",
    landed: { how: "anyway", held: ["The review was set aside."] },
  });
});

test("work goes past no approval because it wasn't reported, or was sent back", () => {
  const { engine, run } = begun([
    { id: "build", kind: "work", name: "Build" },
    { id: "ok", kind: "approve", name: "Your look" },
    { id: "pr", kind: "pr" },
    { id: "after", kind: "approve", name: "Afterwards" },
  ]);
  const held = () => engine.landing.landingHold("fox", "a1");
  // The build hasn't been reported, and that alone is no reason to hold. The approval behind it
  // is, or an agent could get past it by keeping silent.
  expect(held()).toEqual(['"Your look" has not been approved.']);
  engine.reports.stepDone("fox", "build");
  engine.decisions.approveStep(run, "ok", "changes");
  expect(held()).toEqual(['"Your look" has not been approved.']);
  // Sending the work back means that the build is reported again before the person approves. At
  // the end the hold is null although "Afterwards" is unapproved, because that step comes after
  // the push.
  engine.reports.stepDone("fox", "build");
  engine.decisions.approveStep(run, "ok", "approved");
  expect(held()).toBeNull();
});

test("a check holds the landing until it passed for that very commit", () => {
  const { engine, run } = begun([
    { id: "test", kind: "check", name: "Tests", run: "npm test", gate: "pass", retries: 0 },
  ]);
  const result = { attempt: 1, exit: 0, timedOut: false, ms: 20, tail: "ok" };
  // Writes the outcome of one check run for a given head straight into the log, without running a
  // command.
  const ran = (head: string, ok: boolean) =>
    engine.core.append({ k: "check", t: engine.core.deps.now(), run, round: 1, step: "test", head, ok, ...result });
  const held = (head: string) => engine.landing.landingHold("fox", head);
  ran("a1", true);
  expect(held("a1")).toBeNull();
  expect(held("a2")).toEqual(['"Tests" has not passed for the branch as it is now.']);
  ran("a2", false);
  // With no retries allowed the first failure is final, so the reason changes from not having
  // passed yet to having failed. The pass for a1 has no say in it.
  expect(held("a2")).toEqual(['"Tests" failed after 1 tries.']);
  expect(engine.landing.mergeCheck("fox", "a2")?.checks).toEqual([
    { id: "test", name: "Tests", run: "npm test", state: "failed", tries: 1, ms: 20, tail: "ok" },
  ]);
});

test("a push that was sent back is held no more, the next task's is", () => {
  const { engine, clock, run } = begun([
    { id: "build", kind: "work" },
    { id: "pr", kind: "pr", start: "run" },
  ]);
  const held = createHeldMerges();
  const push = (sha: string) => {
    engine.commits.commit("fox", sha, sha, clock.now);
    engine.reports.stepDone("fox", "build");
    held.hold("fox", sha, ["It waits."]);
    // Replaces the made-up reason with what the engine says now, and would drop the entry if there
    // were nothing to hold.
    held.review(engine);
    return held.list().map(({ head }) => head);
  };
  expect(push("a1")).toEqual(["a1"]);
  engine.decisions.approveStep(run, "pr", "changes");
  // The person sent the push step back, so review treats the matter as over and deletes the entry.
  // For b1 it must look at the new task instead, or the old answer would release that push as
  // well.
  held.review(engine);
  expect(held.list()).toEqual([]);
  engine.tasks.begin("fox", "Hinges");
  expect(push("b1")).toEqual(["b1"]);
});

test("a push that the person let out waits again once they refused it, skipped it or ended its task", () => {
  const { engine, run } = begun([
    { id: "build", kind: "work" },
    { id: "pr", kind: "pr", name: "Pull request", start: "run" },
  ]);
  const { landing, decisions, tasks } = engine;
  engine.commits.commit("fox", "a1", "Door");
  engine.reports.stepDone("fox", "build");
  // Lets a1 go anew before every answer, so each of the three has a valid permission to take away.
  // The first value must be null and the second a reason.
  const afterAll = (no: () => unknown) => {
    landing.allowLanding("fox", "a1", "pr");
    const before = landing.landingHold("fox", "a1", { by: "pr" });
    no();
    return [before, landing.landingHold("fox", "a1", { by: "pr" })];
  };
  expect(afterAll(() => decisions.declineStep(run, "pr"))).toEqual([null, ['"Pull request" was refused.']]);
  // Letting the push go after the refusal made the hold null again, so the latest word wins.
  // Skipping the refused step then changes the reason from refused to not approved.
  expect(afterAll(() => decisions.skipRefused(run, "pr"))).toEqual([null, ['"Pull request" has not been approved.']]);
  expect(afterAll(() => tasks.endRun(run, "Enough"))).toEqual([null, ['"Pull request" has not been approved.']]);
});

test("who lets a held push go is asked no more for the Run of its step, until the agent commits again", async () => {
  const { engine, run } = begun([
    { id: "build", kind: "work" },
    { id: "pr", kind: "pr", name: "Pull request", start: "run" },
  ]);
  const { core, commits, landing, reports } = engine;
  const held = createHeldMerges();
  const waits = () => taskWaits(core.mine("fox"), core.ctx).map(({ kind }) => kind);
  const summary = createSummary({ core, spending: async () => createSpending() });
  const told = async () => ((await summary()) as WorkflowSummary).letOut;
  commits.commit("fox", "a1", "Door");
  // The agent pushes before it reports its work.
  held.hold("fox", "a1", landing.landingHold("fox", "a1", { by: "pr" })!);
  // The person answers the held push itself, not the step in the task. That must also quiet the
  // step's question, so no wait appears when the build is reported.
  testAnswers(engine, { held }).landing("fox", true);
  reports.stepDone("fox", "build");
  expect([waits(), core.nextLeft(core.byId(run)!)?.start, await told()]).toEqual([[], false, [run]]);

  // A new commit ends the permission for a1: the question returns and the summary no longer lists
  // the run as let out.
  commits.commit("fox", "a2", "Hinges");
  expect([waits(), await told()]).toEqual([["approve"], []]);
  landing.allowLanding("fox", "a2", "pr");
  landing.landing("fox", "a2", { by: "pr", anyway: true });
  // They let it go; the step's own question they never answered.
  expect(core.byId(run)?.landed).toMatchObject({ how: "anyway", held: ['"Pull request" has not been approved.'] });
});

test("the word on a held push is for the agent that was held, and windows hear when it is good no more", () => {
  const changed = vi.fn();
  const workflow = flow([{ id: "pr", kind: "pr", start: "run" }]);
  const { engine } = testEngine({ workflow, changed });
  const { core, commits, decisions, landing, tasks } = engine;
  const runs = ["fox", "owl"].map((agent) => {
    const run = tasks.begin(agent, "Door");
    commits.commit(agent, `${agent}1`, "Door");
    return run;
  });
  const standings = () => [core.letOut(), ...runs.map((run) => standing(core.states(core.byId(run)!)))];
  // The commit belongs to owl, so naming it for fox lets out neither task. With fox1 as the head
  // it works for fox, and owl still waits although owl1 is named along.
  landing.allowLanding("fox", "owl1", "pr", ["owl1"]);
  expect(standings()).toEqual([[], "pr waiting awaiting", "pr waiting awaiting"]);
  landing.allowLanding("fox", "fox1", "pr", ["owl1"]);
  expect(standings()).toEqual([[runs[0]], "pr waiting approved", "pr waiting awaiting"]);

  decisions.branchAt("fox", ["fox1"]);
  // Forgets the calls made so far, so that the count of 1 below stands for the moment when b1
  // comes to lie above fox1 and the permission ends.
  changed.mockClear();
  // Somebody else's, which its branch took up.
  decisions.branchAt("fox", ["b1", "fox1"]);
  expect([...standings(), changed.mock.calls.length]).toEqual([[], "pr waiting awaiting", "pr waiting awaiting", 1]);
});

test("what was to be changed before isn't said again with a push that the person lets go", () => {
  const { engine, run } = begun([{ id: "pr", kind: "pr", start: "run" }]);
  engine.commits.commit("fox", "a1", "Door");
  // The note belongs to the answer on a1. Once a2 is let go there must be no words to pass on, or
  // the agent would be told again to rename.
  engine.decisions.approveStep(run, "pr", "changes", { note: "Rename it." });
  engine.commits.commit("fox", "a2", "Gate");
  engine.landing.allowLanding("fox", "a2", "pr");
  expect(engine.landing.pushWord("fox", "a2")).toBe("");
});

test("what the person commits on top of a push that they let out goes along, what the agent does doesn't", () => {
  const { engine } = begun([{ id: "pr", kind: "pr", start: "run" }]);
  engine.commits.commit("fox", "a1", "Door");
  engine.landing.allowLanding("fox", "a1", "pr");
  engine.commits.commit("fox", "a2", "Hinges", undefined, { byPerson: true });
  const isHeld = (head: string) => engine.landing.landingHold("fox", head, { by: "pr" }) !== null;
  expect(isHeld("a2")).toBe(false);
  // Told of later, it may lie below theirs.
  engine.commits.commit("fox", "a3", "Lock");
  // The agent's commit ends the permission for a2 too, not just for itself, since a2 may contain
  // it.
  expect(["a2", "a3"].map(isHeld)).toEqual([true, true]);
});

test("the person lets the commit go that they read about, not a later one", () => {
  const held = createHeldMerges();
  const { engine } = testEngine();
  const allowed: string[] = [];
  const pushes: string[] = [];
  const told: string[] = [];
  // Keeps the real landing methods but records the heads that get allowed, so the test can tell
  // which commit the answer reached.
  const landing = { ...engine.landing, allowLanding: (_: string, head: string) => void allowed.push(head) };
  const workflows = { ...engine, landing };
  // These are messages to the windows, not git pushes; the name of the channel is all that is
  // kept.
  const push = (...[channel]: unknown[]) => void pushes.push(String(channel));
  const requests = landingRequests({
    workflows,
    answers: testAnswers(workflows, { held, push }),
    wake: () => {},
    tell: (_, note) => void told.push(note),
    held,
    push,
    nudge: async () => {},
  });
  const ask = (what: "allow" | "decline" | "reopen", ...head: string[]) =>
    requests[`landing:${what}`]?.({ id: "window" }, "fox", ...(head as [string]));
  // Nothing is held yet, so this must do nothing: of the five requests up to the comparison below,
  // three reach the windows, the decline, the reopen and the permission for a2.
  ask("allow");
  held.hold("fox", "a1", ["It waits."]);
  ask("decline");
  expect(held.list()).toMatchObject([{ agentId: "fox", head: "a1", held: ["It waits."], declined: true }]);
  ask("reopen");
  held.hold("fox", "a2", ["It waits."]);
  // The hold on a2 has taken the place of a1, so an answer that names a1 is refused instead of
  // being applied to a commit the person hasn't read about.
  expect(() => ask("allow", "a1")).toThrow("The agent has committed more since. Look at that first.");
  ask("allow", "a2");
  expect([allowed, held.list(), pushes]).toEqual([["a2"], [], ["landing", "landing", "landing"]]);
  held.hold("fox", "a3", ["It waits."], "merge");
  // Without a head the answer goes to whatever is held now. As a3 was held for a merge, the agent
  // is told to merge again, not to push.
  ask("allow");
  // It heard git's refusal, and would wait for ever.
  expect(told).toEqual([
    "The person said not yet: do not push.",
    "The person allowed the push although it was held: push again.",
    "The person allowed the merge although it was held: merge again.",
  ]);
});

test("switched off, workflows hold and ask about the landing of an open task alone", async () => {
  let isOn = true;
  const { engine } = testEngine({ workflow: flow([{ id: "merge", kind: "merge" }]), enabled: () => isOn });
  const told = vi.fn();
  const waits = createTaskWaits(engine, createHeldMerges(), told);
  // The first reckoning comes later than the call that creates it, so the test waits for the first
  // notice before it reads anything.
  await vi.waitUntil(() => told.mock.calls.length > 0);
  const run = engine.tasks.begin("fox", "Door");
  expect(waits.of("fox")).toEqual([{ run, kind: "land" }]);
  isOn = false;
  // Has the waits worked out again after the switch. The task is still open, so its question
  // stays; it goes once the agent calls the task done.
  waits.changed();
  expect(waits.of("fox")).toEqual([{ run, kind: "land" }]);
  engine.tasks.done("fox");
  waits.changed();
  expect([waits.of("fox"), engine.landing.mergeCheck("fox", "a1")]).toEqual([[], null]);
});

test("switched off, workflows hold a push until the person has let it, also where its agent calls the task done", () => {
  let isOn = true;
  const { engine } = testEngine({
    workflow: flow([
      { id: "build", kind: "work" },
      { id: "pr", kind: "pr", name: "PR", start: "run" },
    ]),
    enabled: () => isOn,
  });
  const hold = () => engine.landing.landingHold("fox", "a1", { by: "pr" });
  engine.tasks.begin("fox", "Window");
  engine.reports.stepDone("fox");
  // While workflows are on, the agent may call a task done with its push step unapproved. Switched
  // off, the same call throws further down, which keeps the task open and the push held.
  engine.tasks.done("fox");
  const run = engine.tasks.begin("fox", "Door");
  engine.commits.commit("fox", "a1", "door");
  isOn = false;
  engine.reports.stepDone("fox");
  const done = () => engine.tasks.done("fox");
  expect(done).toThrow('"PR" has not been approved. Stop here and wait');
  expect(hold()).toEqual(['"PR" has not been approved.']);
  engine.decisions.declineStep(run, "pr");
  expect(done).toThrow('"PR" was refused.');
  // Takes the refusal back so that the step can be approved. After the approval the hold is null
  // and the same call to done goes through.
  engine.decisions.askAgain(run, "pr");
  engine.decisions.approveStep(run, "pr", "approved");
  expect(hold()).toBeNull();
  done();
  expect(engine.core.byId(run)?.status).toBe("done");
});
