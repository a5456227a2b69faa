// Whose work goes along when an agent pushes or merges something: what it takes may be another one's, or lie there as a copy.
import type { AgentRecord } from "../../../shared/agents";
import { isUnsent } from "../../../shared/workflows/along";
import type { LandingKind } from "../../../shared/workflows/definition";
import type { Commit } from "../../../shared/workflows/fold";
import { commitsOf, type Run } from "../../../shared/workflows/run";
import { endsBy } from "../../../shared/workflows/steps";
import { shared } from "../../base/once";
import { git, lines } from "../../git/git";
import { gitFolders } from "../../git/gitFiles";
import { branchHead, revision, standingBase } from "../../git/repository";
import type { Parts } from "../parts";
import { commitsIn } from "./commitLog";
import { headRef, headsMade, type Move, sent } from "./moves";

type LeavingDeps = Pick<Parts, "workflows" | "byId" | "attachCommits">;

/** A task whose work goes along, by its newest commit. */
export interface Leaving {
  run: Run;
  commit: string;
}

/** The base as git finds it there; none where the project has nothing checked out yet. */
async function baseAt(top: string, repo: string, base: string | null): Promise<string[]> {
  const name = await standingBase(repo, base).catch(() => base);
  return name ? [await revision(top, name)] : [];
}

