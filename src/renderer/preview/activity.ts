// What an agent does with its browser tool. The tool stays connected long after its last command: that isn't work.
import type { BrowserActivity } from "../../shared/preview";

/** An agent thinks for so long between two commands. */
export const PAUSE_MS = 30_000;

/** The news laid over what was known. */
export function joined(before: BrowserActivity | undefined, now: BrowserActivity): BrowserActivity {
  return {
    ...now,
    action: now.action ?? (now.connections ? (before?.action ?? null) : null),
    at: now.action === null && before ? before.at : now.at,
  };
}

/** For how long it still counts as being at work, without another command. */
export const workLeft = (activity: BrowserActivity | undefined, now: number): number =>
  activity?.action && activity.connections > 0 ? Math.max(0, activity.at + PAUSE_MS - now) : 0;

/** Whether the agent begins to browse with it. */
export const opensPreview = (before: BrowserActivity | undefined, now: BrowserActivity): boolean =>
  now.action !== null && now.connections > 0 && workLeft(before, now.at) === 0;
