// The input box, and what the lines around it say about the program's state.
import { oneLine } from "../../../../shared/words";
import { footer, inputBox, isOverlayTop, isRule, letters, linesOf, panel } from "./lines";
import { rewinding } from "./rewindList";

/** What the program shows in an empty box. */
const HINT = /^(?:press (?:up|enter) to (?:edit|select) |press up to |Try "[^"\n]+"$)/i;

export const inputReady = (screen: string): boolean => inputBox(linesOf(screen)) !== null;

/** The typed text with all its lines; of a very long one only its end. */
export function typedText(screen: string): string {
  const lines = linesOf(screen);
  const text = inputBox(lines)?.text ?? shellCommand(lines);
  return HINT.test(text) ? "" : text;
}

/** A "!" turns the box into one for shell commands, with another mark. It is no input box: a text would be run there. */
function shellCommand(lines: readonly string[]): string {
  const open = panel(lines);
  if (!open?.rows.some((row) => /^\s*! for shell mode/.test(row))) return "";
  const bottom = open.from - 1;
  const top = lines.findLastIndex((line, at) => at < bottom && isRule(line));
  if (!lines[top + 1]?.startsWith("!")) return "";
  const text = lines.slice(top + 1, bottom).map((row) => row.slice(2));
  return text.some((row) => row.trim()) ? `!${text.join("\n")}` : "";
}

/** In place of a long text, with the number of its line breaks. */
const FOLDED = /^\[Pasted text #\d+(?: \+(\d+) lines?)?\]$/;
const HEAD_CHARS = 30;

/** The box holds that text, by its first words, or by the end that it shows of a long one. */
export function holdsText(screen: string, text: string): boolean {
  const typed = typedText(screen).trim();
  const folded = typed.match(FOLDED);
  if (folded) return text.trim().split("\n").length - 1 === Number(folded[1] ?? 0);
  const [shown, said] = [letters(typed), letters(text)];
  if (shown.length >= HEAD_CHARS && said.endsWith(shown)) return true;
  return shown !== "" && shown.slice(0, HEAD_CHARS) === said.slice(0, HEAD_CHARS);
}

/** What stands in the box, the program's own hint as well, on one line. */
export const boxText = (screen: string): string => oneLine(inputBox(linesOf(screen))?.text ?? "");

/** Its word in progress, or its timer; hooks have a note of their own. */
const SPINNER = /^\s*[·✢-✧✶-✿*]\s+\p{L}[\p{L}' -]*…|\S…\s*\(\d+[hms]\b|\(running [^)]*hooks/iu;

export function looksWorking(screen: string): boolean {
  const lines = linesOf(screen);
  if (rewinding(screen) || footer(lines).some((line) => /esc to interrupt/i.test(line))) return true;
  // A side question has a spinner of its own.
  const overlay = lines.findLastIndex(isOverlayTop);
  const above = overlay < 0 ? lines : lines.slice(0, overlay);
  // Answers are indented, the spinner stands at the left edge.
  return above.some((line) => /^ ?\S/.test(line) && SPINNER.test(line));
}

const MODE = /[⏸⏵]+\s*(manual|accept edits|plan|auto|bypass permissions|don['’]?t ask)(?: mode)? on\b/gi;
const MODE_IDS: Record<string, string> = {
  manual: "default",
  "accept edits": "acceptEdits",
  "bypass permissions": "bypassPermissions",
};

/** The permission mode that the footer names. */
export function readMode(screen: string): string | null {
  const name = [...footer(linesOf(screen)).join("\n").matchAll(MODE)].at(-1)?.[1]?.toLowerCase();
  if (!name) return null;
  return name.startsWith("don") ? "dontAsk" : (MODE_IDS[name] ?? name);
}

export const autoUnavailable = (screen: string): boolean =>
  footer(linesOf(screen)).some((line) => /auto mode unavailable/i.test(line));

const INTERRUPTED = /^\W*Interrupted\b/;

/** An interrupt took: the screen shows an "Interrupted" that wasn't there before. */
export function interrupted(before: string, now: string): boolean {
  const marks = (screen: string) =>
    linesOf(screen).flatMap((line, at, lines) =>
      INTERRUPTED.test(line) ? lines.slice(Math.max(0, at - 4), at + 1).join("\n") : [],
    );
  const known = marks(before);
  const found = marks(now);
  return found.length > known.length || found.some((mark) => !known.some((old) => old.endsWith(mark)));
}

const TROUBLE =
  /\b(?:error|unable|failed|cannot|can['’]t|could(?: not|n['’]t)|invalid|not found|no conversation|denied|refused|requires?)\b/i;

/** Why a program ended, when it did: the line that says so, with what belongs to it, else the last one. */
export function lastLine(screen: string): string {
  const rows = linesOf(screen)
    .map((line) => line.trim())
    .filter(Boolean);
  const from = rows.findIndex((row) => TROUBLE.test(row));
  if (from < 0) return rows.at(-1) ?? "";
  // A narrow terminal breaks the sentence.
  const length = rows
    .slice(from)
    .findIndex((row, at, all) => !row.endsWith(":") && !/^\p{Ll}/u.test(all[at + 1] ?? ""));
  return rows.slice(from, from + length + 1).join(" ");
}
