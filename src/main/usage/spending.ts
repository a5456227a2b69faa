// What each agent spent by when, so that the sum between two moments is found at once in years of entries.

import type { Spending } from "../../shared/workflows/spend";
import type { LedgerEvent } from "../agents/doing/ledger";

/** Entries that follow each other, in order of time: what was spent up to each of them, itself included. */
interface Spent {
  times: number[];
  usd: number[];
  tokens: number[];
}

/**
 * Then the next entries get lists of their own. One that grows with the years is copied whole again and again, and those of
 * agents that work alike all at the same moment.
 */
const FULL = 1_000;

/** How many entries are older than that, or as old with `orAt`. */
function countBefore(times: readonly number[], t: number, orAt = false): number {
  let from = 0;
  for (let to = times.length; from < to; ) {
    const middle = (from + to) >> 1;
    if (times[middle]! < t || (orAt && times[middle] === t)) from = middle + 1;
    else to = middle;
  }
  return from;
}

/** Where an entry belongs: mostly to the last ones. */
function spentAt(all: Spent[], t: number): Spent {
  const found = all.findLast(({ times }) => times[0]! <= t) ?? all[0];
  if (found && (found !== all.at(-1) || found.times.length < FULL || t < found.times.at(-1)!)) return found;
  const next: Spent = { times: [], usd: [], tokens: [] };
  all.push(next);
  return next;
}

export function createSpending(): Spending & { add(event: LedgerEvent): void } {
  const byAgent = new Map<string, Spent[]>();
  let entries = 0;

  function add({ times, usd, tokens }: Spent, t: number, dollars: number, count: number) {
    // Requests are reported a little late, and a clock may be set back.
    const at = t >= (times.at(-1) ?? 0) ? times.length : countBefore(times, t, true);
    times.splice(at, 0, t);
    usd.splice(at, 0, usd[at - 1] ?? 0);
    tokens.splice(at, 0, tokens[at - 1] ?? 0);
    for (let later = at; later < times.length; later += 1) {
      usd[later]! += dollars;
      tokens[later]! += count;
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
      for (const { times, usd, tokens } of byAgent.get(agent) ?? []) {
        const first = countBefore(times, from);
        const end = countBefore(times, to, true);
        if (end <= first) continue;
        sum.usd += usd[end - 1]! - (usd[first - 1] ?? 0);
        sum.tokens += tokens[end - 1]! - (tokens[first - 1] ?? 0);
      }
      return sum;
    },
  };
}
