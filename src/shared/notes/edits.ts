// What the notes window does to the lines of a note, beside typing.
import { linkLine, MARK, type NoteLine, noteLines } from "./lines";

/** From this indent on an item is a part of the one above it. */
export const PART_INDENT = 2;
const isTop = ({ kind, indent }: NoteLine) => kind === "item" && indent < PART_INDENT;

/** The lines that stand under an item. */
export function childLines(text: string, line: number): number[] {
  const [item, ...below] = noteLines(text).slice(line);
  if (item?.kind !== "item") return [];
  const end = below.findIndex(({ kind, indent }) => kind !== "item" || indent <= item.indent);
  return below.slice(0, end < 0 ? below.length : end).map((one) => one.line);
}

/** The item at the margin that a line stands under, or could. */
export const topItemAbove = (text: string, line: number): NoteLine | undefined =>
  noteLines(text).slice(0, line).findLast(isTop);

/** Moves an item with its parts in under the one above; undefined when there is none, or it is a part already. */
export function indentUnder(text: string, line: number): string | undefined {
  const item = noteLines(text)[line];
  if (!item || !isTop(item) || !topItemAbove(text, line)) return undefined;
  const moved = [line, ...childLines(text, line)];
  return text
    .split("\n")
    .map((words, at) => (moved.includes(at) ? `  ${words}` : words))
    .join("\n");
}

interface Edit {
  from: number;
  to: number;
  insert: string;
  /** Where the cursor is after it. */
  cursor: number;
}

/** What Enter does in a list; undefined where it does what it always does. */
export function continueList(text: string, cursor: number): Edit | undefined {
  const from = text.lastIndexOf("\n", cursor - 1) + 1;
  const next = text.indexOf("\n", cursor);
  const to = next < 0 ? text.length : next;
  const line = text.slice(from, to);
  const [marker, blanks, bullet, box] = /^(\s*)([-*+])\s+(\[[ xX]\]\s?)?/.exec(line) ?? [];
  if (!marker || cursor < from + marker.length) return undefined;
  if (!line.slice(marker.length).trim()) return { from, to, insert: "", cursor: from };
  // The line stays the task that it is: only its words move on.
  const rest = text.slice(cursor, to);
  const mark = MARK.exec(rest)?.[0] ?? "";
  const begun = `${mark}\n${blanks}${bullet} ${box ? "[ ] " : ""}`;
  const words = rest.slice(0, rest.length - mark.length);
  return { from: cursor, to, insert: begun + words, cursor: cursor + begun.length };
}

/**
 * A space behind a bullet or box that is typed once more, though Enter has put it there: the line without it. Undefined
 * behind anything else.
 */
export const typedAgain = (line: string): string | undefined =>
  (/^(\s*[-*+]\s+(?:\[[ xX]\]\s+)?)[-*+]$/.exec(line) ?? /^(\s*[-*+]\s+\[[ xX]\]\s+)\[ \]$/.exec(line))?.[1];

/** Flips the box of a checklist's line, in whatever list or quote it stands. */
export function tickLine(text: string, line: number): string {
  const flip = (words: string) => words.replace(/\[([ xX])\]/, (_, box: string) => (box === " " ? "[x]" : "[ ]"));
  return text
    .split("\n")
    .map((words, at) => (at === line ? flip(words) : words))
    .join("\n");
}

/** Puts the marks of new tasks into a note that was written on since they were asked for. */
export function carryMarks(before: string, now: string, made: readonly { line: number; id: string }[]): string {
  const old = before.split("\n");
  const lines = now.split("\n");
  const most = Math.min(old.length, lines.length);
  let start = 0;
  while (start < most && old[start] === lines[start]) start++;
  let end = 0;
  while (end < most - start && old.at(-1 - end) === lines.at(-1 - end)) end++;

  /** Where the line stands now; one that was rewritten is the first there that could be it. */
  const placeOf = (line: number, text: string): number => {
    if (line < start) return line;
    if (line >= old.length - end) return line + lines.length - old.length;
    const free = noteLines(text)
      .slice(start, lines.length - end)
      .filter(({ kind, todo, title }) => kind === "item" && !todo && title);
    const title = noteLines(old[line] ?? "")[0]?.title;
    return (free.find((one) => one.title === title) ?? free[0])?.line ?? -1;
  };
  return made.reduce((text, { line, id }) => linkLine(text, placeOf(line, text), id), now);
}
