// Reads and empties the input box by keys.
import type { ScreenIo } from "../../provider";
import type { Screen } from "../../screen";
import { CLEAR_LINE, clearLines, DOWN, ENTER, UP } from "../keys";
import { inputReady, typedText } from "./input";
import { anyMenu } from "./menus";
import { SLOW_MS, until } from "./press";
import { inputBox, linesOf } from "./screenShapes";
import { inSubagent, subagentList } from "./subagentView";

const MAX_ROUNDS = 200;
/** How many lines are deleted with one write. */
const MOST_LINES = 150;
const CHANGE_MS = 400;
const CLEAR_MS = 3_000;
const MAX_MOVES = 40;
const TO_END = "\x05";
const AFTER_ESC_MS = 300;
const CONFIRM_MS = 1_500;

/** The cursor stands before the first letter of the box. */
function atStart(screen: Screen): boolean {
  const box = inputBox(linesOf(screen));
  return box !== null && screen.cursor.row === box.top + 1 && screen.cursor.column === 2;
}

/**
 * The text that is really typed. Where the program writes without colours, its hint looks like a text with the cursor
 * before it; but only in a text the cursor can go to the end.
 */
export async function readBox(io: ScreenIo): Promise<string> {
  const screen = io.screen();
  const text = typedText(screen);
  if (!text || !atStart(screen)) return text;
  io.write(TO_END);
  return (await until(io, (now) => !atStart(now), CHANGE_MS)) ? text : "";
}

/** The keys that delete the rows that the box shows, and those that it has scrolled away. */
function clearKeys(screen: Screen): string {
  const lines = linesOf(screen);
  const box = inputBox(lines);
  if (!box) return CLEAR_LINE;
  const away = (row: number) => Number(/[↑↓] (\d+) more/.exec(lines[row]!)?.[1] ?? 0);
  // While the program draws, the cursor may be anywhere.
  const isInside = screen.cursor.row > box.top && screen.cursor.row < box.bottom;
  const row = isInside ? screen.cursor.row : box.bottom - 1;
  const above = away(box.top) + row - box.top;
  const below = away(box.bottom) + box.bottom - row - 1;
  return above + below > 1 ? clearLines(Math.min(above, MOST_LINES), Math.min(below, MOST_LINES)) : CLEAR_LINE;
}

/**
 * Empties the box; false when a text stays there. An empty box may still be for shell commands, and would run the next
 * text: one more press ends that.
 */
export async function clearBox(io: ScreenIo): Promise<boolean> {
  const isForShell = () => inputBox(linesOf(io.screen()))?.shell === true;
  for (let rounds = 0; rounds < MAX_ROUNDS; rounds++) {
    if (!(await readBox(io)) && !isForShell()) return inputReady(io.screen());
    const shown = typedText(io.screen());
    io.write(clearKeys(io.screen()));
    if (!(await until(io, (screen) => typedText(screen) !== shown, CLEAR_MS))) return false;
  }
  return false;
}

/** Leads the keys back to the input box of the main conversation. */
export async function toMainBox(io: ScreenIo): Promise<boolean> {
  for (let moves = 0; moves < MAX_MOVES; moves++) {
    const before = io.screen();
    const list = subagentList(before);
    if (!list || (!list.away && list.at < 0)) return true;
    io.write(list.at < 0 ? DOWN : list.away && list.at === 0 ? ENTER : UP);
    // In a text of several lines the cursor passes those first.
    const moved = ({ cursor }: Screen) => cursor.row !== before.cursor.row || cursor.column !== before.cursor.column;
    // A slow program would take a second key in the box.
    if (!(await until(io, (screen) => moved(screen) || inSubagent(screen) !== list.away, SLOW_MS))) return false;
  }
  return false;
}

/** The program asks for the same keys once more before it stops its subagents. */
export async function stopAgents(io: ScreenIo): Promise<void> {
  const { stopAgents: keys } = await io.bound();
  // Right behind an Esc these would be other keys to the program.
  await io.sleep(AFTER_ESC_MS);
  if (anyMenu(io.screen())) return;
  io.write(keys);
  if (await until(io, ({ text }) => /again to stop background agents/i.test(text), CONFIRM_MS)) io.write(keys);
}
