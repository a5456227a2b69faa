// How long ago something was, how long it took, and how long it lasts. Each form stands here alone: what shows a time in
// the same way asks for the same one.

export const MINUTE = 60_000;
export const HOUR = 60 * MINUTE;
export const DAY = 24 * HOUR;

/** Midnight, local time, of the day that is so many days after that moment's: not each day has 24 hours. */
export function midnight(t: number, daysAfter = 0): number {
  const day = new Date(t);
  return new Date(day.getFullYear(), day.getMonth(), day.getDate() + daysAfter).getTime();
}

/** Monday 00:00, local time, of the week that holds that moment. */
export function weekStartOf(t: number): number {
  return midnight(t, -((new Date(t).getDay() + 6) % 7));
}

/** How many midnights lie between two moments. A day around a change of the clocks is shorter or longer. */
export const daysBetween = (from: number, to: number): number => Math.round((midnight(to) - midnight(from)) / DAY);

/** A length of time in whole units, and in `s`, `m` and `h` what is left beside the next larger one. */
function unitsOf(ms: number) {
  const seconds = Math.floor(Math.max(0, ms) / 1000);
  const minutes = Math.floor(seconds / 60);
  const hours = Math.floor(minutes / 60);
  return { seconds, minutes, hours, days: Math.floor(hours / 24), s: seconds % 60, m: minutes % 60, h: hours % 24 };
}

export const twoDigits = (count: number): string => String(count).padStart(2, "0");

// How long ago.

/** "yesterday", "2 days ago" */
export function ago(at: number, now: number): string {
  const { minutes, hours, days } = unitsOf(now - at);
  if (minutes < 1) return "just now";
  if (hours < 1) return `${minutes} min ago`;
  if (days < 1) return `${hours} h ago`;
  return days === 1 ? "yesterday" : `${days} days ago`;
}

/** "3d 4h ago" */
export function agoLabel(at: number | undefined, now: number): string {
  if (at === undefined) return "unknown";
  const { minutes, hours, days, h } = unitsOf(now - at);
  if (minutes < 1) return "just now";
  if (hours < 1) return `${minutes}m ago`;
  return days < 1 ? `${hours}h ago` : `${days}d ${h}h ago`;
}

/** "2d ago", rounded. */
export function agoRounded(at: number, now = Date.now()): string {
  const seconds = Math.round((now - at) / 1000);
  if (seconds < 60) return "just now";
  if (seconds < 3_600) return `${Math.round(seconds / 60)}m ago`;
  return seconds < 86_400 ? `${Math.round(seconds / 3_600)}h ago` : `${Math.round(seconds / 86_400)}d ago`;
}

/** "2 days ago", rounded, as agents are told it. */
export function agoTold(at: number, now = Date.now()): string {
  const seconds = Math.round((now - at) / 1000);
  if (seconds < 90) return "just now";
  if (seconds < 5_400) return `${Math.round(seconds / 60)} min ago`;
  if (seconds < 129_600) return `${Math.round(seconds / 3_600)} h ago`;
  return `${Math.round(seconds / 86_400)} days ago`;
}

/** "47 h ago", for what is worth looking at after days. */
export function agoInHours(at: number, now: number): string {
  const { hours, days } = unitsOf(now - at);
  if (hours < 1) return "under an hour ago";
  return hours < 48 ? `${hours} h ago` : `${days} days ago`;
}

// How long.

/** "30s", "48m", "1h 12m" */
export function durationLabel(ms: number): string {
  const { seconds, minutes, hours, m } = unitsOf(ms);
  if (minutes < 1) return `${seconds}s`;
  return hours < 1 ? `${minutes}m` : `${hours}h ${m}m`;
}

/** "under 1m", "42m", "1 h 5 m", "2 h": a workflow's run. */
export function formatDuration(ms: number): string {
  const { minutes, hours, m } = unitsOf(ms);
  if (hours < 1) return minutes < 1 ? "under 1m" : `${minutes}m`;
  return `${hours} h${m ? ` ${m} m` : ""}`;
}

/** "4s", "1m 12s": what an agent's step or reply took. */
export function spanLabel(sec: number): string {
  return sec < 60 ? `${sec}s` : `${Math.floor(sec / 60)}m ${sec % 60}s`;
}

/** "4.2 s", "1m 05s": what still runs. */
export function elapsedLabel(ms: number): string {
  const { minutes, s } = unitsOf(ms);
  return minutes < 1 ? `${(Math.floor(Math.max(0, ms) / 100) / 10).toFixed(1)} s` : `${minutes}m ${twoDigits(s)}s`;
}

/** "5s", "1m 05s", "2h 05m", "3d 4h": what may run for days. */
export function ranFor(sec: number): string {
  const { seconds, minutes, hours, days, s, m, h } = unitsOf(sec * 1000);
  if (minutes < 1) return `${seconds}s`;
  if (hours < 1) return `${minutes}m ${twoDigits(s)}s`;
  return days < 1 ? `${hours}h ${twoDigits(m)}m` : `${days}d ${h}h`;
}

/** "1.2 s" */
export const secondsLabel = (ms: number): string => `${(Math.round(ms / 100) / 10).toFixed(1)} s`;

/** "at once", "12.3 s later", "3 min later", or what else comes `after`. */
export function delayLabel(ms: number, after = ""): string {
  if (ms < 950) return "at once";
  return ms < MINUTE ? `${Number((ms / 1000).toFixed(1))} s${after}` : `${Math.round(ms / MINUTE)} min${after}`;
}

// How long still.

/** "2h 5m", "1d 6h" */
export function untilReset(at: number, now: number): string {
  if (at <= now) return "now";
  const { minutes, hours, days, m, h } = unitsOf(at - now);
  if (minutes < 1) return "<1m";
  if (hours < 1) return `${minutes}m`;
  return hours < 48 ? `${hours}h ${m}m` : `${days}d ${h}h`;
}

/** "45 s", "12 min", "2 h 5 m", "1 d 6 h" */
export function inWords(ms: number): string {
  const seconds = Math.max(0, Math.round(ms / 1000));
  if (seconds < 1) return "now";
  if (seconds < 90) return `${seconds} s`;
  const { minutes, hours, days, m, h } = unitsOf(Math.round(seconds / 60) * MINUTE);
  if (hours < 1) return `${minutes} min`;
  return days < 1 ? `${hours} h ${m} m` : `${days} d ${h} h`;
}
