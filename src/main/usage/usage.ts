// What the agents' programs spend and how much of each allowance is left.
import { join } from "node:path";
import type { AccountLimits } from "../../shared/events";
import { type LedgerEvent, ledgerEvent } from "../../shared/ledger";
import { jsonLog, readJson, writeJson } from "../base/files";
import { logReader } from "../base/logReader";
import { LimitsBook } from "./limitsBook";
import { cleanRates, estimateUsd } from "./rates";

const PRIVATE = 0o600;

export interface Usage {
  record(event: LedgerEvent): void;
  /** Everything recorded, oldest first. */
  events(): Promise<readonly LedgerEvent[]>;
  /** Keeps a login's reading; gives the tightest of all logins. */
  noteLimits(account: string, limits: AccountLimits): AccountLimits;
  /** The tightest allowance over all logins. */
  limits(): AccountLimits;
  /** Dollars for the tokens, or null when the model has no price. */
  estimate(model: string, input: number, output: number): number | null;
}

/** Keeps its files in the app's home folder. */
export function createUsage(home: string): Usage {
  const limitsFile = join(home, "usage.json");
  const ledgerFile = join(home, "ledger.jsonl");
  const book = LimitsBook.from(readJson(limitsFile));
  const rates = cleanRates(readJson(join(home, "prices.json")));
  const log = jsonLog(ledgerFile, PRIVATE);
  const ledger = logReader(ledgerFile, ledgerEvent);
  /** What a full disk kept out of the file. */
  const unsaved: LedgerEvent[] = [];

  return {
    record(event) {
      try {
        log.append(event);
      } catch {
        unsaved.push(event);
      }
    },
    async events() {
      const saved = await ledger.read();
      return unsaved.length > 0 ? [...saved, ...unsaved] : saved;
    },
    noteLimits(account, limits) {
      book.record(account, limits);
      try {
        writeJson(limitsFile, book, PRIVATE);
      } catch {
        // The next reading tries again.
      }
      return book.tightest();
    },
    limits: () => book.tightest(),
    estimate: (model, input, output) => estimateUsd(model, input, output, rates),
  };
}
