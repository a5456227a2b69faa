// Menus and panels that take the keys the input box would.
import type { PlanMenu, ScreenMenu } from "../../provider";
import type { Screen } from "../../screen";
import { firstRunScreen } from "./firstRun";
import { addDirPrompt, trustPrompt } from "./folders";
import { rewinding, rewindOpen } from "./rewindList";
import {
  AMEND_HINT,
  bare,
  boxBelow,
  CURSOR_ON_OPTION,
  DIALOG_HINT,
  inputBox,
  isBlank,
  isRule,
  KEY_HINT,
  linesOf,
  OPTION,
  panel,
  SCROLLED,
  SESSION_LIST,
  UNANSWERED,
} from "./screenShapes";
import { btwOverlay } from "./sideQuestion";
import { tickList } from "./tickList";

/** Drawn below a numbered run, these show that the run belongs to the conversation. */
const CONVERSATION = /^\s*[●⏺✱✻✽❯∷]/;
/** A line under an option that names a key and is no part of its label. */
const KEY_NOTE = /^(?:shift\+tab|tab|enter|esc|ctrl\+\w) to /i;

interface Run {
  from: number;
  to: number;
  options: string[];
  highlighted: number;
}

const numberColumn = (line: string) => line.search(/\d/);

/** The options numbered 1, 2, 3 … that begin on that line. A long one goes on in the next line, without a number. */
function runAt(lines: readonly string[], from: number): Run | null {
  const options: string[] = [];
  const cursors: number[] = [];
  const place = numberColumn(lines[from]!);
  let to = from;
  let column = 0;
  for (let at = from; at < lines.length; at++) {
    const line = lines[at]!;
    const row = line.match(OPTION);
    if (row && Number(row[4]) === options.length + 1 && numberColumn(line) === place) {
      if (row[2]) cursors.push(options.length);
      options.push(row[5]!);
      column = line.length - row[5]!.length;
    } else if (SCROLLED.test(line)) {
      // Options that aren't in view can't be offered.
      return null;
    } else if (options.length && !isBlank(line) && line.search(/\S/) >= column) {
      if (!KEY_NOTE.test(line.trim())) options[options.length - 1] += ` ${line.trim()}`;
    } else break;
    to = at;
  }
  return options.length >= 2 && cursors.length === 1 ? { from, to, options, highlighted: cursors[0]! } : null;
}

const isFirst = (line: string) => line.match(OPTION)?.[4] === "1";
/** Columns of a list, read as one line. */
const inLine = (label: string) => label.replace(/\s{2,}/g, " · ");
const textOf = (rows: readonly string[]) => rows.map(bare).filter((row) => row && !/^╌+$/.test(row));

function numberedMenu(lines: readonly string[]): ScreenMenu | null {
  for (
    let at = lines.findLastIndex(isFirst);
    at >= 0;
    at = lines.findLastIndex((line, row) => row < at && isFirst(line))
  ) {
    const run = runAt(lines, at);
    if (!run) continue;
    const below = lines.slice(run.to + 1);
    if (below.some((line) => CONVERSATION.test(line) || isRule(line))) continue;
    const rule = lines.findLastIndex((line, row) => row < at && isRule(line));
    const [title = "", ...context] = textOf(lines.slice(rule + 1, at));
    const hint = below.find((line) => KEY_HINT.test(line))?.trim() ?? "";
    return { title, context: context.join("\n"), options: run.options.map(inLine), highlighted: run.highlighted, hint };
  }
  return null;
}

/** What is longer than any terminal says how much of it stands above. */
const ABOVE = /^\s*↑ (\d+) more lines?$/;

/** The title and the words of what is open. Without its beginning it has no title, only a question at the end. */
function titleAndText(rows: readonly string[], text: readonly string[]): [title: string, context: string] {
  const above = rows.map((row) => row.match(ABOVE)?.[1]).find(Boolean);
  if (!above) return [text[0] ?? "", text.slice(1).join("\n")];
  const note = `[… the first ${above} lines stand in the conversation …]`;
  return [text.at(-1) ?? "", [note, ...text.slice(0, -1)].join("\n")];
}

/** A list without numbers above its key hint: the rows around the cursor. */
function plainMenu(rows: readonly string[]): ScreenMenu | null {
  const hint = rows.findLastIndex((row) => DIALOG_HINT.test(row) || AMEND_HINT.test(row));
  const cursors = rows.flatMap((row, at) => (/^\s*❯ (?!\d+\. )\S/.test(row) ? [at] : []));
  const [cursor] = cursors;
  if (hint < 0 || cursor === undefined || cursors.length !== 1 || cursor > hint) return null;
  const column = rows[cursor]!.search(/❯/) + 2;
  const isOption = (at: number) => at === cursor || rows[at]?.search(/\S/) === column;
  let from = cursor;
  let to = cursor;
  while (isOption(from - 1)) from--;
  while (isOption(to + 1) && to + 1 < hint) to++;
  if (from === to) return null;
  const [title, context] = titleAndText(rows, textOf(rows.slice(0, from)));
  return {
    title,
    context,
    options: rows.slice(from, to + 1).map((row) => inLine(row.slice(column).trim())),
    highlighted: UNANSWERED.test(rows[hint]!) ? -1 : cursor - from,
    hint: rows[hint]!.trim(),
  };
}

/** Auto mode without its checks. Its keys may take two lines. */
const STAY_HINT = /^\s*enter to stay in auto mode\b/i;
/** A way out of a notice that has a key of its own, as its option names it. */
export const OWN_KEY = "(Shift+Tab)";

