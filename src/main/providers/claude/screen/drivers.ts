// What is done on Claude Code's screen by keys: the screen is read before and after every one of them.
import type { ScreenIo } from "../../provider";
import { answerMenu } from "../../shared/answerMenu";
import { claudeKeys, DOWN, ENTER, ESC, SHIFT_TAB, UP } from "../keys";
import { boxText, inputReady, readMode, typedText } from "./input";
import { anyMenu, planMenu } from "./menus";
import { press, until } from "./press";
import { nothingToRewind, rewindList, rewindOpen } from "./rewindList";

const MAX_LINES = 200;

/** Empties the input box; false when something stays in it. */
async function clearBox(io: ScreenIo): Promise<boolean> {
  for (let lines = 0; lines < MAX_LINES; lines++) {
    const text = typedText(io.screen());
    if (!text) return inputReady(io.screen());
    io.write(claudeKeys.clearInput);
    if (!(await until(io, (screen) => typedText(screen) !== text, 500))) return false;
  }
  return false;
}

const COMMAND = "/rewind";

/** Opens the list of earlier messages; a sentence that says what went wrong, or null. */
export async function openRewindList(io: ScreenIo): Promise<string | null> {
  if (!(await until(io, inputReady, 3_000)) || !(await clearBox(io))) {
    return "Claude is not showing its message box yet (it may still be settling after being stopped). Try again in a moment.";
  }
  io.write(COMMAND);
  const typed = await until(io, (screen) => typedText(screen).trim() === COMMAND, 2_000);
  // The first Enter may only pick the command from the suggestions.
  if (typed) await press(io, ENTER, (screen) => typedText(screen).trim() === COMMAND, rewindOpen);
  const screen = io.screen();
  if (nothingToRewind(screen)) {
    io.write(ESC);
    return "There is nothing to rewind to yet. Claude can only go back to a message sent before this one, and it has none saved for this conversation.";
  }
  if (rewindList(screen)) return null;
  if (anyMenu(screen)) return "Another menu is open in Claude. Close it first.";
  if (boxText(screen).includes(COMMAND)) {
    return "Claude left /rewind in its message box without running it. Try /rewind in the Terminal tab.";
  }
  return "Claude did not open the rewind list. Try /rewind in the Terminal tab.";
}

const MAX_MOVES = 80;
const HEAD_CHARS = 40;
const oneLine = (text: string) => text.replace(/\s+/g, " ").trim();

/** The list shows a message by its first line, with "…" where more follows. */
function isMessage(entry: string, target: string): boolean {
  const text = oneLine(entry);
  const [first = ""] = target.trim().split("\n");
  if (text === oneLine(target)) return true;
  const head = text.replace(/…$/, "");
  if (head !== text) return oneLine(first).startsWith(head.trimEnd());
  // An older list cuts long ones without a sign.
  return head.length >= HEAD_CHARS && oneLine(target).startsWith(head);
}

/** Chooses that message in the rewind list, one step at a time: the list scrolls. */
export async function driveRewind(io: ScreenIo, target: string): Promise<boolean> {
  for (let moves = 0; moves <= MAX_MOVES; moves++) {
    const list = rewindList(io.screen());
    const now = list?.entries[list.highlighted];
    if (!list || !now) return false;
    const matches = list.entries.flatMap((entry, at) => (!entry.current && isMessage(entry.text, target) ? [at] : []));
    if (matches.includes(list.highlighted)) {
      const same = (screen: string) => JSON.stringify(rewindList(screen)) === JSON.stringify(list);
      return press(io, ENTER, same, (screen) => !rewindList(screen));
    }
    const [found] = matches.toReversed();
    if (found === undefined && list.highlighted === 0) return false;
    const before = JSON.stringify(list);
    io.write(found === undefined || found < list.highlighted ? UP : DOWN);
    await until(io, (screen) => JSON.stringify(rewindList(screen)) !== before, 1_000);
  }
  return false;
}

const MAX_PRESSES = 8;
const MODE_MS = 350;

export async function setMode(io: ScreenIo, mode: string): Promise<boolean> {
  const before = readMode(io.screen());
  let left = false;
  for (let presses = 0; presses <= MAX_PRESSES; presses++) {
    const now = readMode(io.screen());
    if (now === mode) return true;
    // All round without it: the agent stays in the mode it had.
    if (!now || presses === MAX_PRESSES || (left && now === before)) return false;
    left ||= now !== before;
    io.write(SHIFT_TAB);
    await until(io, (screen) => readMode(screen) !== now, MODE_MS * 2);
  }
  return false;
}

/** This option takes the words while it is highlighted, before Enter. */
const TAKES_WORDS = /^tell claude what to change/i;
const squeeze = (text: string) => text.replace(/\s+/g, "");

/** Answers the plan; what the person wants changed goes along with the option that asks for it. */
export async function answerPlan(io: ScreenIo, want: number, words: string): Promise<boolean> {
  const option = planMenu(io.screen())?.options[want];
  if (option === undefined) return false;
  if (/^yes\b/i.test(option) || !words) return answerMenu(io, planMenu, want);

  if (!TAKES_WORDS.test(option)) {
    if (!(await answerMenu(io, planMenu, want)) || !(await until(io, inputReady, 4_000))) return false;
    io.write(claudeKeys.paste(words));
    await io.sleep(claudeKeys.submitDelayMs);
    io.write(ENTER);
    return true;
  }
  for (let moves = 0; planMenu(io.screen())?.highlighted !== want; moves++) {
    const now = planMenu(io.screen());
    if (!now || moves > now.options.length) return false;
    io.write(now.highlighted < want ? DOWN : UP);
    await until(io, (screen) => planMenu(screen)?.highlighted !== now.highlighted, 1_000);
  }
  io.write(claudeKeys.paste(words));
  const typed = squeeze(words);
  const stands = (screen: string) => {
    const menu = planMenu(screen);
    const shown = squeeze(menu?.options[want] ?? "");
    return menu?.highlighted === want && (shown.includes(typed) || shown.startsWith("[Pastedtext"));
  };
  if (!(await until(io, stands, 3_000))) return false;
  return press(io, ENTER, stands, (screen) => planMenu(screen) === null);
}
