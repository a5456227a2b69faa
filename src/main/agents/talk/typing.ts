// How a text gets into an agent's input box, and nowhere else.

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
 * "typed": it was submitted. "menu": a menu shows, and the text stays out of it. "later": nothing may be typed now, for a
 * moment. "stopped": the person didn't want it said any more. A stint that has ended rejects with `ProgramGone`.
 */
export type TypingResult = "typed" | "menu" | "later" | "stopped";

/**
 * What came of a mail. Only "typed" was sent: "busy" found no free moment, "restarted" met another stint of the program
 * than the one it was meant for, "gone" none at all.
 */
export type Delivery = "typed" | "busy" | "restarted" | "gone";

export interface OutgoingMessage {
  /** Its name in the agent's journal. */
  readonly id: string;
  text: string;
  /**
   * Only of what the person says now: it may close their side question, and take the place of a draft in the terminal.
   * That draft comes here.
   */
  keepDraft?: (draft: string) => void;
  /** Where it goes when nobody can say what became of it. */
  giveBack?: GiveBack;
  /** The person doesn't want it said any more. */
  isStopped?: boolean;
}

const LOOK_MS = 50;
const SOON_MS = 10;
/** A busy program may take its time to show what was pasted. */
const SHOW_MS = 1_000;
/** How long a program may hang with a text before it that must not stay there. */
const WAKES_MS = 10_000;
const LET_GO_MS = 1_500;
/** How long it may take to draw a screen that it has begun. */
const DRAWING_MS = 300;
const MAX_ENTERS = 3;
/** Whoever has just typed in the terminal may go on: a mail would land between their letters. */
const TYPING_MS = 1_500;
/** How long the program may take to put an interrupted prompt back into its box. */
const INTERRUPT_SETTLE_MS = 400;
/** Enter right behind Esc is another key to a program. */
const ESC_TO_ENTER_MS = 100;
/** A stopped program puts the prompt back with the next picture that it draws. */
const PUT_BACK_MS = 100;
/** How late it may be for that. */
const COMES_BACK_MS = 4_000;
/** An interrupt of which the program shows nothing for so long had nothing to stop. */
const NO_OUTPUT_MS = 3_000;
/** How long a side question may take to close before Esc is pressed again: one too many would stop the turn. */
const SIDE_QUESTION_CLOSES_MS = 2_000;
/** How long it may take to open. */
const SIDE_QUESTION_OPENS_MS = 3_000;

/** Types a text when the input box is free for it; all is looked at in the agent's queue, right before the first key. */
export function tryType(agent: RunningAgent, provider: AgentProvider, message: OutgoingMessage): Promise<TypingResult> {
  const { stint } = agent;
  const { screen: ui, keys } = provider;
  const isPersons = message.keepDraft !== undefined;
  return stint.keyboard.take(async (io) => {
    const free = (): TypingResult => {
      const held = whyNotFree(io, ui);
      return held === "later" && ui.inputReady(io.screen()) ? "typed" : held;
    };
    // Nothing is said to a program that may do more than the person allowed.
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
      // Else the same is said now.
      if (unspaced(draft) !== unspaced(message.text)) message.keepDraft?.(draft);
    };
    if (!(await emptyInputBox(stint, io, { screen: ui, keys }, keepDraft))) return "later";
    const now = free();
    if (now !== "typed") return now;

    if (stint.interrupt) stint.interrupt.done = true;
    stint.interrupt = undefined;
    stint.mayHoldDraft = false;
    // The box is free: a side question that shows from now on is another one.
    stint.sideQuestion.closedAt = 0;
    const { id, text, giveBack } = message;
    stint.journal.tell({ fate: "typed", id, text, giveBack });
    io.write(keys.paste(text));
    // As soon as it stands there; some texts look otherwise in the box, and get the whole time.
    const stands = () => ui.holdsText(io.screen(), text);
    for (let waited = 0; waited < keys.submitDelayMs && !stands(); waited += SOON_MS) await io.sleep(SOON_MS);
    const typed = await submit(agent, io, provider, message);
    stint.journal.tell({ fate: typed === "typed" ? "taken" : "missed", id });
    return typed;
  });
}

/** Esc for the side question; false when none is open. */
export function closeSideQuestion({ sideQuestion }: Stint, io: ScreenIo, { screen: ui, keys }: ProgramUi): boolean {
  if (!ui.btwOverlay(io.screen())) return false;
  if (steadyNow() - sideQuestion.closedAt > SIDE_QUESTION_CLOSES_MS) {
    sideQuestion.closedAt = steadyNow();
    io.write(keys.cancel);
  }
  return true;
}

