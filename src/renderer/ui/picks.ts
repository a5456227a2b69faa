// Picking several rows of a list, to do the same with all of them.
import { useCallback, useRef, useState } from "react";

type Ids = ReadonlySet<string>;

/** What is picked once a row was clicked with Shift held: all that is drawn from the last one clicked to this one, too. */
export function pickRange(drawn: readonly string[], anchor: string | undefined, clicked: string, picked: Ids): Ids {
  const [from, to] = [anchor === undefined ? -1 : drawn.indexOf(anchor), drawn.indexOf(clicked)];
  const range = from < 0 || to < 0 ? [clicked] : drawn.slice(Math.min(from, to), Math.max(from, to) + 1);
  return new Set([...picked, ...range]);
}

/** Picks a whole list, or lets it go when all of it is picked. */
export function pickList(list: readonly string[], picked: Ids): Ids {
  const all = list.length > 0 && list.every((id) => picked.has(id));
  return all ? new Set([...picked].filter((id) => !list.includes(id))) : new Set([...picked, ...list]);
}

/** What a pick box needs. */
export interface Pick {
  name: string;
  picked: boolean;
  /** `range` picks everything since the last pick, too. */
  onPick(range: boolean): void;
}

/** The picks of a window; `drawn` are the rows' ids in the order in which they stand. */
export function usePicks(drawn: readonly string[]) {
  const [picked, setPicked] = useState<Ids>(new Set());
  const anchor = useRef<string>(undefined);
  const latest = useRef(drawn);
  latest.current = drawn;

  /** Stays the same function, so that a row needn't be drawn again for it. */
  const pick = useCallback((id: string, range: boolean) => {
    const from = anchor.current;
    anchor.current = id;
    setPicked((before) => {
      if (range) return pickRange(latest.current, from, id, before);
      return new Set(before.has(id) ? [...before].filter((one) => one !== id) : [...before, id]);
    });
  }, []);
  return {
    picked,
    pick,
    /** For the row with this id, which its box calls by its name. */
    of: (id: string, name: string): Pick => ({ name, picked: picked.has(id), onPick: (range) => pick(id, range) }),
    pickList: (list: readonly string[]) => setPicked(pickList(list, picked)),
    /** Picks these and lets all others go. */
    only: (list: readonly string[]) => setPicked(new Set(list)),
    clear: () => setPicked(new Set()),
  };
}
