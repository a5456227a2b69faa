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