/**
 * Two Escs for a turn that was over already open the program's list of earlier messages, which has no card and would keep
 * out whatever is said. Leaves it; false when none of the app's own Escs opened one.
 */
export async function leaveRewindList(stint: Stint, io: ScreenIo, { screen: ui, keys }: ProgramUi): Promise<boolean> {
  const { interrupt, rewind, typedAt, submittedAt } = stint;
  const isOpen = () => ui.inRewind(io.screen());
  if (!interrupt || interrupt.at < Math.max(typedAt, submittedAt) || rewind || !isOpen()) return false;
  io.write(keys.cancel);
  for (let waited = 0; isOpen() && waited < SIDE_QUESTION_CLOSES_MS; waited += LOOK_MS) await io.sleep(LOOK_MS);
  return true;
}

/** A side question opens a moment after its Enter, and is closed the next time. */
const whyNotFree = (io: ScreenIo, ui: ProgramUi["screen"]): TypingResult =>
  ui.anyMenu(io.screen()) && !ui.btwOverlay(io.screen()) ? "menu" : "later";

/**
 * Between two pictures of a program's, above all when its terminal gets another size, there is neither its box nor the menu
 * that takes its place: a prompt that stood there may stand there still.
 */
export const isHalfDrawn = (screen: Screen, ui: ProgramUi["screen"]): boolean =>
  !ui.inputReady(screen) && !ui.anyMenu(screen);

/** It asks a side question. */
export const isSideQuestion = (text: string): boolean => /^\/btw\s/i.test(text);

const firstLetters = (text: string) => unspaced(text).slice(0, 30);

/** Enter, as long as the text stands in the box. What stays there is cleared the next time. */
async function submit(
  { stint, record }: RunningAgent,
  io: ScreenIo,
  provider: AgentProvider,
  message: OutgoingMessage,
): Promise<TypingResult> {
  const { id, text } = message;
  const { screen: ui, transcript } = provider;
  const { journal } = stint;
  const read = () => ui.typedText(io.screen());
  const shows = async (limitMs: number) => {
    for (let waited = 0; !read() && waited < limitMs && !ui.anyMenu(io.screen()); waited += LOOK_MS) {
      await io.sleep(LOOK_MS);
    }
  };
  await shows(SHOW_MS);
  // A stop that came since the text stands there gives nothing back: what is in the box now is this text.
  for (; stint.interrupt; stint.interrupt = undefined) {
    while (steadyNow() - stint.interrupt.at < ESC_TO_ENTER_MS) await io.sleep(SOON_MS);
    stint.interrupt.done = true;
  }
  const { submit: submitKey } = await io.bound();
  // A prompt may have come up since: Enter would answer it. Some texts give the box another look, and are no prompt.
  const held = read();
  if (!ui.holdsText(io.screen(), text) && !ui.inputReady(io.screen())) return whyNotFree(io, ui);
  if (text.startsWith("!") && ui.saysShellMark(io.screen())) return "later";
  if (message.isStopped) {
    // It would stand before what is said next.
    await shows(WAKES_MS);
    await ui.clearBox(io);
    return "stopped";
  }
  // The Enter of an attempt before this one may have done it after all: a busy program has come to it by now.
  const before = findEntered(journal.said, id);
  if (before && !held) return "later";
  if (before && (await isTaken(stint, record, provider, before))) {
    await ui.clearBox(io);
    return "typed";
  }
  const { sessionId } = record;
  const enter = { sessionId, bytes: transcript.length(record), wasIdle: !ui.looksWorking(io.screen()) };
  io.write(submitKey);
  stint.submittedAt = steadyNow();
  journal.tell({ fate: "entered", id, enter: { ...enter, at: stint.submittedAt } });
  const entered = findEntered(journal.said, id)!;
  // The first Enter may only have picked a command from the suggestions. Stopped or refused, the text comes back by itself.
  const stands = () =>
    held !== "" &&
    !stint.ended &&
    !stint.interrupt &&
    firstLetters(ui.typedText(stint.screen())).startsWith(firstLetters(held));
  for (let enters = 1; ; enters++) {
    // Whoever comes next, the program's end too, should find a box that has let go of this text.
    for (let waited = 0; waited < LET_GO_MS; waited += LOOK_MS) {
      for (let drawing = 0; !stint.ended && isHalfDrawn(stint.screen(), ui) && drawing < DRAWING_MS; drawing += SOON_MS)
        await pause(SOON_MS);
      if (!stands()) {
        if (isSideQuestion(text)) await untilSideQuestionOpens(stint, ui);
        const became = await outcomeOfEnter(stint, record, provider, entered, stands);
        if (became === "taken") return "typed";
        // What stood under a menu that has gone gets its Enter after all.
        if (became !== "stands") return became === "menu" ? became : "later";
      }
      await pause(LOOK_MS);
    }
    // Once the program is told to end, nothing is said again: it might be done twice.
    if (stint.stopping) return "typed";
    // It was taken up, and what has been drawn since shows it all the same.
    const heardAt = findEntered(journal.said, id)?.heardAt;
    if (heardAt && stint.lastOutput > heardAt) return "typed";
    if (enters === MAX_ENTERS) return "later";
    io.write(submitKey);
  }
}

