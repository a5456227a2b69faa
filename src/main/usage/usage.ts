// What the agents' programs spend and how much of each allowance is left.
import { join } from "node:path";
import type { AccountLimits } from "../../shared/events";
import { steadyNow } from "../base/clock";
import { readJson, writeJson } from "../base/files";
import { createLedger } from "./ledger";
import { LimitsBook } from "./limitsBook";
import { cleanRates, estimateUsd } from "./rates";

const PRIVATE = 0o600;

export type Usage = ReturnType<typeof createUsage>;

/** Keeps its files in the app's home folder. */
export function createUsage(home: string) {
  const limitsFile = join(home, "usage.json");
  const book = LimitsBook.from(readJson(limitsFile));
  const rates = cleanRates(readJson(join(home, "prices.json")));
  const notedAt = new Map<string, number>();
  const ledger = createLedger(join(home, "ledger.jsonl"), PRIVATE);

  return {
    record: ledger.record,
    /** Everything recorded, added up by day. */
    books: async () => (await ledger.read()).books,
    /** The same by agent and moment. */
    spending: async () => (await ledger.read()).spending,
    /** Keeps a login's reading; gives the tightest of all logins when that changed anything. */
    noteLimits(account: string, limits: AccountLimits) {
      notedAt.set(account, steadyNow());
      if (!book.record(account, limits)) return undefined;
      try {
        writeJson(limitsFile, book, PRIVATE);
      } catch {
        // The next reading tries again.
      }
      return book.tightest();
    },
    /** A login's last reading, and when it came while the app runs. */
    limitsOf: (account: string) => ({ limits: book.of(account), at: notedAt.get(account) }),
    /** The tightest allowance over all logins. */
    limits: () => book.tightest(),
    /** Dollars for the tokens, or null when the model has no price. */
    estimate: (model: string, input: number, output: number) => estimateUsd(model, input, output, rates),
  };
}
