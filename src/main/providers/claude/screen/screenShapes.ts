// The shapes of Claude Code's screen. One rule runs through all its readers: only the last thing drawn counts, because
// the same words may stand in the conversation above.
import { comparable } from "../../../../shared/unseen";
import { unspaced } from "../../../../shared/words";
import { BLANK, type Screen } from "../../screen";
import { modeIn } from "../modes";

/** The program's own lines across the screen: the first at its left edge; sometimes with a name or a hint in them. */
const FRAME = /^─{3,}(?: .+ ─+)?$/;
/** The upper edge of an overlay; a notice may cover most of it. */
const OVERLAY = /^\s*▔{6,}\s*$|^▔* ?\S.* ▔+\s*$/;
const RULE = /^\s*[─▔━═]{8,}/;
const PROMPT = /^❯(?:[ \u00a0]|$)/;
/** A "!" turns the box into one for shell commands, with another mark. */
const SHELL_PROMPT = /^!(?:[ \u00a0]|$)/;
/** In vim mode the name of its mode stands before it. For a while after a long paste there is another hint. */
const SHELL_HINT = /^\s*(?:-- [A-Z ]+ -- )?(?:! for shell mode|paste again to expand)/;
/** The program's box has a fixed blank behind its mark; menus and older versions have a plain one. */
const MENU_LIKE = /^❯ *\d+\./;
/** An option of a numbered menu: the cursor, the number, the label. */
export const OPTION = /^(\s*)(❯?)(\s*)(\d+)\.\s+(\S.*)$/;
/** A list that is longer than its place says so. */
export const SCROLLED = /^\s*[↑↓] \d+ more$/;
/** Signs that there is more of what is open than the terminal shows. */
const CUT = /^\s*[↑↓] \d+(?: more(?: lines?\b.*)?$|\. )|\+\d+ more options$|\s{2}↓$/;
export const DIALOG_HINT =
  /(?:\benter to (?:confirm|continue|select)\b.*| to choose · )\besc to (?:cancel|close|go back|exit|disable|reject|decline)\b/i;
/** Below a call that only the terminal asks about. */
export const AMEND_HINT = /\btab to amend\b.*\besc to cancel\b/i;
/** What was typed into a dialog as it came up answers nothing: Enter counts again once the arrows were used. */
export const UNANSWERED = /^\s*Not answered yet\b/i;
export const KEY_HINT = /\b(?:esc|enter)\b/i;
export const TICK_HINT = /\bspace to select\b/i;
export const CURSOR_ON_OPTION = /^\s*❯\s*\d+\.\s/;

/** A session with a name ends its dialogs with a rule that holds it, which is no beginning of anything. */
const NAMED_END = /^─{3,} (?![↑↓] \d+ more)\S.* ─+$/;

/** A dozen readers look at the same screen, one after the other. */
let latest: { screen: Screen; lines: readonly string[] } = { screen: BLANK, lines: [""] };
const boxes = new WeakMap<readonly string[], InputBox | null>();

export function linesOf(screen: Screen): readonly string[] {
  if (latest.screen === screen) return latest.lines;
  const lines = screen.text.split("\n").map((line) => line.replace(/ +$/, ""));
  const last = lines.findLastIndex((line) => line !== "");
  const drawn = NAMED_END.test(lines[last] ?? "") ? lines.slice(0, last) : lines;
  latest = { screen, lines: withAsideBelowRule(withUpperRule(drawn, screen), screen) };
  return latest.lines;
}

/**
 * A program that doesn't use the whole screen draws its box as long as the text in it: the upper rule may be above the
 * terminal. Here such a box reads as one that scrolls.
 */
