// Types messages into the input box of an agent's program. Nothing else does.

import { setTimeout as pause } from "node:timers/promises";
import { unspaced } from "../../../shared/words";
import { onTheClock, steadyNow } from "../../base/clock";
import type { AgentProvider, ScreenIo } from "../../providers/provider";
import type { Screen } from "../../providers/screen";
import type { RunningAgent } from "../crew/roster";
import type { Interrupt, Stint } from "../program/stint";
import { isTaken, outcomeOfEnter } from "./afterEnter";
import { conversationHas, unansweredMessages } from "./inConversation";
import { allInProgram, findEntered, type GiveBack, leftInInputBox } from "./said";

/**
 * "typed": the message was submitted. "menu": a menu shows, and gets no text. "later": nothing may be typed for a moment.
 * "stopped": the person stopped the message. A stint that has ended rejects with `ProgramGone`.
 */
export type TypingResult = "typed" | "menu" | "later" | "stopped";

/**
 * What came of a letter from the mailbox. Only "typed" was sent. "busy": the agent was never free. "restarted": another
 * stint of its program had begun. "gone": its program doesn't run. "over": it wasn't true any more.
 */
export type Delivery = "typed" | "busy" | "restarted" | "gone" | "over";

export interface OutgoingMessage {
  /** The message's id in the agent's journal. */
  readonly id: string;
  /** The id of the kept message there that this one says again. */
  readonly repeats?: string;
  text: string;
  /**
   * Only messages that the person sends now have this: they may close a side question, and replace a draft in the
   * terminal, which comes here.
   */
  keepDraft?: (draft: string) => void;
  giveBack?: GiveBack;
  /** The person stopped the message before it was submitted. */
  isStopped?: boolean;
}

const LOOK_MS = 50;
const SOON_MS = 10;
/** How long a program may hang, above all when it starts, before it shows what was pasted. */
const WAKES_MS = 10_000;
const LET_GO_MS = 1_500;
/** How long the program may take to finish drawing a screen. */
const DRAWING_MS = 300;
const MAX_ENTERS = 3;
/** The person may go on typing in the terminal for this long: a letter would land between their words. */
const TYPING_MS = 1_500;
/** How long the program may take to put an interrupted prompt back into its box. */
const INTERRUPT_SETTLE_MS = 400;
/** Enter right behind Esc is another key to a program. */
const ESC_TO_ENTER_MS = 100;
/** A stopped program puts the prompt back with the next screen that it draws. */
const PUT_BACK_MS = 100;
/** How late a busy program may put it back. */
const COMES_BACK_MS = 4_000;
/** If the program draws nothing for so long after an interrupt, there was nothing to stop. */
const NO_OUTPUT_MS = 3_000;
/** How long a side question may take to close before Esc is pressed again: one too many would stop the turn. */
const SIDE_QUESTION_CLOSES_MS = 2_000;
/** How long a side question may take to open. */
const SIDE_QUESTION_OPENS_MS = 3_000;

