// A project's scratch pad: a checklist in Markdown, typed quickly in the window or by hand. Its bullets become tasks.
import { oneLine } from "../words";
import { INBOX, resolveList } from "./lists";

/** A task that the pad's lines make. */
export interface PadTask {
  title: string;
  /** The indented lines under it. */
  notes: string;
  /** From the heading above. */
  list?: string;
  done: boolean;
  /** Its lines as they were written. */
  raw: string;
}

/** A row of the pad as the window shows it; without a list it goes to the Inbox. */
export interface PadRow {
  title: string;
  list?: string;
  done: boolean;
  notes: string;
}

const BULLET = /^ ?[-*+]\s/;
const MARKS = /^(?:[-*+](?:\s+|$))?(?:\[([ xX])\](?:\s+|$))?/;
const INDENTED = /^(?: {2}|\t)\s*\S/;

/** The words of a line, without its bullet and its box. */
export const withoutMarks = (line: string): string => line.trim().replace(MARKS, "").trim();

const isTicked = (line: string): boolean => BULLET.test(line) && /x/i.test(MARKS.exec(line.trim())?.[1] ?? "");

/** The list that a heading names, if the line is one. */
function headingOf(line: string, lists: readonly string[]): string | undefined {
  const words = /^\s{0,3}#{1,3}\s+(.+)$/.exec(line)?.[1]?.trim();
  // Marks may close a heading; those of a word, as in "C#", are its own.
  const named = words?.replace(/(?:^|\s)#+$/, "").trim();
  if (!named) return undefined;
  const list = resolveList(lists, named);
  return list.toLowerCase() === INBOX.toLowerCase() ? INBOX : list;
}

/** The tasks of a pad, and what is left of it once they are made. */
export function padPlan(text: string, lists: readonly string[]): { tasks: PadTask[]; left: string } {
  const tasks: PadTask[] = [];
  const sections: { head: string[]; lines: string[]; hadTasks: boolean }[] = [{ head: [], lines: [], hadTasks: false }];
  let list: string | undefined;
  let task: PadTask | undefined;
  for (const line of text.split("\n")) {
    const named = headingOf(line, lists);
    const section = sections.at(-1)!;
    if (named !== undefined) {
      list = named;
      task = undefined;
      sections.push({ head: [line], lines: [], hadTasks: false });
    } else if (BULLET.test(line) && withoutMarks(line)) {
      task = { title: withoutMarks(line), notes: "", ...(list && { list }), done: isTicked(line), raw: line };
      tasks.push(task);
      section.hadTasks = true;
    } else if (task && INDENTED.test(line)) {
      task.notes = withLine(task.notes, line);
      task.raw += `\n${line}`;
    } else {
      task = undefined;
      section.lines.push(line);
    }
  }
  const left = sections.flatMap(({ head, lines, hadTasks }) =>
    hadTasks && !lines.some((line) => line.trim()) ? lines : [...head, ...lines],
  );
  return { tasks, left: tidied(left) };
}

const withLine = (notes: string, line: string): string => [notes, line.trim()].filter(Boolean).join("\n");

/** Without blank lines at its start, and never two of them in a row. */
function tidied(lines: readonly string[]): string {
  const text = lines.filter((line, at) => line.trim() || lines[at - 1]?.trim()).join("\n");
  return text.trim() ? `${text.trimEnd()}\n` : "";
}

/** The lines of tasks that were taken back, before what stands in the pad by now. */
export function padWith(items: readonly Pick<PadTask, "raw" | "list">[], pad: string): string {
  const lines: string[] = [];
  let list: string | undefined;
  for (const item of items) {
    if (item.list && item.list !== list) lines.push(`## ${item.list}`);
    list = item.list;
    lines.push(item.raw);
  }
  const first = pad.split("\n").find((line) => line.trim());
  // What stood under no heading would go to the last list.
  if (list && list !== INBOX && first && headingOf(first, []) === undefined) lines.push(`## ${INBOX}`);
  return `${lines.join("\n")}\n${pad}`;
}

/** The pad as rows. Plain lines are rows, too, though only bullets make tasks. */
export function padRows(text: string, lists: readonly string[]): PadRow[] {
  const rows: PadRow[] = [];
  let list: string | undefined;
  let row: PadRow | undefined;
  for (const line of text.split("\n")) {
    const named = headingOf(line, lists);
    if (named !== undefined) {
      list = named === INBOX ? undefined : named;
      row = undefined;
    } else if (row && INDENTED.test(line)) {
      row.notes = withLine(row.notes, line);
    } else {
      const title = withoutMarks(line);
      if (!title) continue;
      row = { title, ...(list && { list }), done: isTicked(line), notes: "" };
      rows.push(row);
    }
  }
  return rows;
}

/** A pad that was changed from `before`, with the rows that others wrote into it since: it is theirs as well. */
export function withOthersRows(text: string, before: string, now: string): string {
  if (now === before) return text;
  const own = padRows(text, []);
  const known = new Set([...padRows(before, []), ...own].map((row) => JSON.stringify(row)));
  const others = padRows(now, []).filter((row) => !known.has(JSON.stringify(row)));
  return others.length ? padFromRows([...own, ...others]) : text;
}

export function padFromRows(rows: readonly PadRow[]): string {
  let text = "";
  let last = INBOX;
  for (const { title, list = INBOX, done, notes } of rows) {
    if (!oneLine(title)) continue;
    if (list !== last) text += `## ${list}\n`;
    last = list;
    text += `- [${done ? "x" : " "}] ${oneLine(title)}\n`;
    for (const note of notes.split("\n").filter(Boolean)) text += `  ${note}\n`;
  }
  return text;
}
