// The part of the project that a set of files belongs to, by the names of their folders.

const NO_FEATURE = /(?:^|\/)(?:docs?|dist|out|node_modules)\//;
/**
 * Takes a test suffix together with the extension: "billingPlan.test.ts" leaves "billingPlan".
 */
const EXT = /(?:\.(?:test|spec|e2e|pilot))?\.[^.]+$/;

/** Words that name no feature. */
const GLUE: ReadonlySet<string> = new Set([
  ...["src", "main", "renderer", "shared", "panel", "panels", "components", "component", "test", "tests", "e2e"],
  ...["pilot", "docs", "doc", "scripts", "index", "app", "types", "type", "styles", "style", "api", "utils", "util"],
  ...["lib", "common", "format", "public", "assets", "config", "package", "readme", "gitignore", "claude", "agy"],
  ...["view", "modal", "pane"],
  ...["electron", "preload", "node", "modules", "tsconfig", "vite", "vitest", "playwright", "eslint", "prettier"],
]);

/**
 * "boards" gives "board", while "class" and "bus" stay. The result needn't be a real word, as it
 * serves only for comparing and counting.
 */
const singular = (word: string): string => (word.length > 3 && /[^s]s$/.test(word) ? word.slice(0, -1) : word);

/**
 * Capitals mark where words meet, so the split before them has to come ahead of the lowercasing:
 * "LibraryReach" gives "library" and "reach". Words of one or two characters are dropped.
 */
const wordsOf = (segment: string): string[] =>
  segment
    .replace(EXT, "")
    .replace(/(\p{Ll}|\p{N})(?=\p{Lu})/gu, "$1 ")
    .toLowerCase()
    .split(/[^\p{L}\p{M}\p{N}]+/u)
    .filter((word) => word.length > 2);

const isGlue = (word: string): boolean => GLUE.has(word) || GLUE.has(singular(word));

/** A path's feature: the word to count by, and the one to show. */
function featureOf(path: string): { key: string; word: string } | undefined {
  if (NO_FEATURE.test(path)) return undefined;
  const folders = path.split("/");
  const file = folders.pop()!;
  const firsts = folders.map((folder) => wordsOf(folder)[0]);
  // The outermost folder whose first word isn't glue wins. Only when there is none are the words
  // of the file name tried, all of them: "src/main/billingPlan.ts" gives "billing".
  const word =
    firsts.find((first) => first !== undefined && !isGlue(first)) ?? wordsOf(file).find((each) => !isGlue(each));
  return word === undefined ? undefined : { key: singular(word), word };
}

/** The area that most of the files point to. */
export function areaOfFiles(paths: readonly string[]): string | undefined {
  const features = new Map<string, string[]>();
  for (const path of paths) {
    const feature = featureOf(path);
    // Repeats are kept: the length of the list is the number of files, and its words are counted
    // again for the spelling.
    if (feature) features.set(feature.key, [...(features.get(feature.key) ?? []), feature.word]);
  }
  // Equal counts are settled by the key, so the order of the paths doesn't matter.
  const [best] = [...features].sort(
    ([one, words], [other, others]) => others.length - words.length || (one < other ? -1 : 1),
  );
  if (!best) return undefined;
  const [, words] = best;
  const seen = (word: string) => words.filter((each) => each === word).length;
  // The commonest spelling is shown, and the longer one on a tie: "board" and "boards" once each
  // give "Boards".
  const [name] = [...new Set(words)].sort((one, other) => seen(other) - seen(one) || other.length - one.length);
  return name!.charAt(0).toUpperCase() + name!.slice(1);
}
