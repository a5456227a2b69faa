// The input box, and what the lines around it say about the program's state.
import type { TerminalMenu } from "../../../../shared/events";
import { oneLine } from "../../../../shared/words";
import type { Screen } from "../../screen";
import { modeIn } from "../modes";
import { rewinding } from "./rewindList";
import { footer, inputBox, isOverlayTop, isRule, isScrolled, letters, linesOf, panel } from "./screenShapes";
import { inSubagent } from "./subagentView";

export const inputReady = (screen: Screen): boolean => inputBox(linesOf(screen)) !== null && !inSubagent(screen);

/** Behind the name of a command and a blank, the program shows what may follow: not in grey, but after the cursor's cell. */
function showsArguments({ cursor }: Screen, line: string, row: number): boolean {
  return (
    cursor.row === row && /^❯\s\/\S+ $/.test(line.slice(0, cursor.column)) && /^ \S/.test(line.slice(cursor.column))
  );
}

/** Written below a prompt, a "!" turns the box into none for shell commands: it stands there as a word. */
export function saysShellMark(screen: Screen): boolean {
  const lines = linesOf(screen);
  const box = inputBox(lines);
  return box !== null && !box.shell && /^❯\s+!/.test(lines[box.top + 1]!);
}

/** What stands in the box, all its lines; with `own` only what was typed, without what the program adds in grey. */
function textIn(screen: Screen, own: boolean): string {
  const lines = linesOf(screen);
  const box = inputBox(lines);
  if (!box) return "";
  const first = lines[box.top + 1] ?? "";
  if (own && showsArguments(screen, first, box.top + 1)) return first.slice(2, screen.cursor.column);
  const rows = lines
    .slice(box.top + 1, box.bottom)
    .map((row, at) => row.slice(0, own ? screen.grey[box.top + 1 + at] : undefined).slice(2));
  return (box.shell ? "!" : "") + rows.join("\n");
}

/** Of a very long text only its end. */
export const typedText = (screen: Screen): string => textIn(screen, true);

