import type { ScreenIo } from "../../provider";
import type { Screen } from "../../screen";

const LOOK_MS = 100;
/** A menu that has just come up lets Enter and the space key fall through for about a second. */
export const DEAF_MS = 1_200;
const PRESSES = 4;
/** How long a program on a busy machine may take for a key. */
export const SLOW_MS = 15_000;

/** Waits until the condition holds for the screen; false when it doesn't within the limit. */
export async function until(io: ScreenIo, holds: (screen: Screen) => boolean, limitMs: number): Promise<boolean> {
  for (let waited = 0; !holds(io.screen()); waited += LOOK_MS) {
    if (waited >= limitMs) return false;
    await io.sleep(LOOK_MS);
  }
  return true;
}

/** The way off a row of a list, and back to it. */
export interface Way {
  away: string;
  back(): Promise<boolean>;
}

/**
 * Presses a key while the screen `belongs` to it, until the screen is `done`. A key without effect may have fallen
 * through, or a slow program has yet to take it: then a second one would answer the next question. So an arrow follows
 * the key, and moves the list's cursor only if the key has fallen through.
 */
export async function press(
  io: ScreenIo,
  key: string,
  belongs: (screen: Screen) => boolean,
  done: (screen: Screen) => boolean,
  way?: Way,
): Promise<boolean> {
  for (let presses = 0; presses < PRESSES && belongs(io.screen()); presses++) {
    io.write(key);
    if (await until(io, done, DEAF_MS)) return true;
    if (!way || !belongs(io.screen())) continue;
    io.write(way.away);
    if (!(await until(io, (screen) => !belongs(screen), SLOW_MS))) return false;
    if (!done(io.screen())) {
      if (!(await way.back())) return false;
      continue;
    }
    // The arrow comes as late as the key did.
    await io.sleep(DEAF_MS + LOOK_MS);
    return true;
  }
  return until(io, done, DEAF_MS);
}
