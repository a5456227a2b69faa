// How a text gets into an agent's input box, and nowhere else.
import type { AgentProvider, ScreenIo } from "../providers/provider";
import type { Run } from "./run";

/**
 * "typed": it was submitted. "menu": a menu shows, and the text stays out of it. "later": nothing may be typed now, for a
 * moment. A run that has ended rejects with `ProgramGone`.
 */
export type Typed = "typed" | "menu" | "later";

/**
 * What came of a mail. Only "typed" was sent: "busy" found no free moment, "restarted" met another run of the program
 * than the one it was meant for, "gone" none at all.
 */
export type Delivery = "typed" | "busy" | "restarted" | "gone";

export interface TypedText {
  text: string;
  /** Said by the person now: it may close their side question, and take the place of a draft in the terminal. */
  own: boolean;
  /** Typed key by key, as commands are, in place of a paste. */
  plain?: boolean;
}

const MAX_LINES = 200;
const CLEAR_WAIT_MS = 400;
const LOOK_MS = 50;
const LET_GO_MS = 500;
/** How long the program may take to put an interrupted prompt back into its box. */
const INTERRUPT_SETTLE_MS = 400;
/** How long a side question may take to close before Esc is pressed again: one too many would stop the turn. */
const OVERLAY_MS = 2_000;

/** Types a text when the input box is free for it; all is looked at in the agent's queue, right before the first key. */
export function tryType(run: Run, { screen: ui, keys }: AgentProvider, what: TypedText): Promise<Typed> {
  return run.keyboard.take(async (io) => {
    const free = (): Typed => {
      const screen = io.screen();
      if (ui.anyMenu(screen)) return "menu";
      return ui.inputReady(screen) ? "typed" : "later";
    };
    if (run.interrupt && !hasSettled(run, run.interrupt, { screen: ui, keys })) return "later";
    if (what.own && ui.btwOverlay(io.screen())) {
      if (Date.now() - run.btw.closedAt > OVERLAY_MS) {
        run.btw.closedAt = Date.now();
        io.write(keys.cancel);
      }
      return "later";
    }
    const before = free();
    if (before !== "typed") return before;
    if (run.draft && !what.own && ui.typedText?.(io.screen())) return "later";
    if (!(await returnPrompt(run, io, { screen: ui, keys }))) return "later";
    const now = free();
    if (now !== "typed") return now;

    if (run.interrupt) run.interrupt.done = true;
    run.interrupt = undefined;
    io.write(what.plain ? what.text : keys.paste(what.text));
    await io.sleep(keys.submitDelayMs);
    // A prompt may have come up since: Enter would answer it. What stands in the box is cleared the next time.
    const shown = io.screen();
    if (ui.anyMenu(shown) && !ui.holdsText?.(shown, what.text)) return "menu";
    io.write(keys.submit);
    run.draft = false;
    // Whoever comes next should see a box that has let go of this text.
    const held = ui.typedText?.(shown);
    for (let waited = 0; held && waited < LET_GO_MS && ui.typedText?.(io.screen()) === held; waited += LOOK_MS) {
      await io.sleep(LOOK_MS);
    }
    return "typed";
  });
}

type Driven = Pick<AgentProvider, "screen" | "keys">;

/**
 * Empties the box. What an interrupt or a rewind put back there goes to the person's own message box first: what is
 * typed next would be sent glued to it.
 */
export function returnPrompt(run: Run, io: ScreenIo, provider: Driven): Promise<boolean> {
  const typed = provider.screen.typedText?.(io.screen());
  const { rewind, interrupt } = run;
  if (rewind && provider.screen.holdsText?.(io.screen(), rewind.text)) {
    run.rewind = undefined;
    rewind.giveBack(rewind.text, "rewind");
  } else if (typed && interrupt?.giveBack) {
    const { giveBack } = interrupt;
    interrupt.giveBack = undefined;
    giveBack();
  }
  return emptyBox(io, provider);
}

/** Empties the input box, a line with each press; false when something stays that nothing may be typed behind. */
export async function emptyBox(io: ScreenIo, { screen: ui, keys }: Driven): Promise<boolean> {
  const read = () => ui.typedText?.(io.screen()) ?? "";
  let text = read();
  for (let line = 0; text && line < MAX_LINES; line++) {
    io.write(keys.clearInput);
    let next = text;
    for (let waited = 0; next === text && waited < CLEAR_WAIT_MS; waited += LOOK_MS) {
      await io.sleep(LOOK_MS);
      next = read();
    }
    if (next === text) return false;
    text = next;
  }
  return !text;
}

/** The interrupt has done its work, and what the program puts back stands in its box. */
export function hasSettled(run: Run, interrupt: NonNullable<Run["interrupt"]>, provider: Driven): boolean {
  const age = Date.now() - interrupt.at;
  return age >= INTERRUPT_SETTLE_MS && (interrupt.done || tookInterrupt(run, interrupt, provider));
}

export function tookInterrupt(run: Run, { before }: { before: string }, { screen: ui, keys }: Driven): boolean {
  const now = run.screen();
  return keys.interrupted?.(before, now) || !ui.looksWorking(now);
}
