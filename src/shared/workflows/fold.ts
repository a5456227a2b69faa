// Folds the run log into runs, event by event: one more costs no more than the run it is about.
import type { RunEvent } from "./events";
import { latestRound, type Round, type Run, type RunPlan } from "./run";

/** `made` is when its work was first committed, in milliseconds. */
export interface Commit {
  sha: string;
  subject: string;
  made: number;
}

export type RunFold = ReturnType<typeof createFold>;

export function createFold() {
  const runs = new Map<string, Run>();
  const idsOf = new Map<string, Set<string>>();
  const open = new Set<string>();
  /** The run of each event, by its place in the log. */
  const touched: string[] = [];
  /** Where each run began, and where each commit came to the run that has it now. */
  const begunAt = new Map<string, number>();
  const commits = new Map<string, { run: string; at: number }>();
  const madeAt = new Map<number, { sha: string; subject: string }[]>();
  /** Runs that nobody has seen yet, and lists that are still right. */
  const unseen = new Set<Run>();
  const lists = new Map<string, readonly Run[]>();
  const ALL = "";

  function forget(run: Run): void {
    runs.delete(run.id);
    open.delete(run.id);
    idsOf.get(run.agent)?.delete(run.id);
  }

  function put(run: Run): void {
    const known = runs.get(run.id);
    if (known && known.agent !== run.agent) idsOf.get(known.agent)?.delete(run.id);
    runs.set(run.id, run);
    unseen.add(run);
    const ids = idsOf.get(run.agent) ?? new Set();
    idsOf.set(run.agent, ids.add(run.id));
  }

  function apply(event: RunEvent): void {
    if (event.k === "begin") put(begun(event));
    const known = runs.get(event.run);
    if (!known) return;
    lists.delete(ALL);
    lists.delete(known.agent);
    if (event.k === "drop") {
      forget(known);
      return;
    }
    const run = unseen.has(known) ? known : copyOf(known);
    change(run, event);
    put(run);
    if (run.status === "open") open.add(run.id);
    else open.delete(run.id);
  }

  function list(key: string, make: () => Run[]): readonly Run[] {
    const made = lists.get(key) ?? make();
    lists.set(key, made);
    // To clear an empty set takes longer than all the rest.
    if (unseen.size > 0) unseen.clear();
    return made;
  }

  /** The agent's runs, newest first. */
  const ofAgent = (agentId: string) =>
    list(agentId, () => [...(idsOf.get(agentId) ?? [])].map((id) => runs.get(id)!).reverse());

  function byId(id: string): Run | undefined {
    unseen.clear();
    return runs.get(id);
  }

  return {
    add(event: RunEvent) {
      if (event.k === "begin") begunAt.set(event.run, touched.length);
      if (event.k === "commit") {
        const { sha, subject, made, run } = event;
        commits.set(sha, { run, at: touched.length });
        if (made !== undefined) madeAt.set(made, [...(madeAt.get(made) ?? []), { sha, subject }]);
      }
      touched.push(event.run);
      apply(event);
    },
    /** All runs, oldest first. What is given out is never changed again: a run that goes on becomes a new record. */
    all: () => list(ALL, () => [...runs.values()]),
    byId,
    ofAgent,
    /** The ids of the open runs. */
    open,
    /** How many events there were. */
    version: () => touched.length,
    /**
     * The runs that the events after that version are about, or those up to a later one, dropped ones too; undefined for a
     * version that never was.
     */
    changedSince: (version: number, until?: number) =>
      version >= 0 && version <= touched.length ? [...new Set(touched.slice(version, until))] : undefined,
    /** The run that the commit is attached to, whosever it is. */
    runWith: (sha = "") => byId(commits.get(sha)?.run ?? ""),
    /** All runs whose work is in that commit: it may be a copy, as a rebase or a cherry-pick makes them. */
    workIn({ sha, subject, made }: Commit) {
      const copied = (madeAt.get(made) ?? []).filter((other) => bare(other.subject) === bare(subject));
      const ids = new Set([sha, ...copied.map((other) => other.sha)].map((one) => commits.get(one)?.run ?? ""));
      return [...ids].flatMap((id) => byId(id) ?? []);
    },
    /** The run that a branch head belongs to; the agent's newest without a head. */
    ownerOf(agentId: string, head?: string) {
      const mine = ofAgent(agentId);
      const latest = mine[0];
      const commit = head === undefined ? undefined : commits.get(head);
      const owner = commit && mine.find(({ id }) => id === commit.run);
      if (!commit || !owner || owner === latest) return latest;
      // What a later task found on the branch is its own to answer for.
      const begun = (run: Run) => begunAt.get(run.id) ?? 0;
      return mine.every((run) => begun(run) <= begun(owner) || begun(run) > commit.at) ? owner : latest;
    },
  };
}

/** Git takes such marks and wide spaces away from the subject of a commit that comes as a patch. */
const bare = (subject: string) => subject.replace(/\s+/g, " ").replace(/^(?: ?(?:\[[^\]]*\]|re:|:))+ ?/i, "");

/** Lists are copied; whatever else is in a run is replaced, never changed. */
const copyOf = (run: Run): Run => ({
  ...run,
  rounds: run.rounds.map((round) => ({
    ...round,
    commits: [...round.commits],
    steps: [...round.steps],
    checks: [...round.checks],
  })),
  todos: [...run.todos],
  troubles: [...run.troubles],
  items: [...run.items],
  additions: [...run.additions],
});

