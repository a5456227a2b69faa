// The program's list of earlier messages to go back to.
import type { RewindList } from "../../provider";
import type { Screen } from "../../screen";
import { boxBelow, isBlank, linesOf, SCROLLED } from "./screenShapes";

/** Lines under a message that tell what its turn changed. */
const CHANGES = /^No code changes$|^\d+ files? changed|^[+-]\d|changes?$/;

/** Its title. A message can be that word as well, but nothing is said about the list below it. */
function header(lines: readonly string[]): number {
  const titles = lines.flatMap((line, at) => (line.trim() === "Rewind" ? [at] : []));
  const below = (title: number) => lines.slice(title + 1).find((line) => !isBlank(line)) ?? "";
  const at = titles.findLast((title) => /^ *(?:Restore the|Nothing to)/.test(below(title))) ?? titles.at(-1) ?? -1;
  return at >= 0 && !boxBelow(lines, at) ? at : -1;
}

/** The list, or what is asked and done once a message in it was chosen. */
export const inRewind = (screen: Screen): boolean => header(linesOf(screen)) >= 0;

/** The list, or the note that there is nothing to go back to. */
export const rewindOpen = (screen: Screen): boolean => rewindList(screen) !== null || nothingToRewind(screen);

/** It goes back, or sums up: that takes a while, and there is nothing to answer. */
export function rewinding(screen: Screen): boolean {
  const lines = linesOf(screen);
  const from = header(lines);
  return from >= 0 && lines.slice(from).some((line) => /^\s*\S (?:Restoring|Summarizing)…/.test(line));
}

export function nothingToRewind(screen: Screen): boolean {
  const lines = linesOf(screen);
  const from = header(lines);
  return from >= 0 && lines.slice(from).some((line) => /nothing to rewind to yet/i.test(line));
}

export function rewindList(screen: Screen): RewindList | null {
  const lines = linesOf(screen);
  const from = header(lines);
  const end = lines.findLastIndex((line) => /enter to (?:continue|restore)/i.test(line));
  if (from < 0 || end < from) return null;
  // What it is for takes two lines in a narrow terminal.
  const about = lines.findIndex((line, at) => at > from && /^ *Restore the (?:code|conversation)/.test(line));
  const notice = about < 0 ? from : lines.findIndex((line, at) => at >= about && /before…$/.test(line));
  const drawn = lines.slice(Math.max(about, notice) + 1, end).map((line) => line.trim());
  const above = Number(drawn.find((line) => /^↑ \d+ more$/.test(line))?.match(/\d+/)?.[0] ?? 0);
  const rows = drawn.filter((line) => !SCROLLED.test(line));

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
  return { entries, above, highlighted: messages.findIndex((row) => row.startsWith("❯")) };
}