/** Types a message if the input box is free. The screen is read once the keyboard is ours, right before the first key. */
export function tryType(agent: RunningAgent, provider: AgentProvider, message: OutgoingMessage): Promise<TypingResult> {
  const { stint } = agent;
  const { screen: ui, keys } = provider;
  const isPersons = message.keepDraft !== undefined;
  return stint.keyboard.take(async (io) => {
    const free = (): TypingResult => {
      const held = whyNotFree(io, ui);
      return held === "later" && ui.inputReady(io.screen()) ? "typed" : held;
    };
    // A program that may do more than the person allowed gets no message.
    if (stint.mode.due) return "later";
    if (stint.interrupt && !hasInterruptSettled(stint, stint.interrupt, { screen: ui, keys })) return "later";
    if (stint.interrupt && (await isPromptStillComing(agent, stint.interrupt, provider))) return "later";
    if (isPersons && closeSideQuestion(stint, io, { screen: ui, keys })) return "later";
    stint.sideQuestion.inTheWay = !isPersons && ui.btwOverlay(io.screen()) !== null;
    if (stint.sideQuestion.inTheWay || (!isPersons && steadyNow() - stint.typedAt < TYPING_MS)) return "later";
    if (!(await ui.toMainBox(io)) || (await leaveRewindList(stint, io, { screen: ui, keys }))) return "later";
    const before = free();
    if (before !== "typed") return before;
    if (!isPersons && stint.mayHoldDraft && (await ui.readBox(io))) return "later";
    const keepDraft = (draft: string) => {
      // If the draft says the same, this message replaces it.
      if (unspaced(draft) !== unspaced(message.text)) message.keepDraft?.(draft);
    };
    if (!(await emptyInputBox(stint, io, { screen: ui, keys }, keepDraft))) return "later";
    const now = free();
    if (now !== "typed") return now;

    if (stint.interrupt) stint.interrupt.done = true;
    stint.interrupt = undefined;
    stint.mayHoldDraft = false;
    // A side question that shows from now on is another one.
    stint.sideQuestion.closedAt = 0;
    const { id, text, giveBack } = message;
    stint.journal.tell({ fate: "typed", id, text, giveBack });
    io.write(keys.paste(text));
    // Goes on as soon as the text shows; one that the box shows otherwise gets the whole time.
    const isInBox = () => ui.holdsText(io.screen(), text);
    for (let waited = 0; waited < keys.submitDelayMs && !isInBox(); waited += SOON_MS) await io.sleep(SOON_MS);
    await untilReadyForEnter(stint, io, ui);
    const { submit: enterKey } = await io.bound();
    const settled = await settledBeforeEnter(agent, io, provider, message);
    const typed = settled ?? (await enterTypedText(agent, io, provider, message, enterKey));
    stint.journal.tell({ fate: typed === "typed" ? "taken" : "missed", id });
    return typed;
  });
}

/** Presses Esc on the side question; false when none is open. */
export function closeSideQuestion(stint: Stint, io: ScreenIo, { screen: ui, keys }: ProgramUi): boolean {
  const { sideQuestion } = stint;
  if (!ui.btwOverlay(io.screen())) return false;
  // One that hangs comes to the first key later: the second would stop its turn.
  const hangs = ui.looksWorking(io.screen()) && stint.lastOutput <= sideQuestion.closedAt;
  if (!hangs && steadyNow() - sideQuestion.closedAt > SIDE_QUESTION_CLOSES_MS) {
    sideQuestion.closedAt = steadyNow();
    io.write(keys.cancel);
  }
  return true;
}

/**
 * Two Escs after the end of a turn open the program's rewind list, which has no card and would keep out all messages.
 * Leaves that list; false when it wasn't the app that opened it.
 */
export async function leaveRewindList(stint: Stint, io: ScreenIo, { screen: ui, keys }: ProgramUi): Promise<boolean> {
  const { interrupt, rewind, typedAt, submittedAt } = stint;
  const isOpen = () => ui.inRewind(io.screen());
  if (!interrupt || interrupt.at < Math.max(typedAt, submittedAt) || rewind || !isOpen()) return false;
  io.write(keys.cancel);
  for (let waited = 0; isOpen() && waited < SIDE_QUESTION_CLOSES_MS; waited += LOOK_MS) await io.sleep(LOOK_MS);
  return true;
}

/** Why nothing can be typed. A side question is no menu: it is closed at the next attempt. */
const whyNotFree = (io: ScreenIo, ui: ProgramUi["screen"]): TypingResult =>
  ui.anyMenu(io.screen()) && !ui.btwOverlay(io.screen()) ? "menu" : "later";

/**
 * While the program draws its screen anew, above all in another size, neither its input box nor a menu shows: a prompt
 * that stood there may still be open.
 */
export const isHalfDrawn = (screen: Screen, ui: ProgramUi["screen"]): boolean =>
  !ui.inputReady(screen) && !ui.anyMenu(screen);

export const isSideQuestion = (text: string): boolean => /^\/btw\s/i.test(text);

const firstLetters = (text: string) => unspaced(text).slice(0, 30);

