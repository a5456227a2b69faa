import { oneLine } from "./words";

const HEADER = /^---[ \t]*\r?\n(?:([\s\S]*?)\r?\n)??---[ \t]*(?:\r?\n|$)/;

export interface WithHeader {
  /** By its name in small letters. */
  fields: ReadonlyMap<string, string>;
  /** What follows the header, or the whole text when it has none. */
  body: string;
}

/** A Markdown file that may begin with "key: value" lines between two lines of "---". */
export function readHeader(text: string): WithHeader {
  const header = HEADER.exec(text);
  const lines = header?.[1]?.split(/\r?\n/) ?? [];
  const fields = new Map<string, string>();
  for (const [at, line] of lines.entries()) {
    const [, name, value = ""] = /^([\w-]+):(.*)$/.exec(line) ?? [];
    if (name) fields.set(name.toLowerCase(), textOf(value.trim(), lines.slice(at + 1)));
  }
  return { fields, body: text.slice(header?.[0].length ?? 0) };
}

function textOf(value: string, below: string[]): string {
  if (!/^[>|][+-]?$/.test(value)) return value.replace(/^["']|["']$/g, "");
  // The text stands in the indented lines below.
  const end = below.findIndex((line) => /^\S/.test(line));
  return oneLine((end < 0 ? below : below.slice(0, end)).join(" "));
}
