/** How long a value is kept after it was last asked for. */
const IDLE_MS = 5 * 60_000;

/** Keeps what `make` gave for a file as long as a view goes on asking for it. */
export function keptWhileAsked<T>(make: (key: string) => T, idleMs = IDLE_MS): (key: string) => T {
  const held = new Map<string, { value: T; end: NodeJS.Timeout }>();
  return (key) => {
    const known = held.get(key);
    clearTimeout(known?.end);
    const value = known ? known.value : make(key);
    held.set(key, { value, end: setTimeout(() => held.delete(key), idleMs).unref() });
    return value;
  };
}
