// What the office answers to the hooks of an agent's git: why a commit, a move of a branch or a push has to wait. Git waits
// for the answer, so it is asked itself only where something may be held.
import type { AgentRecord } from "../../../shared/agents";
import type { LandingKind } from "../../../shared/workflows/definition";
import { endsBy } from "../../../shared/workflows/steps";
import { git } from "../../git/git";
import { differences } from "../../git/incoming";
import { pastOf } from "../../git/ownCommits";
import { branchHead, checkedOutBranch, headCommit, revision, standingBase, standingBranch } from "../../git/repository";
import { isMerged } from "../../git/unmerged";
import type { HookAnswer } from "../../office/options";
import type { Parts } from "../parts";
import { createPlaces } from "./checkout";
import { syncOutgoing } from "./commitLog";
import type { Landed } from "./landed";
import { createLeaving } from "./leaving";
import { createMade } from "./made";
import {
  allMoves,
  branchOf,
  headRef,
  isPartOf,
  isWithin,
  type Move,
  movesIn,
  newWork,
  pushedAt,
  remoteHeads,
  sent,
  stagedFiles,
  standing,
} from "./moves";
import { takeOut } from "./takeOut";

export interface HookAnswersDeps
  extends Pick<Parts, "workflows" | "held" | "byId" | "attachCommits" | "hint" | "push"> {
  landed: Landed;
  /** Has a model look at the agent's branch, in the background. */
  review(agent: AgentRecord, head: string): Promise<void>;
}

type Payload = Record<string, unknown>;

