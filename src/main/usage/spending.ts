// What each agent spent by when, so that the sum between two moments is found at once in years of entries.

import type { Spending } from "../../shared/workflows/spend";
import type { LedgerEvent } from "../agents/doing/ledger";

/** In order of time: everything spent up to each entry, itself included. */
interface Spent {
  times: number[];
  usd: number[];
  tokens: number[];
}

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

export function createSpending(): Spending & { add(event: LedgerEvent): void } {
  const byAgent = new Map<string, Spent>();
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
      const spent = byAgent.get(event.agent) ?? { times: [], usd: [], tokens: [] };
      byAgent.set(event.agent, spent);
      if (event.k === "cost") add(spent, event.t, event.usd, 0);
      else add(spent, event.t, 0, event.input + event.output);
    },
    entries: () => entries,
    between(agent, from, to) {
      const spent = byAgent.get(agent);
      if (!spent) return { usd: 0, tokens: 0 };
      const first = countBefore(spent.times, from);
      const end = countBefore(spent.times, to, true);
      const sum = (totals: readonly number[]) => (end > first ? totals[end - 1]! - (totals[first - 1] ?? 0) : 0);
      return { usd: sum(spent.usd), tokens: sum(spent.tokens) };
    },
  };
}
