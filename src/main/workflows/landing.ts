// What stands between an agent's branch and its landing, a merge or a push, and what is recorded of it.
import { Refusal } from "../../shared/refusal";
import { isLeft, needsWord, openApprovals, unapproved, unletBelow, whyNot } from "../../shared/workflows/along";
import { isLanding, type LandingKind, landingKind } from "../../shared/workflows/definition";
import { holdsOf, type MergeCheck, planOf } from "../../shared/workflows/landing";
import { openLane } from "../../shared/workflows/lanes";
import { auditSetAside } from "../../shared/workflows/questions";
import { commitsOf, latestRound, type Run } from "../../shared/workflows/run";
import {
  checkRuns,
  endsBy,
  entriesFor,
  isThrough,
  isToMerge,
  needsApproval,
  reported,
  type StepView,
  saidNo,
} from "../../shared/workflows/steps";
import type { Audits } from "./audits";
import { type Core, stepOf } from "./core";
import type { Tasks } from "./tasks";

interface LandingOptions {
  /** A model is there to review the branch; true when absent. */
  auditable?: boolean;
  /** How it leaves its branch. When absent, the task is asked that it was committed for. */
  by?: LandingKind;
  /** It is about that task alone, not about what lies below. */
  task?: Run;
  /**
   * The newest commits of other tasks whose work goes along, and of what lies beside the agent's branch; `head` may be one
   * of them.
   */
  also?: readonly string[];
}

/** What the app itself commits at its end. */
const SNAPSHOT = /^chore\([^)]*\): work in progress$/;
const SKIPPED_HOLD = "Pushed without the hold: git push --no-verify.";
const ASIDE_HELD = "The review was set aside.";

const PLAN_BLOCKS = {
  none: "No plan was approved for this task.",
  waiting: "The plan is still waiting for your approval.",
  changes: "You asked for changes to the plan and no new plan was approved.",
};

