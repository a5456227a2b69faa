// The agents' domain: who is hired, whose program runs, what each is doing, and how it is talked to.

import { join } from "node:path";
import type { Handlers, Push } from "../../bridge/table";
import type { AgentRecord } from "../../shared/agents";
import type { AgentEvent, StatusReading } from "../../shared/events";
import { sleepBlocker } from "../../shared/sleep";
import { onTheClock, steadyNow } from "../base/clock";
import { nameTaken, slug } from "../git/worktrees";
import type { AgentProvider, EventHandle, EventOptions } from "../providers/provider";
import { type Agent, activityEvent, delegates, isAtRest, isAwake, isCutOff, type TurnNow } from "./agent";
import { type Attention, createAttention } from "./asks/attention";
import { createMenus } from "./asks/menus";
import { createPermissions, type Permissions } from "./asks/permissions";
import { createWaits } from "./asks/waits";
import { createNames } from "./crew/agentNames";
import { asShown } from "./crew/family";
import { createHiring, type Hiring } from "./crew/hire";
import { createLifecycle } from "./crew/lifecycle";
import { createMoving } from "./crew/moving";
import { createRemove, type Remove } from "./crew/remove";
import { createRoster } from "./crew/roster";
import type { AgentsDeps, AgentsParts } from "./deps";
import { createFigures } from "./doing/figures";
import { createWatch } from "./doing/screenWatch";
import { startSweep } from "./doing/sweep";
import { createTurns } from "./doing/turns";
import { allowedMode, createModes } from "./modes";
import { createLauncher } from "./program/launch";
import { createOpenElsewhere } from "./program/openElsewhere";
import { fromAgentProgram, peerPids } from "./program/peers";
import { createProcesses, type Processes } from "./program/processes";
import { createRenew } from "./program/renew";
import type { SleeperAgent } from "./program/sleeper";
import { createAgentTerminals } from "./program/terminal";
import { createTerminalHost } from "./program/terminalHost";
import { agentRequests } from "./requests";
import { createChat } from "./talk/chat";
import { createControl } from "./talk/control";
import { createMailbox, type Mailbox } from "./talk/mailbox";
import type { CommandTaker } from "./talk/palette";
import { createPastes } from "./talk/pastes";
import { createRewind } from "./talk/rewind";
import { createUndelivered } from "./talk/undelivered";

export type { AgentsDeps, TurnNow };

export interface Agents {
  requests: Handlers;
  /** Hears what a kind of agent program reports. */
  listen(provider: AgentProvider): Promise<void>;
  byId(id: string): AgentRecord | undefined;
  /** The agent that is talking: the token of its launch tells. */
  forToken(token: string): string | null;
  /** The ids of the agents whose program runs, in the order the programs were started, and of those where it starts. */
  running(): string[];
  /** The running agents that aren't subagents, as whoever puts them to sleep has to know them. */
  awake(): SleeperAgent[];
  /** Its program has asked which tools the office has. */
  knowsOffice(id: string): void;
  /** The process of the agent's program, and when it was started. */
  pidOf(id: string): number | undefined;
  startedAt(id: string): number | undefined;
  /** When it last did something; undefined when it hasn't since the app started. */
  busyAt(id: string): number | undefined;
  /** What its turn has come to; undefined while it sleeps. */
  turnOf(id: string): TurnNow | undefined;
  /** The permission mode in which the person lets it work; undefined where they leave it to a program that hasn't run yet. */
  modeOf(id: string): string | undefined;
  /** It works in that mode from now on: once its program can be led there, and after every start. */
  leadMode(id: string, mode: string): void;
  /** Its running figures, as its program last reported them. */
  statsOf(id: string): StatusReading | undefined;
  /** Why it can't be put to sleep now, as a sentence; empty when it can. */
  sleepBlocker(id: string): Promise<string>;
  /** Starts an agent's program. */
  launch(id: string): Promise<void>;
  /** The same for the person, where nobody waits for it; one that is awake stays as it is. */
  wake(id: string): Promise<void>;
  /** Those that ran when the app ended and are to start again; what is said to them waits for that. */
  comingBack(ids: ReadonlySet<string>): void;
  /** Starts it again from its record as it then stands. */
  relaunch(id: string): void;
  /** Ends an agent's program; the next one begins a new conversation, which hears nothing that was meant for the old one. */
  renew(id: string): Promise<void>;
  /** Ends an agent's program; the agent sleeps. */
  sleep(id: string): void;
  /** Stops the subagents of an agent's own program. */
  stopSubagents(id: string): Promise<void>;
  remove: Remove;
  /** Brings to an end what the app's end cut off: no agent stays without its folder, no folder without its agent. */
  tidy(): Promise<void>;
  hiring: Hiring;
  mailbox: Mailbox;
  processes: Processes;
  /** Takes commands of its program's palette; undefined for an agent that sleeps. */
  commandTaker(id: string): CommandTaker | undefined;
  attention: Attention;
  /** Asks the person what no program of an agent asks. */
  permissions: Pick<Permissions, "ask" | "settled">;
  /** Ends every program, and with them the domain; settles once they are gone. */
  close(): Promise<void>;
}

