// A change as its lines: what went, then what came.

interface DiffRow {
  mark: "-" | "+";
  text: string;
  /** The other side has this line too. */
  same: boolean;
}

const linesOf = (text: string) => (text ? text.split("\n") : []);

/** Marks as many of each line as the other side has. */
function side(mark: DiffRow["mark"], lines: readonly string[], other: readonly string[]): DiffRow[] {
  const left = new Map<string, number>();
  for (const line of other) left.set(line, (left.get(line) ?? 0) + 1);
  return lines.map((text) => {
    const count = left.get(text) ?? 0;
    left.set(text, count - 1);
    return { mark, text, same: count > 0 };
  });
}

export function diffRows(from: string, to: string): DiffRow[] {
  const [before, after] = [linesOf(from), linesOf(to)];
  return [...side("-", before, after), ...side("+", after, before)];
}

export interface LineDelta {
  added: number;
  removed: number;
}

/** A rough count of what a diff would add and remove. */
export function lineDelta(from: string, to: string): LineDelta {
  const more = new Map<string, number>();
  for (const line of linesOf(from)) more.set(line, (more.get(line) ?? 0) - 1);
  for (const line of linesOf(to)) more.set(line, (more.get(line) ?? 0) + 1);
  const delta = { added: 0, removed: 0 };
  for (const count of more.values()) delta[count > 0 ? "added" : "removed"] += Math.abs(count);
  return delta;
}
