// To which task a commit belongs: each is attached by the moment at which it was made. What a subagent did belongs to whom it
// works for, once it is merged there.
import { latestRound, type Round, type Run } from "../../shared/workflows/run";
import type { Core } from "./core";
import type { Tasks } from "./tasks";

export interface Commits {
  commit(agentId: string, sha: string, subject: string, at?: number): void;
}

/** A commit so soon after a task that the app began from one goes on with it. */
const SAME_WORK_MS = 600_000;
/** Git tells whole seconds: a commit may be so much younger than it says. */
const SECOND = 999;

export function createCommits(core: Core, { link }: Pick<Tasks, "link">): Commits {
  const { deps, append, mine } = core;

  function attach(run: Run, round: Round, sha: string, subject: string, at: number, flagged = false): void {
    // Made in the very second of an approval, it counts as made after it: nobody has read it.
    const approved = round.steps.filter(({ state, t }) => state === "approved" && t >= at && t <= at + SECOND);
    const t = Math.max(at, ...approved.map((entry) => entry.t));
    append({ k: "commit", t, run: run.id, round: round.n, sha, subject, ...(flagged && { flagged }) });
  }

  /** A run of its own for what belongs to no task. */
  function begin(agentId: string, sha: string, subject: string, at: number): void {
    const who = deps.who(agentId);
    if (!who) return;
    const run = core.newRunId();
    append(
      { k: "begin", t: at, run, agent: agentId, ...who, title: subject, auto: true },
      { k: "commit", t: at, run, round: 1, sha, subject },
      { k: "done", t: at, run },
    );
    link(run, agentId);
  }

  function add(agentId: string, sha: string, subject: string, at: number): void {
    const runs = mine(agentId);
    const [last] = runs;
    if (last && at + SECOND < runs.at(-1)!.startedAt) return;
    for (const run of runs) {
      const round = run.rounds.findLast(
        ({ startedAt, endedAt }) => at + SECOND >= startedAt && at <= (endedAt ?? Number.POSITIVE_INFINITY),
      );
      if (round) {
        attach(run, round, sha, subject, at);
        return;
      }
    }
    if (!deps.enabled() || deps.noWorkflow(agentId)) return;
    if (last && !last.auto) {
      if (at >= last.startedAt) attach(last, latestRound(last), sha, subject, at, true);
      return;
    }
    if (at < deps.since()) return;
    const todo = deps.todoOf(agentId);
    const goesOn = last && at - (last.endedAt ?? at) < SAME_WORK_MS;
    if (goesOn && (!todo || last.todos.length === 0 || last.todos.includes(todo))) {
      link(last.id, agentId, last.todos);
      attach(last, latestRound(last), sha, subject, at);
      append({ k: "done", t: at, run: last.id });
    } else begin(agentId, sha, subject, at);
  }

  return {
    commit(agentId, sha, subject, at = deps.now()) {
      const had = core.runWith(sha);
      const before = had === undefined ? undefined : core.byId(had);
      if (had !== undefined && !before?.above?.includes(agentId)) return;
      add(agentId, sha, subject, at);
      const isLeft = before?.rounds.some(({ commits }) => commits.some((commit) => core.runWith(commit.sha) === had));
      if (before?.auto && !isLeft) append({ k: "drop", t: deps.now(), run: before.id });
    },
  };
}
