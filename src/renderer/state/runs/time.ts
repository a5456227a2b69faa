// Where a task's time went: the agent's work, its checks, and the person.
import type { Round, Run } from "../../../shared/workflows/run";

type TimeKind = "work" | "you" | "check" | "fail";

interface TimeBar {
  /** The time of its rounds; a pause before a follow-up doesn't count. */
  totalMs: number;
  /**
   * In order of time, each longer than zero, and no two neighbours of the same kind.
   */
  segments: { kind: TimeKind; ms: number }[];
}

export interface LedgerRow {
  finished: boolean;
  wallMs: number | null;
  /** How long it waited for the person. */
  youMs: number;
  commits: number;
}

/**
 * Clock times in ms. Stretches may overlap or reach outside their round; `runBar` cuts them to
 * fit.
 */
interface Stretch {
  from: number;
  to: number;
}

/** The stretches of a round that waited for the person; `to` is the round's end, or now. */
function waits(run: Run, round: Round, to: number): Stretch[] {
  // An answer is taken to have been awaited since the last step done before it: done at 100 and
  // approved at 160 gives 100 to 160.
  const answers = round.steps.flatMap(({ state, t }) => {
    if (state !== "approved" && state !== "changes") return [];
    const done = round.steps.findLast((entry) => entry.state === "done" && entry.t < t);
    return done ? [{ from: done.t, to: t }] : [];
  });
  return [...planWait(round, to), ...answers, ...approvalDue(run, round, to)];
}

function planWait({ plan }: Round, to: number): Stretch[] {
  if (!plan) return [];
  const { state, submittedAt, decidedAt = submittedAt, waitedMs = 0 } = plan;
  const waiting = state === "submitted";
  // Earlier waits are added to the current one and laid as a single block that ends now or at the
  // decision. With `waitedMs` 40, submitted at 100 and `to` 130, that is 70 ms, from 60 to 130.
  const ms = waitedMs + (waiting ? Math.max(0, to - submittedAt) : 0);
  const end = waiting ? to : decidedAt;
  return ms > 0 ? [{ from: end - ms, to: end }] : [];
}

function approvalDue({ workflow }: Run, round: Round, to: number): Stretch[] {
  const done = round.steps.findLast(({ state }) => state === "done");
  const at = workflow?.steps.findIndex(({ id }) => id === done?.step) ?? -1;
  const next = at < 0 ? undefined : workflow?.steps[at + 1];
  if (!done || next?.kind !== "approve" || round.endedAt !== undefined) return [];
  // An answer counts only from the last "done" onwards, so one given before the work was done
  // again doesn't end the new wait.
  const answered = round.steps.some(
    ({ step, state, t }) => step === next.id && (state === "approved" || state === "changes") && t >= done.t,
  );
  return answered ? [] : [{ from: done.t, to }];
}

/** None for a run that the app began from a commit: nobody knows when that work began. */
export function runBar(run: Run, now: number): TimeBar | undefined {
  if (run.auto) return undefined;
  const segments: TimeBar["segments"] = [];
  let totalMs = 0;
  const add = (kind: TimeKind, ms: number) => {
    if (ms <= 0) return;
    const last = segments.at(-1);
    if (last?.kind === kind) last.ms += ms;
    else segments.push({ kind, ms });
  };
  for (const round of run.rounds) {
    const end = Math.max(round.startedAt, round.endedAt ?? now);
    // A check is stamped when it ends, so its start is worked out: `t` 500 with `ms` 200 covers
    // 300 to 500.
    const checks = round.checks.map(({ ok, t, ms }) => ({ kind: ok ? "check" : "fail", from: t - ms, to: t }) as const);
    const stretches = [...waits(run, round, end).map((wait) => ({ kind: "you" as const, ...wait })), ...checks];
    let at = round.startedAt;
    for (const { kind, from, to } of stretches.sort((a, b) => a.from - b.from)) {
      // `at` marks how far the round is accounted for, so no moment counts twice. In a round from
      // 0 to 100, a wait of 20 to 60 and a check of 50 to 80 give work 20, you 40, check 20, work
      // 20.
      const [first, last] = [Math.max(from, at), Math.min(to, end)];
      if (last <= first) continue;
      add("work", first - at);
      add(kind, last - first);
      at = last;
    }
    add("work", end - at);
    totalMs += end - round.startedAt;
  }
  return { totalMs, segments };
}

export const ledgerRow = (run: Run, bar: TimeBar | undefined): LedgerRow => ({
  finished: run.status === "done",
  wallMs: bar?.totalMs ?? null,
  youMs: bar?.segments.reduce((sum, { kind, ms }) => sum + (kind === "you" ? ms : 0), 0) ?? 0,
  commits: run.rounds.reduce((sum, { commits }) => sum + commits.length, 0),
});

export function ledgerTotals(rows: readonly LedgerRow[]): { medianWallMs: number | null; youMs: number } {
  // Only finished runs with a known time enter the median, while the waiting time below is summed
  // over all rows.
  const walls = rows.flatMap(({ finished, wallMs }) => (finished && wallMs !== null ? wallMs : []));
  walls.sort((a, b) => a - b);
  const middle = walls.length >> 1;
  // For 10, 20, 40 and 90 this is 30, the mean of the middle two. With no rows it is NaN, which
  // the length test below turns into null.
  const median = walls.length % 2 ? walls[middle]! : (walls[middle - 1]! + walls[middle]!) / 2;
  return { medianWallMs: walls.length > 0 ? median : null, youMs: rows.reduce((sum, { youMs }) => sum + youMs, 0) };
}
