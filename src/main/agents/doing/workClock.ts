import { type AgentActivity, WORKING } from "../../../shared/agents";

/** How long an agent has worked: closed stretches, and since when the open one runs. */
export interface WorkClock {
  total: number;
  since: number | null;
}

export function advanceWork(clock: WorkClock, activity: AgentActivity, now: number): WorkClock {
  const works = WORKING.has(activity);
  if (works === (clock.since !== null)) return clock;
  return works ? { ...clock, since: now } : { total: workedNow(clock, now), since: null };
}

export const workedNow = ({ total, since }: WorkClock, now: number): number =>
  total + (since === null ? 0 : now - since);
