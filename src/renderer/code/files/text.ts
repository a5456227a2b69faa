// A file's text between the disk and the editor, which knows one kind of line end and no byte-order mark.

const BOM = "\uFEFF";
const ENDS = /\r\n|\r|\n/g;
/** How far ahead a line is looked for that both texts have. */
const REACH = 120;

const markOf = (text: string) => (text.startsWith(BOM) ? BOM : "");

export function toEditor(text: string): string {
  const bare = text.slice(markOf(text).length);
  return bare.includes("\r") ? bare.replace(ENDS, "\n") : bare;
}

/** What was not text in UTF-8 would be lost by saving it. */
export const isDamaged = (text: string) => text.includes("\uFFFD");

/** An archive, a film or the like, of which an editor would show pages of signs. */
export const isNoText = (text: string) => isDamaged(text) && text.includes("\0");

/** What to put into the old text, and where, to get the new one; the lines before and behind it are alike. */
export function differingLines(old: string, text: string): { from: number; to: number; insert: string } {
  const most = Math.min(old.length, text.length);
  let start = 0;
  while (start < most && old[start] === text[start]) start++;
  const from = old.slice(0, start).lastIndexOf("\n") + 1;
  let end = 0;
  while (end < most - from && old.at(-1 - end) === text.at(-1 - end)) end++;
  const rest = old.indexOf("\n", old.length - end);
  const to = rest < 0 ? old.length : rest;
  return { from, to, insert: text.slice(from, text.length - (old.length - to)) };
}

/** The edited text as it goes to disk: a line that stayed keeps its end, a new one takes its neighbour's. */
export function toDisk(before: string, edited: string): string {
  const text = before.slice(markOf(before).length);
  const ends = text.match(ENDS) ?? [];
  const [usual = "\n"] = ends;
  if (ends.every((end) => end === usual)) return markOf(before) + edited.replaceAll("\n", usual);
  return markOf(before) + withOldEnds(text.split(ENDS), ends, edited.split("\n"));
}

function withOldEnds(old: readonly string[], ends: readonly string[], lines: readonly string[]): string {
  let text = "";
  let end = ends[0]!;
  const take = (at: number) => {
    text += lines[at];
    if (at < lines.length - 1) text += end;
  };
  for (let i = 0, at = 0; at < lines.length; ) {
    if (old[i] === lines[at]) {
      end = ends[i++] ?? end;
      take(at++);
      continue;
    }
    const [gone, fresh] = changedLines(old, i, lines, at);
    i += gone;
    for (const stop = at + fresh; at < stop; at++) take(at);
  }
  return text;
}

/** How many old lines went and how many new ones came until both texts go on alike. */
function changedLines(old: readonly string[], i: number, lines: readonly string[], at: number): [number, number] {
  for (let reach = 1; reach < REACH; reach++)
    for (let gone = 0; gone <= reach; gone++) {
      const line = old[i + gone];
      if (line && line === lines[at + reach - gone]) return [gone, reach - gone];
    }
  return [1, 1];
}