/** It opens a moment after its Enter. Others asked by then would open one after the other, over what is said next. */
async function untilSideQuestionOpens(stint: Stint, ui: ProgramUi["screen"]): Promise<void> {
  const opens = () => !stint.ended && !ui.btwOverlay(stint.screen());
  for (let waited = 0; opens() && waited < SIDE_QUESTION_OPENS_MS; waited += LOOK_MS) await pause(LOOK_MS);
}

type ProgramUi = Pick<AgentProvider, "screen" | "keys">;

/**
 * Empties the box. What an interrupt or a rewind put back there goes to the person's own message box first: what is
 * typed next would be sent glued to it. So does, with `keepDraft`, what they had typed there themselves.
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
  } else if (interrupt?.giveBack && (await provider.screen.readBox(io))) {
    const { giveBack } = interrupt;
    interrupt.giveBack = undefined;
    const shown = unspaced(provider.screen.typedText(io.screen())).length;
    await giveBack(draft(), (text) => unspaced(text).length >= shown && provider.screen.holdsText(io.screen(), text));
  } else if (keepDraft && stint.mayHoldDraft) {
    // Before it is cleared: that may take more than one attempt, and the next finds only what is left.
    if (await provider.screen.readBox(io)) keepDraft(draft());
    stint.mayHoldDraft = false;
  }
  return provider.screen.clearBox(io);
}

/** The interrupt has done its work, and what the program puts back stands in its box. */
export function hasInterruptSettled(stint: Stint, interrupt: Interrupt, provider: ProgramUi): boolean {
  const now = steadyNow();
  if (!interrupt.done && !tookInterrupt(stint, interrupt, provider)) return false;
  interrupt.tookAt ??= now;
  return now - interrupt.at >= INTERRUPT_SETTLE_MS && now - interrupt.tookAt >= PUT_BACK_MS;
}

/**
 * A busy program may take its time to put back what was stopped, and would put it before what is typed meanwhile. It does
 * so with all that had no answer.
 */
async function isPromptStillComing(
  { stint, record }: RunningAgent,
  { at, before, giveBack }: Interrupt,
  { screen: ui, transcript }: AgentProvider,
): Promise<boolean> {
  const now = stint.screen();
  if (!giveBack || !ui.looksWorking(before) || ui.looksWorking(now) || ui.typedText(now)) return false;
  if (steadyNow() - at > COMES_BACK_MS) return false;
  const items = await transcript.readAll(record);
  const last = allInProgram(stint.journal.said).at(-1);
  // Of a shell command the conversation has no word before that is done.
  const done = items.filter(({ kind }) => kind === "shell");
  const isRunning = last?.text.startsWith("!") && !conversationHas(done, last.text, onTheClock(last.enter.at));
  return isRunning || unansweredMessages(items).length > 0;
}

/** It has stopped the turn, or found none. */
export function tookInterrupt(stint: Stint, { at, before }: Interrupt, { screen: ui, keys }: ProgramUi): boolean {
  const now = stint.screen();
  // A busy program may not have come to it yet, nor to the Enter before it. One that rested has nothing to say of it.
  const { submittedAt, lastOutput } = stint;
  const isHung = lastOutput <= submittedAt;
  const rested = !isHung && ui.inputReady(before) && !ui.looksWorking(before) && at - submittedAt >= NO_OUTPUT_MS;
  if (!rested && lastOutput <= at && steadyNow() - at < NO_OUTPUT_MS) return false;
  return keys.interrupted(before, now) || !ui.looksWorking(now);
}
