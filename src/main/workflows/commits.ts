// To which task a commit belongs: each is attached by the moment at which it was made. What a subagent did belongs to whom it
// works for, once it is merged there.
import type { Commit } from "../../shared/workflows/fold";
import { commitsOf, latestRound, type Round, type Run, type RunCommit } from "../../shared/workflows/run";
import type { Core } from "./core";
import type { Tasks } from "./tasks";

/** What there may be to tell of a commit besides; `made` is when its work was first committed. */
type Told = Pick<RunCommit, "byPerson"> & { made?: number };

interface NewCommit extends Told {
  sha: string;
  subject: string;
  at: number;
}

/** A commit so soon after a task that the app began from one goes on with it. */
const SAME_WORK_MS = 600_000;
/** Git tells whole seconds: a commit may be so much younger than it says. */
const SECOND = 999;

interface Stretch {
  run: Run;
  round: Round;
  from: number;
  to: number;
}

const stretches = new WeakMap<readonly Run[], readonly Stretch[]>();

/** When the agent was at which task, the last first. It is asked of each commit of a long history. */
function stretchesOf(runs: readonly Run[]): readonly Stretch[] {
  const all =
    stretches.get(runs) ??
    runs.flatMap((run) =>
      run.rounds
        .map((round) => ({ run, round, from: round.startedAt, to: round.endedAt ?? Number.POSITIVE_INFINITY }))
        .reverse(),
    );
  stretches.set(runs, all);
  return all;
}

export function createCommits(core: Core, { link }: Pick<Tasks, "link">) {
  const { deps, append, mine } = core;

  function attach(run: Run, round: Round, { at, ...commit }: NewCommit, flagged = false): void {
    // Nobody has read what was made in the very second of an approval, nor since, where the clock was set back.
    const isAfter = (t: number) => t <= at + SECOND || t > deps.now();
    const approved = round.steps.filter(({ state, t }) => state === "approved" && isAfter(t));
    const t = Math.max(at, ...approved.map((entry) => entry.t));
    append({ k: "commit", t, run: run.id, round: round.n, ...commit, ...(flagged && { flagged }) });
  }

  /** A run of its own for what belongs to no task. */
  function begin(agentId: string, { at, ...commit }: NewCommit): void {
    const who = deps.who(agentId);
    if (!who) return;
    const run = core.newRunId();
    append(
      { k: "begin", t: at, run, agent: agentId, ...who, title: commit.subject, auto: true },
      { k: "commit", t: at, run, round: 1, ...commit },
      { k: "done", t: at, run },
    );
    link(run, agentId);
  }

  function add(agentId: string, commit: NewCommit): void {
    const { at } = commit;
    const runs = mine(agentId);
    const [last] = runs;
    if (last && at + SECOND < runs.at(-1)!.startedAt) return;
    const work = stretchesOf(runs).find(({ from, to }) => at + SECOND >= from && at <= to);
    if (work) {
      attach(work.run, work.round, commit);
      return;
    }
    // What is made for an open task belongs to that, also while workflows are switched off.
    if ((!deps.enabled() && !deps.who(agentId)?.above?.some(core.openRun)) || deps.noWorkflow(agentId)) return;
    if (last && !last.auto) {
      if (at >= last.startedAt) attach(last, latestRound(last), commit, true);
      return;
    }
    if (at < deps.since()) return;
    const todo = deps.todoOf(agentId);
    const goesOn = last && at - (last.endedAt ?? at) < SAME_WORK_MS;
    if (goesOn && (!todo || last.todos.length === 0 || last.todos.includes(todo))) {
      link(last.id, agentId, last.todos);
      attach(last, latestRound(last), commit);
      append({ k: "done", t: at, run: last.id });
    } else begin(agentId, commit);
  }

  return {
    commit(agentId: string, sha: string, subject: string, at: number = deps.now(), more: Told = {}) {
      const before = core.runWith(sha);
      if (before && !before.above?.includes(agentId)) return;
      // Another computer's clock may be ahead of this one, and so may this one's have been.
      add(agentId, { sha, subject, at: Math.min(at, deps.now()), ...more });
      const isLeft = commitsOf(before).some((commit) => core.runWith(commit.sha)?.id === before?.id);
      if (before?.auto && !isLeft) append({ k: "drop", t: deps.now(), run: before.id });
    },

    /**
     * Notes which of the agent's tasks lie on its branch, by the commits there; `beside` has those of its base alone. While the
     * base has all of the branch, as after a merge of the person's, what lay there lies there still.
     */
    onBranch(agentId: string, commits: readonly Commit[], beside: readonly Commit[], head?: string | null) {
      const tasksIn = (some: readonly Commit[]) => new Set(some.flatMap(core.workIn).map(({ id }) => id));
      const [there, copied] = [commits, beside].map(tasksIn);
      const runs = mine(agentId);
      const end = commits.length === 0 ? runs.find(({ id }) => id === core.runWith(head ?? "")?.id) : undefined;
      for (const run of runs) {
        const { id, auto, landed, stands } = run;
        const isStill = end !== undefined && (id === end.id || stands === undefined);
        const isThere = stands === "base" ? there!.has(id) && !copied!.has(id) : there!.has(id) || isStill;
        // What an agent took to the base stays there, unless that was taken back.
        if (auto || landed || isThere === (stands === undefined) || (!isThere && stands === "base")) continue;
        if (!isThere && commitsOf(run).length === 0) continue;
        append({ k: "stands", t: deps.now(), run: id, at: isThere ? "branch" : "away" });
      }
    },
  };
}
