/** Puts things together by a key. A group that holds the same ones as before stays the same list. */
export function grouped<T>(
  things: readonly T[],
  keyOf: (thing: T) => string | undefined,
  before: ReadonlyMap<string, readonly T[]> = new Map(),
): ReadonlyMap<string, readonly T[]> {
  const lists = new Map<string, T[]>();
  for (const thing of things) {
    const key = keyOf(thing);
    if (key === undefined) continue;
    const list = lists.get(key);
    if (list) list.push(thing);
    else lists.set(key, [thing]);
  }
  const same = (list: readonly T[], old: readonly T[] = []) =>
    list.length === old.length && list.every((thing, at) => thing === old[at]);
  return new Map([...lists].map(([key, list]) => [key, same(list, before.get(key)) ? before.get(key)! : list]));
}