export function createHookAnswers(deps: HookAnswersDeps) {
  const { workflows, held, landed, push } = deps;
  const placeOf = createPlaces();
  const leaving = createLeaving(deps);
  const made = createMade(deps);

  /** There never was a task in its repository. */
  const isIdle = async ({ id, repoPath }: AgentRecord) =>
    workflows.core.mine(id).length === 0 && (await leaving.around(repoPath)).length === 0;

  async function ownBranch({ branch, cwd }: AgentRecord): Promise<string | undefined> {
    const own = branch ?? (await checkedOutBranch(cwd));
    return own && own !== "HEAD" ? own : undefined;
  }

  /** Asks the person about a landing that something holds; gives what the agent is told. */
  function holdLanding(agent: AgentRecord, head: string, by: LandingKind, also: string[] = []): string | null {
    const { id, base } = agent;
    const reasons = workflows.landing.landingHold(id, head, { by, also });
    if (!reasons) return null;
    if (base && reasons.some((reason) => reason.startsWith("The review has not run"))) {
      deps.review(agent, head).catch((error) => console.error("the review of a branch:", error));
    }
    held.hold(id, head, reasons, by, also);
    push("landing");
    const what = by === "pr" ? "is pushed" : "lands";
    const decides = `The person decides whether it ${what} anyway; tell them what holds it and ask.`;
    return `Not yet: ${reasons.join(" ")} ${decides}${deps.hint(id)}`;
  }

  async function beforeCommit(agent: AgentRecord, payload: Payload): Promise<string | null> {
    const { id, cwd } = agent;
    const reason = workflows.gates.commitBlock(id, cwd, []);
    if (!reason) return null;
    const place = await placeOf(agent.cwd, payload);
    if (!place?.own) return null;
    const { checkout, gitDir } = place;
    const index = /^(?:index|index\.lock|next-index-\d+\.lock)$/.exec(String(payload.index))?.[0];
    if (!index || gitDir !== checkout?.gitDir) return reason;
    return workflows.gates.commitBlock(id, checkout.top, await stagedFiles(checkout.top, gitDir, index));
  }

  /** Why the agent's own branch must not take up that work yet. */
  async function holdWork({ id, base }: AgentRecord, top: string, branch: string, move: Move): Promise<string | null> {
    const { from, to } = move;
    if (!to || from === to) return null;
    const [work, changed, past] = await Promise.all([
      newWork(top, move, ["--remotes", ...(base ? [await revision(top, base)] : [])]),
      from ? differences(top, from, to).catch(() => null) : null,
      pastOf(top, headRef(branch)),
    ]);
    if (past.some(({ commit }) => commit === to)) return null;
    if (!work) return workflows.gates.commitBlock(id, top, []);
    const files = changed ? work.filter((file) => changed.some(({ path }) => path === file)) : work;
    return files.length > 0 ? workflows.gates.commitBlock(id, top, files) : null;
  }

  /** On no branch, in the project's own folder: any that stands there could take up the work. */
  async function holdDetached(agent: AgentRecord, top: string, asked: readonly Move[]): Promise<string | null> {
    const moves = (await standing(top, asked)).filter(({ from }) => from);
    const reasons = await Promise.all(moves.map((move) => holdWork(agent, top, branchOf(move.ref), move)));
    return reasons.find((reason) => reason !== null) ?? null;
  }

  /** Another branch, moved to where the agent's own isn't; one may follow its remote. */
  async function foreignMove(
    top: string,
    gitDir: string,
    moves: readonly Move[],
    head: string | null,
  ): Promise<string | undefined> {
    for (const { ref, from, to } of moves) {
      if (!from || !to || from === to || to === head) continue;
      const branch = branchOf(ref);
      const remotes = await remoteHeads(top, gitDir, branch);
      const follows = await Promise.all(remotes.map((remote) => isPartOf(top, to, remote)));
      if (!follows.includes(true) || !(await isPartOf(top, from, to))) return branch;
    }
    return undefined;
  }

  const baseIn = ({ branch, base }: AgentRecord, moves: readonly Move[]) =>
    branch && base ? moves.find(({ ref }) => ref === headRef(base)) : undefined;

  /** Why the agent's base must not take up its work yet. */
  async function holdBase(agent: AgentRecord, top: string, gitDir: string, head: string, moves: readonly Move[]) {
    const { base } = agent;
    const moved = baseIn(agent, moves);
    if (!moved || !base) return null;
    // Following its remote, or its own branch here, it takes nothing of the agent's.
    // What it had itself is known by the move: named here, its commits would count as new where they are rebased.
    const [remotes, here] = await Promise.all([remoteHeads(top, gitDir, base), branchHead(top, base)]);
    const known = here && here !== moved.from ? [...remotes, here] : remotes;
    const work = await newWork(top, moved, known);
    if (work?.length === 0) return null;
    await deps.attachCommits(agent);
    const task = workflows.core.taskOf(agent.id, "merge", head);
    const beside = task && (await leaving.beside(agent, top, [moved.to!], task));
    return holdLanding(agent, head, "merge", beside ? [beside] : []);
  }

  const takeBack = (payload: Payload, gitDir: string, moved: Move, head: string) =>
    takeOut(String(payload.cwd), gitDir, moved, head).catch((error) => console.error("a held merge:", error));

  async function beforeMove(agent: AgentRecord, payload: Payload): Promise<string | null> {
    const { id, cwd } = agent;
    const asked = movesIn(payload);
    const { holds, mine } = workflows.core;
    const lands = holds(mine(id)[0]) && workflows.landing.landKind(id);
    const noWork = workflows.gates.commitBlock(id, cwd, []) !== null;
    if (!lands && !noWork && !baseIn(agent, asked)) return null;
    const branch = await ownBranch(agent);
    const isOwn = ({ ref }: Move) => branch !== undefined && ref === headRef(branch);
    if (!noWork && asked.every(isOwn)) return null;

    const place = await placeOf(agent.cwd, payload);
    if (!place?.checkout) return null;
    const { top } = place.checkout;
    if (!branch) return noWork && place.own ? holdDetached(agent, top, asked) : null;
    const [moves, head] = await Promise.all([standing(top, asked), branchHead(top, branch)]);
    const others = moves.filter((move) => !isOwn(move));
    const foreign = lands && place.own && (await foreignMove(top, place.gitDir, others, head));
    if (foreign) {
      const why = `the app audits ${branch}, and only audited work goes into a pull request.`;
      const how = `To make a pull request branch, create it from ${branch}'s head and push that.`;
      return `Commit on your own branch, ${branch}, not on ${foreign}: ${why} ${how}`;
    }
    const own = noWork && moves.find(isOwn);
    const reason = own && (await holdWork(agent, top, branch, own));
    if (reason) return reason;

    const held = head && (await holdBase(agent, top, place.gitDir, head, others));
    if (!held) return null;
    const moved = baseIn(agent, others);
    if (moved && !place.own) await takeBack(payload, place.gitDir, moved, head);
    return held;
  }

  /** Those that may be somebody's base. Of tags there may be thousands. */
  const otherBranches = ({ branch }: AgentRecord, payload: Payload): Move[] =>
    movesIn(payload).filter(({ ref, to }) => to && ref.startsWith(headRef("")) && ref !== headRef(branch ?? ""));

  /** Why the bases of other agents must not take up their work yet. */
  async function holdOthers(agent: AgentRecord, payload: Payload): Promise<string | null> {
    const { id, parent } = agent;
    const asked = otherBranches(agent, payload);
    if (parent || asked.length === 0 || (await isIdle(agent))) return null;
    const place = await placeOf(agent.cwd, payload);
    if (!place?.checkout) return null;
    const moves = await standing(place.checkout.top, asked);
    const found = await leaving.merged(agent, place.checkout.top, moves, "merge");
    const also = found.filter(({ run }) => run.agent !== id).map(({ commit }) => commit);
    const reason = also[0] ? holdLanding(agent, also[0], "merge", also) : null;
    if (reason && !place.own) await takeBack(payload, place.gitDir, moves[0]!, also[0]!);
    return reason;
  }

  async function beforePush(agent: AgentRecord, payload: Payload): Promise<string | null> {
    const { id } = agent;
    const pushed = movesIn(payload).filter(({ to }) => to);
    if (pushed.length === 0 || (await isIdle(agent))) return null;
    const [place, branch] = await Promise.all([placeOf(agent.cwd, payload), ownBranch(agent)]);
    if (!place?.checkout) return null;
    const { top } = place.checkout;
    const attached = agent.branch ? deps.attachCommits(deps.byId(id)!) : syncOutgoing(workflows, agent);
    const [head] = await Promise.all([headOf(agent, branch), attached]);
    // Work that a push takes to the base, here or on a remote, has landed.
    const merged = head && (await holdBase(agent, top, place.gitDir, head, pushed));
    if (merged) return merged;
    const task = workflows.core.taskOf(id, "pr", head ?? undefined);
    const tips = pushed.map(({ to }) => to!);
    const beside = task && task.stands !== "away" && (await leaving.beside(agent, top, tips, task));
    const other = pushed.find(({ ref, to }) => to !== head && ref.startsWith(headRef("")));
    if (beside && place.own && other && workflows.landing.landingHold(id, beside, { by: "pr", also: [beside] })) {
      const foreign = branchOf(other.ref);
      const how = `let the audit pass, then push a branch at that head (git push origin ${branch}:${foreign}).`;
      return `Not yet: ${foreign} holds commits the audit has not looked at. Commit on your own branch, ${branch}, ${how}`;
    }
    const own = task && head && (!branch || beside || (await takesOut(agent, top, tips, head))) ? head : undefined;
    const others = agent.parent ? [] : await leaving.pushed(agent, top, tips, own ? task : undefined);
    const also = [...others.map(({ commit }) => commit), ...(beside ? [beside] : [])];
    const asked = own ?? also.at(-1);
    const reason = asked && holdLanding(agent, asked, "pr", also);
    if (reason) return reason;
    if (own) landed.mayPush(id, own);
    for (const { run, commit } of others) landed.mayPush(run.agent, commit);
    return null;
  }

  /** That an agent merged work says nothing of what the person wants: its push still waits for them. */
  async function noteMerged(agent: AgentRecord, payload: Payload): Promise<void> {
    const moves = otherBranches(agent, payload);
    if (agent.parent || moves.length === 0 || (await isIdle(agent))) return;
    const place = await placeOf(agent.cwd, payload);
    if (!place?.checkout) return;
    for (const { run, commit } of await leaving.merged(agent, place.checkout.top, moves, "pr")) {
      if (!workflows.landing.landingHold(run.agent, commit, { by: "pr" })) continue;
      workflows.core.append({ k: "stands", t: workflows.core.deps.now(), run: run.id, at: "base" });
    }
  }

  async function afterMove(agent: AgentRecord, payload: Payload): Promise<void> {
    const { id } = agent;
    const moves = movesIn(payload);
    const isRemote = ({ ref }: Move) => ref.startsWith("refs/remotes/");
    const based = baseIn(agent, moves);
    const remotes = workflows.core.mine(id).some((run) => endsBy(run) === "pr") ? moves.filter(isRemote) : [];
    if (remotes.length === 0 && !based) return;
    const [place, branch] = await Promise.all([placeOf(agent.cwd, payload), ownBranch(agent)]);
    if (!place?.checkout) return;
    const { top } = place.checkout;
    const head = await headOf(agent, branch);
    if (!head) return;

    const pushed = remotes.filter(({ to }) => to === head);
    const isPushed = (await Promise.all(pushed.map(({ ref }) => pushedAt(top, ref)))).some(Boolean);
    for (const { ref, to } of remotes) {
      if (!to || to === head || !(await leaving.isAllThere(agent, to))) continue;
      if (await pushedAt(top, ref)) await landed.record(agent, to, "pr");
    }
    if (!isPushed && !(based && (await broughtWork(top, based, head)))) return;
    if (!isPushed) {
      await deps.attachCommits(agent);
      // What the person hasn't let out isn't let out by a merge here.
      if (workflows.landing.landKind(id, head) === "pr" && workflows.landing.landingHold(id, head)) return;
    }
    if (!workflows.landing.landedHead(id, head)) await landed.record(agent, head, isPushed ? "pr" : "merge");
  }

  async function answer(agent: AgentRecord, event: string, payload: Payload): Promise<string | null> {
    switch (event) {
      case "git-commit":
        return beforeCommit(agent, payload);
      case "git-ref":
        return (await beforeMove(agent, payload)) ?? holdOthers(agent, payload);
      case "git-push":
        return (await beforePush(agent, payload)) ?? holdOthers(agent, payload);
      case "git-landed":
        await noteMerged(agent, payload);
        await afterMove(agent, payload);
    }
    return null;
  }

  /** The agent, and whom it works for: what they may not do with their work, it may not do for them. */
  function withParents(agentId: string | undefined): AgentRecord[] {
    const agent = agentId === undefined ? undefined : deps.byId(agentId);
    return agent ? [agent, ...withParents(agent.parent)] : [];
  }

  /**
   * Its own branch tells of itself, and that of whom it works for. In the project's own folder it has none, and may check out
   * another one before it pushes.
   */
  async function noteMade(agent: AgentRecord, payload: Payload, isPush = false): Promise<void> {
    const family = withParents(agent.id);
    const own = family.flatMap(({ branch }) => (branch ? headRef(branch) : []));
    const moves = allMoves(payload).filter(({ ref, to }) => to && (isPush || !own.includes(ref)));
    const ids = family.map(({ id }) => id);
    if (moves.length === 0 || !made.mayBeWork(ids, moves)) return;
    const place = await placeOf(agent.cwd, payload);
    if (!place?.checkout) return;
    const { gitDir, checkout } = place;
    await made.note(agent, moves, { top: checkout.top, gitDir, head: await headOf(agent, await ownBranch(agent)) });
  }

  return async (agentId: string, event: string, payload: Payload): Promise<HookAnswer> => {
    if (!workflows.core.mayHold()) return {};
    const family = withParents(agentId);
    if (family[0] && event === "git-push") await noteMade(family[0], payload, true);
    for (const agent of family) {
      const { repoPath, base, branch } = agent;
      const now = {
        ...agent,
        branch: branch && (await standingBranch({ ...agent, branch })),
        base: base && (await standingBase(repoPath, base).catch(() => base)),
      };
      const reason = await answer(now, event, payload);
      if (reason) return { block: blockText(reason) };
    }
    if (family[0] && event === "git-ref") await noteMade(family[0], payload);
    return {};
  };
}

