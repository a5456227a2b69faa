import { startClock, whileShown } from "./clock";

interface How {
  /** Without it a failure changes nothing. */
  fail?(error: unknown): void;
  /** Asks again so often while the window shows. */
  everyMs?: number;
}

/**
 * Asks for what a view shows, for an effect of that view: it gives what ends it. An answer that comes later is about
 * something else, and nobody gets it.
 */
export function lookUp<T>(ask: () => Promise<T>, take: (answer: T) => void, { fail, everyMs }: How = {}): () => void {
  let over = false;
  const look = () =>
    void ask().then(
      (answer) => over || take(answer),
      (error) => over || fail?.(error),
    );
  look();
  const stop = everyMs ? startClock(look, whileShown, everyMs) : undefined;
  return () => {
    over = true;
    stop?.();
  };
}
