// A list with rows to tick, such as the MCP servers that a project brings. Space ticks a row, Enter on the last one is
// done.
import type { ScreenMenu } from "../../provider";
import { bare, isBlank, TICK_HINT } from "./screenShapes";

export const TICKED = /^\s*(❯?)\s*(\[[✔ ]\] \S.*)$/;
const DONE = /^\s*(❯?)\s*(Enable selected)$/;
const LABEL_GOES_ON = /^ {6,}\S+$/;

export function tickList(rows: readonly string[]): ScreenMenu | null {
  const from = rows.findIndex((row) => TICKED.test(row));
  const end = rows.findIndex((row) => DONE.test(row));
  const hint = rows.find((row) => TICK_HINT.test(row));
  if (from < 0 || end < from || !hint) return null;
  const options: string[] = [];
  let highlighted = -1;
  for (const row of rows.slice(from, end + 1)) {
    const [, cursor, label] = TICKED.exec(row) ?? DONE.exec(row) ?? [];
    if (cursor) highlighted = options.length;
    if (label) options.push(label);
    // The label of the row before was too long for its line.
    else if (LABEL_GOES_ON.test(row)) options[options.length - 1] += row.trim();
    else return null;
  }
  if (highlighted < 0) return null;
  const [title = "", ...context] = rows.slice(0, from).filter((row) => !isBlank(row));
  return {
    title: bare(title),
    context: context.map(bare).join("\n"),
    options,
    highlighted,
    hint: hint.trim(),
  };
}
