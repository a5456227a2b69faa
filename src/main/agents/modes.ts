// How freely an agent works: the person's last word, kept in its record beside what it was hired with. Whatever starts its
// program or switches its mode goes by that, and nothing that happens by itself leads past it.
import { setTimeout as pause } from "node:timers/promises";
import type { Push } from "../../bridge/table";
import type { AgentRecord } from "../../shared/agents";
import { asksFirst, type Doing, isLooser, MODES, modeInfo } from "../../shared/modes";
import { Refusal } from "../../shared/refusal";
import { steadyNow } from "../base/clock";
import type { AgentProvider, ScreenIo } from "../providers/provider";
import type { Agent } from "./agent";
import { isRunning, type Roster, type RunningAgent } from "./crew/roster";
import type { AgentsParts } from "./deps";
import type { Stint } from "./program/stint";
import { ProgramGone } from "./talk/keyboard";

/** How long a busy program may take to show what the person did. */
const BY_HAND_MS = 10_000;
const MAX_TRIES = 3;
/** How long it may take to show what one key did. */
const SHOWS_MS = 1_000;
const LOOK_MS = 20;
/** A program waits five seconds for the answer about a call. */
const HOLD_MS = 4_000;

export type Modes = ReturnType<typeof createModes>;

/** Undefined where it is left to its program, which hasn't shown yet what that makes of it. */
export function allowedMode({ record, stint }: Pick<Agent, "record" | "stint">): string | undefined {
  const chosen = startMode(record);
  return chosen ? modeInfo(chosen).id : stint?.mode.first;
}

/** The mode that its program is started in; without one it decides by itself. */
export const startMode = ({ chosenMode, options }: AgentRecord): string | undefined =>
  chosenMode ?? options?.permissionMode ?? process.env.QM_PERMISSION_MODE;

/** The person pressed or answered something that may have switched its mode. With `rewinds` that is how the program goes back. */
export function byHand({ mode }: Stint, rewinds = false): void {
  mode.hand = { at: steadyNow(), rewinds };
}

/** Some commands are named after the mode that they lead to. */
export function byCommand({ mode }: Stint, text: string): void {
  const [command] = text.split(/\s/, 1);
  const asked = MODES.find(({ id }) => command === `/${id}`)?.id;
  if (asked && asked !== mode.shown) mode.asked = asked;
}

export function tellMode(push: Push, agent: Agent, mode: string): void {
  agent.mode = mode;
  push("agent-event", { type: "mode", agentId: agent.record.id, sessionId: agent.record.sessionId, mode });
}

