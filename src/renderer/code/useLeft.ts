import { type Dispatch, type SetStateAction, useLayoutEffect, useState } from "react";

const left = new Map<string, unknown>();

/** State that outlives its view: who comes back to it, as from a question in the chat, finds it as it was left. */
export function useLeft<T>(name: string, first: T, wanted?: T): [T, Dispatch<SetStateAction<T>>] {
  const [value, setValue] = useState<T>(() => wanted ?? (left.has(name) ? (left.get(name) as T) : first));
  useLayoutEffect(() => {
    left.set(name, value);
  }, [name, value]);
  return [value, setValue];
}
