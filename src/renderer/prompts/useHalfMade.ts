import { useEffect, useState } from "react";

/** By what stands for the open prompt. */
const begun = new WeakMap<object, { about: string; made: unknown }>();

const listeners = new Set<() => void>();
/** Tells whenever something was begun, goes on, or is taken. */
export function onHalfMade(listener: () => void): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}
function set(sheet: object, made: { about: string; made: unknown } | undefined): void {
  if (made) begun.set(sheet, made);
  else begun.delete(sheet);
  for (const listener of listeners) listener();
}

/** What was begun there, whichever words it answers. */
export const halfMade = (sheet: object | undefined): unknown => sheet && begun.get(sheet)?.made;

/** The same, which is over now. Its prompt is answered with it, or gone; `putBack` undoes that. */
export function takeHalfMade(sheet: object | undefined): { made: unknown; putBack(): void } {
  const taken = sheet && begun.get(sheet);
  if (taken) set(sheet, undefined);
  return { made: taken?.made, putBack: () => taken && set(sheet, taken) };
}

type OnSent = (sheet: object, sending: Promise<unknown>) => void;
const sentListeners = new Set<OnSent>();
/** Tells of an answer that is on its way to the program, while its words are still to be had. */
export function onAnswerSent(listener: OnSent): void {
  sentListeners.add(listener);
}

/** What was begun there goes out with an answer. */
export function sendHalfMade(sheet: object | undefined, sending: Promise<unknown>): { putBack(): void } {
  if (sheet) for (const listener of sentListeners) listener(sheet, sending);
  return takeHalfMade(sheet);
}

/**
 * What the person began to answer. It lasts as long as the program's prompt, not only as long as its view: another
 * prompt may push itself in front. `about` is what it answers; for anything else it begins with `blank`.
 */
export function useHalfMade<T>(sheet: object | undefined, about: string, blank: T): [T, (made: T) => void] {
  const [made, setMade] = useState<T>(() => {
    const before = sheet && begun.get(sheet);
    return before?.about === about ? (before.made as T) : blank;
  });
  // The same prompt may stand in its tile, too.
  useEffect(() => {
    if (!sheet) return;
    return onHalfMade(() => {
      const now = begun.get(sheet);
      if (now?.about === about) setMade(now.made as T);
    });
  }, [sheet, about]);
  const change = (next: T) => {
    if (sheet) set(sheet, { about, made: next });
    setMade(next);
  };
  return [made, change];
}
