import type { Tile } from "../layout";

/** What the librarian may be wanted for, the most useful first. */
export const BEATS = ["fetch", "shelve", "ledger", "tap", "shush", "dust"] as const;
export type BeatKind = (typeof BEATS)[number];

export interface Beat {
  kind: BeatKind;
  /** Where, unless it is done at her lectern. */
  at?: Tile;
}

interface Wish extends Beat {
  since: number;
}

/** An older wish isn't worth the walk any more. */
const FRESH_MS = (kind: BeatKind) => (kind === "fetch" ? 4_000 : 60_000);
const COOLDOWN_MS: Partial<Record<BeatKind, number>> = { ledger: 20_000, tap: 600_000 };
const MOST_SHELVING = 3;

/** The wishes that wait for the librarian; she serves one at a time. */
export class Wishes {
  private waiting: Wish[] = [];
  private readonly served = new Map<BeatKind, number>();

  want(beat: Beat, since: number): void {
    const same = this.waiting.filter(({ kind }) => kind === beat.kind).length;
    // Only the newest reader is served.
    if (beat.kind === "fetch") this.waiting = this.waiting.filter(({ kind }) => kind !== "fetch");
    else if (same >= (beat.kind === "shelve" ? MOST_SHELVING : 1)) return;
    this.waiting.push({ ...beat, since });
  }

  next(now: number): Beat | null {
    this.waiting = this.waiting.filter(({ kind, since }) => now - since <= FRESH_MS(kind));
    for (const kind of BEATS) {
      const wish = this.waiting.find((each) => each.kind === kind);
      if (!wish) continue;
      this.waiting = this.waiting.filter((each) => each !== wish);
      if (now - (this.served.get(kind) ?? Number.NEGATIVE_INFINITY) < (COOLDOWN_MS[kind] ?? 0)) continue;
      this.served.set(kind, now);
      return wish;
    }
    return null;
  }
}
