// Going back to an earlier message: /rewind opens a list of them, which names each by its first line.
import { goesAlong, type UserItem } from "../../../../shared/chat";
import type { RewindList, RewindTarget, ScreenIo } from "../../provider";
import { claudeKeys, DOWN, ENTER, ESC, UP } from "../keys";
import { clearBox } from "./box";
import { boxText, inputReady, typedText } from "./input";
import { anyMenu } from "./menus";
import { press, SLOW_MS, until } from "./press";
import { nothingToRewind, rewindList, rewindOpen } from "./rewindList";
import { letters } from "./screenShapes";

const COMMAND = "/rewind";

/** Opens the list of earlier messages; a sentence that says what went wrong, or null. */
export async function openRewindList(io: ScreenIo): Promise<string | null> {
  if (!(await until(io, inputReady, 3_000)) || !(await clearBox(io))) {
    return "Claude is not showing its message box yet (it may still be settling after being stopped). Try again in a moment.";
  }
  io.write(claudeKeys.paste(COMMAND));
  const typed = await until(io, (screen) => typedText(screen).trim() === COMMAND, SLOW_MS);
  // The first Enter may only pick the command from the suggestions.
  if (typed) await press(io, (await io.bound()).submit, (screen) => typedText(screen).trim() === COMMAND, rewindOpen);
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

const HEAD_CHARS = 40;
/** The list leaves out what looks like the program's own markup. */
const MARKUP = /<([a-z][\w-]*)(?:\s[^>]*)?>[\s\S]*?<\/\1>\n?/g;

/** Whether the list may show that message so: its first line, with "…" where more follows. */
function shows(entry: string, message: string): boolean {
  const text = message.replace(MARKUP, "").trim() || message.trim();
  const [first = "", ...more] = text.split("\n");
  if (entry === text) return true;
  const head = letters(entry.replace(/…$/, ""));
  if (entry.endsWith("…")) return letters(first).startsWith(head) && (more.length > 0 || letters(first) !== head);
  // An older list cuts long ones without a sign.
  return head === letters(text) || (entry.length >= HEAD_CHARS && letters(text).startsWith(head));
}

/** The messages that the running program can go back to, as far as the transcript tells. */
function listed({ items, startedAt }: RewindTarget): UserItem[] {
  // A conversation that was taken up again begins with its last summary.
  const from = items.findLastIndex((item) => item.kind === "note" && item.event === "compact" && item.at < startedAt);
  // A message that was stopped before anything came of it went back into the box.
  const spoken = items.filter((item) => item.kind !== "queue" && !goesAlong(item));
  const last = spoken.findLast((item) => item.kind !== "user" || item.at < startedAt);
  const to = last ? items.indexOf(last) : -1;
  return items.slice(from + 1, to + 1).filter((item) => item.kind === "user");
}

const placeOf = (list: RewindList | null) => (list && list.highlighted >= 0 ? list.above + list.highlighted : -1);

/** Moves the cursor there, counted from the list's top: neighbours can look the same. */
async function moveTo(io: ScreenIo, place: number): Promise<boolean> {
  for (;;) {
    const list = rewindList(io.screen());
    const now = placeOf(list);
    if (!list || now < 0 || now === place) return now === place;
    // No more at once than is in view, or a list that closes meanwhile leaves the rest to the input box.
    const steps = Math.min(Math.abs(place - now), list.entries.length);
    io.write((place < now ? UP : DOWN).repeat(steps));
    const goal = place < now ? now - steps : now + steps;
    // Pressed again, what a slow program has yet to take would lead past it. It takes them all at once.
    if (!(await until(io, (screen) => placeOf(rewindList(screen)) !== now, SLOW_MS))) return false;
    await until(io, (screen) => placeOf(rewindList(screen)) === goal, 1_000);
  }
}

/**
 * Where the message stands in the list, counted from its top; -1 when it isn't there, or when it can't be told from
 * others that look the same: those have to be as many as in the transcript.
 */
async function findPlace(io: ScreenIo, target: RewindTarget): Promise<number> {
  const userItems = target.items.filter((item) => item.kind === "user");
  const wanted = userItems.find(({ id }) => id === target.id);
  if (!wanted) return -1;
  const seen: string[] = [];
  for (;;) {
    const list = rewindList(io.screen());
    if (!list) return -1;
    list.entries.forEach(({ text, current }, at) => {
      if (!current) seen[list.above + at] = text;
    });
    const found = seen.flatMap((text, place) => (shows(text, wanted.text) ? [{ text, place }] : []));
    const alike = (messages: UserItem[]) =>
      messages.filter(({ text }) => found.some((entry) => shows(entry.text, text)));
    if (found.length === 1 && alike(userItems).length === 1) return found[0]!.place;
    if (list.above === 0) {
      const messages = alike(listed(target));
      const entries = seen.flatMap((text, place) => (messages.some((one) => shows(text, one.text)) ? [place] : []));
      const same =
        entries.length === messages.length && messages.every(({ text }, at) => shows(seen[entries[at]!]!, text));
      return (same ? entries[messages.indexOf(wanted)] : undefined) ?? -1;
    }
    if (!(await moveTo(io, list.above - 1))) return -1;
  }
}

/** Chooses that message in the open list. */
export async function driveRewind(io: ScreenIo, target: RewindTarget): Promise<boolean> {
  const place = await findPlace(io, target);
  if (place < 0 || !(await moveTo(io, place))) return false;
  return press(
    io,
    ENTER,
    (screen) => placeOf(rewindList(screen)) === place,
    (screen) => !rewindList(screen),
    // Below all messages stands where the conversation is now.
    { away: DOWN, back: () => moveTo(io, place) },
  );
}
