// How a text gets into an agent's input box, and nowhere else.

import { setTimeout as pause } from "node:timers/promises";
import { unspaced } from "../../../shared/words";
import { onTheClock, steadyNow } from "../../base/clock";
import type { AgentProvider, ScreenIo } from "../../providers/provider";
import type { Screen } from "../../providers/screen";
import type { RunningAgent } from "../crew/roster";
import type { Interrupt, Stint } from "../program/stint";
import { enterOf, type GiveBack, inBox, toldTo } from "./said";
import { isIn, unanswered } from "./saidIn";
import { becameOf, isTaken } from "./taken";

/**
 * "typed": it was submitted. "menu": a menu shows, and the text stays out of it. "later": nothing may be typed now, for a
 * moment. "stopped": the person didn't want it said any more. A stint that has ended rejects with `ProgramGone`.
 */
export type Typed = "typed" | "menu" | "later" | "stopped";

/**
 * What came of a mail. Only "typed" was sent: "busy" found no free moment, "restarted" met another stint of the program
 * than the one it was meant for, "gone" none at all.
 */
export type Delivery = "typed" | "busy" | "restarted" | "gone";

export interface TypedText {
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
/** How long a program may hang, above all when it starts, before it shows what was pasted. */
const WAKES_MS = 10_000;
const LET_GO_MS = 1_500;
/** How long it may take to draw a screen that it has begun. */
const DRAWN_MS = 300;
const MAX_ENTERS = 3;
/** Whoever has just typed in the terminal may go on: a mail would land between their letters. */
const TYPING_MS = 1_500;
/** How long the program may take to put an interrupted prompt back into its box. */
const INTERRUPT_SETTLE_MS = 400;
/** Enter right behind Esc is another key to a program. */
const APART_MS = 100;
/** A stopped program puts the prompt back with the next picture that it draws. */
const PUT_BACK_MS = 100;
/** How late it may be for that. */
const COMES_BACK_MS = 4_000;
/** An interrupt of which the program shows nothing for so long had nothing to stop. */
const UNHEARD_MS = 3_000;
/** How long a side question may take to close before Esc is pressed again: one too many would stop the turn. */
const OVERLAY_MS = 2_000;
/** How long it may take to open. */
const OPENS_MS = 3_000;

/** Types a text when the input box is free for it; all is looked at in the agent's queue, right before the first key. */
export function tryType(agent: RunningAgent, provider: AgentProvider, what: TypedText): Promise<Typed> {
  const { stint } = agent;
  const { screen: ui, keys } = provider;
  const isOwn = what.keepDraft !== undefined;
  return stint.keyboard.take(async (io) => {
    const free = (): Typed => {
      const held = heldUp(io, ui);
      return held === "later" && ui.inputReady(io.screen()) ? "typed" : held;
    };
    // Nothing is said to a program that may do more than the person allowed.
    if (stint.mode.due) return "later";
    if (stint.interrupt && !hasSettled(stint, stint.interrupt, { screen: ui, keys })) return "later";
    if (stint.interrupt && (await isStillToCome(agent, stint.interrupt, provider))) return "later";
    if (isOwn && closeAside(stint, io, { screen: ui, keys })) return "later";
    stint.btw.inTheWay = !isOwn && ui.btwOverlay(io.screen()) !== null;
    if (stint.btw.inTheWay || (!isOwn && steadyNow() - stint.typedAt < TYPING_MS)) return "later";
    if (!(await ui.toMainBox(io)) || (await leaveList(stint, io, { screen: ui, keys }))) return "later";
    const before = free();
    if (before !== "typed") return before;
    if (!isOwn && stint.draft && (await ui.readBox(io))) return "later";
    const keepDraft = (draft: string) => {
      // Else the same is said now.
      if (unspaced(draft) !== unspaced(what.text)) what.keepDraft?.(draft);
    };
    if (!(await returnPrompt(stint, io, { screen: ui, keys }, keepDraft))) return "later";
    const now = free();
    if (now !== "typed") return now;

    if (stint.interrupt) stint.interrupt.done = true;
    stint.interrupt = undefined;
    stint.draft = false;
    // The box is free: a side question that shows from now on is another one.
    stint.btw.closedAt = 0;
    const { id, text, giveBack } = what;
    stint.journal.tell({ fate: "typed", id, text, giveBack });
    io.write(keys.paste(text));
    // As soon as it stands there; some texts look otherwise in the box, and get the whole time.
    const stands = () => ui.holdsText(io.screen(), text);
    for (let waited = 0; waited < keys.submitDelayMs && !stands(); waited += SOON_MS) await io.sleep(SOON_MS);
    const typed = await submit(agent, io, provider, what);
    stint.journal.tell({ fate: typed === "typed" ? "taken" : "missed", id });
    return typed;
  });
}

/** Esc for the side question; false when none is open. */
export function closeAside({ btw }: Stint, io: ScreenIo, { screen: ui, keys }: Driven): boolean {
  if (!ui.btwOverlay(io.screen())) return false;
  if (steadyNow() - btw.closedAt > OVERLAY_MS) {
    btw.closedAt = steadyNow();
    io.write(keys.cancel);
  }
  return true;
}

/**
 * Two Escs for a turn that was over already open the program's list of earlier messages, which has no card and would keep
 * out whatever is said. Leaves it; false when none of the app's own Escs opened one.
 */
export async function leaveList(stint: Stint, io: ScreenIo, { screen: ui, keys }: Driven): Promise<boolean> {
  const { interrupt, rewind, typedAt, submittedAt } = stint;
  const isOpen = () => ui.inRewind(io.screen());
  if (!interrupt || interrupt.at < Math.max(typedAt, submittedAt) || rewind || !isOpen()) return false;
  io.write(keys.cancel);
  for (let waited = 0; isOpen() && waited < OVERLAY_MS; waited += LOOK_MS) await io.sleep(LOOK_MS);
  return true;
}

/** A side question opens a moment after its Enter, and is closed the next time. */
const heldUp = (io: ScreenIo, ui: Driven["screen"]): Typed =>
  ui.anyMenu(io.screen()) && !ui.btwOverlay(io.screen()) ? "menu" : "later";

/**
 * Between two pictures of a program's, above all when its terminal gets another size, there is neither its box nor the menu
 * that takes its place: a prompt that stood there may stand there still.
 */
export const isHalfDrawn = (screen: Screen, ui: Driven["screen"]): boolean =>
  !ui.inputReady(screen) && !ui.anyMenu(screen);

/** It asks a side question. */
export const isAside = (text: string): boolean => /^\/btw\s/i.test(text);

const head = (text: string) => unspaced(text).slice(0, 30);

/** Enter, as long as the text stands in the box. What stays there is cleared the next time. */
async function submit(
  { stint, record }: RunningAgent,
  io: ScreenIo,
  provider: AgentProvider,
  what: TypedText,
): Promise<Typed> {
  const { id, text } = what;
  const { screen: ui, transcript } = provider;
  const { journal } = stint;
  const read = () => ui.typedText(io.screen());
  // An Enter right behind the text, and what is typed next, would become a part of it.
  for (let waited = 0; !read() && waited < WAKES_MS && !ui.anyMenu(io.screen()); waited += LOOK_MS) {
    await io.sleep(LOOK_MS);
  }
  // A stop that came since the text stands there gives nothing back: what is in the box now is this text.
  for (; stint.interrupt; stint.interrupt = undefined) {
    while (steadyNow() - stint.interrupt.at < APART_MS) await io.sleep(SOON_MS);
    stint.interrupt.done = true;
  }
  const { submit: submitKey } = await io.bound();
  // A prompt may have come up since: Enter would answer it. Some texts give the box another look, and are no prompt.
  const held = read();
  if (!ui.holdsText(io.screen(), text) && !ui.inputReady(io.screen())) return heldUp(io, ui);
  if (text.startsWith("!") && ui.saysShellMark(io.screen())) return "later";
  if (what.isStopped) {
    // It would stand before what is said next.
    await ui.clearBox(io);
    return "stopped";
  }
  // The Enter of an attempt before this one may have done it after all: a busy program has come to it by now.
  const before = enterOf(journal.said, id);
  if (before && !held) return "later";
  if (before && (await isTaken(stint, record, provider, before))) {
    await ui.clearBox(io);
    return "typed";
  }
  const { sessionId } = record;
  const enter = { sessionId, bytes: transcript.length(record), rested: !ui.looksWorking(io.screen()) };
  io.write(submitKey);
  stint.submittedAt = steadyNow();
  journal.tell({ fate: "entered", id, enter: { ...enter, at: stint.submittedAt } });
  const entered = enterOf(journal.said, id)!;
  // The first Enter may only have picked a command from the suggestions. Stopped or refused, the text comes back by itself.
  const stands = () =>
    held !== "" && !stint.over && !stint.interrupt && head(ui.typedText(stint.screen())).startsWith(head(held));
  for (let enters = 1; ; enters++) {
    // Whoever comes next, the program's end too, should find a box that has let go of this text.
    for (let waited = 0; waited < LET_GO_MS; waited += LOOK_MS) {
      for (let drawing = 0; !stint.over && isHalfDrawn(stint.screen(), ui) && drawing < DRAWN_MS; drawing += SOON_MS)
        await pause(SOON_MS);
      if (!stands()) {
        if (isAside(text)) await asideOpens(stint, ui);
        const became = await becameOf(stint, record, provider, entered, stands);
        if (became === "taken") return "typed";
        // What stood under a menu that has gone gets its Enter after all.
        if (became !== "stands") return became === "menu" ? became : "later";
      }
      await pause(LOOK_MS);
    }
    // Once the program is told to end, nothing is said again: it might be done twice.
    if (stint.stopping) return "typed";
    // It was taken up, and what has been drawn since shows it all the same.
    const heardAt = enterOf(journal.said, id)?.heardAt;
    if (heardAt && stint.lastOutput > heardAt) return "typed";
    if (enters === MAX_ENTERS) return "later";
    io.write(submitKey);
  }
}

/** It opens a moment after its Enter. Others asked by then would open one after the other, over what is said next. */
async function asideOpens(stint: Stint, ui: Driven["screen"]): Promise<void> {
  const opens = () => !stint.over && !ui.btwOverlay(stint.screen());
  for (let waited = 0; opens() && waited < OPENS_MS; waited += LOOK_MS) await pause(LOOK_MS);
}

type Driven = Pick<AgentProvider, "screen" | "keys">;

/**
 * Empties the box. What an interrupt or a rewind put back there goes to the person's own message box first: what is
 * typed next would be sent glued to it. So does, with `keepDraft`, what they had typed there themselves.
 */
export async function returnPrompt(
  stint: Stint,
  io: ScreenIo,
  provider: Driven,
  keepDraft?: TypedText["keepDraft"],
): Promise<boolean> {
  const { rewind, interrupt, journal } = stint;
  const known = [...journal.said.map(({ text }) => text), ...stint.pasted];
  const draft = () => provider.screen.draftText(io.screen(), known);
  const left = inBox(journal.said);
  if (left !== undefined && provider.screen.holdsText(io.screen(), left)) return provider.screen.clearBox(io);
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
  } else if (keepDraft && stint.draft) {
    // Before it is cleared: that may take more than one attempt, and the next finds only what is left.
    if (await provider.screen.readBox(io)) keepDraft(draft());
    stint.draft = false;
  }
  return provider.screen.clearBox(io);
}

