import type { RequestRecord } from "../../providers/provider";
import type { LedgerAgent, LedgerEvent } from "./ledger";

const MAX_SEEN = 2_000;
const KEPT_SEEN = 1_000;

type Estimate = (model: string, input: number, output: number) => number | null;

/** The ledger's entries for requests that weren't booked yet. With `estimate` each also gets a guessed price. */
export function requestEvents(
  records: readonly RequestRecord[],
  who: LedgerAgent,
  seen: Set<string>,
  estimate?: Estimate,
): LedgerEvent[] {
  const events: LedgerEvent[] = [];
  for (const { id, at: t, model, input, cacheRead, cacheWrite, output } of records) {
    if (seen.has(id)) continue;
    seen.add(id);
    const cached = { ...(cacheRead !== undefined && { cacheRead }), ...(cacheWrite !== undefined && { cacheWrite }) };
    events.push({ k: "req", t, ...who, model, input, ...cached, output });
    const usd = estimate?.(model, input + (cacheRead ?? 0), output) ?? null;
    if (usd !== null) events.push({ k: "cost", t, ...who, model, usd, est: true });
  }
  if (seen.size > MAX_SEEN) for (const id of [...seen].slice(0, -KEPT_SEEN)) seen.delete(id);
  return events;
}