function withUpperRule(lines: readonly string[], { cursor }: Screen): readonly string[] {
  // Rules that the person wrote are indented, as are those in a dialog's options.
  const bottom = lines.findIndex((line) => FRAME.test(line));
  const below = lines.slice(bottom + 1);
  const isFooter = modeIn(below.join("\n")) || below.some((line) => SHELL_HINT.test(line));
  if (cursor.row >= bottom || below.some(isRule) || !isFooter) return lines;
  // The words of a dialog stand further left.
  const isText = lines.slice(1, bottom).every((line) => /^(?: {2}|$)/.test(line));
  return isText ? ["─── ↑ 1 more ───", ...lines.slice(1)] : lines;
}

/** The last line of a side question, which names its keys. */
export const ASIDE_END = /\bc to copy\b|\besc to(?: close|\s*$)|^\s*↑\/↓ to scroll/i;
const ASIDE_OWN = /\bc to copy\b|^ {4}\S Answering…$/;
const ASIDE_ROW = /^ {2}(?:\/btw \S|\(\+\d+ earlier \/btw\))/;

/** What the program says of its turn, below all else. */
const WAITS = /^ {2}Waiting for permission\S*$/;

/**
 * A program that doesn't use the whole screen may draw a side question without a rule, with its beginning above the
 * terminal, or above its input box, which looks ready and takes nothing: what is typed is lost. Here it reads as it does
 * at any other time, below a rule and in place of the box.
 */
function withAsideBelowRule(lines: readonly string[], { cursor }: Screen): readonly string[] {
  const box = inputBox(lines);
  if (box && cursor.row > box.top && cursor.row < box.bottom) return lines;
  const end = lines.slice(0, box?.top).findLastIndex((line) => !isBlank(line) && !WAITS.test(line));
  if (end < 0 || !ASIDE_END.test(lines[end]!)) return lines;
  let first = lines.findLastIndex((line, at) => at < end && ASIDE_ROW.test(line));
  // In the conversation something stands at the left edge below it.
  if (lines.slice(Math.max(first, 0), end).some((line) => /^ ?\S/.test(line))) return lines;
  if (first < 0 && lines.some((line) => ASIDE_OWN.test(line)))
    return ["▔".repeat(8), "  /btw …", "", ...lines.slice(0, end + 1)];
  while (ASIDE_ROW.test(lines[first] ?? "")) first--;
  if (!isBlank(lines[first] ?? "")) return lines;
  return [...lines.slice(0, first + 1), "▔".repeat(8), ...lines.slice(first + 1, end + 1)];
}
export const isOverlayTop = (line: string): boolean => OVERLAY.test(line);
export const isRule = (line: string): boolean => RULE.test(line) || isOverlayTop(line);
export const isBlank = (line: string): boolean => line.trim() === "";
/** Without blanks and the sides of a quote. */
export const bare = (line: string): string => line.replace(/^[\s│┃]+|[\s│┃]+$/g, "");

/** The upper rule of a box with a long text: its beginning is scrolled away, and the mark with it. */
export const isScrolled = (rule: string): boolean => /↑ \d+ more/.test(rule);

interface InputBox {
  /** The lines of its two rules. */
  top: number;
  bottom: number;
  /** Its text is for a shell. */
  shell: boolean;
}

/** The program's input box, when nothing is drawn over or below it but its footer. */
export function inputBox(lines: readonly string[]): InputBox | null {
  const known = boxes.get(lines);
  if (known !== undefined) return known;
  const box = findBox(lines);
  boxes.set(lines, box);
  return box;
}

function findBox(lines: readonly string[]): InputBox | null {
  const bottom = lines.findLastIndex((line) => FRAME.test(line) || isOverlayTop(line));
  if (bottom < 0 || isOverlayTop(lines[bottom]!)) return null;
  const top = lines.findLastIndex((line, at) => at < bottom && (FRAME.test(line) || isOverlayTop(line)));
  const rows = lines.slice(top + 1, bottom);
  const [first, ...more] = rows;
  if (top < 0 || first === undefined || isOverlayTop(lines[top]!)) return null;
  const scrolled = isScrolled(lines[top]!);
  const shell = SHELL_PROMPT.test(first) && lines.slice(bottom).some((line) => SHELL_HINT.test(line));
  if (!scrolled && !shell && (!PROMPT.test(first) || MENU_LIKE.test(first))) return null;
  if (more.some((row) => /^\S/.test(row))) return null;
  if (lines.slice(bottom).some((line) => CURSOR_ON_OPTION.test(line)) || isSessionList(lines, first)) return null;
  return { top, bottom, shell };
}