export function createLeaving({ workflows: { core }, byId, attachCommits }: LeavingDeps) {
  /** Up to which commit each agent's branch was looked at. */
  const looked = new Map<string, string>();

  /** All tasks in the repository of that project: its packages may be projects, too. */
  async function around(project: string): Promise<Run[]> {
    const own = (await gitFolders(project))?.common;
    const projects = new Map([[project, true]]);
    for (const { project: other } of core.runs()) {
      if (projects.has(other)) continue;
      projects.set(other, own !== undefined && (await gitFolders(other))?.common === own);
    }
    return core.runs().filter((run) => projects.get(run.project));
  }

  /** Others may have committed since their last turn ended. */
  async function catchUp(agentId: string, runs: readonly Run[]): Promise<void> {
    const look = async (other: AgentRecord) => {
      const head = other.branch && (await branchHead(other.cwd, other.branch));
      if (!head || looked.get(other.id) === head || core.runWith(head)) return;
      looked.set(other.id, head);
      await attachCommits(other);
    };
    const others = new Set(runs.map(({ agent }) => agent).filter((agent) => agent !== agentId));
    await Promise.all([...others].flatMap((other) => byId(other) ?? []).map(look));
  }

  /** The tasks around the agent that could still be held when they leave that way. */
  async function left({ id, repoPath }: AgentRecord, by: LandingKind): Promise<Run[]> {
    await catchUp(id, await around(repoPath));
    return (await around(repoPath)).filter((run) => !run.auto && isUnsent(run) && endsBy(run) === by);
  }

  /** Which of the commits in that range hold work of each task. */
  async function workIn(top: string, range: readonly string[]): Promise<ReadonlyMap<string, string[]>> {
    const found = new Map<string, string[]>();
    for (const commit of (await commitsIn(top, ["--ignore-missing", ...range])) ?? []) {
      for (const { id } of core.workIn(commit)) found.set(id, [...(found.get(id) ?? []), commit.sha]);
    }
    return found;
  }

  const leaving = (run: Run): Leaving => ({ run, commit: commitsOf(run).at(-1)!.sha });

  /** The person gave it to the agent, whose own task answers for it now. */
  const isHeir = ({ id, cloneOf }: AgentRecord, { agent, heirs }: Run) =>
    (heirs?.includes(id) || cloneOf === agent || !byId(agent)) && core.taskOf(id, "pr") !== undefined;

  return {
    around,

    /** Whether that commit is the work of a task of the agent's that has nothing on its branch, and is to be pushed. */
    async isAllThere(agent: AgentRecord, commit: string): Promise<boolean> {
      const run = core.runWith(commit);
      if (run?.agent !== agent.id || !isUnsent(run) || endsBy(run) !== "pr") return false;
      await attachCommits(agent);
      return core.byId(run.id)?.stands === "away";
    },

    /**
     * What a push takes to where no remote has it. Where a task of the agent's own answers for its branch, only what isn't
     * there as it is now.
     */
    async pushed(agent: AgentRecord, top: string, tips: readonly string[], task: Run | undefined): Promise<Leaving[]> {
      const isOwn = (run: Run) => run.agent === agent.id;
      const asked = (await left(agent, "pr")).filter((run) =>
        isOwn(run) ? !task || (run.stands === "away" && run.id !== task.id) : !isHeir(agent, run),
      );
      if (asked.length === 0) return [];
      const out = ["--not", ...(await sent(top))];
      const taken = await workIn(top, [...tips, ...out]);
      const runs = asked.filter(({ id }) => taken.has(id));
      if (runs.length === 0) return [];

      const list = async (...what: string[]) => new Set(lines(await git(top, "rev-list", ...what).catch(() => "")));
      const heads = await list("--no-walk", ...tips);
      const bases = new Map<string, Promise<ReadonlySet<string>>>();
      const inBase = (name: string) => {
        const found = bases.get(name) ?? list(name, ...out);
        bases.set(name, found);
        return found;
      };
      const held = runs.map(async (run) => {
        const owner = byId(run.agent);
        // Who works in the project's own folder has none, and commits to what is checked out there.
        const [name] = await baseAt(top, agent.repoPath, owner?.base ?? agent.base);
        const base = name ? await inBase(name) : new Set<string>();
        if (taken.get(run.id)!.some((sha) => !base.has(sha))) return true;
        // What the person took to the base is theirs. What an agent left there goes out with the base, and by nothing of its own.
        const isLeftThere = run.stands === "base" || owner?.branch === null;
        return isLeftThere && (isOwn(run) || [...heads].some((head) => base.has(head)));
      });
      const answers = await Promise.all(held);
      return runs.filter((_, at) => answers[at]).map(leaving);
    },

    /**
     * The newest commit that a push takes along of what the agent's branch has no more, or not yet: what it has put
     * elsewhere, and what others did for it. The word on its task, which answers for the branch, doesn't cover that.
     */
    async beside(agent: AgentRecord, top: string, tips: readonly string[], task: Run): Promise<string | undefined> {
      const { id, repoPath, branch, base } = agent;
      const head = branch && (await branchHead(top, branch));
      if (!head || tips.every((tip) => tip === head)) return undefined;
      const landed = core.mine(id).flatMap((run) => run.landed?.head ?? []);
      const known = [...(await sent(top)), head, ...(await baseAt(top, repoPath, base)), ...landed];
      const range = ["--ignore-missing", ...tips, "--not", ...known];
      const [made, commits] = await Promise.all([headsMade(top, branch), commitsIn(top, range)]);
      const isIts = (commit: Commit) => {
        const run = core.runWith(commit.sha);
        // What had landed is left out above: this wasn't there then.
        if (run?.agent === id) return run.id === task.id || run.landed !== undefined;
        return made.has(commit.sha) || core.workIn(commit).some(({ above }) => above?.includes(id));
      };
      return commits?.findLast(isIts)?.sha;
    },

    /** What those moves bring into the bases of the agents that made it. */
    async merged(agent: AgentRecord, top: string, moves: readonly Move[], by: LandingKind): Promise<Leaving[]> {
      const runs = moves.length > 0 ? await left(agent, by) : [];
      const baseOf = async (agentId: string) => {
        const { repoPath, base } = byId(agentId) ?? {};
        return repoPath && base ? headRef(await standingBase(repoPath, base).catch(() => base)) : undefined;
      };
      // An agent may have hundreds of tasks.
      const known = shared<string | undefined>(Number.POSITIVE_INFINITY);
      const bases = await Promise.all(runs.map((run) => known.get(run.agent, () => baseOf(run.agent))));
      const each = moves.map(async ({ ref, from, to }) => {
        const there = runs.filter((_, at) => bases[at] === ref);
        if (!to || there.length === 0) return [];
        const taken = await workIn(top, [to, ...(from ? ["--not", from] : [])]);
        return there.filter(({ id }) => taken.has(id)).map(leaving);
      });
      return (await Promise.all(each)).flat();
    },
  };
}
