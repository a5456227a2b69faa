// What the agents' programs spend and how much of each allowance is left.
import { readFileSync } from "node:fs";
import { join } from "node:path";
import type { AccountLimits } from "../../shared/events";
import { type LedgerEvent, parseLedger } from "../../shared/ledger";
import { jsonLog, readJson, writeJson } from "../base/files";
import { LimitsBook } from "./limitsBook";
import { cleanRates, estimateUsd } from "./rates";

const PRIVATE = 0o600;

export interface Usage {
  record(event: LedgerEvent): void;
  /** Everything recorded, oldest first; the file is read when this is first asked. */
  events(): readonly LedgerEvent[];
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
  let read: LedgerEvent[] | undefined;
  /** What a full disk kept out of the file. */
  const unsaved: LedgerEvent[] = [];

  return {
    record(event) {
      read?.push(event);
      try {
        log.append(event);
      } catch {
        if (!read) unsaved.push(event);
      }
    },
    events() {
      if (!read) {
        let text = "";
        try {
          text = readFileSync(ledgerFile, "utf8");
        } catch {
          // Nothing was recorded yet.
        }
        read = [...parseLedger(text), ...unsaved.splice(0)];
      }
      return read;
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