export const SESSION_LIST =
  /^.{0,12}New sessions: |^\s*Your session moved to the background|^❯ describe a task for a new session$/m;
/** All that is left of it in a small terminal once something is typed there. */
const SESSION_KEYS = /^ {2}(?:\S.* · )?enter to (?:return|open|create)\b/;

/** The list of the program's sessions has a box of its own, where a text would start another session. */
const isSessionList = (lines: readonly string[], prompt: string): boolean =>
  !prompt.startsWith("❯\u00a0") && lines.some((line) => SESSION_LIST.test(line) || SESSION_KEYS.test(line));

/** The input box is drawn below that line: what stands there belongs to the conversation. */
export function boxBelow(lines: readonly string[], at: number): boolean {
  const box = inputBox(lines);
  return box !== null && box.top >= at;
}

/**
 * What is drawn in place of the input box: a dialog, a list, a settings panel, another view. The lines below its upper
 * rule, and where they begin; null while the box is there, or nothing is drawn yet.
 */
export function panel(lines: readonly string[]): { from: number; rows: string[] } | null {
  if (inputBox(lines)) return null;
  const rule = lines.findLastIndex((line) => FRAME.test(line) || isOverlayTop(line));
  const rows = lines.slice(rule + 1);
  const first = rows.find((row) => !isBlank(row));
  // What is longer than the terminal has its upper rule scrolled away.
  const last = rows.findLast((row) => !isBlank(row)) ?? "";
  const topless = rule < 0 && [DIALOG_HINT, TICK_HINT, AMEND_HINT].some((hint) => hint.test(last));
  // A box whose lower rule is still to be drawn is no panel.
  if ((rule < 0 && !topless) || first === undefined || (PROMPT.test(first) && !MENU_LIKE.test(first))) return null;
  return { from: rule + 1, rows };
}

/** A notice that reaches the terminal's end without a word about keys goes on below it. */
function goesOn(lines: readonly string[], { rows }: { rows: string[] }): boolean {
  const last = lines.findLastIndex((line) => !isBlank(line));
  const namesKeys = KEY_HINT.test(lines[last]!) || /\bctrl\+\w/i.test(lines[last]!);
  return last >= lines.length - 2 && !namesKeys && !rows.some((row) => /^\s*❯/.test(row));
}

/** The terminal is too small for what is open. */
export function isCut(screen: Screen): boolean {
  const lines = linesOf(screen);
  if (inputBox(lines)) return false;
  const open = panel(lines);
  return open?.from === 0 || lines.some((line) => CUT.test(line)) || (open !== null && goesOn(lines, open));
}

/** The footer below the input box; without a box the last lines of the screen. */
export function footer(lines: readonly string[], count = 6): string[] {
  const box = inputBox(lines);
  return box ? lines.slice(box.bottom + 1) : lines.filter((line) => !isBlank(line)).slice(-count);
}

/**
 * What of a text surely looks the same on the screen: the program breaks its lines anywhere, and the terminal lacks
 * some signs.
 */
export const letters = (text: string): string =>
  comparable(text)
    .replace(/[^\p{L}\p{N}]+/gu, "")
    .toLowerCase() || unspaced(text);

/** Puts a text together that was broken over lines of that width: at a blank, or inside a word that was too long. */
export function unwrap(rows: readonly string[], width: number): string {
  return rows.reduce((text, row, at) => text + (at && rows[at - 1]!.length < width - 1 ? " " : "") + row, "");
}
