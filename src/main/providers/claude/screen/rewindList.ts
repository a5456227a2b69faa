// The program's list of earlier messages to go back to.
import type { RewindList } from "../../provider";
import { boxBelow, isBlank, linesOf, SCROLLED } from "./lines";

/** Lines under a message that tell what its turn changed. */
const CHANGES = /^No code changes$|^\d+ files? changed|^[+-]\d|changes?$/;

const header = (lines: readonly string[]) => {
  const at = lines.findLastIndex((line) => line.trim() === "Rewind");
  return at >= 0 && !boxBelow(lines, at) ? at : -1;
};

/** The list, or the note that there is nothing to go back to. */
export const rewindOpen = (screen: string): boolean => rewindList(screen) !== null || nothingToRewind(screen);

export function nothingToRewind(screen: string): boolean {
  const lines = linesOf(screen);
  const from = header(lines);
  return from >= 0 && lines.slice(from).some((line) => /nothing to rewind to yet/i.test(line));
}

export function rewindList(screen: string): RewindList | null {
  const lines = linesOf(screen);
  const from = header(lines);
  const end = lines.findIndex((line, at) => at > from && /enter to continue/i.test(line));
  if (from < 0 || end < 0) return null;
  const rows = lines
    .slice(from + 1, end)
    .map((line) => line.trim())
    .filter((line) => !SCROLLED.test(line) && !line.startsWith("Restore the code"));

  // Each message has its changes in the line below it, and a gap before the next one. Older lists have no gaps: there
  // the changes are told by their words, which a message may have as well.
  const groups = rows
    .join("\n")
    .split(/\n{2,}/)
    .map((group) => group.split("\n").filter((row) => !isBlank(row)));
  const spaced = groups.length > 1 && groups.every((group) => group.length <= 2);
  const messages = spaced
    ? groups.flatMap((group) => group.slice(0, 1))
    : groups.flat().filter((row) => !CHANGES.test(row));
  if (messages.length === 0) return null;
  const entries = messages.map((row) => {
    const text = row.replace(/^❯\s*/, "");
    return { text, current: text === "(current)" };
  });
  return { entries, highlighted: messages.findIndex((row) => row.startsWith("❯")) };
}
