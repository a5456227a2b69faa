import { baseName } from "../../shared/paths";
// Code that the person picked, as it travels inside a message: written by the code views, read back by the chat.

export interface CodeExcerpt {
  path: string;
  /** The first and last line, from 1. */
  from: number;
  to: number;
  code: string;
  /** It is the new side of a change. */
  after?: boolean;
  before?: { from: number; to: number; code: string };
}

export interface SentCode {
  /** The file's name and the lines. */
  label: string;
  path: string;
  lines: string;
  /** The words in brackets after the lines, or empty. */
  note: string;
  code: string;
  before?: { lines: string; code: string };
}

export const lineSpan = (from: number, to: number): string => (from === to ? `${from}` : `${from}–${to}`);
const lineWord = (from: number, to: number) => (from === to ? "line" : "lines");

/** The language a file's extension names, empty when it names none. */
export function fenceLanguage(path: string): string {
  return /\.([a-z0-9]{1,5})$/i.exec(baseName(path))?.[1]?.toLowerCase() ?? "";
}

function fenced(code: string, language: string): string {
  const longest = Math.max(2, ...[...code.matchAll(/`+/g)].map(([run]) => run.length));
  const fence = "`".repeat(longest + 1);
  return `${fence}${language}\n${code}\n${fence}`;
}

export function codeContext({ path, from, to, code, after, before }: CodeExcerpt): string {
  const language = fenceLanguage(path);
  const head = `Code from ${path}, ${lineWord(from, to)} ${lineSpan(from, to)}${after ? " (after the change)" : ""}:`;
  const parts = [head, fenced(code, language)];
  if (before) {
    const was = before.from === before.to ? "was" : "were";
    const lines = `${lineWord(before.from, before.to)} ${lineSpan(before.from, before.to)}`;
    parts.push(`Before the change, ${lines} ${was}:`, fenced(before.code, language));
  }
  return parts.join("\n");
}

const HEAD = /^Code from (.+), lines? (\d+(?:–\d+)?)(?: \(([^)]+)\))?:$/;
const BEFORE = /^Before the change, lines? (\d+(?:–\d+)?) (?:was|were):$/;
const FENCE = /^(`{3,})\w*$/;

/** The code between the fence at `start` and the one that closes it, and the line after; undefined when none closes it. */
function readFence(lines: readonly string[], start: number): { code: string; next: number } | undefined {
  const fence = FENCE.exec(lines[start] ?? "")?.[1];
  const end = fence ? lines.indexOf(fence, start + 1) : -1;
  return end < 0 ? undefined : { code: lines.slice(start + 1, end).join("\n"), next: end + 1 };
}

/** At most one empty line in a row, and none at either end. */
export const tidyWords = (lines: readonly string[]): string =>
  lines
    .join("\n")
    .replace(/\n{3,}/g, "\n\n")
    .replace(/^\n+|\n+$/g, "");

/** Takes the picked code out of a sent message. */
export function splitCode(text: string): { blocks: SentCode[]; rest: string } {
  const lines = text.split("\n");
  const blocks: SentCode[] = [];
  const words: string[] = [];
  for (let at = 0; at < lines.length; ) {
    const [, path, span, note = ""] = HEAD.exec(lines[at]!) ?? [];
    const block = path ? readFence(lines, at + 1) : undefined;
    if (!path || !block) {
      words.push(lines[at++]!);
      continue;
    }
    const sent: SentCode = { label: `${baseName(path)}:${span}`, path, lines: span!, note, code: block.code };
    at = block.next;
    const old = BEFORE.exec(lines[at] ?? "")?.[1];
    const before = old ? readFence(lines, at + 1) : undefined;
    if (before) {
      sent.before = { lines: old!, code: before.code };
      at = before.next;
    }
    blocks.push(sent);
  }
  return { blocks, rest: tidyWords(words) };
}
