import { startClock, whileShown } from "./clock";
import { oneAtATime } from "./oneAtATime";
import { together } from "./together";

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

/** The same for what changes: asks again whenever one of the `news` calls, one question at a time. */
export function lookOn<T>(
  ask: () => Promise<T>,
  take: (answer: T) => void,
  ...news: ((again: () => void) => () => void)[]
): () => void {
  let over = false;
  const look = oneAtATime(async () => {
    const answer = await ask().catch(() => undefined);
    if (answer !== undefined && !over) take(answer);
  });
  void look();
  const stop = together(...news.map((hear) => hear(() => void look())));
  return () => {
    over = true;
    stop();
  };
}
