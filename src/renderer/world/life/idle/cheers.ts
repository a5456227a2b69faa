import { type AgentActivity, WORKING } from "../../../../shared/agents";

const SHORT_MS = 8_000;
const BETWEEN_MS = 5_000;

export interface Seen {
  activity: AgentActivity;
  /** The person stopped its last turn. */
  cutOff?: boolean;
  /** Absent while the tasks aren't known. */
  tasksDone?: number;
  taskOpen: boolean;
}

interface Record extends Seen {
  workSince: number | null;
  /** A task was done since the last cheer. */
  owed: boolean;
  cheeredAt: number;
}

/** Says when an agent has a reason to cheer: a task is done, or a turn of some length ended by itself. */
export class Cheers {
  private readonly records = new Map<string, Record>();

  observe(key: string, seen: Seen, now: number): "big" | "small" | null {
    const before = this.records.get(key);
    const record: Record = { workSince: null, owed: false, cheeredAt: Number.NEGATIVE_INFINITY, ...before, ...seen };
    record.tasksDone ??= before?.tasksDone;
    this.records.set(key, record);
    if (!before) return null;
    const worked = WORKING.has(before.activity);
    if (WORKING.has(seen.activity) && !worked) record.workSince = now;
    // Tasks that were done before the window knew of them are no news.
    const rose = before.tasksDone !== undefined && (seen.tasksDone ?? 0) > before.tasksDone;
    if (rose) record.owed = true;
    if (seen.activity !== "idle") return null;
    const ended = worked && !seen.cutOff;
    const long = now - (record.workSince ?? now) >= SHORT_MS;
    if (worked) record.workSince = null;
    const cheer = record.owed && (ended || rose) ? "big" : ended && long && !seen.taskOpen ? "small" : null;
    if (cheer === "big") record.owed = false;
    if (!cheer || now - record.cheeredAt < BETWEEN_MS) return null;
    record.cheeredAt = now;
    return cheer;
  }

  /** Forgets all others. */
  keep(here: ReadonlySet<string>): void {
    for (const key of this.records.keys()) if (!here.has(key)) this.records.delete(key);
  }
}