/** `head` is always the commit that the agent's branch points at. */
export function createLanding(
  core: Core,
  { planRequired, finish }: Pick<Tasks, "planRequired" | "finish">,
  audits: Audits,
) {
  const { deps, append, hasLet, holds, mine, ownerOf, taskOf, states } = core;
  const { letLand } = deps;
  const taskFor = (agentId: string, head: string, by?: LandingKind) =>
    by ? taskOf(agentId, by, head) : ownerOf(agentId, head);

  function planStanding(run: Run, gated: boolean): MergeCheck["plan"] {
    const state = run.rounds.findLast(({ plan }) => plan)?.plan?.state ?? "none";
    const wanted = gated && !run.auto && planRequired(run) && !(state === "none" && deps.dial() === "economy");
    if (!wanted) return "not-needed";
    return state === "submitted" ? "waiting" : state;
  }

  function checksOf(run: Run, views: readonly StepView[]): MergeCheck["checks"] {
    return views.flatMap(({ id, kind, name, state, tries }) => {
      if (kind !== "check") return [];
      const last = checkRuns(latestRound(run), id).results.at(-1);
      const tail = last && !last.ok ? last.tail : "";
      return {
        id,
        name,
        run: stepOf(run.workflow, id)?.run ?? "",
        state,
        ...(tries && { tries }),
        ...(last && { ms: last.ms }),
        ...(tail && { tail }),
      };
    });
  }

  /** Null when nothing could hold it. */
  function mergeCheck(
    agentId: string,
    head: string,
    { auditable = true, by, task }: LandingOptions = {},
  ): MergeCheck | null {
    const run = task ?? taskFor(agentId, head, by);
    if (!run || !holds(run)) return null;
    const gated = mergeRequired(run);
    if (!gated && !run.workflow?.steps.some(isOwnGate)) return null;

    const plan = planStanding(run, gated);
    const commits = commitsOf(run);
    const flagged = commits.filter((commit) => commit.flagged).length;
    const audit = gated ? audits.auditState(run, head, auditable) : ({ state: "off", reason: "gate" } as const);
    const asideAudit = auditSetAside(run);
    const unseen = audit.state === "done" && !asideAudit ? audit.findings.filter(({ seen }) => !seen).length : 0;
    const views = states(run, head);
    const checks = checksOf(run, views);
    const notes = [
      !!run.auto && "The app started this run from a commit, so there was no plan to approve.",
      run.status === "open" && "The task is still open: the agent has not said it is done.",
      flagged > 0 && `${flagged} commit${flagged === 1 ? " was" : "s were"} made outside the task.`,
    ];
    const blocking = [
      plan in PLAN_BLOCKS && PLAN_BLOCKS[plan as keyof typeof PLAN_BLOCKS],
      unseen > 0 && `${unseen} audit finding${unseen === 1 ? " has" : "s have"} not been seen.`,
      ...views.filter((view) => needsWord(view) || isLeftBehind(run, view, head)).map(unapproved),
      ...checks.map((check) => stepOf(run.workflow, check.id)?.gate !== "auto" && checkBlock(check)),
    ];
    // An approval that the agent never reached, or whose work was sent back, isn't passed by.
    if (!blocking.some(isSentence)) blocking.push(...openApprovals(run.workflow, views).map(unapproved));
    if (!task) blocking.push(...below(run, by ?? endsBy(run)));
    if (!gated && !blocking.some(isSentence) && checks.length === 0) return null;
    const goal = planOf(run);
    return {
      run: { id: run.id, title: run.title },
      ...(endsBy(run) === "pr" && { land: "pr" }),
      plan,
      planned: goal ? { goal: goal.goal, outOfScope: goal.outOfScope } : null,
      commits: ownCommits(run),
      flagged,
      audit,
      asideAudit,
      checks,
      blocking: blocking.filter(isSentence),
      notes: notes.filter(isSentence),
    };
  }

  /** What the person hasn't let of the agent's earlier tasks, whose work lies below. */
  const below = (run: Run, by: LandingKind): string[] =>
    unletBelow(run, mine(run.agent).filter(holds), core.ctx, by).flatMap((other) =>
      whyNot(other, core.ctx(other), by).map((reason) => `"${other.title}" goes along: ${reason}`),
    );

  function logMerge(id: string, head: string, held: string[], by?: LandingKind): void {
    const merged = by === "merge" && landingKind(core.byId(id)!.workflow) === "pr";
    const how = held.length > 0 ? "anyway" : "checked";
    append({ k: "merge", t: deps.now(), run: id, head, how, held, ...(merged && { merged }) });
  }

  /** The push ends the task, unless work is left that comes after it. */
  function endAtPush(runId: string): void {
    const run = core.byId(runId);
    if (run?.status !== "open" || isToMerge(run)) return;
    const steps = run.workflow?.steps ?? [];
    const at = steps.findIndex(({ kind }) => isLanding(kind));
    const round = latestRound(run);
    const goesOn = at >= 0 && steps.slice(at + 1).some(({ kind, id }) => kind === "work" && !reported(round, id));
    if (!goesOn && !isAdding(run)) finish(runId);
  }

  /** Who merged it may not be the agent, which then has nothing more to say. */
  function endAtMerge(runId: string): void {
    const run = core.byId(runId)!;
    if (core.left(run) === 0 && !isAdding(run)) finish(runId);
  }

  const landingState = (run: Run) => states(run).find(({ kind }) => isLanding(kind))?.state;
  const nextLanding = (run: Run) => states(run).find((step) => isLanding(step.kind) && !isThrough(step));
  /** The agent is at work that was added to the task. */
  const isAdding = (run: Run) => openLane(run, core.ctx(run)) !== undefined;
  /** Made since for added work: the person let out what was there by then. */
  const isLeftBehind = (run: Run, { id, kind, state }: StepView, head: string) =>
    isLanding(kind) &&
    state === "passed" &&
    run.landed?.head !== head &&
    needsApproval(stepOf(run.workflow, id)!) &&
    isAdding(run);

  /** What an agent that merges by itself passes by: steps that it hasn't reported, and the person, who lands its work. */
  function unasked(run: Run, head: string): string[] {
    const views = states(run);
    const at = views.findIndex(({ kind }) => kind === "merge");
    // Once it is in, whatever else the agent does there is none of this task's.
    if (at < 0 || isThere(run, head)) return [];
    const round = latestRound(run);
    const open = views.slice(0, at).filter(({ kind, id }) => kind === "work" && !reported(round, id));
    const added = openLane(run, core.ctx(run));
    return [
      ...open.map(({ name }) => `"${name}" has not been reported.`),
      ...(added ? [`"${added.step.name}" has not been reported for item ${added.item}.`] : []),
      unapproved(views[at]!),
    ];
  }

  const pushedWith = (agentId: string, head?: string) =>
    head === undefined ? mine(agentId)[0] : taskOf(agentId, "pr", head);
  function wordOn(run: Run | undefined): string | undefined {
    const step = run && states(run).find(({ approved }) => approved);
    const word = step && entriesFor(latestRound(run), step.id).at(-1);
    // They may have let it go on what git held, and have written only what was to be changed before.
    return step && ((word?.state === "approved" && word.note) || "");
  }

  /** The branch takes along what other tasks left there; a merge leaves nothing to do for those that were at theirs. */
  function takeAlong({ id, agent }: Run, head: string, by: LandingKind): void {
    for (const run of mine(agent)) {
      const goes = run.id !== id && run.status !== "open" && (by === "merge" || endsBy(run) === by);
      const landing = goes && nextLanding(run);
      if (!landing || (landing.state === "failed" && !isLeft(run))) continue;
      if (commitsOf(run).length === 0 && (by === "pr" || landing.state !== "waiting")) continue;
      logMerge(run.id, head, whyNot(run, core.ctx(run), by), by);
    }
  }

  function ownHold(agentId: string, head: string, options: LandingOptions): string[] {
    const check = mergeCheck(agentId, head, options);
    const run = check && options.by === "merge" && core.byId(check.run.id);
    return [...(check ? holdsOf(check) : []), ...(run ? unasked(run, head) : [])];
  }

  /** What the task says to it, whose newest commit that is: the agent takes its work along. */
  function holdOf(agentId: string, commit: string, by?: LandingKind): string[] {
    const run = core.runWith(commit);
    const held = run && landing.landingHold(run.agent, commit, { by, task: run });
    const said = run && by ? whyNot(run, core.ctx(run), by) : [];
    const reasons = held && said.length > 0 ? said : (held ?? []);
    const whose = run?.agent === agentId ? "" : `${run?.name}'s `;
    return reasons.map((reason) => `${whose}"${run!.title}" goes along: ${reason}`);
  }

  function besideHeld(commit: string): string {
    const commits = commitsOf(core.runWith(commit));
    const subject = commits.find(({ sha }) => sha === commit)?.subject;
    return `It takes along commits that the agent's branch doesn't have${subject ? `, the last of them "${subject}"` : ""}.`;
  }

  /** It is of the very task that answers for the head, or of none: nobody has let it, whatever they said of the branch. */
  function isBeside(agentId: string, head: string, commit: string, { by, also }: LandingOptions): boolean {
    const task = by && !also?.includes(head) ? taskOf(agentId, by, head) : undefined;
    const run = core.runWith(commit);
    const isLeftover = ({ agent, landed }: Run) => agent === agentId && landed !== undefined;
    return (
      !!task &&
      holds(task) &&
      mergeRequired(task) &&
      (!run || run.id === task.id || isLeftover(run) || run.above?.includes(agentId) === true)
    );
  }

  const landing = {
    mergeCheck,

    /** What holds it, or null when it may land. */
    landingHold(agentId: string, head: string, options: LandingOptions = {}): string[] | null {
      const { by, also = [] } = options;
      const word = letLand.get(agentId);
      const isAllowed = (commit: string) => {
        if (!word || !hasLet(word, commit) || (word.by && by && word.by !== by)) return false;
        const isOther = commit !== head || also.includes(head);
        const run = isOther ? core.runWith(commit) : taskFor(agentId, head, by);
        // Their last word holds.
        return !run || !saidNo(run, by ?? endsBy(run), word.at);
      };
      const own = isAllowed(head) || also.includes(head) ? [] : ownHold(agentId, head, options);
      const others = also.filter((commit) => !isAllowed(commit));
      // What the task says of its branch it doesn't say again of what lies beside that.
      const task = own.length > 0 && by ? taskOf(agentId, by, head)?.id : undefined;
      const along = others.filter((commit) => !task || core.runWith(commit)?.id !== task);
      const held = new Set([...own, ...along.flatMap((commit) => holdOf(agentId, commit, by))]);
      const beside = held.size === 0 && others.find((commit) => isBeside(agentId, head, commit, options));
      if (beside) held.add(besideHeld(beside));
      return held.size > 0 ? [...held] : null;
    },
    /** The person lets this head land as it is, and no other; in that way only, when one is named. */
    allowLanding(agentId: string, head: string, by?: LandingKind, also: readonly string[] = []): void {
      letLand.set(agentId, { heads: [head, ...also], at: deps.now(), ...(by && { by }) });
      // It answers what the task's own step asks, too.
      deps.changed();
    },
    /** Refuses what still holds it. */
    assertLandable: (...of: Parameters<typeof mergeCheck>): void => refuseBlocked(mergeCheck(...of)),

    /**
     * Records that it lands; refuses what is held, unless it lands `anyway`. `unchecked`: nobody was asked before. A push of
     * what is to be merged is no landing.
     */
    landing(
      agentId: string,
      head: string,
      { anyway, unchecked, auditable, by }: LandingOptions & { anyway?: boolean; unchecked?: boolean } = {},
    ): void {
      const run = ownerOf(agentId, head);
      if (!run || !holds(run) || (by === "pr" && endsBy(run) !== by)) return;
      const check = mergeCheck(agentId, head, { auditable });
      const skipped = unchecked ? [SKIPPED_HOLD] : [];
      if (!anyway) refuseBlocked(check);
      takeAlong(run, head, by ?? endsBy(run));
      if (!check) {
        if (endsBy(run) !== "pr") return;
        logMerge(run.id, head, skipped, by);
        endAtPush(run.id);
        return;
      }
      letLand.delete(agentId);
      const held = unchecked ? holdsOf(check) : check.blocking;
      logMerge(check.run.id, head, [...held, ...(check.asideAudit ? [ASIDE_HELD] : []), ...skipped], by);
      if (check.land === "pr") endAtPush(check.run.id);
      else endAtMerge(check.run.id);
    },

    landedHead(agentId: string, head: string): boolean {
      const run = ownerOf(agentId, head);
      return !!run && isThere(run, head);
    },
    // Each speaks of the task that this head was committed for, and of the latest without one.
    /** How it lands; undefined when its workflow says nothing of that. */
    landKind(agentId: string, head?: string): LandingKind | undefined {
      const run = ownerOf(agentId, head);
      return run && landingKind(run.workflow) && endsBy(run);
    },
    /** Nothing of it is left but to land. */
    atLanding(agentId: string, head?: string): boolean {
      const run = ownerOf(agentId, head);
      return !!run && run.status !== "stopped" && nextLanding(run)?.state === "waiting" && !isAdding(run);
    },
    /** Of the task that answers for the push of that head. */
    mayAskPush(agentId: string, head?: string): boolean {
      const run = pushedWith(agentId, head);
      const state = run && landingState(run);
      return !!run && run.status !== "stopped" && state !== "skipped" && state !== "failed";
    },
    /** What the person wrote when they let that task's push go; undefined while they haven't. */
    pushWord: (agentId: string, head?: string) => wordOn(pushedWith(agentId, head)),
    /** The same when the latest task has nothing to push but what is out already, or another's. */
    emptyPush(agentId: string, head: string | null): string | undefined {
      const [run] = mine(agentId);
      return run && (run.landed?.head === head || ownCommits(run) === 0) ? wordOn(run) : undefined;
    },
  };
  return landing;
}