/** Of the agent's own branch; on none, the commit that is checked out. */
const headOf = ({ cwd }: AgentRecord, branch: string | undefined): Promise<string | null> =>
  branch ? branchHead(cwd, branch) : headCommit(cwd);

/** Whether a push brings that head to a remote, also below other commits. One that the base has is below everybody's. */
async function takesOut({ base }: AgentRecord, top: string, tips: readonly string[], head: string): Promise<boolean> {
  if (tips.includes(head)) return true;
  const known = [...(await sent(top)), ...(base ? [await revision(top, base)] : [])];
  if (!(await git(top, "rev-list", "-1", head, "--not", ...known).catch(() => ""))) return false;
  return isWithin(top, head, ...tips).catch(() => false);
}

/** Whether the base has the agent's work only since it moved. The agent can say so of a move that never was. */
async function broughtWork(top: string, { ref, from, to }: Move, head: string): Promise<boolean> {
  if (!to || !(await isPartOf(top, to, ref)) || !(await isMerged(top, head, to))) return false;
  return !(await isMerged(top, head, from ?? (await git(top, "rev-parse", `${ref}@{1}`).catch(() => ""))));
}

/** As the scripts can take it out of the answer. */
const blockText = (reason: string): string =>
  reason.replaceAll('"', "'").replaceAll("\\", "/").replace(/\s+/g, " ").trim();
