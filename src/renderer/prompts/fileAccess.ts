// What a program's own box says about a file it wants to read or change.

interface DiffRow {
  sign: "+" | "-";
  n: string;
  text: string;
}

interface FileAccess {
  kind: string;
  path: string;
  reason: string;
  /** The signed counts of lines, as the box gives them. */
  summary: string;
  diff: DiffRow[];
}

const KINDS: Readonly<Record<string, string>> = { Read: "READ", Create: "NEW FILE", Edit: "EDIT" };

export function fileAccess(tool: string, detail: string): FileAccess {
  const found: FileAccess = { kind: KINDS[tool] ?? tool.toUpperCase(), path: "", reason: "", summary: "", diff: [] };
  const lines = detail
    .split("\n")
    .map((line) => line.trim())
    .filter(Boolean);
  lines.forEach((line, i) => {
    const reason = /^Reason:\s*(.+)$/.exec(line);
    const row = /^(\d+)\s+([+-])\s(.*)$/.exec(line);
    const verb = /^\w+:\s+(\/\S.*)$/.exec(line);
    const counted = /^(.+?)\s{2,}([+-]\d+(?:\s+[+-]\d+)?)$/.exec(line);
    if (reason) found.reason = reason[1]!;
    else if (row) found.diff.push({ n: row[1]!, sign: row[2] as DiffRow["sign"], text: row[3]! });
    else if (i > 0) return;
    else if (verb) found.path = verb[1]!;
    else if (counted) [found.path, found.summary] = [counted[1]!, counted[2]!];
    else found.path = line;
  });
  return found;
}
