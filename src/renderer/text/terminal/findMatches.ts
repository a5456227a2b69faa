// Finding text in a terminal's lines, and stepping through matches and prompts.

export interface Match {
  row: number;
  col: number;
  len: number;
}

/** From the top down; matches never overlap. */
export function findMatches(lines: readonly string[], query: string, matchCase: boolean): Match[] {
  const found: Match[] = [];
  if (!query) return found;
  const fold = (text: string) => (matchCase ? text : text.toLowerCase());
  const wanted = fold(query);
  lines.forEach((line, row) => {
    const text = fold(line);
    for (let col = text.indexOf(wanted); col >= 0; col = text.indexOf(wanted, col + wanted.length))
      found.push({ row, col, len: wanted.length });
  });
  return found;
}

/** The match after or before, around the ends; -1 without any. */
export function stepMatch(count: number, at: number, dir: 1 | -1): number {
  return count === 0 ? -1 : (at + dir + count) % count;
}

/** The prompt to jump to from the top line shown; "end" is below the last one. */
export function markTarget(marks: readonly number[], top: number, dir: 1 | -1): number | "end" | null {
  if (dir < 0) return marks.findLast((line) => line < top) ?? null;
  return marks.find((line) => line > top) ?? "end";
}