/** The interrupt has done its work, and what the program puts back stands in its box. */
export function hasSettled(stint: Stint, interrupt: Interrupt, provider: Driven): boolean {
  const now = steadyNow();
  if (!interrupt.done && !tookInterrupt(stint, interrupt, provider)) return false;
  interrupt.tookAt ??= now;
  return now - interrupt.at >= INTERRUPT_SETTLE_MS && now - interrupt.tookAt >= PUT_BACK_MS;
}

/**
 * A busy program may take its time to put back what was stopped, and would put it before what is typed meanwhile. It does
 * so with all that had no answer.
 */
async function isStillToCome(
  { stint, record }: RunningAgent,
  { at, before, giveBack }: Interrupt,
  { screen: ui, transcript }: AgentProvider,
): Promise<boolean> {
  const now = stint.screen();
  if (!giveBack || !ui.looksWorking(before) || ui.looksWorking(now) || ui.typedText(now)) return false;
  if (steadyNow() - at > COMES_BACK_MS) return false;
  const items = await transcript.readAll(record);
  const last = toldTo(stint.journal.said).at(-1);
  // Of a shell command the conversation has no word before that is done.
  const done = items.filter(({ kind }) => kind === "shell");
  const isRunning = last?.text.startsWith("!") && !isIn(done, last.text, onTheClock(last.enter.at));
  return isRunning || unanswered(items).length > 0;
}

/** It has stopped the turn, or found none. */
export function tookInterrupt(stint: Stint, { at, before }: Interrupt, { screen: ui, keys }: Driven): boolean {
  const now = stint.screen();
  // A busy program may not have come to it yet, nor to the Enter before it. One that rested has nothing to say of it.
  const { submittedAt, lastOutput } = stint;
  const isHung = lastOutput <= submittedAt;
  const rested = !isHung && ui.inputReady(before) && !ui.looksWorking(before) && at - submittedAt >= UNHEARD_MS;
  if (!rested && lastOutput <= at && steadyNow() - at < UNHEARD_MS) return false;
  return keys.interrupted(before, now) || !ui.looksWorking(now);
}
