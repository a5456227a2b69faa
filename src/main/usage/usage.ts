// What the agents' programs spend and how much of each allowance is left.
import { join } from "node:path";
import type { AccountLimits } from "../../shared/events";
import type { Spending } from "../../shared/workflows/spend";
import type { LedgerEvent } from "../agents/doing/ledger";
import { steadyNow } from "../base/clock";
import { readJson, writeJson } from "../base/files";
import type { Books } from "./books";
import { createLedger } from "./ledger";
import { LimitsBook } from "./limitsBook";
import { cleanRates, estimateUsd } from "./rates";

const PRIVATE = 0o600;

export interface Usage {
  record(event: LedgerEvent): void;
  /** Everything recorded, added up by day. */
  books(): Promise<Books>;
  /** The same by agent and moment. */
  spending(): Promise<Spending>;
  /** Keeps a login's reading; gives the tightest of all logins when that changed anything. */
  noteLimits(account: string, limits: AccountLimits): AccountLimits | undefined;
  /** A login's last reading, and when it came while the app runs. */
  limitsOf(account: string): { limits: AccountLimits; at?: number };
  /** The tightest allowance over all logins. */
  limits(): AccountLimits;
  /** Dollars for the tokens, or null when the model has no price. */
  estimate(model: string, input: number, output: number): number | null;
}

/** Keeps its files in the app's home folder. */
export function createUsage(home: string): Usage {
  const limitsFile = join(home, "usage.json");
  const book = LimitsBook.from(readJson(limitsFile));
  const rates = cleanRates(readJson(join(home, "prices.json")));
  const notedAt = new Map<string, number>();
  const ledger = createLedger(join(home, "ledger.jsonl"), PRIVATE);

  return {
    record: ledger.record,
    books: async () => (await ledger.read()).books,
    spending: async () => (await ledger.read()).spending,
    noteLimits(account, limits) {
      notedAt.set(account, steadyNow());
      if (!book.record(account, limits)) return undefined;
      try {
        writeJson(limitsFile, book, PRIVATE);
      } catch {
        // The next reading tries again.
      }
      return book.tightest();
    },
    limitsOf: (account) => ({ limits: book.of(account), at: notedAt.get(account) }),
    limits: () => book.tightest(),
    estimate: (model, input, output) => estimateUsd(model, input, output, rates),
  };
}