function refuseBlocked(check: MergeCheck | null): void {
  if (!check?.blocking.length) return;
  throw new Refusal(`Not ready to land:${check.blocking.map((reason) => `\n- ${reason}`).join("")}`);
}

/** The landing waits for the plan, the review and the person. */
function mergeRequired(run: Run): boolean {
  if (!run.workflow) return true;
  const step = run.workflow.steps.find(({ kind }) => kind === endsBy(run));
  return !!step && (step.kind === "merge" || step.gate === "approve" || step.start === "run");
}

/** That head has landed, and nothing is left to do with it. */
const isThere = (run: Run, head: string) => run.landed?.head === head && !isToMerge(run);

const ownCommits = (run: Run) => commitsOf(run).filter(({ subject }) => !SNAPSHOT.test(subject)).length;

const isSentence = (text: string | false): text is string => text !== false;

/** A step that holds a landing which nothing else holds. */
const isOwnGate = ({ kind, gate }: { kind: string; gate?: string }) =>
  kind === "check" || kind === "approve" || (kind === "work" && gate === "approve");

function checkBlock({ name, state, tries }: MergeCheck["checks"][number]): string | false {
  switch (state) {
    case "passed":
    case "skipped":
      return false;
    case "pending":
      return `"${name}" has not run yet.`;
    case "running":
      return `"${name}" has not passed for the branch as it is now.`;
    case "waiting":
      return `"${name}" has not run: its commands are not approved.`;
    case "failed":
      return tries ? `"${name}" failed after ${tries} tries.` : `"${name}" did not run: you declined its commands.`;
  }
}
