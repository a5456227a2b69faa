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

  /** False when nothing changed. A window that the reading leaves out keeps its last value. */
  record(account: string, limits: AccountLimits, now = Date.now()): boolean {
    const last = this.of(account);
    // A quiet agent may tell of a window that was reset since; another one knows the next.
    const newer = (next: LimitReading | null, known: LimitReading | null) =>
      !next || (known && known.resetsAt > now && next.resetsAt <= now) ? known : next;
    const fiveHour = newer(limits.fiveHour, last.fiveHour);
    const sevenDay = newer(limits.sevenDay, last.sevenDay);
    if (isSame(fiveHour, last.fiveHour) && isSame(sevenDay, last.sevenDay)) return false;
    this.by.set(account, { fiveHour, sevenDay });
    return true;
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

const isSame = (a: LimitReading | null, b: LimitReading | null) => a?.pct === b?.pct && a?.resetsAt === b?.resetsAt;

function readingOf(value: unknown): LimitReading | null {
  if (!isRecord(value)) return null;
  const { pct, resetsAt } = value;
  return Number.isFinite(pct) && Number.isFinite(resetsAt)
    ? { pct: pct as number, resetsAt: resetsAt as number }
    : null;
}
