/*
 * Turns told requests into ledger entries in two steps: newRequests drops those whose id is in the
 * caller's set, and requestEvents writes the rest out, priced where an estimate is to be had.
 */
import type { RequestRecord } from "../../providers/provider";
import type { LedgerAgent, LedgerEvent } from "./ledger";

const MAX_SEEN = 2_000;
const KEPT_SEEN = 1_000;

type Estimate = (model: string, input: number, output: number) => number | null;

/** Those that weren't booked yet: a request may be told twice. */
export function newRequests<Told extends { id: string }>(records: readonly Told[], seen: Set<string>): Told[] {
  // add() returns the set, which is truthy, so testing an id also marks it and a repeat within one
  // batch drops out.
  const found = records.filter(({ id }) => !seen.has(id) && seen.add(id));
  // A set keeps insertion order, so the oldest ids go: at 2,001 the first 1,001 are deleted.
  if (seen.size > MAX_SEEN) for (const id of [...seen].slice(0, -KEPT_SEEN)) seen.delete(id);
  return found;
}

/** The ledger's entries for requests. With `estimate` each also gets a guessed price. */
export function requestEvents(
  requests: readonly RequestRecord[],
  who: LedgerAgent,
  estimate?: Estimate,
): LedgerEvent[] {
  const events: LedgerEvent[] = [];
  for (const { at: t, model, input, cacheRead, cacheWrite, output } of requests) {
    const cached = { ...(cacheRead !== undefined && { cacheRead }), ...(cacheWrite !== undefined && { cacheWrite }) };
    events.push({ k: "req", t, ...who, model, input, ...cached, output });
    const usd = estimate?.(model, input + (cacheRead ?? 0), output) ?? null;
    if (usd !== null) events.push({ k: "cost", t, ...who, model, usd, est: true });
  }
  return events;
}
