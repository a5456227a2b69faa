// A list of things to tick, such as the MCP servers that a project brings. Space ticks one, Enter on the last row ends it.
import type { ScreenIo, ScreenMenu } from "../../provider";
import { answerMenu as chooseOption } from "../../shared/answerMenu";
import { bare, isBlank } from "./lines";

const TICKED = /^\s*(❯?)\s*(\[[✔ ]\] \S.*)$/;
const DONE = /^\s*(❯?)\s*(Enable selected)$/;
const HINT = /\bspace to select\b/;

export function tickList(rows: readonly string[]): ScreenMenu | null {
  const from = rows.findIndex((row) => TICKED.test(row));
  const end = rows.findIndex((row) => DONE.test(row));
  const hint = rows.find((row) => HINT.test(row));
  if (from < 0 || end < from || !hint) return null;
  const listed = rows.slice(from, end + 1).map((row) => TICKED.exec(row) ?? DONE.exec(row));
  const highlighted = listed.findIndex((row) => row?.[1]);
  if (highlighted < 0 || listed.includes(null)) return null;
  const [title = "", ...context] = rows.slice(0, from).filter((row) => !isBlank(row));
  return {
    title: bare(title),
    context: context.map(bare).join("\n"),
    options: listed.map((row) => row![2]!),
    highlighted,
    hint: hint.trim(),
  };
}

/** What is ticked stays in its list; all else is chosen. */
export const answerMenu: typeof chooseOption = (io: ScreenIo, detect, want) => {
  const ticks = io
    .screen()
    .split("\n")
    .some((row) => HINT.test(row));
  const row = ticks
    ? io
        .screen()
        .split("\n")
        .filter((line) => TICKED.test(line))[want]
    : undefined;
  return chooseOption(io, detect, want, row ? " " : undefined);
};
