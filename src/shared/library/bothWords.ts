// A sentence that two windows changed at the same moment.

/** Has the words of both; undefined where they changed the same ones: no mixture of those says what either meant. */
export function bothWords(before: string, mine: string, theirs: string): string | undefined {
  if (mine === before || mine === theirs) return theirs;
  if (theirs === before) return mine;
  const old = wordsOf(before);
  const [first, second] = [changeOf(old, wordsOf(mine)), changeOf(old, wordsOf(theirs))].sort(
    (a, b) => a.from - b.from,
  );
  if (first!.to >= second!.from) return undefined;
  const untouched = old.slice(first!.to, second!.from);
  return [...old.slice(0, first!.from), ...first!.words, ...untouched, ...second!.words, ...old.slice(second!.to)].join(
    "",
  );
}

/** With the spaces between them. */
const wordsOf = (text: string): string[] => text.match(/\s+|\S+/g) ?? [];

interface Change {
  from: number;
  to: number;
  /** What stands there now. */
  words: string[];
}

function changeOf(before: readonly string[], after: readonly string[]): Change {
  const most = Math.min(before.length, after.length);
  let start = 0;
  while (start < most && before[start] === after[start]) start++;
  let end = 0;
  while (end < most - start && before.at(-1 - end) === after.at(-1 - end)) end++;
  return { from: start, to: before.length - end, words: after.slice(start, after.length - end) };
}
