// What an agent says of its steps. A refusal tells it how to put things right.
import { TOOL } from "../../shared/mcp/office";
import { Refusal } from "../../shared/refusal";
import { isLanding, isSkippable, type RunStep, type RunWorkflow } from "../../shared/workflows/definition";
import { isOpenWork, openLane } from "../../shared/workflows/lanes";
import { hasLanded, latestRound, type Round, type Run } from "../../shared/workflows/run";
import {
  entriesFor,
  isThrough,
  type Lane,
  type NextStep,
  reported,
  type StepView,
  shape,
  started,
  stepOn,
} from "../../shared/workflows/steps";
import { type Core, stepOf } from "./core";

/**
 * What an agent gets back for a report that was taken. The optional fields are left out rather
 * than set to false, and several can come together: a next step to do as well as a step that waits
 * for the person.
 */
export interface StepDoneResult {
  done: string;
  skipped?: true;
  next?: NextStep;
  /** A step that waits for the person now. */
  waiting?: string;
  /** Checks are due. */
  checking?: true;
}

export type StepReports = ReturnType<typeof createReports>;

/**
 * Both limits count characters after trimming. A longer text is cut without a word to the agent,
 * while an empty one is refused.
 */
const REASON_MAX = 200;
const QUESTION_MAX = 300;

type RunWithSteps = Run & { workflow: RunWorkflow };
/**
 * The reason is read only when skipped is set. With a plain report it has no effect.
 */
interface Skip {
  skipped?: boolean;
  why?: string;
}

