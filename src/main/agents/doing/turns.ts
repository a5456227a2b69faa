// What an agent is doing, from the events of its program and, where none come, from its screen.

import { type AgentActivity, type AgentRecord, isResting, WORKING } from "../../../shared/agents";
import type { ActivityEvent, AgentEvent } from "../../../shared/events";
import { parseAgentMail } from "../../../shared/mail";
import { GO_ON } from "../../../shared/queue";
import { onTheClock, steadyNow } from "../../base/clock";
import type { Screen } from "../../providers/screen";
import { type Agent, activityEvent, becomes, hasWork, isCutOff, seemsAtRest, stillDelegates } from "../agent";
import type { Attention } from "../asks/attention";
import type { Roster, RunningAgent } from "../crew/roster";
import type { AgentsParts } from "../deps";
import type { Stint } from "../program/stint";
import { ledgerName } from "./figures";
import { advanceWork } from "./workClock";

/** A conversation that rests this long, and after the last busy event, is an idle agent's. */
const REST_MS = 700;
const NOT_BUSY_MS = 3_000;
/** The last turn may still be shown for a moment after its end. */
const NEW_TURN_MS = 1_000;
/** How late the program may still tell of a conversation that it has left. */
const LATE_MS = 5_000;
/** So many questions may be open at once. */
const MAX_ASKED = 8;

export type Turns = ReturnType<typeof createTurns>;

type TurnsDeps = Pick<AgentsParts, "push" | "providerOf" | "eventsOf" | "mailbox" | "chats" | "usage" | "services">;

