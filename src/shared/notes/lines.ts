// What the lines of a note are. One that became a task ends with its mark, so that it is never made twice.
import { trimmedText } from "../clean";

export interface NoteLine {
  /** Its index in the note, from 0. */
  line: number;
  /** An item is a bullet or a line of a checklist. */
  kind: "heading" | "item" | "text";
  /** How deep an item stands; a tab counts as four. */
  indent: number;
  /** Its words, without bullet, box and mark. */
  title: string;
  done: boolean;
  /** The task that its mark names. */
  todo?: string;
}

const HEADING = /^\s{0,3}#{1,6}\s+(.*)$/;
const ITEM = /^(\s*)[-*+]\s+(?:\[([ xX])\]\s*)?(.*)$/;
/** Stands at the end of a line that became a task. */
export const MARK = /(?:^|\s)\(todo#(\d+)\)\s*$/;
const LEAD_IN = /^\s*(?:#{1,6}\s+|[-*+]\s+(?:\[[ xX]\](?:\s+|$))?|>\s*)/;
const TITLE_MAX = 60;

function readLine(text: string, line: number): NoteLine {
  const heading = HEADING.exec(text);
  if (heading) {
    return { line, kind: "heading", indent: 0, title: heading[1]!.replace(/[\s#]+$/, ""), done: false };
  }
  const item = ITEM.exec(text);
  if (!item) return { line, kind: "text", indent: 0, title: text.trim(), done: false };
  const [, blanks = "", box = "", words = ""] = item;
  const todo = MARK.exec(words)?.[1];
  return {
    line,
    kind: "item",
    indent: blanks.replaceAll("\t", "    ").length,
    title: words.replace(MARK, "").trim(),
    done: box.toLowerCase() === "x",
    ...(todo && { todo }),
  };
}

export const noteLines = (text: string): NoteLine[] => text.split("\n").map(readLine);

/** Marks a line as that task; one that has a mark keeps it. */
export function linkLine(text: string, line: number, todo: string): string {
  const lines = text.split("\n");
  const words = lines[line];
  if (words === undefined || MARK.test(words)) return text;
  lines[line] = `${words.trimEnd()} (todo#${todo})`;
  return lines.join("\n");
}

export function noteTitle(text: string): string {
  const first = text.split("\n").find((line) => line.trim()) ?? "";
  const words = first
    .replace(LEAD_IN, "")
    .replace(/[*_`~]/g, "")
    .replace(MARK, "");
  return trimmedText(words, TITLE_MAX) || "New note";
}