export function createModes(
  { push, providerOf, eventsOf, services }: Pick<AgentsParts, "push" | "providerOf" | "eventsOf" | "services">,
  roster: Roster,
) {
  const isByHand = ({ stint, remote }: RunningAgent) => {
    const { at, rewinds } = stint.mode.hand;
    const isRecent = at > 0 && steadyNow() - at < BY_HAND_MS;
    if (stint.rewind || (isRecent && rewinds)) return false;
    // On their phone nobody sees what they do.
    return isRecent || remote.state === "on";
  };

  /** As soon as no menu hides what the keys do. */
  function leadOn(agent: RunningAgent) {
    const { stint, record } = agent;
    const now = stint.mode;
    if (now.isInLine) return;
    now.isInLine = true;
    const go = async (io: ScreenIo): Promise<void> => {
      const to = now.due;
      if (!to || providerOf(record).screen.anyMenu(io.screen())) return;
      now.tries += 1;
      const isThere = await reach(agent, io, to);
      if (now.due !== to) return go(io);
      if (isThere || now.tries >= MAX_TRIES) now.due = undefined;
    };
    const done = () => {
      now.isInLine = false;
    };
    stint.keyboard.take(go).then(done, done);
  }

  /** Presses such keys while nothing is asked, which they would answer. */
  async function unasked<T>(
    agent: RunningAgent,
    io: ScreenIo,
    leadsTo: string,
    press: (ui: AgentProvider["screen"]) => Promise<T>,
  ): Promise<T> {
    const { record, stint } = agent;
    const provider = providerOf(record);
    const { screen: ui } = provider;
    stint.mode.leadsTo = leadsTo;
    try {
      const source = eventsOf(provider);
      const asks = () => source?.hasPending(record.id) || ui.anyMenu(io.screen());
      const end = steadyNow() + HOLD_MS;
      while (!asks() && source?.mayAsk(record.id) && steadyNow() < end) await io.sleep(LOOK_MS);
      if (asks()) throw new Refusal("Answer the open menu first.");
      return await press(ui);
    } finally {
      stint.mode.leadsTo = undefined;
      const shown = ui.readMode(stint.screen());
      if (shown) modes.shows(agent, shown, leadsTo);
    }
  }

  /** With `takeBack` it is the person's choice. */
  function reach(agent: RunningAgent, io: ScreenIo, mode: string, takeBack?: () => void): Promise<boolean> {
    agent.stint.mode.hand = { at: 0, rewinds: false };
    return unasked(agent, io, mode, async (ui) => {
      const isThere = await ui.setMode(io, mode);
      if (!isThere) takeBack?.();
      else if (takeBack) modes.choose(agent, mode);
      return isThere;
    });
  }

  function keep({ record }: Agent, mode: string | undefined) {
    record.chosenMode = mode;
    roster.persistNews();
    services.tell("modeChosen", record);
  }

  const modes = {
    /**
     * Its program shows or reports that mode. What the person did is their choice; what happened by itself never loosens.
     * Where the app's keys `led` is nobody's choice: by now another mode may be.
     */
    shows(agent: Agent, mode: string, led?: string) {
      if (!isRunning(agent) || agent.stint.mode.leadsTo) return;
      const now = agent.stint.mode;
      const before = now.shown;
      now.first ??= mode;
      now.shown = mode;
      if (mode !== agent.mode) tellMode(push, agent, mode);
      if (mode !== before) {
        const allowed = allowedMode(agent)!;
        const isChoice = mode === now.asked || isByHand(agent);
        if (mode === now.asked) now.asked = undefined;
        now.due = undefined;
        // One that it begins in stands for nothing that was chosen: its login may not have the one that it was told.
        const isPast = isLooser(mode, allowed) && (before === undefined || !isChoice);
        if (mode === led ? mode !== allowed : isPast) {
          now.due = allowed;
          now.tries = 0;
        } else if (before !== undefined) modes.choose(agent, mode);
      }
      if (now.due) leadOn(agent);
    },
    /** Leads its program to the mode of the person's choice by keys; false when it isn't reached. */
    async press(agent: RunningAgent, mode: string) {
      const { stint } = agent;
      // Ahead of the keys: until they are through the app may end, and its program may call a tool.
      const takeBack = modes.choose(agent, mode);
      stint.mode.leadsTo = mode;
      try {
        return await stint.keyboard.take((io) => reach(agent, io, mode, takeBack));
      } catch (error) {
        // The next program begins in it.
        if (error instanceof ProgramGone) return true;
        takeBack();
        throw error;
      }
    },
    /** Presses the key for its program's next mode. */
    async cycle(agent: Agent, io: ScreenIo) {
      if (!isRunning(agent)) return;
      const { nextMode } = await io.bound();
      await unasked(agent, io, allowedMode(agent) ?? "default", async (ui) => {
        const before = ui.readMode(io.screen());
        byHand(agent.stint);
        io.write(nextMode);
        for (let waited = 0; ui.readMode(io.screen()) === before && waited < SHOWS_MS; waited += LOOK_MS)
          await io.sleep(LOOK_MS);
      });
    },
    /**
     * The mode of the person's choice, also for its next program. Gives the way back to the one before, as long as no other
     * was chosen since.
     */
    choose(agent: Agent, mode: string) {
      const before = agent.record.chosenMode;
      if (modeInfo(mode).id === allowedMode(agent)) return () => {};
      keep(agent, mode);
      return () => agent.record.chosenMode === mode && keep(agent, before);
    },
    /** The same, for one that runs as soon as nothing is in the way. */
    lead(agent: Agent, mode: string) {
      modes.choose(agent, mode);
      if (!isRunning(agent) || agent.stint.mode.shown === undefined || agent.stint.mode.shown === mode) return;
      agent.stint.mode.due = mode;
      agent.stint.mode.tries = 0;
      leadOn(agent);
    },
    /**
     * In the mode that its program reports, it would do that without the person, who wants to be asked. Told only once no
     * keys lead to another mode: a question that came up now would take them for its answer.
     */
    async mustAskPerson(agent: Agent, whats: readonly Doing[], mode?: string) {
      const { stint } = agent;
      for (const end = steadyNow() + HOLD_MS; stint?.mode.leadsTo && steadyNow() < end; ) await pause(LOOK_MS);
      const to = stint?.mode.leadsTo;
      // On the way it passes through other modes.
      if (to) return whats.some((what) => asksFirst(to, what));
      const allowed = allowedMode(agent);
      return mode !== undefined && allowed !== undefined && isLooser(mode, allowed, whats);
    },
  };
  return modes;
}