/** In place of a long text, with the number of its line breaks. */
const FOLDED = /\[Pasted text #\d+(?: \+(\d+) lines?)?\]/;
/** In place of the middle of a very long one that came back into the box; its beginning may be scrolled away. */
const CUT_OUT = /(?:^|\[)[^[\]]*\blines?\.\.\.\]/;
const ONLY_FOLDED = new RegExp(`^${FOLDED.source}$`);
const breaksIn = (text: string) => text.split("\n").length - 1;
const isFolded = (text: string, breaks = "0") => breaksIn(text) === Number(breaks);
const hasMarks = (typed: string) => FOLDED.test(typed) || CUT_OUT.test(typed);
const MARK = "\0";
const HEAD_CHARS = 30;

/** The box holds that text, by its first words, or by the end that it shows of a long one. */
export function holdsText(screen: Screen, text: string): boolean {
  // In a narrow box the mark takes two lines.
  const typed = oneLine(typedText(screen));
  const folded = typed.match(ONLY_FOLDED);
  if (folded) return isFolded(text.trim(), folded[1]);
  const [wanted, shown] = [letters(text), letters(typed)];
  if (hasMarks(typed)) {
    let breaks = 0;
    const unfolded = typed.replace(new RegExp(FOLDED, "g"), (_, breaksFolded = "0") => {
      breaks += Number(breaksFolded);
      return MARK;
    });
    const parts = unfolded.replace(CUT_OUT, MARK).split(MARK);
    const [first, last] = [parts[0]!, parts.at(-1)!].map((part) => (/[\p{L}\p{N}]/u.test(part) ? letters(part) : ""));
    return breaks <= breaksIn(text) && wanted.includes(first!) && wanted.endsWith(last!);
  }
  const lines = linesOf(screen);
  const isEnd = shown.length >= HEAD_CHARS || (shown !== "" && isScrolled(lines[inputBox(lines)!.top]!));
  if (isEnd && wanted.endsWith(shown)) return true;
  return shown !== "" && shown.slice(0, HEAD_CHARS) === wanted.slice(0, HEAD_CHARS);
}

/** Beside the text stand its mark, and a blank at either side. */
const BESIDE = 4;

/** What was typed, as it was written: with only its own line breaks, and the pasted texts that the box folds. */
export function draftText(screen: Screen, pasted: readonly string[]): string {
  const typed = oneLine(typedText(screen));
  const whole = hasMarks(typed) && !ONLY_FOLDED.test(typed) && pasted.findLast((one) => holdsText(screen, one));
  if (whole) return whole;
  const lines = linesOf(screen);
  const width = (lines[inputBox(lines)?.bottom ?? -1]?.length ?? 0) - BESIDE;
  const rows = typedText(screen).split("\n");
  const text = rows.reduce((before, row, at) => {
    const room = width - rows[at - 1]!.length;
    // The next word would have stood there, too. Only a word longer than a line is broken inside.
    const between = room > row.match(/^\s*\S*/)![0].length ? "\n" : room > 0 ? " " : "";
    return before + between + row;
  });
  const unfold = (mark: string, breaks?: string) =>
    pasted.findLast((one) => isFolded(one, breaks) && !text.includes(one)) ?? mark;
  return withoutRecord(text.replace(new RegExp(FOLDED, "g"), unfold));
}

/** A shell command that was stopped right as it began comes back in the form that the conversation has for it. */
const withoutRecord = (text: string) =>
  text.replace(/<bash-input>(.*?)<\/bash-input>(?:\n\[Request interrupted by user\])?/gs, "!$1");

/** What stands in the box, the program's own hint as well, on one line. */
export const boxText = (screen: Screen): string => oneLine(textIn(screen, false));

/** Its word in progress, or its timer; hooks have a note of their own. */
const SPINNER = /^\s*[·✢-✧✶-✿*]\s+\p{L}[\p{L}' -]*…|\S…\s*\(\d+[hms]\b|\(running [^)]*hooks/iu;
/** With less motion its word in progress looks like an answer of one word, but nothing follows it. */
const STILL = /^● \p{Lu}[\p{L}'-]*…$/u;

export function looksWorking(screen: Screen): boolean {
  const lines = linesOf(screen);
  // What shows there is the subagent's work.
  if (inSubagent(screen)) return false;
  if (rewinding(screen) || footer(lines).some((line) => /\S to interrupt\b/i.test(line))) return true;
  // A side question has a spinner of its own.
  const overlay = lines.findLastIndex(isOverlayTop);
  const above = overlay < 0 ? lines : lines.slice(0, overlay);
  const last = above.slice(0, inputBox(lines)?.top).findLast((line) => /^\S/.test(line));
  if (last && STILL.test(last)) return true;
  // Answers are indented, the spinner stands at the left edge.
  return above.some((line) => /^ ?\S/.test(line) && SPINNER.test(line));
}

const RETRY = /^ ?[·✢-✧✶-✿*] +(.+?) · retrying\b/;
const CHECKS = /^ ?[·✢-✧✶-✿*] +.*\(running UserPromptSubmit hook/;

/** What the program does now, in its own words. */
function doesNow(screen: Screen): string {
  // What shows there is the subagent's.
  if (inSubagent(screen)) return "";
  const lines = linesOf(screen);
  const above = lines.slice(0, inputBox(lines)?.top ?? 0);
  const last = above.slice(above.findLastIndex((line) => /^ ?[^\s❯]/.test(line)));
  return last.map((line) => line.trimEnd()).join(" ");
}

/** Nothing else tells of it, and it can take minutes. */
export const retrying = (screen: Screen): string | undefined => doesNow(screen).match(RETRY)?.[1];

export const checksPrompt = (screen: Screen): boolean => CHECKS.test(doesNow(screen));

/** The program's picture and name, how long a turn took, and the hint at the right above the input box. */
const OWN = /[▐▛▜▝▘]{2}|^ ▝▝ |^\S \p{L}+ for \d+[hms]\b|^ {20,}\S/u;

/** What was said and done: without the input box or what stands in its place, and what the program says of itself. */
export function talkText(screen: Screen): string {
  const lines = linesOf(screen);
  const conversation = lines.slice(0, inputBox(lines)?.top ?? panel(lines)?.from);
  const progress = conversation.findLastIndex((line) => STILL.test(line) || (/^ ?\S/.test(line) && SPINNER.test(line)));
  return conversation
    .slice(0, progress < 0 ? undefined : progress)
    .filter((line) => !OWN.test(line) && !isRule(line))
    .join("\n");
}

/** The permission mode that the footer names. */
export const readMode = (screen: Screen): string | null => modeIn(footer(linesOf(screen)).join("\n"));

export const autoUnavailable = (screen: Screen): boolean =>
  footer(linesOf(screen)).some((line) => /auto mode unavailable/i.test(line));

/** The footer has the mode, too; a menu or a list of commands takes its place. In a narrow one the words are broken. */
export const goesOnLater = (screen: Screen): boolean | undefined =>
  readMode(screen) === null
    ? undefined
    : /\bcontinuing (?:automatically|shortly)\b/i.test(oneLine(footer(linesOf(screen)).join(" ")));

/** Other menus may name a command with these words. */
export const goOnLaterOption = ({ title, options }: TerminalMenu): number =>
  title === "What do you want to do?"
    ? options.findIndex((option) => /^Wait here, then continue automatically\b/.test(option))
    : -1;

/** Vim's mode for typing, which Esc leaves. */
export const inInsertMode = (screen: Screen): boolean =>
  footer(linesOf(screen)).some((line) => /^\s*-- INSERT --/.test(line));

const INTERRUPTED = /^\W*Interrupted\b/;

/** An interrupt took: the screen shows an "Interrupted" that wasn't there before. */
export function interrupted(before: Screen, now: Screen): boolean {
  const marks = (screen: Screen) =>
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
export function lastLine(screen: Screen): string {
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
