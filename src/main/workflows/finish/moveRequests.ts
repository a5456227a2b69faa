// The person moves an agent's branch onto its base, and puts it back.
import type { Handlers } from "../../../bridge/table";
import type { AgentRecord } from "../../../shared/agents";
import type { MovePlan, MoveResult } from "../../../shared/move";
import { createLookup } from "../../git/lookup";
import { uncommittedIn } from "../../git/merge";
import { isBackup, MoveError, moveOntoBase, undoMove, unrelatedPlan } from "../../git/move";
import { branchHead } from "../../git/repository";
import { plainWords } from "../../git/sentences";
import type { Parts } from "../parts";

interface MoveRequestsDeps extends Pick<Parts, "byId" | "identityFor" | "attachCommits" | "tell" | "push"> {
  /** Somebody is in the midst of a turn in the agent's folder. */
  isWorking(agent: AgentRecord): boolean;
}

/**
 * Takes a full id in lower case only, 40 or 64 hex digits. A short id, a branch name or an option
 * such as "--all" fails, so none of them gets to git as a commit.
 */
const isCommitId = (value: unknown): value is string =>
  typeof value === "string" && /^(?:[0-9a-f]{40}|[0-9a-f]{64})$/.test(value);

export function moveRequests(deps: MoveRequestsDeps): Handlers {
  const { isWorking, tell, push } = deps;
  const { worktreeOf } = createLookup(deps.byId);

  // Gives back a check to be called, not an answer: isWorking is asked anew at each call, so the
  // same check can be repeated later, once a turn may have begun.
  const assertIdle =
    (agent: AgentRecord, then = "") =>
    () => {
      if (isWorking(agent)) throw new MoveError({ kind: "working", message: `${agent.name} is working${then}.` });
    };

  async function planFor(id: string): Promise<MovePlan> {
    const agent = await worktreeOf(id);
    const { cwd, branch, base } = agent;
    // A branch without a head gives an empty string, which isCommitId refuses if it is sent back
    // for a move.
    const head = (await branchHead(cwd, branch)) ?? "";
    const [plan, count] = [await unrelatedPlan(cwd, branch, base), (await uncommittedIn(cwd)).length];
    // Asked after the git reads, so a turn that began during them still counts. It comes before
    // uncommitted files, and being spread last it replaces a block from the plan itself.
    if (isWorking(agent)) return { branch, base, head, ...plan, blocked: { kind: "working" } };
    return { branch, base, head, ...plan, ...(count > 0 && { blocked: { kind: "uncommitted", count } }) };
  }

  async function move(id: string, pick: unknown, head: unknown): Promise<MoveResult> {
    const agent = await worktreeOf(id);
    const { cwd, branch, base } = agent;
    const idle = assertIdle(agent, ": it can be moved when the turn ends");
    try {
      // Stands inside the try, so the refusal becomes a result of kind "working" instead of a
      // rejected call.
      idle();
      // Left out, one that can't be read would leave the branch unsaid.
      if (!Array.isArray(pick) || !pick.every(isCommitId) || !isCommitId(head)) {
        return { ok: false, kind: "error", message: "That is not a commit." };
      }
      const env = await deps.identityFor(agent.repoPath);
      // The check goes along because a turn can start during the awaits since the first one.
      const moved = await moveOntoBase(cwd, branch, base, pick, { head, env, assertIdle: idle });
      await deps.attachCommits(agent);
      push("workflows");
      // One commit gives "1 of your own commit", two give "2 of your own commits".
      const own = `${moved.moved} of your own commit${moved.moved === 1 ? "" : "s"}`;
      const kept = `the same files; the old branch is kept as ${moved.backup}`;
      tell(
        id,
        `Your branch was moved onto ${base}: it now starts from ${base}'s history with ${own} on top (${kept}). Nothing for you to do.`,
      );
      return { ok: true, ...moved };
    } catch (error) {
      // A MoveError brings its own kind, which the window can tell apart; whatever else is thrown
      // becomes a plain "error".
      if (error instanceof MoveError) return { ok: false, ...error.refusal };
      return { ok: false, kind: "error", message: plainWords(error) };
    }
  }

  return {
    "finish:move-plan": (_, id) => planFor(id),
    "finish:move": (_, id, pick, head) => move(id, pick, head),
    "finish:move-undo": async (_, id, backup, head) => {
      const agent = await worktreeOf(id);
      // The name comes from the window, so it must pass as a backup before the branch is set back
      // to it.
      if (typeof backup !== "string" || !isBackup(backup) || !isCommitId(head)) {
        return { ok: false, message: "That is not a backup of this move." };
      }
      const idle = assertIdle(agent);
      try {
        idle();
        await undoMove(agent.cwd, agent.branch, backup, head, idle);
      } catch (error) {
        return { ok: false, message: plainWords(error) };
      }
      // Reached only when the undo went through, as both refusals return earlier.
      push("workflows");
      return { ok: true };
    },
  };
}
