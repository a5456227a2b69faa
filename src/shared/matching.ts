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

/** The best `most` matches, the best first. */
export function matchItems<Entry extends Matchable>(
  text: string,
  entries: readonly Entry[],
  most = 3,
): (Entry & { score: number })[] {
  const asked = wordsOf(text);
  if (asked.size === 0) return [];
  const known = entries.map((entry) => ({
    entry,
    name: wordsOf(`${entry.id.replaceAll("-", " ")} ${entry.name}`),
    sentence: wordsOf(entry.when.trim() ? entry.when : entry.description),
  }));
  const weights = new Map(
    [...asked].map((word) => {
      const holders = known.filter(({ name, sentence }) => name.has(word) || sentence.has(word)).length;
      return [word, Math.log(1 + known.length / holders) / Math.log(1 + known.length)];
    }),
  );
  const scored = known.map(({ entry, name, sentence }) => {
    let score = 0;
    let hits = 0;
    for (const [word, weight] of weights) {
      if (!name.has(word) && !sentence.has(word)) continue;
      score += name.has(word) ? 2 * weight : weight;
      hits++;
    }
    return { ...entry, score, hits };
  });
  return scored
    .filter(({ score, hits }) => score >= LEAST_SCORE && hits >= LEAST_HITS)
    .sort((a, b) => b.score - a.score)
    .slice(0, most)
    .map(({ hits, ...match }) => match as unknown as Entry & { score: number });
}
