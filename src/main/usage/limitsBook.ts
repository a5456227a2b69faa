import { entriesOf, isRecord } from "../../shared/clean";
import type { AccountLimits, LimitReading } from "../../shared/events";

const WINDOWS = ["fiveHour", "sevenDay"] as const;

/** The last allowance readings of each login; the empty text is a program's own. */
export class LimitsBook {
  private readonly by = new Map<string, AccountLimits>();

  static from(json: unknown): LimitsBook {
    const book = new LimitsBook();
    for (const [account, limits] of entriesOf(isRecord(json) ? json.by : undefined)) {
      if (!isRecord(limits)) continue;
      book.record(account, { fiveHour: readingOf(limits.fiveHour), sevenDay: readingOf(limits.sevenDay) });
    }
    return book;
  }

  /** A window that the reading leaves out keeps its last value. */
  record(account: string, limits: AccountLimits): void {
    const last = this.of(account);
    this.by.set(account, {
      fiveHour: limits.fiveHour ?? last.fiveHour,
      sevenDay: limits.sevenDay ?? last.sevenDay,
    });
  }

  of(account: string): AccountLimits {
    return this.by.get(account) ?? { fiveHour: null, sevenDay: null };
  }

  /** Of each window the reading with the least left, over all logins. One that was reset since says little. */
  tightest(now = Date.now()): AccountLimits {
    const tightest: AccountLimits = { fiveHour: null, sevenDay: null };
    const tighter = (a: LimitReading, b: LimitReading) => {
      const running = Number(a.resetsAt > now) - Number(b.resetsAt > now);
      return running ? running > 0 : a.pct > b.pct;
    };
    for (const limits of this.by.values()) {
      for (const window of WINDOWS) {
        const reading = limits[window];
        const best = tightest[window];
        if (reading && (!best || tighter(reading, best))) tightest[window] = reading;
      }
    }
    return tightest;
  }

  toJSON() {
    return { by: Object.fromEntries(this.by) };
  }
}

function readingOf(value: unknown): LimitReading | null {
  if (!isRecord(value)) return null;
  const { pct, resetsAt } = value;
  return Number.isFinite(pct) && Number.isFinite(resetsAt)
    ? { pct: pct as number, resetsAt: resetsAt as number }
    : null;
}
