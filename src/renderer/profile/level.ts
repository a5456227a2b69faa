const LINES = 12;
const TOP = 99;

/** A playful level for changed lines, and how much of the way to the next is done. */
export function levelOf(lines: number): { level: number; percent: number } {
  const done = Math.max(0, lines) / LINES;
  const level = Math.min(TOP, Math.max(1, Math.floor(Math.sqrt(done))));
  const way = (done - level ** 2) / ((level + 1) ** 2 - level ** 2);
  return { level, percent: Math.min(99, Math.max(0, Math.round(way * 100))) };
}
