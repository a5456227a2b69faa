// Going back to an earlier prompt of the conversation.
import { Refusal } from "../../shared/refusal";
import { type Agent, isAtRest } from "./agent";
import type { AgentsParts } from "./deps";
import { ProgramGone } from "./keyboard";
import type { Roster } from "./roster";
import type { GiveBack, Run } from "./run";
import type { Turns } from "./turns";
import { returnPrompt } from "./typing";

/** The program is back at its input box for this long before the rewind counts as over. */
const BACK_MS = 1_500;
const LOOK_MS = 300;
const GIVE_UP_MS = 600_000;

export type Rewind = (agent: Agent, text: string, giveBack: GiveBack) => Promise<void>;

export function createRewind({ providerOf }: Pick<AgentsParts, "providerOf">, roster: Roster, turns: Turns): Rewind {
  /** Whichever way the program asks for a confirmation: once its box stands there again, it is over. */
  function awaitEnd(agent: Agent, run: Run, backSince = 0) {
    run.later(LOOK_MS, () => {
      if (!run.rewind) return;
      const { screen: ui } = providerOf(agent.record);
      const screen = run.screen();
      const back = ui.inputReady(screen) && !ui.anyMenu(screen);
      const since = back ? backSince || Date.now() : 0;
      if (since && Date.now() - since >= BACK_MS) finish(agent, run).catch(() => {});
      else if (Date.now() - run.rewind.at < GIVE_UP_MS) awaitEnd(agent, run, since);
      else run.rewind = undefined;
    });
  }

  async function finish(agent: Agent, run: Run) {
    const provider = providerOf(agent.record);
    const { at, text } = run.rewind!;
    await run.keyboard.take(async (io) => {
      // Anything else that stands there by now is the person's own.
      if (provider.screen.holdsText?.(io.screen(), text)) await returnPrompt(run, io, provider);
    });
    run.rewind = undefined;
    const taken = new Set(roster.all().flatMap(({ record }) => (record === agent.record ? [] : [record.sessionId])));
    const forked = provider.transcript.forkedSession(agent.record, at - 1_000, taken);
    if (forked) turns.noteSession(agent, forked);
  }

  return async (agent, text, giveBack) => {
    const { run } = agent;
    if (!run) throw new ProgramGone();
    if (!isAtRest(agent)) throw new Refusal("Wait until it finishes, or stop it first.");
    const provider = providerOf(agent.record);
    const { screen: ui, keys } = provider;
    await run.keyboard.take(async (io) => {
      if (ui.anyMenu(io.screen())) throw new Refusal("Answer the open menu first.");
      if (ui.inputReady(io.screen())) await returnPrompt(run, io, provider);
      const trouble = await ui.openRewindList(io);
      if (trouble) throw new Refusal(trouble);
      if (await ui.driveRewind(io, text)) return;
      io.write(keys.cancel);
      throw new Refusal("Could not find that message in the rewind list (older ones may be out of range).");
    });
    run.rewind = { text, at: Date.now(), giveBack };
    awaitEnd(agent, run);
  };
}
