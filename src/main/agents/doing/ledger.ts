// The usage ledger's records: what agents spent, used and did, one after the other.
import { isRecord } from "../../../shared/clean";

/** Who an entry is about. */
export type LedgerAgent = {
  agent: string;
  project: string;
  /** Absent for agents from before there was a choice. */
  provider?: string;
  name: string;
  account?: string;
};

export type LedgerEvent = { t: number } & (
  | ({ k: "cost"; model: string; usd: number; est?: true } & LedgerAgent)
  | ({ k: "tokens"; model: string; input: number; output: number } & LedgerAgent)
  | ({
      k: "req";
      model: string;
      input: number;
      cacheRead?: number;
      cacheWrite?: number;
      output: number;
    } & LedgerAgent)
  | ({ k: "work"; ms: number } & LedgerAgent)
  | { k: "limit"; provider: string; group: string; kind: string; usedPct: number; account?: string }
);

/** What an entry of each kind can't be counted without. */
const NEEDS: Record<LedgerEvent["k"], { texts: string[]; figures: string[] }> = {
  cost: { texts: ["agent", "project", "name"], figures: ["usd"] },
  tokens: { texts: ["agent", "project", "name"], figures: ["input", "output"] },
  req: { texts: ["agent", "project", "name"], figures: ["input", "output"] },
  work: { texts: ["agent", "project", "name"], figures: ["ms"] },
  limit: { texts: ["provider", "group", "kind"], figures: ["usedPct"] },
};

/** A line of the ledger's file; undefined when it isn't one of its entries, whole: a single bad figure spoils every sum. */
export function ledgerEvent(line: unknown): LedgerEvent | undefined {
  if (!isRecord(line) || typeof line.k !== "string" || !Object.hasOwn(NEEDS, line.k)) return undefined;
  const { texts, figures } = NEEDS[line.k as LedgerEvent["k"]];
  const { cacheRead = 0, cacheWrite = 0 } = line;
  const isWhole =
    texts.every((text) => typeof line[text] === "string") &&
    [line.t, ...figures.map((figure) => line[figure]), cacheRead, cacheWrite].every(Number.isFinite);
  return isWhole ? (line as LedgerEvent) : undefined;
}

/** What was added since the last reading; a lower total is a new conversation, counted from zero. */
export function costDelta(previous: number, now: number): number {
  return now >= previous ? now - previous : now;
}

const LIMIT_EVERY_MS = 1_800_000;

/** Whether an allowance is worth another entry: half an hour has passed, or it moved. */
export function limitDue(last: { t: number; pct: number } | undefined, now: number, pct: number): boolean {
  return !last || now - last.t >= LIMIT_EVERY_MS || Math.abs(pct - last.pct) >= 2;
}