export function createTurns(deps: TurnsDeps, roster: Roster, attention: Attention) {
  const { push, providerOf, eventsOf, mailbox, chats } = deps;

  /** A prompt that was closed in the terminal tells no event either. */
  const seemsBusy = ({ record, turn: { activity } }: Agent) =>
    activity === "permission"
      ? !eventsOf(providerOf(record))?.hasPending(record.id)
      : activity && WORKING.has(activity);

  function runClock(agent: Agent, activity: AgentActivity) {
    const { turn, record } = agent;
    const now = steadyNow();
    const { since } = turn.clock;
    turn.clock = advanceWork(turn.clock, activity, now);
    if (since === null || turn.clock.since !== null) return;
    record.workedMs = turn.clock.total;
    roster.persistNews();
    deps.usage.record({ k: "work", t: onTheClock(since), ...ledgerName(record), ms: now - since });
  }

  /** Kept in its record, where the app's end can't lose it. What an earlier program left undone stays until it goes on. */
  function keepAtWork(agent: Agent, before: boolean) {
    const { record, turn } = agent;
    const now = hasWork(agent);
    if (now === before) return;
    // Who only reads its mail leaves what was cut off as it is.
    if (!now && turn.afterCutOff && turn.isOnMail) return push("agents");
    if (now === (record.atWork === true)) return;
    if (now) record.atWork = true;
    else workOver(record);
    roster.persistNews();
  }

  /** The program's conversation may have another id than before: after a clear, a fork, a resume. */
  function noteSession(agent: Agent, sessionId: string) {
    const { record, stint } = agent;
    const leftAt = stint?.leftConversations.get(sessionId) ?? Number.NEGATIVE_INFINITY;
    if (!sessionId || sessionId === record.sessionId || steadyNow() - leftAt < LATE_MS) return;
    stint?.leftConversations.set(record.sessionId, steadyNow());
    if (record.queueSince !== undefined)
      record.queueWasIn = [...new Set([...(record.queueWasIn ?? []), record.sessionId])];
    // The turn that was stopped is over, also where the new screen doesn't say so: one more key would stop the next one.
    if (stint?.interrupt) stint.interrupt.done = true;
    record.sessionId = sessionId;
    if (isCutOff(agent)) {
      workOver(record);
      push("agents");
    }
    roster.persistNews();
    chats.follow(agent.record, true);
  }

  function track(event: AgentEvent) {
    const agent = roster.byId(event.agentId);
    if (!agent) return;
    // Subagents go on after a clear, and what they asked before names the old conversation.
    if (!("subagentId" in event && event.subagentId)) noteSession(agent, event.sessionId);
    if (event.type === "question") agent.turn.asked = [...agent.turn.asked, event.questions].slice(-MAX_ASKED);
    if (event.type === "plan") agent.turn.plan = event;
    if (event.type === "session-start") mailbox.ready(event.agentId);
    if (event.type === "subagent-start") agent.stint?.subagents.set(event.subagentId, event.subagentType);
    if (event.type === "subagent-stop") agent.stint?.subagents.delete(event.subagentId);
    if (event.type === "activity" && !event.subagentId) activity(agent, event);
  }

  /** One that is stopped doesn't report it. */
  function subagentsGone({ record }: Agent, stint: Stint | undefined, left: readonly string[] = []) {
    const { id: agentId, sessionId } = record;
    for (const subagentId of [...(stint?.subagents.keys() ?? [])])
      if (!left.includes(subagentId)) report({ type: "subagent-stop", agentId, sessionId, subagentId });
  }

  function activity(agent: Agent, { activity, background }: ActivityEvent) {
    const { turn, record } = agent;
    const hadWork = hasWork(agent);
    const wasCutOff = isCutOff(agent);
    // Who only makes room in a conversation leaves what was cut off there as it is.
    const compacts = !background && [turn.activity, activity].includes("compacting");
    roster.touch(agent);
    if (!record.started) {
      record.started = true;
      delete record.forkOf;
      roster.persistNews();
    }
    if (finishedTurn(turn.activity, activity)) attention.turnOver(agent, activity);
    becomes(agent, activity);
    if (!hadWork && hasWork(agent)) Object.assign(turn, { afterCutOff: wasCutOff, isOnMail: undefined });
    // What is told of it now has no word of that.
    if (agent.stint) agent.stint.retryReason = undefined;
    if (background) {
      subagentsGone(agent, agent.stint, background.subagents);
      if (background.wakesUntil !== record.wakesUntil) {
        record.wakesUntil = background.wakesUntil;
        roster.persistNews();
      }
    }
    if (seemsAtRest(agent)) turn.background = background ?? stillDelegates(agent);
    if (!compacts) keepAtWork(agent, hadWork);
    if (!isResting(activity)) turn.busyAt = steadyNow();
    runClock(agent, activity);
    if (isResting(activity)) {
      mailbox.turnEnded(record.id);
      deps.services.tell("turnEnded", record, { activity, interrupted: false });
    }
    if (activity !== "idle") mailbox.busy(record.id);
  }

  function tellRetries(agent: RunningAgent, screen: Screen) {
    const { stint, turn, record } = agent;
    const works = turn.activity && WORKING.has(turn.activity);
    const why = works ? providerOf(record).screen.retrying(screen) : undefined;
    if (why === stint.retryReason) return;
    stint.retryReason = why;
    if (works) push("agent-event", activityEvent(agent, turn.activity!, why && `${why}, trying again`));
  }

  function report(event: AgentEvent) {
    track(event);
    attention.refresh();
    push("agent-event", event);
  }

  /** Its turn was stopped, which no event tells. */
  function cutOff(agent: Agent) {
    const { turn, record } = agent;
    mailbox.looksIdle(record.id);
    if (!seemsBusy(agent)) return;
    becomes(agent, "idle");
    turn.background = stillDelegates(agent);
    keepAtWork(agent, true);
    turn.seen = true;
    // Without this a stopped turn would count as work until the next one ends.
    runClock(agent, "idle");
    attention.refresh();
    // Only a turn that was cut off ends without an event.
    push("agent-event", { ...activityEvent(agent, "idle"), cutOff: true });
    deps.services.tell("turnEnded", record, { activity: "idle", interrupted: true });
  }

  return {
    noteSession,
    cutOff,
    /** Its program got that prompt. */
    prompted(id: string, prompt: string) {
      const agent = roster.byId(id);
      if (!agent) return;
      agent.turn.isOnMail = agent.turn.isOnMail !== false && parseAgentMail(prompt) !== null;
      if (prompt !== GO_ON) delete agent.record.waitsOutLimit;
    },
    /** An event of an agent's program, on its way to the windows. */
    onEvent(event: AgentEvent) {
      // The exit of the program tells that by itself. What it reported right before may come later.
      if (event.type !== "session-end" && roster.byId(event.agentId)?.stint) report(event);
    },
    /** What its program did beside its turns ends with it. */
    stintOver(agent: Agent, stint: Stint) {
      const { record, turn } = agent;
      // The person stopped it last, though its screen didn't say yet that this took.
      if (hasWork(agent) && !stint.subagents.size && (stint.interrupt?.at ?? 0) > turn.busyAt) {
        workOver(record);
        roster.persistNews();
      }
      subagentsGone(agent, stint);
      agent.turn.background = undefined;
    },
    /** The agent's program is gone. */
    asleep(agent: Agent) {
      runClock(agent, "asleep");
      becomes(agent, undefined);
      agent.turn.cost = 0;
    },
    /**
     * Believes the screen where no event tells: after Esc an agent is idle, and messages that waited in its program's
     * queue begin a turn.
     */
    look(agent: RunningAgent, screen: Screen) {
      const { stint, turn, record } = agent;
      const { screen: ui } = providerOf(record);
      const now = steadyNow();
      tellRetries(agent, screen);
      // Before anybody has said something to it, a program only takes up its old conversation. What is said from a phone
      // only its events tell.
      const wasAsked = Math.max(stint.submittedAt, stint.typedAt, turn.busyAt) > stint.startedAt;
      if (!wasAsked || !seemsAtRest(agent) || !ui.looksWorking(screen) || ui.anyMenu(screen)) stint.worksSince = 0;
      else {
        stint.worksSince ||= now;
        if (now - stint.worksSince >= NEW_TURN_MS) report(activityEvent(agent, "thinking"));
        return;
      }
      // Below the box something may always move, such as the seconds beside a subagent's name.
      const text = screen.text.split("\n", screen.cursor.row).join("\n");
      if (text !== stint.screenAtRest.text) stint.screenAtRest = { text, since: now };
      if (now - stint.screenAtRest.since <= REST_MS || now - turn.busyAt < NOT_BUSY_MS) return;
      if (!ui.inputReady(screen) || ui.anyMenu(screen) || ui.looksWorking(screen)) return;
      if (ui.promptWaits(screen)) return;
      cutOff(agent);
    },
  };
}

function workOver(record: AgentRecord): void {
  delete record.atWork;
  delete record.waitsOutLimit;
}

export const finishedTurn = (before: AgentActivity | undefined, now: AgentActivity): boolean =>
  !isResting(before) && isResting(now);
