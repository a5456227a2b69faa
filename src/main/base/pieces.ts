// Long work in the main process, a piece at a time.
import { setImmediate as nextTurn } from "node:timers/promises";
import { inTurn } from "../../shared/inTurn";

/** Nobody notices a pause as short as that. */
const PIECE_MS = 5;

const next = inTurn();
/** However many such works go on, everything else gets its turn after each piece of any of them. */
const myTurn = () => next(() => nextTurn());

/** Does something with many things, one after the other. */
export async function inPieces<T>(things: Iterable<T>, work: (thing: T) => void): Promise<void> {
  let until = 0;
  for (const thing of things) {
    if (performance.now() >= until) {
      await myTurn();
      until = performance.now() + PIECE_MS;
    }
    work(thing);
  }
}

/**
 * A queue of jobs, each done at once unless those before it took a piece of this turn already: however many come together,
 * everything else gets its turn between them. One that fails tells who asked for it.
 */
export function inShortTurns(): <T>(job: () => T) => Promise<T> {
  const jobs: (() => void)[] = [];
  let until = 0;
  const work = () => {
    while (jobs.length && performance.now() < until) jobs.shift()?.();
  };
  const begin = () => {
    until = performance.now() + PIECE_MS;
    setImmediate(() => {
      until = 0;
      if (jobs.length) begin();
    });
    work();
  };
  return (job) =>
    new Promise((resolve, reject) => {
      jobs.push(() => {
        try {
          resolve(job());
        } catch (error) {
          reject(error);
        }
      });
      if (until) work();
      else begin();
    });
}
