// The program lists its own subagents below the input box. Whoever opens one there speaks to that one from then on, and
// Esc would stop it.
import type { ScreenIo } from "../../provider";
import type { Screen } from "../../screen";
import { DOWN, ENTER, UP } from "../keys";
import { inputBox, linesOf } from "./lines";
import { until } from "./press";

const MAIN = /^[❯ ] ([●◯]) main\b/;
const ROW = /^[❯ ] [●◯] \S/;
const MAX_MOVES = 40;
const MOVE_MS = 500;

interface SubagentList {
  /** The box speaks to a subagent. */
  away: boolean;
  /** The row that has the keys, -1 when the box has them. The first is the main conversation. */
  at: number;
}

function subagentList(screen: Screen): SubagentList | null {
  const lines = linesOf(screen);
  const box = inputBox(lines);
  if (!box) return null;
  const rows = lines.slice(box.bottom + 1).filter((line) => ROW.test(line));
  const main = rows[0]?.match(MAIN);
  return main ? { away: main[1] === "◯", at: rows.findIndex((row) => row.startsWith("❯")) } : null;
}

export const inSubagent = (screen: Screen): boolean => subagentList(screen)?.away === true;

/** Leads the keys back to the input box of the main conversation. */
export async function toMainBox(io: ScreenIo): Promise<boolean> {
  for (let moves = 0; moves < MAX_MOVES; moves++) {
    const before = io.screen();
    const list = subagentList(before);
    if (!list || (!list.away && list.at < 0)) return true;
    io.write(list.at < 0 ? DOWN : list.away && list.at === 0 ? ENTER : UP);
    // In a text of several lines the cursor passes those first.
    const moved = ({ cursor }: Screen) => cursor.row !== before.cursor.row || cursor.column !== before.cursor.column;
    await until(io, (screen) => moved(screen) || inSubagent(screen) !== list.away, MOVE_MS);
  }
  return false;
}
