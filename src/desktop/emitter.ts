/*
 * Hands typed events to their listeners, in the order they were added.
 */
import type { Off } from "./types";

export interface Emitter<Events extends { [Name in keyof Events]: unknown[] }> {
  on<Name extends keyof Events>(event: Name, listener: (...args: Events[Name]) => void): Off;
  emit<Name extends keyof Events>(event: Name, ...args: Events[Name]): void;
}

export function createEmitter<Events extends { [Name in keyof Events]: unknown[] }>(): Emitter<Events> {
  const all = new Map<keyof Events, Set<(...args: never[]) => void>>();
  return {
    on(event, listener) {
      // A wrapper for each call of `on`: the same function added twice runs twice, and each `Off`
      // removes just its own.
      const own = (...args: never[]) => listener(...(args as unknown as Events[typeof event]));
      const listeners = all.get(event) ?? new Set();
      all.set(event, listeners.add(own));
      return () => void listeners.delete(own);
    },
    emit(event, ...args) {
      // Goes through a copy, so listeners added or removed meanwhile count from the next event.
      for (const listener of [...(all.get(event) ?? [])]) listener(...(args as unknown as never[]));
    },
  };
}
