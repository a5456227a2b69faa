/*
 * Builds runs out of short lists of told events and checks what the person would read of them.
 * Most cases go through the small track helper, which folds the events into a run and hands it to
 * trackOf with one shared context; the order of the events therefore decides the result. The push
 * test also holds the step summary and the list of waits against the track, so that all three
 * agree. The landing pill is checked by itself, from a plain hold.
 */
import { describe, expect, it } from "vitest";
import { STANDARD, toRunWorkflow } from "../../../shared/workflows/definition";
import { flow, runOf, step, submitted, type Told } from "../../../shared/workflows/fixture";
import { waitsOf } from "../../../shared/workflows/waits";
import { stepLines, stepSummary } from "./tallies";
import { landingPill, trackOf } from "./track";

const ctx = { auditOn: true, approved: true };
const standard = toRunWorkflow(STANDARD);
const approved: Told = { k: "plan", state: "approved" };
const sentBack: Told = { k: "plan", state: "changes" };
/**
 * With no retries, one failed result already leaves this check out of tries.
 */
const check = flow({ id: "tests", kind: "check", run: "npm test", retries: 0 }, { id: "land", kind: "merge" });
const result = (ok: boolean): Told => ({ k: "check", step: "tests", ok, head: "h" });
const work = flow({ id: "build", kind: "work", name: "Build" }, { id: "land", kind: "merge" });
const landed: Told = { k: "merge", head: "h", how: "checked", held: [] };
/**
 * The error is empty here; cases that depend on its text spread this record and put their own over
 * it.
 */
const trouble = (at: string, command: string, label: string): Told => ({
  k: "trouble",
  step: at,
  command,
  label,
  error: "",
});

const track = (workflow: typeof standard | undefined, ...events: Told[]) => trackOf(runOf(workflow, events), ctx);

describe("trackOf", () => {
  // In the last case the closing "done" matters: the same single step without it keeps its track,
  // as the test of the last station shows.
  it.each<[string, typeof standard | undefined, Told[]]>([
    ["a run without a workflow", undefined, []],
    ["a run that was ended", work, [{ k: "stop" }]],
    ["work that has landed", work, [step("build"), { k: "done" }, landed]],
    ["a finished run with nothing left", flow({ id: "build", kind: "work" }), [step("build"), { k: "done" }]],
  ])("has none for %s", (_, workflow, events) => {
    expect(track(workflow, ...events)).toBeUndefined();
  });

  it("shows the round after a landing again", () => {
    const next = track(work, step("build"), { k: "done" }, landed, { k: "round", round: 2 });
    expect(next).toMatchObject({ round: 2, at: 0, stations: [{ state: "now" }, { state: "next" }] });
  });

  it("stands on the last station while an open run has nothing left", () => {
    // No step is open any more, so trackOf falls back to the last one. The run itself isn't done,
    // which is why a track remains and its station reads "done".
    const { at, stations } = track(flow({ id: "build", kind: "work" }), step("build"))!;
    expect([at, stations.map(({ state }) => state)]).toEqual([0, ["done"]]);
  });

  // Only the named fields are compared. The note of the plan under revision also proves that
  // nothing waits there, since trackOf leaves the note out beside a waiting text.
  it.each<[string, typeof standard, Told[], object]>([
    ["a plan", standard, [submitted()], { at: 0, waiting: "needs your approval" }],
    ["a plan under revision", standard, [submitted(), sentBack], { at: 0, note: "plan sent back: being revised" }],
    ["Run", flow({ id: "a", kind: "work", name: "Build", start: "run" }), [], { waiting: "press Run: Build" }],
    [
      "a refused step",
      work,
      [step("build", "declined")],
      { again: "build", waiting: expect.stringMatching(/^refused/) },
    ],
    ["a check out of tries", check, [result(false)], { waiting: "out of tries: your call" }],
    ["a merge", work, [step("build")], { at: 1, waiting: "ready to land: ask the agent" }],
    [
      "the push that comes before a merge",
      flow({ id: "pr", kind: "pr" }, { id: "land", kind: "merge" }),
      [],
      { waiting: "audit passed: the agent is told to push" },
    ],
  ])("says what waits: %s", (_, workflow, events, said) => {
    expect(track(workflow, ...events)).toMatchObject(said);
  });

  it("counts what went wrong on the way to a station", () => {
    const plan = track(standard, submitted(), sentBack, submitted(), sentBack, submitted(), approved)!;
    // Sent back twice and then approved: the step is passed, but its two tries turn "done" into
    // "trouble".
    expect(plan.stations[0]).toMatchObject({ state: "trouble", tries: 2 });
    // The check gets room for two retries, so that a failure can be followed by a pass.
    const tests = { ...check, steps: check.steps.map((one) => ({ ...one, retries: 2 })) };
    expect(track(tests, result(false), result(true))!.stations[0]).toMatchObject({ state: "trouble", tries: 1 });
    // Compared as a whole, because a check met at once must carry no count: a tries of 0 would
    // fail here.
    expect(track(tests, result(true))!.stations[0]).toEqual({
      id: "tests",
      name: "Check",
      kind: "check",
      state: "done",
    });
  });

  it("tells of a failed command only at its own step and in its own round", () => {
    const push = trouble("build", "git push origin", "network");
    expect(track(work, push)?.trouble).toBe("Push failed: network");
    expect(track(work, trouble("build", "npm test", "tests"))?.trouble).toBe("Tests failed: tests");
    // What is held is worded without its label, so "hook" must not turn up in the text.
    const held = { ...trouble("build", "git commit -m x", "hook"), error: "Quillmoor: commit is held. Not yet." };
    expect(track(work, held)?.trouble).toBe("Commit held");
    // It may have been let out since.
    expect(track(work, { ...held, command: "git push" })?.trouble).toBeUndefined();
    // Once the build is met the run stands on the landing, and the trouble names another step.
    expect(track(work, push, step("build"))?.trouble).toBeUndefined();
    // The new round stands on the build step again, so the step alone would still match; what
    // rules the push out is that it failed before this round began.
    const over: Told[] = [push, { k: "done" }, { k: "round", round: 2 }];
    expect(track(work, ...over)?.trouble).toBeUndefined();
  });
});

