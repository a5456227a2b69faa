const numbers = (version: string) => (/^v?(\d+)\.(\d+)\.(\d+)/.exec(version) ?? []).slice(1).map(Number);

/** Above zero when the first is the newer one, by its first three numbers; undefined when one isn't a version. */
function compare(one: string, other: string): number | undefined {
  const [a, b] = [numbers(one), numbers(other)];
  if (!a.length || !b.length) return undefined;
  return a.map((each, i) => each - b[i]!).find((difference) => difference !== 0) ?? 0;
}

/** The person knew an older version. */
export const justUpdated = (seen: string, running: string): boolean => (compare(running, seen) ?? 0) > 0;

/** Nothing was known yet, or the person went back to an older one: there is no news to tell. */
export const learnsVersion = (seen: string, running: string): boolean =>
  running !== "" && (compare(running, seen) ?? -1) < 0;