const newRound = (n: number, startedAt: number): Round => ({ n, startedAt, commits: [], steps: [], checks: [] });

const begun = (event: Extract<RunEvent, { k: "begin" }>): Run => ({
  id: event.run,
  agent: event.agent,
  name: event.name,
  project: event.project,
  ...(event.above && { above: event.above }),
  title: event.title,
  ...(event.auto && { auto: true }),
  ...(event.workflow && { workflow: event.workflow }),
  status: "open",
  startedAt: event.t,
  rounds: [newRound(1, event.t)],
  todos: [],
  troubles: [],
  items: [],
  additions: [],
});

function change(run: Run, event: RunEvent): void {
  const { t } = event;
  const latest = latestRound(run);
  const round = "round" in event ? run.rounds.find(({ n }) => n === event.round) : undefined;
  switch (event.k) {
    case "begin":
    case "drop":
      return;
    case "reopen":
      if (run.status !== "done") return;
      run.status = "open";
      run.reopened = (run.reopened ?? 0) + 1;
      delete run.endedAt;
      delete run.summary;
      delete latest.endedAt;
      return;
    case "round":
      run.status = "open";
      delete run.endedAt;
      run.rounds.push(newRound(latest.n + 1, t));
      return;
    case "done":
    case "stop":
      run.status = event.k === "done" ? "done" : "stopped";
      run.endedAt = t;
      latest.endedAt = t;
      // Nobody has to answer it any more, least of all in a later round.
      delete run.skipAsk;
      if (event.k === "done" && event.summary) run.summary = event.summary;
      return;
    case "workflow":
      run.workflow = event.workflow;
      return;
    case "todo":
      if (!run.todos.includes(event.todo)) run.todos.push(event.todo);
      return;
    case "plan":
      if (round) round.plan = planAfter(round.plan, event);
      return;
    case "step": {
      const { step, state, note, implicit, byPerson, item } = event;
      round?.steps.push({
        step,
        state,
        t,
        ...(note && { note }),
        ...(implicit && { implicit }),
        ...(byPerson && { byPerson }),
        ...(item !== undefined && { item }),
      });
      return;
    }
    case "start":
      if (round) round.starts = { ...round.starts, [event.step]: t };
      return;
    case "check": {
      const { k: _k, run: _run, round: _round, ...record } = event;
      round?.checks.push(record);
      return;
    }
    case "commit": {
      const { sha, subject, flagged, byPerson } = event;
      (round ?? latest).commits.push({ sha, subject, t, ...(flagged && { flagged }), ...(byPerson && { byPerson }) });
      return;
    }
    case "stands":
      if (event.at === "branch") delete run.stands;
      else run.stands = event.at;
      return;
    case "handed":
      run.heirs = [...new Set([...(run.heirs ?? []), event.to])];
      return;
    case "audit":
      if (event.state === "failed") run.audit = { head: event.head, t, state: "failed", reason: event.reason };
      else {
        const { k: _k, run: _run, findings, ...audit } = event;
        run.audit = { ...audit, findings: findings.map((finding) => ({ ...finding, seen: false })) };
      }
      return;
    case "seen":
      if (run.audit?.state === "done" && run.audit.head === event.head) {
        const seen = (at: number) => event.which.includes(at);
        const findings = run.audit.findings.map((finding, at) => (seen(at) ? { ...finding, seen: true } : finding));
        run.audit = { ...run.audit, findings };
      }
      return;
    case "scope":
      run.additions.push({ text: event.text, t });
      return;
    case "merge":
      run.landed = { t, head: event.head, how: event.how, held: event.held, ...(event.merged && { merged: true }) };
      return;
    case "skipask":
      run.skipAsk = { steps: event.steps, why: event.why, t };
      return;
    case "skipans":
      delete run.skipAsk;
      return;
    case "owed":
      run.owed = [...(run.owed ?? []), event];
      return;
    case "told":
      delete run.owed;
      return;
    case "item":
      run.items.push({ title: event.title, t });
      return;
    case "trouble": {
      const { step, label, command, error } = event;
      run.troubles.push({ t, ...(step && { step }), label, command, error });
      return;
    }
    default:
      event satisfies never;
  }
}

function planAfter(plan: RunPlan | undefined, event: Extract<RunEvent, { k: "plan" }>): RunPlan | undefined {
  const { t } = event;
  if (event.state === "submitted") {
    const { path, readback, check } = event;
    return {
      state: "submitted",
      path,
      readback,
      ...(check && { check }),
      submittedAt: t,
      ...(plan?.waitedMs && { waitedMs: plan.waitedMs }),
      ...(plan?.sentBack && { sentBack: plan.sentBack }),
    };
  }
  const { state, note, answers } = event;
  if (!plan) {
    // Nothing but the hold itself can be lifted where no plan is.
    const readback = { goal: "", assumptions: [], outOfScope: [], questions: [] };
    return state === "released" ? { state, path: "", readback, submittedAt: t, decidedAt: t } : undefined;
  }
  // One that was decided before didn't wait for the person since.
  const waited = plan.state === "submitted" ? Math.max(0, t - plan.submittedAt) : 0;
  return {
    ...plan,
    state,
    decidedAt: t,
    waitedMs: (plan.waitedMs ?? 0) + waited,
    ...(state === "changes" && { sentBack: (plan.sentBack ?? 0) + 1 }),
    ...(note && { note }),
    ...(answers && answers.length > 0 && { answers }),
  };
}
