import { oneLine } from "./words";

/** Some editors put a byte order mark before everything. */
const HEADER = /^\uFEFF?---[ \t]*\r?\n(?:([\s\S]*?)\r?\n)??---[ \t]*(?:\r?\n|$)/;

const BELOW = /^[>|][+-]?$/;

interface WithHeader {
  /** By its name in small letters. */
  fields: ReadonlyMap<string, string>;
  /** What follows the header, or the whole text when it has none. */
  body: string;
}

/** A Markdown file that may begin with "key: value" lines between two lines of "---". */
export function readHeader(text: string): WithHeader {
  const { lines = [], body } = cutHeader(text);
  const fields = new Map<string, string>();
  for (const [at, line] of lines.entries()) {
    const { name, value } = fieldOf(line) ?? {};
    if (name) fields.set(name, textOf(value, lines.slice(at + 1)));
  }
  return { fields, body };
}

/** The same file with other texts in its header. All other lines stay as they are. */
export function changeHeader(text: string, changes: Record<string, string>): string {
  const { lines: old = [], body } = cutHeader(text);
  const lines = [...old];
  for (const [name, value] of Object.entries(changes)) {
    const at = lines.findLastIndex((line) => fieldOf(line)?.name === name);
    const below = at < 0 ? 0 : linesBelow(fieldOf(lines[at]!)!.value, lines.slice(at + 1)).length;
    lines.splice(at < 0 ? lines.length : at, at < 0 ? 0 : 1 + below, ...headerLine(name, value).split("\n"));
  }
  const end = text.includes("\r\n") ? "\r\n" : "\n";
  const mark = text.startsWith("\uFEFF") ? "\uFEFF" : "";
  return mark + ["---", ...lines, "---", body.replace(/^\uFEFF/, "")].join(end);
}

/** What YAML takes for something else than these words, or for their end: programs leave a skill out that they can't read. */
const MISREAD = /^(?:[-?:](?:\s|$)|[,[\]{}#&*!|>'"%@`])|:(?:\s|$)|\s#/;
const TYPED = /^(?:~|null|true|false|yes|no|on|off|[-+.]?\d[\d_.:e+-]*)$/i;

/** Without quotes, but for a value that would be misread; one with quotes of all kinds stands on the line below. */
export function headerLine(name: string, value: string): string {
  const line = value.replace(/\s*\n\s*/g, " ").trim();
  if (!MISREAD.test(line) && !TYPED.test(line)) return `${name}: ${line}`;
  const quote = /["\\]/.test(line) ? "'" : '"';
  return line.includes(quote) ? `${name}: >-\n  ${line}` : `${name}: ${quote}${line}${quote}`;
}

function cutHeader(text: string): { lines?: string[]; body: string } {
  const header = HEADER.exec(text);
  return header ? { lines: header[1]?.split(/\r?\n/), body: text.slice(header[0].length) } : { body: text };
}

function fieldOf(line: string): { name: string; value: string } | undefined {
  const [, name, value = ""] = /^([\w-]+):(.*)$/.exec(line) ?? [];
  return name ? { name: name.toLowerCase(), value: value.trim() } : undefined;
}

const textOf = (value = "", below: string[]): string => {
  const more = linesBelow(value, below);
  if (BELOW.test(value)) return oneLine(more.join(" "));
  const whole = more.length > 0 ? oneLine([value, ...more].join(" ")) : value;
  return whole.replace(/^(["'])(.*)\1$/, "$2");
};

/** The text of a field may go on, or stand altogether, in the indented lines below it; below an empty one are others. */
function linesBelow(value: string, below: string[]): string[] {
  const end = below.findIndex((line) => !/^\s+\S/.test(line));
  if (!value) return [];
  return end < 0 ? below : below.slice(0, end);
}
