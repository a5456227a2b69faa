// Whose work goes along when an agent pushes or merges something: what it takes may be another one's, or lie there as a copy.
import type { AgentRecord } from "../../../shared/agents";
import { isLeft } from "../../../shared/workflows/along";
import type { LandingKind } from "../../../shared/workflows/definition";
import type { Run } from "../../../shared/workflows/run";
import { endsBy } from "../../../shared/workflows/steps";
import { branchHead, standingBase } from "../../git/repository";
import type { Workflows } from "../engine";
import { commitsIn } from "./commitLog";
import { headRef, isPartOf, type Move } from "./moves";

interface LeavingDeps {
  workflows: Workflows;
  byId(agentId: string): AgentRecord | undefined;
  /** Attaches the new commits of the agent's branch to its tasks. */
  attachCommits(agent: AgentRecord): Promise<void>;
}

/** A task whose work goes along, by its newest commit. */
export interface Leaving {
  run: Run;
  commit: string;
}

export function createLeaving({ workflows: { core }, byId, attachCommits }: LeavingDeps) {
  /** Up to which commit each agent's branch was looked at. */
  const looked = new Map<string, string>();

  /** Others may have committed since their last turn ended. */
  async function catchUp({ id, repoPath }: AgentRecord): Promise<void> {
    const working = new Set([...core.open()].flatMap((run) => core.byId(run)?.agent ?? []));
    const look = async (other: AgentRecord) => {
      const head = other.branch && (await branchHead(other.cwd, other.branch));
      if (!head || looked.get(other.id) === head) return;
      looked.set(other.id, head);
      await attachCommits(other);
    };
    const others = [...working].flatMap((other) => byId(other) ?? []);
    await Promise.all(others.filter((other) => other.id !== id && other.repoPath === repoPath).map(look));
  }

  /** The tasks in the agent's project that could still be held when they leave that way. */
  async function left(agent: AgentRecord, by: LandingKind): Promise<Run[]> {
    await catchUp(agent);
    return core
      .runs()
      .filter((run) => !run.auto && run.project === agent.repoPath && isLeft(run) && endsBy(run) === by);
  }

  async function among(runs: readonly Run[], top: string, range: readonly string[]): Promise<Leaving[]> {
    if (runs.length === 0) return [];
    const taken = new Set(
      (await commitsIn(top, ["--ignore-missing", ...range]))?.flatMap(core.workIn).map(({ id }) => id),
    );
    return runs
      .filter(({ id }) => taken.has(id))
      .map((run) => ({ run, commit: run.rounds.flatMap(({ commits }) => commits).at(-1)!.sha }));
  }

  const baseOf = async ({ agent }: Run): Promise<string | undefined> => {
    const { repoPath, base } = byId(agent) ?? {};
    return repoPath && base ? headRef(await standingBase(repoPath, base).catch(() => base)) : undefined;
  };

  /** The person gave it to the agent, whose own task answers for it now. */
  const isHeir = ({ id, cloneOf }: AgentRecord, { agent, heirs }: Run) =>
    (heirs?.includes(id) || cloneOf === agent || !byId(agent)) && core.taskOf(id, "pr") !== undefined;

  return {
    /** What a push takes to where no remote has it; of the agent's own only what isn't on its branch as it is now. */
    async pushed(agent: AgentRecord, top: string, tips: readonly string[], withOwn: boolean): Promise<Leaving[]> {
      const all = await left(agent, "pr");
      const runs = all.filter((run) => (run.agent === agent.id ? !withOwn : !isHeir(agent, run)));
      const found = await among(runs, top, [...tips, "--not", "--remotes"]);
      const held = await Promise.all(
        found.map(async ({ run, commit }) => {
          const owner = byId(run.agent);
          // Who works in the project's own folder has none, and commits to what is checked out there.
          const base = headRef(await standingBase(agent.repoPath, owner?.base ?? agent.base).catch(() => ""));
          if (!(await isPartOf(top, commit, base))) return true;
          // What the person took to the base is theirs. What an agent left there goes out with the base.
          const isBase = await Promise.all(tips.map((tip) => isPartOf(top, tip, base)));
          return (run.stands === "base" || owner?.branch === null) && isBase.includes(true);
        }),
      );
      return found.filter((_, at) => held[at]);
    },

    /** What those moves bring into the bases of the agents that made it. */
    async merged(agent: AgentRecord, top: string, moves: readonly Move[], by: LandingKind): Promise<Leaving[]> {
      const runs = moves.length > 0 ? await left(agent, by) : [];
      const bases = await Promise.all(runs.map(baseOf));
      const each = moves.map(({ ref, from, to }) => {
        const there = runs.filter((_, at) => bases[at] === ref);
        return to ? among(there, top, [to, ...(from ? ["--not", from] : [])]) : [];
      });
      return (await Promise.all(each)).flat();
    },
  };
}