export function createReports(core: Core) {
  const { deps, append, logStep, mine, openRun, reopenDone, states } = core;

  /** What is through already, or was skipped, is passed over: nobody must wait for it. */
  function nextAfter(run: Run, id: string, lane: readonly StepView[] = []): NextStep | undefined {
    // A run without a workflow gives an empty list here, so the search below finds nothing.
    const steps = run.workflow?.steps ?? [];
    // An id that is not in the workflow gives -1 + 1 = 0, so the search then starts at the first
    // step.
    const from = steps.findIndex((step) => step.id === id) + 1;
    // The views of a lane stand in for the head of the main line, position by position. With the
    // steps plan, build, pr and a lane that covers plan and build, the list is the lane's plan,
    // the lane's build and the main line's pr. This needs the lane to cover the workflow's first
    // steps in their order.
    const views = [...lane, ...states(run).slice(lane.length)];
    const next = steps.find((_, at) => at >= from && !isThrough(views[at]!));
    if (next && !isLanding(next.kind)) return shape(next);
    // The landing waits for all the work.
    const now = core.byId(run.id)!;
    // Only a report from a lane looks back at the main line: its own work that is due goes ahead
    // of the landing.
    const open = lane.length > 0 ? states(now).find(isDue) : undefined;
    // The order of choice is the main line's due step, then added work, then the landing itself.
    // With none of them the result is undefined, and follows leaves the field out.
    return open ? shape(stepOf(run.workflow, open.id)!) : (core.nextAdded(now) ?? (next && shape(next)));
  }
  const follows = (run: Run, id: string, lane?: Lane) => {
    const next = nextAfter(run, id, lane?.steps);
    return next ? { next } : {};
  };

  // Serves the main line and the lanes. Both checks come before the log entry, so a refused skip
  // leaves no trace in the run.
  function skip(run: Run, step: RunStep, why: string, lane?: Lane): StepDoneResult {
    if (!step.optional) throw new Refusal(`"${step.name}" is not optional: do it, or ask the person.`);
    const note = why.trim().slice(0, REASON_MAX);
    if (!note) throw new Refusal("Say why in a few words: a skipped step needs a reason.");
    // The item number goes into the entry only for a lane; without it the skip counts for the main
    // line.
    logStep(run, step.id, "skipped", { note, ...(lane && { item: lane.item }) });
    return { done: step.id, skipped: true, ...follows(run, step.id, lane) };
  }

  /** The first work went out before what was added to it was done: that has to follow. */
  function landAgain(run: Run): void {
    // Called after each report in a lane. The landing is reopened only once it has happened and no
    // lane is open any more, so with two open lanes the report that closes the first changes
    // nothing here.
    const landing = run.workflow?.steps.find(({ kind }) => isLanding(kind));
    if (landing && hasLanded(run) && !openLane(run, core.ctx(run))) logStep(run, landing.id, "reopen");
  }

  /** A report for one piece of added work; without an id for what is under way there, or what has to wait. */
  function laneDone(run: RunWithSteps, lane: Lane, id: string | undefined, o: Skip): StepDoneResult {
    const { item, steps } = lane;
    // Without an id, a step that is due wins over work that is merely open. A due plan is found as
    // well, and is then refused below with the hint to submit it.
    const view = id === undefined ? (steps.find(isDue) ?? steps.find(isOpenWork)) : steps.find((s) => s.id === id);
    if (!view) {
      if (id === undefined) throw new Refusal(`Every step of item ${item} is already reported.`);
      throw new Refusal(`"${id}" is not a step of item ${item}: its steps are ${idsOf(steps)}.`);
    }
    const named = `"${view.name}" for item ${item}`;
    if (view.kind !== "work") {
      throw new Refusal(`${named} is not a step you report: the plan is submitted with ${TOOL.plan_submit}.`);
    }
    // The lane's own view decides, not the main line's: the same id can be done there and still be
    // open here.
    if (isThrough(view)) throw new Refusal(`"${view.name}" is already done for item ${item}.`);
    // Only the steps ahead of this one can block it. For the third step of a lane, the first two
    // are looked at.
    const before = stepOn(steps.slice(0, steps.indexOf(view)));
    if (before) throw new Refusal(`"${before.name}" comes before ${named}: ${howToMeet(before, ".")}`);
    // The view holds the state, while the workflow's definition is what skip needs to see whether
    // the step is optional.
    const step = stepOf(run.workflow, view.id)!;
    // What skip returns is dropped on purpose: landAgain may still reopen the landing, so the next
    // step is worked out again afterwards from a run that is read anew.
    if (o.skipped) skip(run, step, o.why ?? "", lane);
    else logStep(run, step.id, "done", { item });
    landAgain(core.byId(run.id)!);
    return { done: step.id, ...(o.skipped && { skipped: true }), ...follows(core.byId(run.id)!, step.id, lane) };
  }

  /** The main line's step that a report is for, or the added work that takes it. */
  function targetOf(run: RunWithSteps, id: string | undefined): RunStep | { lane: Lane } {
    const { workflow } = run;
    const round = latestRound(run);
    // Both ways below need this: without an id it can come first, and with an id it lets a step
    // that is already reported be reported again.
    const sentBack = sentBackStep(workflow, round, states(run));
    if (id === undefined) {
      // Reports count per round, so work that was reported in an earlier round is open again in
      // the latest one.
      const open = workflow.steps.find((step) => step.kind === "work" && !reported(round, step.id));
      // What comes after the work that was sent back has to wait for it.
      const next = sentBack?.holds ? sentBack.step : (open ?? sentBack?.step);
      if (next) return next;
      const lanes = core.lanes(run);
      // Each lane is asked for due work before any lane is asked for work that is merely open. If
      // item 1 only has open work and item 2 has a step that is due, item 2 gets the report.
      const lane = lanes.find(({ steps }) => steps.some(isDue)) ?? lanes.find(({ steps }) => steps.some(isOpenWork));
      if (lane) return { lane };
      throw new Refusal("Every step you do is already reported done.");
    }
    const step = stepOf(workflow, id) ?? refuseUnknown(workflow, id);
    if (step.kind !== "work") {
      throw new Refusal(`"${id}" is not a step you report: the app or the person does it.`);
    }
    // A step that is already reported is still accepted when it is the one sent back: that second
    // report is the fix. The comparison is by identity, so both must be the same object of the
    // workflow.
    if (!reported(round, id) || step === sentBack?.step) return step;
    // The id is done on the main line, but added work goes through steps with the same ids. The
    // first lane where it is not through takes the report.
    const lane = core.lanes(run).find(({ steps }) => steps.some((view) => view.id === id && !isThrough(view)));
    if (lane) return { lane };
    const fix = sentBack
      ? ` ${sentBack.by === "person" ? "Work" : "A check"} was sent back: report the fix with ${TOOL.step_done}("${sentBack.step.id}"), or with no id.`
      : "";
    throw new Refusal(`"${id}" is already done.${fix}`);
  }

  /** Puts a step back to open, and with it a run that was done. */
  function reopen(run: Run, id: string, note = ""): string {
    // Used by reopenStep and handed out to other callers. An empty note is left out of the entry,
    // and an id the workflow doesn't know comes back in place of a name.
    reopenDone(run);
    logStep(run, id, "reopen", note ? { note } : {});
    return stepOf(run.workflow, id)?.name ?? id;
  }

  return {
    nextAfter,
    reopen,

    // Finds the run, then what the report is for, then whether its turn has come, and only then
    // writes. A refusal on the way leaves the step unreported.
    stepDone(agentId: string, id?: string, o: Skip & { item?: number } = {}): StepDoneResult {
      const last = mine(agentId)[0];
      // A check sent the work back after the agent had called it done.
      if (last && !openRun(agentId) && states(last).some(isRetried)) reopenDone(last);
      // Has to come after the reopening above, so that a run whose check failed late is looked up
      // in its new state.
      const run = core.taskNow(agentId);
      if (!hasSteps(run)) throw new Refusal("This task has no steps to report.");
      // An item number goes straight to that lane, even while the main line has open work. Without
      // one, targetOf chooses.
      if (o.item !== undefined) {
        const lanes = core.lanes(run);
        const lane = lanes.find(({ item }) => item === o.item);
        if (lane) return laneDone(run, lane, id, o);
        const added = lanes.map(({ item, title }) => `${item} "${title}"`).join(", ");
        throw new Refusal(
          `This task has no item ${o.item}. ${added ? `Added work: ${added}.` : "Nothing was added to it."}`,
        );
      }
      const target = targetOf(run, id);
      if ("lane" in target) return laneDone(run, target.lane, id, o);
      // This stands before the skip, so the agent can't skip such a step either until the person
      // has pressed Run in the latest round.
      if (target.start === "run" && !started(latestRound(run), target.id)) {
        throw new Refusal(`The person has not pressed Run on "${target.name}" yet.`);
      }
      // The position is found by identity, so the target must be one of the workflow's own step
      // objects, not a copy.
      const before = stepOn(states(run).slice(0, run.workflow.steps.indexOf(target)));
      if (before) {
        const how = howToMeet(before, ": a step is never passed over without saying so.");
        throw new Refusal(`"${before.name}" comes before "${target.name}": ${how}`);
      }
      if (o.skipped) return skip(run, target, o.why ?? "");
      logStep(run, target.id, "done");
      // The states are taken from the run as it is after the entry above, because the report
      // itself can set a check or an approval going.
      const now = states(core.byId(run.id)!);
      const waiting = now.find(({ state, kind }) => state === "waiting" && (kind === "work" || kind === "approve"));
      const checking = now.some(({ state, kind }) => kind === "check" && (state === "running" || state === "waiting"));
      return {
        done: target.id,
        ...follows(run, target.id),
        ...(waiting && { waiting: waiting.name }),
        ...(checking && { checking }),
      };
    },

    // Takes the agent's first run whether open or done, since finished work can be reopened too;
    // only a stopped run is refused.
    reopenStep(agentId: string, id: string, why: string): string {
      const run = mine(agentId)[0];
      if (!run || run.status === "stopped") throw new Refusal("No task is open.");
      if (!hasSteps(run)) throw new Refusal("This task has no steps to reopen.");
      const step = stepOf(run.workflow, id) ?? refuseUnknown(run.workflow, id);
      if (step.kind === "plan") {
        throw new Refusal(`The plan is not reopened this way: submit it again with ${TOOL.plan_submit}.`);
      }
      const note = why.trim().slice(0, REASON_MAX);
      if (!note) throw new Refusal("Say why in a few words: the person is told.");
      // A step that is through or has failed can be put back. One that is still open has nothing
      // to take back.
      const view = states(run).find((view) => view.id === id);
      if (!view || (!isThrough(view) && view.state !== "failed")) {
        throw new Refusal(`"${step.name}" has not been reported yet, so there is nothing to reopen.`);
      }
      // Logging a reopen would not undo a push, so these two kinds are closed once the run has
      // landed.
      if ((step.kind === "pr" || step.kind === "merge") && hasLanded(run)) {
        throw new Refusal(`"${step.name}" already happened: the branch was pushed.`);
      }
      return reopen(run, id, note);
    },

    // Writes a question to the log and skips nothing itself. The ids are checked one after the
    // other before the entry is made, so a single bad id means that no question is asked.
    askSkip(agentId: string, ids: readonly string[], why: string): string[] {
      const run = core.taskNow(agentId);
      if (!hasSteps(run)) throw new Refusal("This task has no steps to skip.");
      const reason = why.trim().slice(0, QUESTION_MAX);
      if (!reason) throw new Refusal("Say the reason: the person is asked to approve skipping with it.");
      if (ids.length === 0) throw new Refusal("Name the steps to skip, by their ids.");
      if (run.skipAsk) {
        throw new Refusal("A question to skip steps is already waiting for the person: wait for the answer.");
      }
      const views = states(run);
      for (const id of ids) {
        const step = stepOf(run.workflow, id) ?? refuseUnknown(run.workflow, id);
        if (step.kind === "plan") throw new Refusal("The plan is not skipped this way.");
        const state = views.find((view) => view.id === id)?.state;
        if (state === "passed") throw new Refusal(`"${step.name}" is already done.`);
        if (state === "skipped") throw new Refusal(`"${step.name}" is already skipped.`);
        // Wider than what the agent may skip by itself: a step that is not optional can be asked
        // for if isSkippable allows it.
        if (!step.optional && !isSkippable(step)) {
          throw new Refusal(`"${step.name}" is required: it cannot be skipped. Do it.`);
        }
      }
      // Filtering the workflow puts the steps in its own order and drops repeated ids: asked for
      // as "push", "test", "push", they are stored as test, push when the workflow has test first.
      const steps = run.workflow.steps.filter(({ id }) => ids.includes(id));
      const asked = { round: latestRound(run).n, steps: steps.map(({ id }) => id), why: reason };
      append({ k: "skipask", t: deps.now(), run: run.id, ...asked });
      return steps.map(({ name }) => name);
    },
  };
}

