// The program lists its own subagents below the input box. Once one is opened there, the box speaks to that subagent,
// and Esc would stop it.
import type { Screen } from "../../screen";
import { inputBox, linesOf } from "./screenShapes";

const MAIN = /^[❯ ] ([●◯]) main\b/;
const ROW = /^[❯ ] [●◯] \S/;

interface SubagentList {
  /** The box speaks to a subagent. */
  away: boolean;
  /** The row that gets the keys, -1 when the box does. Row 0 is the main conversation. */
  at: number;
}

export function subagentList(screen: Screen): SubagentList | null {
  const lines = linesOf(screen);
  const box = inputBox(lines);
  if (!box) return null;
  const rows = lines.slice(box.bottom + 1).filter((line) => ROW.test(line));
  const main = rows[0]?.match(MAIN);
  return main ? { away: main[1] === "◯", at: rows.findIndex((row) => row.startsWith("❯")) } : null;
}

export const inSubagent = (screen: Screen): boolean => subagentList(screen)?.away === true;
