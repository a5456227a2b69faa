// What an agent's git makes elsewhere than on the agent's branch: in another worktree, on another branch, or on none. It is its
// task's work as well. Git tells of it before anything moves there: what nothing in the repository knew until then is new.
import { readFile } from "node:fs/promises";
import { join } from "node:path";
import type { AgentRecord } from "../../../shared/agents";
import { isUnsent } from "../../../shared/workflows/along";
import type { Commit } from "../../../shared/workflows/fold";
import { git } from "../../git/git";
import type { Workflows } from "../engine";
import { commitsIn } from "./commitLog";
import { fetchedHeads, isPartOf, type Move, newWork } from "./moves";

interface MadeDeps {
  workflows: Workflows;
  /** Attaches the new commits of the agent's branch to its tasks. */
  attachCommits(agent: AgentRecord): Promise<void>;
}

/** Where it happens: the folder in which git is asked, and the git folder that the agent's git was called with. */
interface Where {
  top: string;
  gitDir: string;
  /** Where the agent's own branch stands. */
  head: string | null;
}

export function createMade({ workflows: { core, commits }, attachCommits }: MadeDeps) {
  const isOpen = (agentId: string) => {
    const run = core.openRun(agentId);
    return run !== undefined && !run.auto;
  };
  const isWork = (commit = "") => {
    const run = core.runWith(commit);
    return run !== undefined && isUnsent(run);
  };

  /**
   * It was picked, by a rebase as well, and nothing was changed on the way: the person's work stays theirs, and for what the
   * agent's branch has the word on that is good.
   */
  async function isCopy(agent: AgentRecord, { top, gitDir, head }: Where, made: Commit): Promise<boolean> {
    const source = (await readFile(join(gitDir, "CHERRY_PICK_HEAD"), "utf8").catch(() => "")).trim();
    if (!source) return false;
    const isThere = head !== null && (await isPartOf(top, source, head));
    if (isThere && core.runWith(source) === undefined) await attachCommits(agent);
    const isKnown = core.workIn(made).length > 0;
    if (isKnown ? !isThere : core.runWith(source) !== undefined) return false;
    const changed = await newWork(top, { ref: "", from: source, to: made.sha }, [`${made.sha}^@`]);
    return changed?.length === 0;
  }

  return {
    /** Whether what moves there may be work of a task: one of these agents has one open, or it goes on from such work. */
    mayBeWork: (agentIds: readonly string[], moves: readonly Move[]): boolean =>
      agentIds.some(isOpen) || moves.some(({ from }) => isWork(from)),

    async note(agent: AgentRecord, moves: readonly Move[], where: Where): Promise<void> {
      const { top, gitDir } = where;
      const tips = new Set(moves.flatMap(({ to }) => to ?? []));
      const known = ["--all", "--reflog", ...(await fetchedHeads(gitDir))];
      const made = (await commitsIn(top, ["--ignore-missing", ...tips, "--not", ...known])) ?? [];
      if (made.length === 0 || (made.length === 1 && (await isCopy(agent, where, made[0]!)))) return;
      // A merge has changes of its own only where somebody made them.
      const changes = ["log", "--no-walk", "-c", "--name-only", "--format=", "--no-show-signature"];
      if (!(await git(top, ...changes, ...made.map(({ sha }) => sha), "--").catch(() => "?"))) return;
      for (const { sha, subject, made: first } of made) {
        commits.commit(agent.id, sha, subject, core.deps.now(), { made: first });
      }
    },
  };
}
