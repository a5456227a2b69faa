/** What can happen: a name for each thing, and what is told of it. */
type Happenings<Told> = { [Name in keyof Told]: (...args: never[]) => void };

/** Tells any number of listeners what happened, in the order they came; one that fails costs only itself. */
export interface News<Told extends Happenings<Told>> {
  on<Name extends keyof Told>(name: Name, listener: Told[Name]): () => void;
  tell<Name extends keyof Told>(name: Name, ...args: Parameters<Told[Name]>): void;
}

export function createNews<Told extends Happenings<Told>>(): News<Told> {
  const listeners: { [Name in keyof Told]?: Set<Told[Name]> } = {};
  return {
    on(name, listener) {
      const those = listeners[name] ?? new Set();
      // Wrapped, so that one function heard twice is two listeners.
      const own = ((...args) => listener(...args)) as typeof listener;
      listeners[name] = those.add(own);
      return () => void those.delete(own);
    },
    tell(name, ...args) {
      for (const listener of [...(listeners[name] ?? [])]) {
        const failed = (error: unknown) => console.error(`${String(name)}:`, error);
        try {
          // One that works on must not end the app either.
          const going = listener(...args) as unknown;
          if (going instanceof Promise) going.catch(failed);
        } catch (error) {
          failed(error);
        }
      }
    },
  };
}
