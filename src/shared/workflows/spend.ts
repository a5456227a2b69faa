// What a run cost: what its agent spent while its rounds were open.
import type { LedgerEvent } from "../ledger";
import type { Run, RunSpend } from "./run";

type Spent = { t: number; usd: number; tokens: number };

/** What each agent spent, in order of time; so much of the ledger is in it already. */
export interface SpendMemo {
  ledger?: readonly LedgerEvent[];
  read: number;
  byAgent: Map<string, Spent[]>;
}

export const spendMemo = (): SpendMemo => ({ read: 0, byAgent: new Map() });

export function runSpend(run: Run, ledger: readonly LedgerEvent[], now: number, memo = spendMemo()): RunSpend {
  const known = !run.auto;
  readOn(memo, ledger);
  const spent = (known && memo.byAgent.get(run.agent)) || [];
  const rounds = run.rounds.map(({ startedAt, endedAt = now }) => {
    const sum = { usd: 0, tokens: 0 };
    for (let at = firstSince(spent, startedAt); at < spent.length && spent[at]!.t <= endedAt; at += 1) {
      sum.usd += spent[at]!.usd;
      sum.tokens += spent[at]!.tokens;
    }
    return sum;
  });
  const total = (of: "usd" | "tokens") => rounds.reduce((sum, round) => sum + round[of], 0);
  return { usd: total("usd"), tokens: total("tokens"), known, rounds };
}

function readOn(memo: SpendMemo, ledger: readonly LedgerEvent[]): void {
  if (memo.ledger !== ledger || memo.read > ledger.length) Object.assign(memo, spendMemo(), { ledger });
  for (; memo.read < ledger.length; memo.read += 1) {
    const event = ledger[memo.read]!;
    if (event.k === "work" || event.k === "limit") continue;
    const usd = event.k === "cost" ? event.usd : 0;
    const tokens = event.k === "cost" ? 0 : event.input + event.output;
    const spent = memo.byAgent.get(event.agent) ?? [];
    memo.byAgent.set(event.agent, spent);
    // A clock that was set back is rare: its entries are put where they belong.
    spent.splice(event.t >= (spent.at(-1)?.t ?? 0) ? spent.length : firstSince(spent, event.t), 0, {
      t: event.t,
      usd,
      tokens,
    });
  }
}

/** The place of the first entry at that time or later. */
function firstSince(spent: readonly Spent[], t: number): number {
  let from = 0;
  for (let to = spent.length; from < to; ) {
    const middle = (from + to) >> 1;
    if (spent[middle]!.t < t) from = middle + 1;
    else to = middle;
  }
  return from;
}
