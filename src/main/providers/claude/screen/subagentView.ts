// The program lists its own subagents below the input box. Whoever opens one there speaks to that one from then on, and
// Esc would stop it.
import type { Screen } from "../../screen";
import { inputBox, linesOf } from "./screenShapes";

const MAIN = /^[❯ ] ([●◯]) main\b/;
const ROW = /^[❯ ] [●◯] \S/;

interface SubagentList {
  /** The box speaks to a subagent. */
  away: boolean;
  /** The row that has the keys, -1 when the box has them. The first is the main conversation. */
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
