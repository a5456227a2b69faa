import { randomBytes } from "node:crypto";
import { existsSync, mkdirSync } from "node:fs";
import { join } from "node:path";
import { Refusal } from "../../shared/refusal";
import { resolveCommand } from "../app/command";
import { pvdHint } from "../git/worktrees";
import type { AgentProvider, Environment } from "../providers/provider";
import type { Agent } from "./agent";
import type { AgentsParts } from "./deps";
import type { Roster } from "./roster";
import { type Run, type RunEvents, startRun } from "./run";
import type { TerminalHost } from "./terminalHost";

/** How long a permission request is held for the person. */
export const PERMISSION_TIMEOUT_SEC = 300;
const FIRST_SIZE = { cols: 100, rows: 30 };

export interface Launcher {
  /** Starts the agent's program; one that runs stays as it is. */
  launch(agent: Agent): Promise<void>;
  /** Ends the program and starts it again from the agent's record as it then stands. */
  relaunch(agent: Agent, freshInstructions?: boolean): void;
  /** Ends the program, and with it any launch or relaunch under way; settles once it is gone. */
  stop(agent: Agent): Promise<void>;
  /** Ends them all for good: nothing is launched any more. */
  close(): Promise<void>;
}

export interface LauncherEvents {
  onOutput(agent: Agent, text: string): void;
  onScreen(agent: Agent, run: Run): void;
  /** A run is over; what was shown of it is taken back. */
  onRunOver(agent: Agent, run: Run): void;
  /** The agent sleeps now. */
  onAsleep(agent: Agent): void;
}

type LauncherDeps = Pick<
  AgentsParts,
  | "home"
  | "environment"
  | "providerOf"
  | "eventsOf"
  | "binFor"
  | "mcpUrl"
  | "preferences"
  | "chats"
  | "accounts"
  | "identityFor"
  | "mailbox"
  | "noteRunning"
>;

export function createLauncher(
  deps: LauncherDeps,
  roster: Roster,
  host: TerminalHost,
  events: LauncherEvents,
): Launcher {
  const { home, providerOf, mailbox } = deps;
  let closed = false;

  async function launch(agent: Agent): Promise<void> {
    if (closed || agent.leaving) return;
    if (agent.run) {
      // Woken while it still goes to sleep.
      if (agent.run.stopping) agent.relaunch ??= { freshInstructions: false };
      return;
    }
    if (agent.starting?.stopped === false) return;
    const start = { stopped: false };
    agent.starting = start;
    agent.lastLine = undefined;
    try {
      const provider = providerOf(agent.record);
      matchConversation(agent, provider, roster);
      deps.chats.follow(agent.record, true);
      const token = randomBytes(24).toString("hex");
      const files = await prepare(provider, agent, token);
      const env = await environmentOf(agent, provider, files.env);
      if (start.stopped) return;
      const command = resolveCommand(deps.binFor(provider));
      const args = provider.args({
        agent: agent.record,
        files,
        permissionMode: process.env.QM_PERMISSION_MODE,
        options: agent.record.options ?? {},
        houseRules: openingText([pvdHint(agent.record.cwd), deps.preferences().houseRules]),
        addDirs: ownFolders(home),
        pluginDirs: [],
        allowTools: [],
      });
      agent.run = startRun(
        {
          file: command.file,
          args: [...command.prefix, ...args],
          cwd: agent.record.cwd,
          env,
          size: agent.size ?? FIRST_SIZE,
          token,
        },
        host,
        runEvents(agent),
      );
      await agent.run.started.catch((error) => {
        agent.run = undefined;
        throw error;
      });
      deps.noteRunning();
    } finally {
      if (agent.starting === start) agent.starting = undefined;
    }
  }

  function prepare(provider: AgentProvider, agent: Agent, token: string) {
    const source = deps.eventsOf(provider);
    if (!source) throw new Refusal("Local servers are not running yet.");
    return provider
      .prepare({
        dir: join(home, "agents", agent.record.id),
        hookUrl: source.url,
        mcpUrl: deps.mcpUrl?.() ?? "",
        agentToken: token,
        permissionTimeoutSec: PERMISSION_TIMEOUT_SEC,
        platform: process.platform,
        rules: { allow: [], ask: [], deny: [] },
      })
      .then((files) => ({ ...files, env: { QM_AGENT_TOKEN: token, ...files.env } }));
  }

  const environmentOf = async (
    { record }: Agent,
    provider: AgentProvider,
    launch: Environment,
  ): Promise<Environment> => ({
    ...(await deps.environment()),
    ...launch,
    ...deps.accounts.envFor(provider.id, record.configDir),
    ...deps.identityFor(record.repoPath),
  });

  const runEvents = (agent: Agent): RunEvents => ({
    onOutput: (_run, text) => events.onOutput(agent, text),
    onScreen: (run) => events.onScreen(agent, run),
    onExit(run) {
      agent.run = undefined;
      deps.noteRunning();
      events.onRunOver(agent, run);
      const again = agent.relaunch;
      agent.relaunch = undefined;
      if (!again) {
        asleep(agent, run);
        return;
      }
      if (again.freshInstructions) providerOf(agent.record).transcript.forgetInstructions(agent.record);
      launch(agent).then(
        () => {
          // Stopped before the new program was there.
          if (!agent.run && !agent.starting) end(agent);
        },
        (error: Error) => end(agent, error.message),
      );
    },
  });

  function asleep(agent: Agent, run: Run) {
    // A program that ends by itself before it was ready has said why.
    const early = !run.ready && !run.stopping && !run.prompts.refused;
    end(agent, early ? providerOf(agent.record).screen.lastLine?.(run.screen()) : undefined);
  }

  function end(agent: Agent, lastLine?: string) {
    agent.lastLine = lastLine || undefined;
    mailbox.gone(agent.record.id);
    events.onAsleep(agent);
  }

  async function stop(agent: Agent) {
    agent.relaunch = undefined;
    if (agent.starting) agent.starting.stopped = true;
    await agent.run?.end();
  }

  return {
    launch,
    relaunch(agent, freshInstructions = false) {
      if (!agent.run || closed || agent.leaving) return;
      agent.relaunch = { freshInstructions: freshInstructions || agent.relaunch?.freshInstructions === true };
      mailbox.restarting(agent.record.id);
      void agent.run.end();
    },
    stop,
    async close() {
      closed = true;
      await Promise.all(roster.all().map(stop));
    },
  };
}

/** The program resumes a conversation that is there, and starts one that isn't: told otherwise, it would end at once. */
function matchConversation({ record }: Agent, { transcript }: AgentProvider, roster: Roster): void {
  const source = record.forkOf && { ...record, sessionId: record.forkOf };
  if (source && transcript.exists?.(source) === false) delete record.forkOf;
  const exists = transcript.exists?.(record);
  if (exists === undefined || exists === record.started) return;
  record.started = exists;
  if (exists) delete record.forkOf;
  roster.persist();
}

/** The folders of the app that agents may read: what people attach for them, and the library when there is one. */
function ownFolders(home: string): string[] {
  const attachments = join(home, "attachments");
  const library = join(home, "library");
  mkdirSync(attachments, { recursive: true });
  return existsSync(library) ? [attachments, library] : [attachments];
}

export const openingText = (pieces: string[]): string => pieces.filter((piece) => piece.trim()).join("\n\n");
