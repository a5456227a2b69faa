import type { MenuState, ScreenIo } from "../provider";
import type { Screen } from "../screen";

/** An arrow key that doesn't show by then may be lost. Each time it is waited for longer: a slow program may still take it. */
const MOVE_MS = 300;
const MOVE_TRIES = 6;
const CONFIRM_MS = 5_000;
/** A program that starts draws its first menu twice: the cursor jumps back to where it was. */
const STEADY_MS = 400;
const LOOK_MS = 50;
/** Beside the way there: for keys that get lost. */
const SPARE_STEPS = 6;
const UP = "\x1b[A";
const DOWN = "\x1b[B";
const ENTER = "\r";

/**
 * Moves to an option and presses Enter, or another key, one for each look at the screen: it never falls on an option that
 * wasn't seen highlighted. True once the menu is gone, or another one has taken its place after that.
 */
export async function answerMenu(
  io: ScreenIo,
  detect: (screen: Screen) => MenuState | null,
  want: number,
  key = ENTER,
): Promise<boolean> {
  let name: string | undefined;
  let confirmed = false;
  let patience = MOVE_MS;
  const look = (): MenuState | null => {
    const menu = detect(io.screen());
    name ??= menu?.key;
    return menu && menu.key === name ? menu : null;
  };
  const at = () => look()?.highlighted;
  /** Whether the cursor stands still for so long. */
  const stays = async (ms: number): Promise<boolean> => {
    const before = at();
    for (let waited = 0; waited < ms && at() === before; waited += LOOK_MS) await io.sleep(LOOK_MS);
    return at() === before;
  };
  /** Goes one option on; false when no arrow moves the cursor. */
  const move = async (arrow: string): Promise<boolean> => {
    const before = at();
    let waited = 0;
    let apart = 0;
    for (let tries = 0; tries < MOVE_TRIES; tries++) {
      io.write(arrow);
      for (const end = waited + patience; waited < end && at() === before; waited += LOOK_MS) await io.sleep(LOOK_MS);
      if (at() !== before) break;
      apart = patience;
      patience *= 2;
    }
    if (at() === before) return false;
    if (!apart) return true;
    // None was lost, perhaps: the others come as far apart as they were pressed. From now on one is enough.
    while (!(await stays(apart + 2 * LOOK_MS)));
    patience = 2 * waited;
    return true;
  };
  const way = Math.abs(want - (at() ?? want));
  for (let step = 0; step < way + SPARE_STEPS; step++) {
    const menu = look();
    // Another menu that came by itself wasn't answered.
    if (!menu) return confirmed || !detect(io.screen());
    if (menu.highlighted !== want) {
      if (!(await move(menu.highlighted < want ? DOWN : UP))) return false;
      continue;
    }
    if (!(await stays(STEADY_MS))) continue;
    confirmed = true;
    io.write(key);
    // Gone for two looks: between two pictures of the same menu the screen may be empty.
    for (let waited = 0, gone = 0; waited < CONFIRM_MS && gone < 2; waited += LOOK_MS) {
      await io.sleep(LOOK_MS);
      gone = look() ? 0 : gone + 1;
    }
  }
  return !look() && (confirmed || !detect(io.screen()));
}
