// Ages and lengths of time as short labels.

const MINUTE = 60_000;

const minutesSince = (at: number, now: number) => Math.floor(Math.max(0, now - at) / MINUTE);

/** How long ago, as "3d 4h ago". */
export function agoLabel(at: number | undefined, now: number): string {
  if (at === undefined) return "unknown";
  const minutes = minutesSince(at, now);
  const hours = Math.floor(minutes / 60);
  if (minutes < 1) return "just now";
  if (hours < 1) return `${minutes}m ago`;
  return hours < 24 ? `${hours}h ago` : `${Math.floor(hours / 24)}d ${hours % 24}h ago`;
}

/** How long ago in one unit, for a tile. */
export function agoShort(at: number | undefined, now: number): string {
  if (at === undefined) return "–";
  const minutes = minutesSince(at, now);
  const hours = Math.floor(minutes / 60);
  if (minutes < 1) return "new";
  if (hours < 1) return `${minutes}m`;
  return hours < 24 ? `${hours}h` : `${Math.floor(hours / 24)}d`;
}

/** How long ago in one unit, rounded: "2d ago". */
export function agoRounded(at: number, now = Date.now()): string {
  const seconds = Math.round((now - at) / 1000);
  if (seconds < 60) return "just now";
  if (seconds < 3600) return `${Math.round(seconds / 60)}m ago`;
  return seconds < 86_400 ? `${Math.round(seconds / 3600)}h ago` : `${Math.round(seconds / 86_400)}d ago`;
}

export function durationLabel(ms: number): string {
  const seconds = Math.floor(Math.max(0, ms) / 1000);
  const minutes = Math.floor(seconds / 60);
  if (minutes < 1) return `${seconds}s`;
  return minutes < 60 ? `${minutes}m` : `${Math.floor(minutes / 60)}h ${minutes % 60}m`;
}

/** How long ago in words. */
export function ago(at: number, now: number): string {
  const minutes = minutesSince(at, now);
  const hours = Math.floor(minutes / 60);
  const days = Math.floor(hours / 24);
  if (minutes < 1) return "just now";
  if (hours < 1) return `${minutes} min ago`;
  if (days < 1) return `${hours} h ago`;
  return days === 1 ? "yesterday" : `${days} days ago`;
}