const hasSteps = (run: Run): run is RunWithSteps => run.workflow !== undefined;
/** The agent's own to do now. */
const isDue = ({ kind, state }: StepView) => state === "running" && (kind === "work" || kind === "plan");
/**
 * A check that runs for the first time has no tries and doesn't count; one that runs with at least
 * one try behind it does.
 */
const isRetried = ({ kind, state, tries }: StepView) => kind === "check" && state === "running" && !!tries;
const idsOf = (steps: readonly { id: string }[]) => steps.map(({ id }) => id).join(", ");

/**
 * The return type never lets callers write it after ??, and the step is known to exist from there
 * on.
 */
function refuseUnknown(workflow: RunWorkflow, id: string): never {
  throw new Refusal(`This workflow has no step "${id}". Its steps: ${idsOf(workflow.steps)}.`);
}

/**
 * The ending is added only for work, where the agent can do something about it. Other kinds get a
 * sentence that is already complete.
 */
const howToMeet = ({ id, kind }: StepView, end: string) =>
  kind === "work"
    ? `report it, or skip it with ${TOOL.step_done}("${id}", skipped, "<why>")${end}`
    : "it is not met yet.";

/** The work that the person or a failed check sent back: the last before the step that did. */
function sentBackStep(
  { steps }: RunWorkflow,
  round: Round,
  views: readonly StepView[],
): { step: RunStep; by: "person" | "check"; holds: boolean } | undefined {
  // Only the last entry of the round counts, so an approval that follows a request for changes
  // clears it. The person goes before a check.
  const byPerson = steps.findIndex(
    ({ kind, id }) => kind === "approve" && entriesFor(round, id).at(-1)?.state === "changes",
  );
  const at = byPerson >= 0 ? byPerson : views.findIndex(isRetried);
  // With nothing sent back the index is -1, the slice is empty and the result is undefined. With
  // build, test, approve and changes asked for at index 2, it is test if that is work, otherwise
  // build.
  const step = steps.slice(0, Math.max(0, at)).findLast(({ kind }) => kind === "work");
  // A retried check is running by definition, so it holds the later work back. A request from the
  // person does so only while the approval step's state is running.
  return step && { step, by: byPerson >= 0 ? "person" : "check", holds: views[at]?.state === "running" };
}
