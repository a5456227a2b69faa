// What is done on Claude Code's screen by keys: the screen is read before and after every one of them.
import { unspaced } from "../../../../shared/words";
import type { ScreenIo } from "../../provider";
import type { Screen } from "../../screen";
import { answerMenu } from "../../shared/answerMenu";
import { claudeKeys, DOWN, ENTER, UP } from "../keys";
import { inputReady, readMode } from "./input";
import { planMenu } from "./menus";
import { press, SLOW_MS, until } from "./press";

const MAX_PRESSES = 8;
/** One that isn't to be had for this login may change nothing. */
const MODE_MS = 5_000;
const DRAWN_MS = 1_000;

export async function setMode(io: ScreenIo, mode: string): Promise<boolean> {
  // While the program draws itself anew there may be no footer.
  await until(io, (screen) => readMode(screen) !== null, DRAWN_MS);
  const before = readMode(io.screen());
  const { nextMode } = await io.bound();
  let hasLeft = false;
  for (let presses = 0; presses <= MAX_PRESSES; presses++) {
    const now = readMode(io.screen());
    if (now === mode) return true;
    // All round without it: the agent stays in the mode it had.
    if (!now || presses === MAX_PRESSES || (hasLeft && now === before)) return false;
    hasLeft ||= now !== before;
    io.write(nextMode);
    // Pressed again, what a slow program has yet to take would lead past the mode that was asked for.
    if (!(await until(io, (screen) => ![now, null].includes(readMode(screen)), MODE_MS))) return false;
  }
  return false;
}

/** This option takes the words while it is highlighted, before Enter. */
const TAKES_WORDS = /^tell claude what to change/i;

/** Answers the plan; what the person wants changed goes along with the option that asks for it. */
export async function answerPlan(io: ScreenIo, want: number, words: string): Promise<boolean> {
  const option = planMenu(io.screen())?.options[want];
  if (option === undefined) return false;
  if (/^yes\b/i.test(option) || !words) return answerMenu(io, planMenu, want);

  if (!TAKES_WORDS.test(option)) {
    if (!(await answerMenu(io, planMenu, want)) || !(await until(io, inputReady, 4_000))) return false;
    io.write(claudeKeys.paste(words));
    await io.sleep(claudeKeys.submitDelayMs);
    io.write((await io.bound()).submit);
    return true;
  }
  for (let moves = 0; planMenu(io.screen())?.highlighted !== want; moves++) {
    const now = planMenu(io.screen());
    if (!now || moves > now.options.length) return false;
    io.write(now.highlighted < want ? DOWN : UP);
    await until(io, (screen) => planMenu(screen)?.highlighted !== now.highlighted, SLOW_MS);
  }
  io.write(claudeKeys.paste(words));
  const typed = unspaced(words);
  const stands = (screen: Screen) => {
    const menu = planMenu(screen);
    const shown = unspaced(menu?.options[want] ?? "");
    return menu?.highlighted === want && (shown.includes(typed) || shown.startsWith("[Pastedtext"));
  };
  if (!(await until(io, stands, 3_000))) return false;
  return press(io, ENTER, stands, (screen) => planMenu(screen) === null);
}
