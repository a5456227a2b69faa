import type { ScreenIo } from "../../provider";
import type { Screen } from "../../screen";

const LOOK_MS = 100;
/** A menu that has just come up lets Enter and the space key fall through for about a second. */
const DEAF_MS = 1_200;
const PRESSES = 4;

/** Looks at the screen until it holds; false when it doesn't within the limit. */
export async function until(io: ScreenIo, holds: (screen: Screen) => boolean, limitMs: number): Promise<boolean> {
  for (let waited = 0; !holds(io.screen()); waited += LOOK_MS) {
    if (waited >= limitMs) return false;
    await io.sleep(LOOK_MS);
  }
  return true;
}

/** Presses a key where it belongs, and again as long as it belongs there still, until it did what it should. */
export async function press(
  io: ScreenIo,
  key: string,
  belongs: (screen: Screen) => boolean,
  done: (screen: Screen) => boolean,
): Promise<boolean> {
  for (let presses = 0; presses < PRESSES && belongs(io.screen()); presses++) {
    io.write(key);
    if (await until(io, done, DEAF_MS)) return true;
  }
  return until(io, done, DEAF_MS);
}
