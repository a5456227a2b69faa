import { useDeferredValue, useState } from "react";

export interface Search {
  /** Undefined while the search bar is closed. */
  query: string | undefined;
  /** What the rows are searched for; empty without a search. */
  searched: string;
  /** Changes when the field is asked for again. */
  tick: number;
  set(query: string | undefined): void;
  open(query: string): void;
}

export function useSearch(): Search {
  const [query, set] = useState<string>();
  const [tick, setTick] = useState(0);
  // To search a long conversation all of it is drawn: the letters typed meanwhile don't wait for that.
  const searched = useDeferredValue(query)?.trim() ?? "";
  const open = (text: string) => {
    set(text);
    setTick((before) => before + 1);
  };
  return { query, searched, tick, set, open };
}