/** An Enter right behind the typed text would become a part of it, and so would the next text: waits until that shows. */
async function untilReadyForEnter(stint: Stint, io: ScreenIo, ui: ProgramUi["screen"]): Promise<void> {
  const isHidden = () => !ui.typedText(io.screen()) && !ui.anyMenu(io.screen());
  for (let waited = 0; isHidden() && waited < WAKES_MS; waited += LOOK_MS) await io.sleep(LOOK_MS);
  // A stop that came meanwhile gives nothing back: the box holds this text now.
  for (; stint.interrupt; stint.interrupt = undefined) {
    while (steadyNow() - stint.interrupt.at < ESC_TO_ENTER_MS) await io.sleep(SOON_MS);
    stint.interrupt.done = true;
  }
}

/** What became of the typed text without an Enter; nothing when it needs one. */
async function settledBeforeEnter(
  { stint, record }: RunningAgent,
  io: ScreenIo,
  provider: AgentProvider,
  { id, text, isStopped }: OutgoingMessage,
): Promise<TypingResult | undefined> {
  const { screen: ui } = provider;
  // Enter would answer a prompt that came up meanwhile. Some texts only change how the box looks.
  const shown = ui.typedText(io.screen());
  if (!ui.holdsText(io.screen(), text) && !ui.inputReady(io.screen())) return whyNotFree(io, ui);
  if (text.startsWith("!") && ui.saysShellMark(io.screen())) return "later";
  if (isStopped) {
    // The next message would be typed behind it.
    await ui.clearBox(io);
    return "stopped";
  }
  // The Enter of an earlier attempt may have worked after all: a busy program has come to it by now.
  const before = findEntered(stint.journal.said, id);
  if (before && !shown) return "later";
  if (!before || !(await isTaken(stint, record, provider, before))) return undefined;
  await ui.clearBox(io);
  return "typed";
}

/** Presses Enter until the program has the typed text. One that stays in the input box is cleared at the next attempt. */
async function enterTypedText(
  { stint, record }: RunningAgent,
  io: ScreenIo,
  provider: AgentProvider,
  { id, text, repeats }: OutgoingMessage,
  enterKey: string,
): Promise<TypingResult> {
  const { screen: ui, transcript } = provider;
  const { journal } = stint;
  const shown = ui.typedText(io.screen());
  const { sessionId } = record;
  const enter = { sessionId, bytes: transcript.length(record), wasIdle: !ui.looksWorking(io.screen()) };
  stint.submittedAt = steadyNow();
  // Kept before the key is pressed: the app may be killed right behind it.
  journal.tell({ fate: "entered", id, repeats, enter: { ...enter, at: stint.submittedAt } });
  io.write(enterKey);
  const entered = findEntered(journal.said, id)!;
  // The first Enter may only have picked a suggested command. A stopped or refused text comes back by itself.
  const isInBox = () =>
    shown !== "" &&
    !stint.ended &&
    !stint.interrupt &&
    firstLetters(ui.typedText(stint.screen())).startsWith(firstLetters(shown));
  for (let enters = 1; ; enters++) {
    // The next one at the keyboard, or the program's end, should find a box without this text.
    for (let waited = 0; waited < LET_GO_MS; waited += LOOK_MS) {
      for (let drawing = 0; !stint.ended && isHalfDrawn(stint.screen(), ui) && drawing < DRAWING_MS; drawing += SOON_MS)
        await pause(SOON_MS);
      if (!isInBox()) {
        if (isSideQuestion(text)) await untilSideQuestionOpens(stint, ui);
        const became = await outcomeOfEnter(stint, record, provider, entered, isInBox);
        if (became === "taken") return "typed";
        // A text that stood under a menu gets its Enter once the menu has gone.
        if (became !== "stands") return became === "menu" ? became : "later";
      }
      await pause(LOOK_MS);
    }
    // A program that is about to end gets no second Enter: the message might be carried out twice.
    if (stint.stopping) return "typed";
    // The program has reported the message, and the same text that still shows is another one.
    const reportedAt = findEntered(journal.said, id)?.reportedAt;
    if (reportedAt && stint.lastOutput > reportedAt) return "typed";
    if (enters === MAX_ENTERS) return "later";
    io.write(enterKey);
  }
}

/** Waits for it: side questions that are asked meanwhile would open one by one, over the next message. */
async function untilSideQuestionOpens(stint: Stint, ui: ProgramUi["screen"]): Promise<void> {
  const opens = () => !stint.ended && !ui.btwOverlay(stint.screen());
  for (let waited = 0; opens() && waited < SIDE_QUESTION_OPENS_MS; waited += LOOK_MS) await pause(LOOK_MS);
}