export function createAgents(given: AgentsDeps): Agents {
  const { home, providerOf, records, services } = given;
  const push: Push = (channel, ...args) => {
    const told = channel === "agent-event" ? [asShown(records.all(), args[0] as AgentEvent)] : args;
    given.push(channel, ...(told as typeof args));
  };
  const roster = createRoster(records, () => {
    push("agents");
    attention.refresh();
  });
  for (const record of records.all()) given.chats.follow(record, false);

  const withAgent = <T>(id: string, use: (agent: Agent) => T): T | undefined => {
    const agent = roster.byId(id);
    return agent && use(agent);
  };
  const pastes = createPastes();
  const mailbox = createMailbox({
    markTyped: pastes.markTyped,
    agents: () => roster.all().map((agent) => ({ ...agent.record, online: isAwake(agent) })),
    deliver: async (id, ...letter) => (await withAgent(id, (agent) => chat.deliver(agent, ...letter))) ?? "gone",
    calledOff: (run) => services.ask.calledOff(run),
    keptLetters: (id) => roster.byId(id)?.record.owed ?? [],
    keepLetters: (id, owed) =>
      withAgent(id, ({ record }) => {
        if (owed.length > 0) record.owed = [...owed];
        else if (record.owed) delete record.owed;
        else return;
        roster.persistNews();
      }),
    notify(message) {
      const two = [roster.byId(message.fromId)?.record, roster.byId(message.toId)?.record];
      const subagents = two.flatMap((record) => (record?.parent ? [[record.id, record.name]] : []));
      push("agent-message", subagents.length ? { ...message, subagents: Object.fromEntries(subagents) } : message);
    },
  });
  const sources = new Map<string, EventHandle>();
  const deps: AgentsParts = {
    ...given,
    push,
    mailbox,
    eventsOf: ({ id }) => sources.get(id),
    eventSources: () => [...sources.values()],
  };

  const processes = createProcesses();
  const hasChildren = (agent: Agent) =>
    delegates(agent.turn) || roster.running().some(({ record }) => record.parent === agent.record.id);
  const blockerOf = async (agent: Agent) => {
    const { id } = agent.record;
    const pid = agent.stint?.pid;
    // Counting takes its time, so that it comes first.
    const procs = pid === undefined ? 0 : (await processes.list(pid)).length;
    return sleepBlocker({
      activity: isAtRest(agent) ? agent.turn.activity : "thinking",
      hasChildren: hasChildren(agent),
      pending: mailbox.pending(id) > 0,
      inRun: services.ask.inRun(id),
      procs,
    });
  };

  const permissions = createPermissions({ ...deps, attention: () => attention }, roster);
  const attention = createAttention(
    { ...deps, look: createWaits({ ...deps, held: permissions.held }, roster) },
    roster,
  );
  const modes = createModes(deps, roster);
  const watch = createWatch({ ...deps, modes, onReady: (agent) => chat.programIsUp(agent) }, roster, attention);
  const turns = createTurns(deps, roster, attention);
  const figures = createFigures({ ...deps, noteSession: turns.noteSession }, roster, attention);
  const host = createTerminalHost();
  const undelivered = createUndelivered(deps, roster);
  const openElsewhere = createOpenElsewhere(deps);
  const launcher = createLauncher({ ...deps, openElsewhere }, roster, host, undelivered, {
    onOutput(agent, text) {
      agent.output.add(text);
      // Whoever types waits for it. A view that shows later asks for what it missed.
      if (agent.views > 0) push("pty-data", agent.record.id, text, agent.output.end);
      watch.readOutput(agent, text);
      services.tell("printed", agent.record.id, text);
    },
    onScreen: watch.read,
    onAwake(agent) {
      const { parent, started } = agent.record;
      // A new subagent was announced, at its task. Of all others nothing is heard before their first turn.
      if (!parent || started) push("agent-event", activityEvent(agent, agent.turn.activity ?? "idle"));
    },
    onStintOver(agent, stint) {
      watch.stintOver(agent, stint);
      menus.stintOver(agent, stint);
      turns.stintOver(agent, stint);
    },
    onAsleep(agent) {
      const { id, sessionId } = agent.record;
      const { lastLine } = agent;
      turns.asleep(agent);
      attention.refresh();
      services.tell("asleep", agent.record);
      push("pty-exit", id);
      const ended = { ...(lastLine && { lastLine }), ...(isCutOff(agent) && { cutOff: true as const }) };
      push("agent-event", { type: "session-end", agentId: id, sessionId, ...ended });
    },
  });
  const control = createControl({ ...deps, turns, modes, undelivered }, launcher, permissions);
  const menus = createMenus({ ...deps, attention, control, permissions });
  const chat = createChat({ ...deps, control, pastes }, roster, undelivered);
  const { remove, goOn: finishRemovals } = createRemove(deps, roster, launcher);
  const names = createNames(
    () => roster.all().map(({ record }) => record),
    (repoPath, name) => nameTaken({ repoPath, name, rootDir: join(home, "worktrees") }),
    ({ id }) => remove(id, "keep-worktree"),
  );
  const hiring = createHiring(deps, roster, launcher, names, openElsewhere);
  const renew = createRenew(deps, roster, launcher, undelivered);
  const worktreesOf = (folder: string) => join(home, "worktrees", slug(folder));
  const stopSweep = startSweep(roster, menus, turns);

  const forToken = (token: string) => roster.running().find(({ stint }) => stint.token === token)?.record.id ?? null;
  const events: EventOptions = {
    agentForToken: forToken,
    onEvent(event) {
      const mode = event.type === "activity" && !event.subagentId ? event.mode : undefined;
      if (mode) withAgent(event.agentId, (agent) => modes.shows(agent, mode));
      turns.onEvent(event);
      // Its screen may have shown the question before: without hooks the conversation tells of it.
      if (event.type === "question") withAgent(event.agentId, (agent) => agent.stint && watch.read(agent, agent.stint));
    },
    onHooks(id, on) {
      const record = roster.byId(id)?.record;
      if (!record || !record.hooksOff === on) return;
      record.hooksOff = on ? undefined : true;
      roster.persistNews();
      push("agents");
    },
    onPermission: permissions.opened,
    onPermissionSettled: permissions.settled,
    onStatus: figures.onStatus,
    onPlanWritten: figures.onPlanWritten,
    onUsage: figures.onUsage,
    onPrices: figures.onPrices,
    onReadings: (id, readings) => services.tell("readings", id, readings),
    onToolInput: (id, json) => services.tell("toolInput", id, json),
    onToolUse: (id, tool, input) => services.tell("toolUsed", id, tool, input),
    onToolFailed: (id, tool, input, error) => services.tell("toolFailed", id, tool, input, error),
    onCompact: (id) => services.tell("compacted", id),
    isAllowed: (id, tool) => roster.byId(id)?.stint?.allowed.has(tool) ?? false,
    blockEdit: (id, file, folder) => services.ask.blockEdit(id, file, folder),
    mayWriteUnasked: (id, file, folder) => services.ask.mayWriteUnasked(id, file, folder),
    mustAskPerson: async (id, whats, mode) =>
      (await withAgent(id, (agent) => modes.mustAskPerson(agent, whats, mode))) ?? false,
    approvedCommand: (id, command, folder) => services.ask.approvedCommand(id, command, folder),
    reminderFor(id, prompt, origin) {
      mailbox.promptReported(id, prompt);
      turns.prompted(id, prompt);
      if (prompt) roster.byId(id)?.stint?.journal.tell({ fate: "reported", texts: [prompt], at: steadyNow() });
      return services.promptContext(id, prompt, origin);
    },
    onTranscript: (id, sessionId, file) =>
      withAgent(id, ({ record }) => providerOf(record).transcript.noteFile(record, sessionId, file)),
    callerIsProgram: async (id, port) =>
      fromAgentProgram(await peerPids(port), roster.byId(id)?.stint?.pid, process.pid),
  };

  const lifecycle = createLifecycle({ ...deps, names, worktreesOf, blockerOf }, roster, launcher, openElsewhere);
  return {
    requests: agentRequests(
      {
        roster,
        attention,
        hiring,
        moving: createMoving(deps, roster, launcher, control, undelivered),
        remove,
        chat,
        control,
        menus,
        permissions,
        watch,
        lifecycle,
        rewind: createRewind(deps, roster, turns),
        terminals: createAgentTerminals(roster, undelivered),
        processes,
        pastes,
      },
      deps,
    ),
    async listen(provider) {
      sources.set(provider.id, await provider.events.start(events));
    },
    byId: (id) => roster.byId(id)?.record,
    forToken,
    running: () => [...new Set([...roster.running(), ...roster.all().filter(isAwake)])].map(({ record }) => record.id),
    awake: () =>
      roster
        .running()
        .filter(({ record }) => !record.parent)
        .map(({ record: { id, goesOnLater, wakesUntil }, stint, turn, remote }) => ({
          id,
          idle:
            !goesOnLater &&
            wakesUntil === undefined &&
            // From a phone nobody can wake it.
            remote?.state !== "on" &&
            (turn.activity === undefined || turn.activity === "idle"),
          quietSince: Math.max(turn.busyAt, stint.startedAt, stint.typedAt, stint.submittedAt),
        })),
    knowsOffice: (id) => void withAgent(id, (agent) => agent.stint && watch.knowsOffice(agent, agent.stint)),
    pidOf: (id) => roster.byId(id)?.stint?.pid,
    startedAt: (id) => withAgent(id, ({ stint }) => stint && onTheClock(stint.startedAt)),
    busyAt: (id) => withAgent(id, ({ turn }) => (turn.busyAt > 0 ? onTheClock(turn.busyAt) : undefined)),
    turnOf: (id) =>
      withAgent(id, (agent) => (isAwake(agent) ? { ...agent.turn, since: onTheClock(agent.turn.since) } : undefined)),
    modeOf: (id) => withAgent(id, allowedMode),
    leadMode: (id, mode) => void withAgent(id, (agent) => modes.lead(agent, mode)),
    statsOf: (id) => roster.byId(id)?.turn.stats,
    sleepBlocker: async (id) => (await withAgent(id, blockerOf)) ?? "",
    launch: async (id) => withAgent(id, (agent) => launcher.launch(agent)),
    wake: async (id) =>
      withAgent(id, (agent) => lifecycle.wake(agent, true).catch((error) => console.error("wake:", error))),
    comingBack(ids) {
      for (const agent of roster.all()) agent.comesBack = ids.has(agent.record.id);
    },
    relaunch: (id) => withAgent(id, launcher.relaunch),
    renew: async (id) => withAgent(id, renew),
    sleep: (id) => void withAgent(id, launcher.stop),
    stopSubagents: async (id) => withAgent(id, control.stopAgents),
    remove,
    async tidy() {
      await finishRemovals();
      await hiring.clearHalfMade();
    },
    hiring,
    mailbox,
    processes,
    commandTaker: (id) =>
      withAgent(id, (agent) =>
        agent.stint
          ? {
              atRest: isAtRest(agent),
              menuOpen: providerOf(agent.record).screen.anyMenu(agent.stint.screen()),
              type: (asker, line) => chat.command(asker, agent, line),
            }
          : undefined,
      ),
    attention,
    permissions,
    async close() {
      stopSweep();
      const ended = launcher.close();
      for (const source of sources.values()) source.close();
      await ended;
      host.close();
    },
  };
}
