// Which of some entries a short text speaks of, judged by the words they share: rare ones count for more.

export interface Matchable {
  id: string;
  name: string;
  description: string;
  /** When it applies; without it, the description is read. */
  when: string;
}

const STOP = new Set(
  `the and for with that this from into when then than are was were has have any all use using used can will should would
  could your you its not but out about over how what why who which where while also more some such only each per via new
  old make get want need just like please help do does did our one two now here there their them they these those been
  being onto upon very much many`.split(/\s+/),
);

/** Less than that is an accident. */
const LEAST_SCORE = 0.9;
const LEAST_HITS = 2;

/** The words of a text that say something, each without its ending. Letters of every script make words. */
function wordsOf(text: string): Set<string> {
  const found = text.toLowerCase().match(/[\p{L}\p{M}\p{N}]+/gu) ?? [];
  const telling = found.filter((word) => word.length > 2 && !STOP.has(word));
  return new Set(telling.map((word) => word.replace(/(?:ing|ed|es|s)$/, "")));
}

interface Words {
  name: ReadonlySet<string>;
  /** Those that aren't in the name. */
  others: ReadonlySet<string>;
}

const known = new WeakMap<Matchable, Words>();

/** An entry's words, worked out once. */
function entryWords(entry: Matchable): Words {
  const learnt = known.get(entry);
  if (learnt) return learnt;
  const name = wordsOf(`${entry.id.replaceAll("-", " ")} ${entry.name}`);
  const sentence = wordsOf(entry.when.trim() ? entry.when : entry.description);
  const words = { name, others: new Set([...sentence].filter((word) => !name.has(word))) };
  known.set(entry, words);
  return words;
}

/** Compares entries with a text, one at a time: for thousands of them that takes its while. */
export function matcher<Entry extends Matchable>(text: string) {
  const asked = wordsOf(text);
  const holders = new Map<string, number>();
  const shared: { entry: Entry; name: string[]; others: string[] }[] = [];
  let count = 0;
  return {
    add(entry: Entry): void {
      count += 1;
      if (asked.size === 0) return;
      // The text may be a long log: it is the entry's few words that are looked for in it.
      const words = entryWords(entry);
      const [name, others] = [inBoth(words.name, asked), inBoth(words.others, asked)];
      for (const word of name) holders.set(word, (holders.get(word) ?? 0) + 1);
      for (const word of others) holders.set(word, (holders.get(word) ?? 0) + 1);
      if (name.length + others.length >= LEAST_HITS) shared.push({ entry, name, others });
    },
    /** The best `most` matches, the best first. */
    best(most: number): (Entry & { score: number })[] {
      const weightOf = (word: string) => Math.log(1 + count / holders.get(word)!) / Math.log(1 + count);
      const sum = (words: readonly string[]) => words.reduce((total, word) => total + weightOf(word), 0);
      return shared
        .map(({ entry, name, others }) => ({ ...entry, score: 2 * sum(name) + sum(others) }))
        .filter(({ score }) => score >= LEAST_SCORE)
        .sort((a, b) => b.score - a.score)
        .slice(0, most);
    },
  };
}

function inBoth(words: ReadonlySet<string>, asked: ReadonlySet<string>): string[] {
  const found: string[] = [];
  for (const word of words) if (asked.has(word)) found.push(word);
  return found;
}

/** The best `most` matches, the best first. */
export function matchItems<Entry extends Matchable>(
  text: string,
  entries: readonly Entry[],
  most = 3,
): (Entry & { score: number })[] {
  const { add, best } = matcher<Entry>(text);
  for (const entry of entries) add(entry);
  return best(most);
}
