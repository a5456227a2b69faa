interface Ran {
  what: string;
  ms: number;
}

interface Stall {
  lateMs: number;
  from: number;
  to: number;
  /** The calls that ran meanwhile. */
  ran: Ran[];
}

/** Tells from a clock that ticks too late that something held the process up, and what ran then. */
export class StallMonitor {
  private last: number | undefined;
  private readonly calls: (Ran & { at: number })[] = [];

  constructor(
    private readonly everyMs: number,
    private readonly thresholdMs: number,
    private readonly keep = 50,
  ) {}

  note(what: string, at: number, ms: number): void {
    this.calls.push({ what, at, ms });
    if (this.calls.length > this.keep) this.calls.shift();
  }

  tick(now: number): Stall | undefined {
    const { last, everyMs } = this;
    this.last = now;
    if (last === undefined) return undefined;
    const from = last + everyMs;
    if (now - from < this.thresholdMs) return undefined;
    const ran = this.calls.filter(({ at, ms }) => at + ms > from && at <= now);
    return { lateMs: now - from, from, to: now, ran: ran.map(({ what, ms }) => ({ what, ms })) };
  }
}
