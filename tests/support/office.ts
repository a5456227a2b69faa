// The agents' domain as the app builds it, without windows: real terminals, the real hook server, stand-in programs.
import { mkdirSync, mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { Args, AskChannel, Handlers, Push, PushChannel, TellChannel } from "../../src/bridge/table";
import { createRecords } from "../../src/main/agents/crew/records";
import type { AgentsDeps } from "../../src/main/agents/deps";
import { type Agents, createAgents } from "../../src/main/agents/index";
import { createServices } from "../../src/main/agents/services";
import { claudeProgram } from "../../src/main/providers/claude";
import { createUsage } from "../../src/main/usage/usage";
import type { HireOptions } from "../../src/shared/agents";
import { DEFAULT_PREFS } from "../../src/shared/preferences";
import { BUILT_IN_ROLES } from "../../src/shared/roles";
import { type StandinOptions, type Standins, startStandins } from "./standins";

export interface Office {
  home: string;
  /** A project folder without git. */
  project: string;
  agents: Agents;
  standins: Standins;
  /** Every push so far of that channel. */
  of<C extends PushChannel>(channel: C): Args<C>[];
  /** Asks as a window would. */
  ask<C extends AskChannel | TellChannel>(
    channel: C,
    ...args: Args<C>
  ): Promise<Awaited<ReturnType<NonNullable<Handlers[C]>>>>;
  until<T>(look: () => Promise<T | undefined | null | false> | T | undefined | null | false, ms?: number): Promise<T>;
  /** The last lines of what the agent's terminal shows. */
  screen(id: string): Promise<string>;
  /** The agent's input box has shown. */
  ready(id: string): Promise<unknown>;
  close(): Promise<void>;
}

export async function openOffice(options: StandinOptions = {}, change: (deps: AgentsDeps) => void = () => {}) {
  const home = mkdtempSync(join(tmpdir(), "qm-agents-"));
  const project = join(home, "My App");
  mkdirSync(project);
  const standins = await startStandins(options);
  const pushes: unknown[][] = [];
  // Each push is kept as one array with its channel in front, in the order they came; `of` reads
  // this list.
  const push = ((...args: unknown[]) => void pushes.push(args)) as Push;
  const nothing = () => {};
  const deps: AgentsDeps = {
    home,
    records: createRecords(join(home, "agents.json")),
    services: createServices(),
    environment: async () => ({ ...process.env, ...standins.env, HOME: home }),
    push,
    preferences: () => DEFAULT_PREFS,
    providerOf: () => claudeProgram,
    binFor: () => standins.env.QM_CLAUDE_BIN!,
    chats: { follow: nothing, clearNow: nothing, forget: nothing },
    unsent: {
      holds: async () => false,
      sending: nothing,
      // Text that comes back unsent turns into a push, so a test finds it with
      // of("composer-prefill") as id, text and reason.
      giveBack: (_asker, { id }, text, reason) => push("composer-prefill", id, text, reason),
    },
    // Conversations stay inside the test's own folder.
    accounts: {
      assign: (agent) => Object.assign(agent, { configDir: join(home, ".claude") }),
      folders: () => [{ id: "", dir: join(home, ".claude") }],
      envFor: (_provider, folder) => (folder ? { CLAUDE_CONFIG_DIR: folder } : {}),
      check: nothing,
      checkSignIn: async () => {},
      moveConversation: nothing,
      findConversation: nothing,
    },
    identityFor: async () => ({}),
    rolesIn: async () => [...BUILT_IN_ROLES],
    rememberProject: nothing,
    usage: createUsage(home),
    desktop: {
      hidden: true,
      focused: () => false,
      notify: nothing,
      setBadge: nothing,
      keepAwake: () => ({ stop: nothing }),
      comeForward: nothing,
    },
    noteRunning: nothing,
  };
  // A test changes the dependencies here, before createAgents is given them.
  change(deps);
  const agents = createAgents(deps);
  await agents.listen(claudeProgram);
  // Looks, then sleeps 20 ms in the loop's last clause, until the result is truthy; 0 and an empty
  // string count as not yet. The time is checked between looks, so a look that never settles isn't
  // cut off, and with 0 ms it throws without looking. The error shows the source of `look`, which
  // tells what was waited for.
  const until: Office["until"] = async (look, ms = 60_000) => {
    for (const end = Date.now() + ms; Date.now() < end; await new Promise((resolve) => setTimeout(resolve, 20))) {
      const found = await look();
      if (found) return found;
    }
    throw new Error(`Waited ${ms} ms for ${look}`);
  };
  const office: Office = {
    home,
    project,
    agents,
    standins,
    // Takes the channel's name off again: a push of ("composer-prefill", "a", "hi") comes back as
    // ["a", "hi"].
    of: (channel) => pushes.filter(([name]) => name === channel).map(([, ...args]) => args) as never,
    // Calls the handler directly, with a made-up window as the asker. Being async, it turns a
    // handler's throw into a rejection.
    ask: async (channel, ...args) =>
      (agents.requests[channel] as (...all: unknown[]) => never)({ id: "window" }, ...args),
    until,
    // "peek" takes a list of ids and answers with the lines of each under its id.
    screen: async (id) => (await office.ask("peek", [id]))[id]!.join("\n"),
    // A process id alone isn't enough: the mailbox must also have stopped counting the agent as
    // starting.
    ready: (id) => until(() => agents.pidOf(id) !== undefined && !agents.mailbox.isStarting(id)),
    // The agents end first, while their programs and the folder are still there; the folder goes
    // last, with a few tries for files still in use.
    async close() {
      await agents.close();
      await standins.close();
      rmSync(home, { recursive: true, force: true, maxRetries: 5, retryDelay: 50 });
    },
  };
  return office;
}

/** What most tests do in the office that they have open. */
export const inOffice = (office: () => Office) => ({
  hire: (options: HireOptions = {}, name?: string) => office().ask("add-agent", office().project, options, name),
  ready: (id: string) => office().ready(id),
});

export const pause = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));