type ProgramUi = Pick<AgentProvider, "screen" | "keys">;

/**
 * Empties the program's input box: the next message would be sent glued to its text. A prompt that an interrupt or a
 * rewind put there goes to the person's message box first, and their own draft to `keepDraft`.
 */
export async function emptyInputBox(
  stint: Stint,
  io: ScreenIo,
  provider: ProgramUi,
  keepDraft?: OutgoingMessage["keepDraft"],
): Promise<boolean> {
  const { rewind, interrupt, journal } = stint;
  const known = [...journal.said.map(({ text }) => text), ...stint.pasted];
  const draft = () => provider.screen.draftText(io.screen(), known);
  const leftover = leftInInputBox(journal.said);
  if (leftover !== undefined && provider.screen.holdsText(io.screen(), leftover)) return provider.screen.clearBox(io);
  if (rewind && provider.screen.holdsText(io.screen(), rewind.message.text)) {
    stint.rewind = undefined;
    const { message, at, giveBack } = rewind;
    journal.tell({ fate: "stopped", texts: [message.text], at, item: message.id });
    giveBack([message.text], "rewind");
  } else if (interrupt?.onPromptBack && (await provider.screen.readBox(io))) {
    const { onPromptBack } = interrupt;
    interrupt.onPromptBack = undefined;
    const length = unspaced(provider.screen.typedText(io.screen())).length;
    const holds = (text: string) => unspaced(text).length >= length && provider.screen.holdsText(io.screen(), text);
    await onPromptBack({ shown: draft(), holds });
  } else if (keepDraft && stint.mayHoldDraft) {
    // Before the box is cleared: that may take several attempts, and a later one finds only a part of the draft.
    if (await provider.screen.readBox(io)) keepDraft(draft());
    stint.mayHoldDraft = false;
  }
  return provider.screen.clearBox(io);
}

/** The interrupt has stopped the turn, and the program had the time to put the prompt back into its box. */
export function hasInterruptSettled(stint: Stint, interrupt: Interrupt, provider: ProgramUi): boolean {
  const now = steadyNow();
  if (!interrupt.done && !tookInterrupt(stint, interrupt, provider)) return false;
  interrupt.tookAt ??= now;
  return now - interrupt.at >= INTERRUPT_SETTLE_MS && now - interrupt.tookAt >= PUT_BACK_MS;
}

/**
 * Whether the program is yet to put the stopped prompt back, as it does with all messages that had no answer: it would
 * stand before a text that is typed meanwhile.
 */
async function isPromptStillComing(
  { stint, record }: RunningAgent,
  { at, before, onPromptBack }: Interrupt,
  { screen: ui, transcript }: AgentProvider,
): Promise<boolean> {
  const now = stint.screen();
  if (!onPromptBack || !ui.looksWorking(before) || ui.looksWorking(now) || ui.typedText(now)) return false;
  if (steadyNow() - at > COMES_BACK_MS) return false;
  const items = await transcript.readAll(record);
  const last = allInProgram(stint.journal.said).at(-1);
  // The conversation names a shell command only once that has run.
  const done = items.filter(({ kind }) => kind === "shell");
  const isRunning = last?.text.startsWith("!") && !conversationHas(done, last.text, onTheClock(last.enter.at));
  return isRunning || unansweredMessages(items).length > 0;
}

/** The interrupt has stopped the turn, or found none. */
export function tookInterrupt(stint: Stint, { at, before }: Interrupt, { screen: ui, keys }: ProgramUi): boolean {
  const now = stint.screen();
  // A busy program may not have come to the interrupt yet, nor to the Enter before it. One at rest draws nothing for it.
  const { submittedAt, lastOutput } = stint;
  const isHung = lastOutput <= submittedAt;
  const rested = !isHung && ui.inputReady(before) && !ui.looksWorking(before) && at - submittedAt >= NO_OUTPUT_MS;
  if (!rested && lastOutput <= at && steadyNow() - at < NO_OUTPUT_MS) return false;
  return keys.interrupted(before, now) || !ui.looksWorking(now);
}