it("says what failed of a push that may go out, until something is said of it again", () => {
  const push = flow({ id: "build", kind: "work" }, { id: "pr", kind: "pr", start: "run" });
  const error = "Exit code 128\nfatal: 'origin' does not appear to be a git repository\nfatal: Could not read";
  const failed: Told = { ...trouble("pr", "git push origin qm/ann", "other"), error };
  const ready = [step("build"), step("pr", "approved")];
  // The waits are spread at the end: a run that waits for nothing there gives two entries, not
  // three.
  const said = (...events: Told[]) => {
    const run = runOf(push, [...ready, ...events]);
    return [trackOf(run, ctx)?.waiting, stepSummary(stepLines(run, ctx)).text, ...waitsOf(run, ctx)];
  };
  expect(said()).toEqual(["approved: the agent pushes it", "1 of 2 met"]);
  // Of the three lines of the error only the first "fatal:" one is told, neither the exit code
  // above it nor the line below.
  const why = "push failed: fatal: 'origin' does not appear to be a git repository";
  // The fetch fails later at the same step, yet the push stays the one that is told.
  expect(said(failed, trouble("pr", "git fetch", "other"))).toEqual([why, `1 of 2 met · ${why}`, "unpushed"]);
  expect(said(failed, step("pr", "approved"))).toEqual(said());
  // Git held it: that is asked on a card of its own.
  expect(said({ ...failed, label: "hook", error: "Quillmoor: this push is held. Not yet" })).toEqual(said());
});

it("words a landing that git holds", () => {
  // The two cases change one flag each: merges picks "Land" over "Push", and declined picks the
  // kind and adds "not yet".
  const hold = { agentId: "ann", head: "h", held: [], declined: false, since: 0 };
  expect(landingPill({ ...hold, merges: true })).toMatchObject({ kind: "held", text: "Land held" });
  expect(landingPill({ ...hold, declined: true })).toMatchObject({ kind: "notyet", text: "Push held · not yet" });
});
