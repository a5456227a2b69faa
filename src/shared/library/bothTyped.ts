// A sentence that two windows changed at the same moment.

/** Has the letters that either of them added, and none that either took away. */
export function bothTyped(before: string, mine: string, theirs: string): string {
  if (mine === before || mine === theirs) return theirs;
  if (theirs === before) return mine;
  const [one, other] = [changesOf(before, theirs), changesOf(before, mine)];
  let text = "";
  for (let at = 0; at <= before.length; at++) {
    const [added, also] = [one.added.get(at) ?? "", other.added.get(at) ?? ""];
    text += added === also ? added : added + also;
    if (one.kept.has(at) && other.kept.has(at)) text += before[at];
  }
  return text;
}

interface Changes {
  /** The places of the letters that are still there. */
  kept: Set<number>;
  /** What stands before a place now. */
  added: Map<number, string>;
}

/** Longer stretches count as written anew: comparing them letter by letter takes too long. */
const MOST = 1_000_000;

function changesOf(before: string, after: string): Changes {
  const most = Math.min(before.length, after.length);
  let start = 0;
  while (start < most && before[start] === after[start]) start++;
  let end = 0;
  while (end < most - start && before.at(-1 - end) === after.at(-1 - end)) end++;
  const [old, now] = [before.slice(start, before.length - end), after.slice(start, after.length - end)];

  // How many letters in a row, with gaps, the rests of both from a place on have in common.
  const width = now.length + 1;
  const common = old.length * now.length > MOST ? undefined : new Uint32Array((old.length + 1) * width);
  for (let i = old.length - 1; common && i >= 0; i--) {
    for (let j = now.length - 1; j >= 0; j--) {
      const [below, right] = [common[(i + 1) * width + j]!, common[i * width + j + 1]!];
      common[i * width + j] = old[i] === now[j] ? common[(i + 1) * width + j + 1]! + 1 : Math.max(below, right);
    }
  }

  const kept = new Set(Array.from(before, (_, at) => at).filter((at) => at < start || at >= before.length - end));
  const added = new Map<number, string>();
  let [i, j] = [0, 0];
  while (i < old.length || j < now.length) {
    if (common && i < old.length && old[i] === now[j]) {
      kept.add(start + i++);
      j++;
    } else if (
      j < now.length &&
      (i === old.length || !common || common[i * width + j + 1]! >= common[(i + 1) * width + j]!)
    ) {
      added.set(start + i, (added.get(start + i) ?? "") + now[j++]);
    } else i++;
  }
  return { kept, added };
}
