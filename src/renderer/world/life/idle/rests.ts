import { type AgentActivity, WORKING } from "../../../../shared/agents";

const LONG_TURN_MS = 10 * 60_000;
const SLEEPY_MS = 2 * 60_000;

/** Who has been at work for long, and who has had nothing to do for long. Its times run at the staff's speed. */
export class Rests {
  private readonly idleSince = new Map<string, number>();
  private readonly workSince = new Map<string, number>();

  /** Whether a long turn ended just now: one stretches then. */
  observe(key: string, activity: AgentActivity, now: number): boolean {
    if (WORKING.has(activity)) {
      this.idleSince.delete(key);
      if (!this.workSince.has(key)) this.workSince.set(key, now);
      return false;
    }
    if (activity !== "idle") return false;
    const began = this.workSince.get(key);
    this.workSince.delete(key);
    if (!this.idleSince.has(key)) this.idleSince.set(key, now);
    return began !== undefined && now - began >= LONG_TURN_MS;
  }

  sleepy(key: string, now: number): boolean {
    return now - (this.idleSince.get(key) ?? now) >= SLEEPY_MS;
  }

  /** Forgets all others. */
  keep(here: ReadonlySet<string>): void {
    for (const kept of [this.idleSince, this.workSince])
      for (const key of kept.keys()) if (!here.has(key)) kept.delete(key);
  }
}