/** What such a notice offers beside Esc: "enter to stay in auto mode · shift+tab to leave for accept edits mode …". */
function waysIn(hint: string): string[] {
  return hint.split(" · ").flatMap((way) => {
    const [, key, first, rest] = way.match(/^(enter|shift\+tab) to (.)(.*)$/i) ?? [];
    return key ? `${first!.toUpperCase()}${rest} ${/enter/i.test(key) ? "(Enter)" : OWN_KEY}` : [];
  });
}

/** A notice without a list: it wants a key. */
function dialog(lines: readonly string[]): ScreenMenu | null {
  const at = lines.findLastIndex((line) => DIALOG_HINT.test(line) || STAY_HINT.test(line));
  if (at < 0 || lines.slice(at + 1).filter((line) => !isBlank(line)).length > 2) return null;
  const rule = lines.findLastIndex((line, row) => row < at && isRule(line));
  const rows = lines.slice(rule + 1, at);
  const [title, ...context] = textOf(rows);
  if (!title || title === "Rewind" || boxBelow(lines, rule) || rows.some((row) => /^\s*❯/.test(row))) return null;
  const stays = STAY_HINT.test(lines[at]!);
  const hint = textOf(lines.slice(at, stays ? undefined : at + 1)).join(" ");
  return {
    title,
    context: context.join("\n"),
    options: stays ? waysIn(hint) : ["Confirm (Enter)"],
    highlighted: 0,
    hint,
  };
}

/**
 * What follows a rewind is asked with texts that change with the highlight and the time. Without them it stays the same
 * menu while somebody moves in it.
 */
function steady(menu: ScreenMenu): ScreenMenu {
  if (menu.title !== "Rewind") return menu;
  const lines = menu.context.split("\n");
  const age = lines.findLastIndex((line) => /^\(.+\)$/.test(line));
  const options = menu.options.map((option) => option.replace(/: add context \(optional\)$/, ""));
  return { ...menu, options, context: lines.slice(0, age < 0 ? undefined : age).join("\n") };
}

/** Settings, lists, another view: used in the terminal, and left with Esc. */
function otherPanel(screen: Screen, rows: readonly string[]): ScreenMenu | null {
  const text = textOf(rows);
  const title = SESSION_LIST.test(screen.text) ? "The list of sessions" : (text[0]?.split(/\s{2,}| · /)[0] ?? "");
  const hint = text.findLast((row) => KEY_HINT.test(row)) ?? "esc to close";
  const first = rows.findIndex((row) => !isBlank(row));
  const end = rows.findLastIndex((row) => row.trim() === hint);
  // Its columns stand below one another.
  const words = rows.slice(first + 1, end < 0 ? undefined : end);
  const indent = Math.min(...words.filter((row) => !isBlank(row)).map((row) => row.search(/\S/)));
  const context = words.map((row) => row.slice(indent)).join("\n");
  return {
    title,
    context: context.replace(/^\n+|\n+$/g, "").replace(/\n{3,}/g, "\n\n"),
    options: [],
    highlighted: 0,
    hint,
  };
}

export function genericMenu(screen: Screen): ScreenMenu | null {
  const first = firstRunScreen(screen);
  if (first) return first;
  const lines = linesOf(screen);
  const numbered = numberedMenu(lines);
  if (numbered) return steady(numbered);
  if (btwOverlay(screen) || rewindOpen(screen) || rewinding(screen)) return null;
  const open = panel(lines);
  return (
    (open && (tickList(open.rows) ?? plainMenu(open.rows))) ?? dialog(lines) ?? (open && otherPanel(screen, open.rows))
  );
}

/** Something is open that would take or swallow what is typed. */
export function anyMenu(screen: Screen): boolean {
  const lines = linesOf(screen);
  if (inputBox(lines) || rewinding(screen)) return false;
  if (panel(lines) || lines.some((line) => CURSOR_ON_OPTION.test(line))) return true;
  const readers = [trustPrompt, addDirPrompt, firstRunScreen, rewindOpen, btwOverlay];
  return readers.some((read) => read(screen)) || dialog(lines) !== null;
}

/** The last words of a prompt above the input box. */
const WAITS = /^\s*(?:send or clear your message to answer|you can answer in a moment)\b/i;

export function promptWaits(screen: Screen): boolean {
  const lines = linesOf(screen);
  const at = lines.findLastIndex((line) => WAITS.test(line));
  // Between them there is at most a note at the right edge.
  return (
    at >= 0 && boxBelow(lines, at) && !lines.slice(at + 1, inputBox(lines)!.top).some((line) => /^ {0,8}\S/.test(line))
  );
}

const PLANNED = /ready to execute|ready to code\?|here is claude's plan/i;

export function planMenu(screen: Screen): PlanMenu | null {
  const lines = linesOf(screen);
  const question = lines.findLastIndex((line) => /Would\s+you\s+like\s+to\s+proceed\?/.test(line));
  const announced = lines.findLastIndex((line, row) => row <= question && PLANNED.test(line));
  if (announced < 0 || boxBelow(lines, question)) return null;
  const at = lines.findIndex((line, row) => row > question && isFirst(line));
  const run = at < 0 ? null : runAt(lines, at);
  // The plan itself names the menu: the next one offers the same options.
  const top = lines.findLastIndex((line, row) => row < announced && isRule(line));
  return run && { options: run.options, highlighted: run.highlighted, key: lines.slice(top + 1, question).join("\n") };
}
