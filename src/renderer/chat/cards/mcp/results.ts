// What an MCP tool answered, laid out to be read.
import { isRecord, parseJson } from "../../../../shared/clean";
import { clipped, counted } from "../../../../shared/words";

const MAX_COLS = 5;
const MAX_ROWS = 5;
const MAX_ITEMS = 10;
const MAX_PAIRS = 8;
const VALUE = 60;

export type Preview =
  | { kind: "table"; cols: string[]; rows: string[][]; total: number }
  | { kind: "list"; items: string[]; total: number }
  | { kind: "pairs"; pairs: [name: string, value: string][] };

function short(value: unknown): string {
  // Null and a missing key both become an empty cell, not a word.
  if (value === undefined || value === null) return "";
  return clipped(typeof value === "object" ? JSON.stringify(value) : String(value), VALUE);
}

type Records = [Record<string, unknown>, ...Record<string, unknown>[]];
const isPlain = (value: unknown) => typeof value !== "object" || value === null;
/**
 * An empty list is refused, so a table has at least one record. A single array or plain value
 * among the records refuses the whole list.
 */
const areRecords = (value: unknown): value is Records =>
  Array.isArray(value) && value.length > 0 && value.every((one) => isRecord(one) && !Array.isArray(one));

function table(records: Records): Preview {
  const shown = records.slice(0, MAX_ROWS);
  // Columns come from the shown rows only, in the order their keys first appear: a record with a
  // and b, then one with b and c, gives a, b, c. A key first met in the sixth record gets no
  // column.
  const cols = [...new Set(shown.flatMap(Object.keys))].slice(0, MAX_COLS);
  // The own-key check keeps a column named constructor from showing an inherited function in a
  // record that lacks it.
  const cell = (record: Records[0], col: string) => short(Object.hasOwn(record, col) ? record[col] : undefined);
  return { kind: "table", cols, rows: shown.map((one) => cols.map((col) => cell(one, col))), total: records.length };
}

/** A JSON answer in short, or undefined when there is no short way to show it. */
export function resultPreview(text: string): Preview | undefined {
  // Only text that opens like an array or object is parsed, so a bare 7 gets no preview.
  const answer = /^\s*[[{]/.test(text) ? parseJson(text) : undefined;
  if (areRecords(answer)) return table(answer);
  if (Array.isArray(answer)) {
    if (!answer.every(isPlain)) return undefined;
    return { kind: "list", items: answer.slice(0, MAX_ITEMS).map(short), total: answer.length };
  }
  if (!isRecord(answer)) return undefined;
  const lists = Object.values(answer).filter(areRecords);
  // A single list of records is taken as the answer, and the fields beside it are left out. With
  // none, or with several, the plain fields are shown instead.
  if (lists.length === 1) return table(lists[0]!);
  const pairs = Object.entries(answer)
    .filter(([, value]) => isPlain(value))
    .slice(0, MAX_PAIRS)
    .map(([name, value]): [string, string] => [name, short(value)]);
  return pairs.length ? { kind: "pairs", pairs } : undefined;
}

export function previewNote(preview: Preview): string {
  if (preview.kind === "table") return counted(preview.total, "row");
  return preview.kind === "list" ? counted(preview.total, "item") : `${preview.pairs.length} fields`;
}

/** A few words on an answer that has no preview. */
export function resultNote(text: string): string {
  const title = /^-\s*Page Title:\s*(\S.*)$/m.exec(text)?.[1];
  if (title) return title.trim();
  // Counts a list that opens with an object even where resultPreview refuses it for a mixed entry.
  const list = /^\s*\[\s*\{/.test(text) ? parseJson(text) : undefined;
  if (Array.isArray(list) && list.length) return counted(list.length, "row");
  const lines = text.split("\n").length;
  return lines > 1 ? `${lines} lines` : "";
}

export interface Section {
  title: string;
  text: string;
  code: { lang: string; text: string }[];
}

/** An answer by its headings, each part with its blocks of code. */
export function resultSections(text: string): Section[] {
  const sections: Section[] = [];
  let section: Section = { title: "", text: "", code: [] };
  let fence: { lang: string; lines: string[] } | undefined;
  const endFence = () => {
    if (fence) section.code.push({ lang: fence.lang, text: fence.lines.join("\n") });
    fence = undefined;
  };
  const endSection = () => {
    const { title, text, code } = section;
    // Drops the untitled first section when nothing stood before the first heading.
    if (title || text.trim() || code.length) sections.push({ title, text: text.trim(), code });
  };

  for (const line of text.split("\n")) {
    const mark = /^```(\w*)\s*$/.exec(line);
    const title = /^#{1,4}\s+(.*)$/.exec(line)?.[1];
    // An open block is asked about first, since a line in it that starts with # is code and not a
    // heading.
    if (fence) {
      if (mark) endFence();
      else fence.lines.push(line);
    } else if (mark) fence = { lang: mark[1]!, lines: [] };
    else if (title !== undefined) {
      endSection();
      section = { title: title.trim(), text: "", code: [] };
    } else section.text += `${line}\n`;
  }
  // A block still open at the end is closed here. This must come before endSection, which would
  // drop a section that holds nothing but that block.
  endFence();
  endSection();
  return sections;
}
