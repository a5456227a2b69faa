// What each agent spent by when, so that the sum between two moments is found at once in years of entries.

import type { Spending } from "../../shared/workflows/spend";
import type { LedgerEvent } from "../agents/doing/ledger";

/**
 * Entries that follow each other, in order of time: what was spent up to each of them, itself included. Lists of numbers that
 * the engine needn't look through or move: a year of entries in ordinary ones holds up everything else while it is read.
 */
interface Spent {
  count: number;
  times: Float64Array;
  usd: Float64Array;
  tokens: Float64Array;
}

/** Then the next entries get lists of their own: one that grows with the years is copied whole again and again. */
const FULL = 1_024;
/** Most agents are few days old. */
const FIRST = 32;

/** How many entries are older than that, or as old with `orAt`. */
function countBefore({ times, count }: Spent, t: number, orAt = false): number {
  let from = 0;
  for (let to = count; from < to; ) {
    const middle = (from + to) >> 1;
    if (times[middle]! < t || (orAt && times[middle] === t)) from = middle + 1;
    else to = middle;
  }
  return from;
}

/** Where an entry belongs: mostly to the last ones. */
function spentAt(all: Spent[], t: number): Spent {
  const found = all.findLast(({ times }) => times[0]! <= t) ?? all[0];
  if (found && (found !== all.at(-1) || found.count < FULL || t < found.times[found.count - 1]!)) return found;
  const list = () => new Float64Array(FIRST);
  const next: Spent = { count: 0, times: list(), usd: list(), tokens: list() };
  all.push(next);
  return next;
}

/** The list with one more number at that place. */
function insert(list: Float64Array, count: number, at: number, value: number): Float64Array {
  let roomy = list;
  if (count === list.length) {
    roomy = new Float64Array(2 * count);
    roomy.set(list);
  }
  roomy.copyWithin(at + 1, at, count);
  roomy[at] = value;
  return roomy;
}

export function createSpending(): Spending & { add(event: LedgerEvent): void } {
  const byAgent = new Map<string, Spent[]>();
  let entries = 0;

  function add(spent: Spent, t: number, dollars: number, count: number) {
    // Requests are reported a little late, and a clock may be set back.
    const isLast = spent.count === 0 || t >= spent.times[spent.count - 1]!;
    const at = isLast ? spent.count : countBefore(spent, t, true);
    spent.times = insert(spent.times, spent.count, at, t);
    spent.usd = insert(spent.usd, spent.count, at, spent.usd[at - 1] ?? 0);
    spent.tokens = insert(spent.tokens, spent.count, at, spent.tokens[at - 1] ?? 0);
    spent.count += 1;
    for (let later = at; later < spent.count; later += 1) {
      spent.usd[later]! += dollars;
      spent.tokens[later]! += count;
    }
  }

  return {
    add(event) {
      entries += 1;
      if (event.k === "work" || event.k === "limit") return;
      const all = byAgent.get(event.agent) ?? [];
      byAgent.set(event.agent, all);
      const spent = spentAt(all, event.t);
      if (event.k === "cost") add(spent, event.t, event.usd, 0);
      else add(spent, event.t, 0, event.input + event.output);
    },
    entries: () => entries,
    between(agent, from, to) {
      const sum = { usd: 0, tokens: 0 };
      for (const spent of byAgent.get(agent) ?? []) {
        const { usd, tokens } = spent;
        const first = countBefore(spent, from);
        const end = countBefore(spent, to, true);
        if (end <= first) continue;
        sum.usd += usd[end - 1]! - (usd[first - 1] ?? 0);
        sum.tokens += tokens[end - 1]! - (tokens[first - 1] ?? 0);
      }
      return sum;
    },
  };
}
