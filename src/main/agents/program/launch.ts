import { randomBytes, randomUUID } from "node:crypto";
import { readFile, rm } from "node:fs/promises";
import { join } from "node:path";
import { setTimeout as pause } from "node:timers/promises";
import type { AgentRecord } from "../../../shared/agents";
import { inTurn } from "../../../shared/inTurn";
import { notWoken } from "../../../shared/mail";
import { Refusal } from "../../../shared/refusal";
import { steadyNow } from "../../base/clock";
import { resolveCommand } from "../../base/command";
import { isFile, isFolder, writeWhole } from "../../base/files";
import { restoreWorktree } from "../../git/worktrees";
import type { AgentProvider, Environment } from "../../providers/provider";
import { type Agent, isAwake, seemsAtRest } from "../agent";
import type { Roster } from "../crew/roster";
import type { AgentsParts } from "../deps";
import { startMode } from "../modes";
import type { LaunchPart } from "../services";
import type { Undelivered } from "../talk/undelivered";
import { inRepository } from "./inRepository";
import type { OpenElsewhere } from "./openElsewhere";
import { type Command, type Stint, type StintEvents, startStint } from "./stint";
import type { TerminalHost } from "./terminalHost";

const FIRST_SIZE = { cols: 100, rows: 30 };
/** If the terminal breaks down earlier, the program itself may be the reason. */
const STEADY_MS = 10_000;
const PRIVATE = 0o600;
const LOOK_MS = 25;
/** The terminal's words when there is no such program, and when its arguments are too long. */
const NO_PROGRAM = /^execvp\(3\) failed/;
const TOO_LONG = /^execvp\(3\) failed.*too long/;

/** The folder with the files that a launch gives to the agent's program. */
export const launchFolder = (home: string, id: string): string => join(home, "agents", id);

export interface Launcher {
  /** Starts the agent's program, unless it runs. With `alone` no caller waits: the windows are told why it failed. */
  launch(agent: Agent, alone?: boolean): Promise<void>;
  /** Ends the program and starts it again, by the agent's record as it stands then. */
  relaunch(agent: Agent): void;
  /** Makes a change while the agent's program doesn't run; one that ran is started again after it. */
  between(agent: Agent, change: () => void): Promise<void>;
  /** Ends the program, and any launch or relaunch under way; settles once the program has ended. */
  stop(agent: Agent): Promise<void>;
  /** Ends all programs for good: none is launched any more. */
  close(): Promise<void>;
}

interface LauncherEvents {
  onOutput(agent: Agent, text: string): void;
  onScreen(agent: Agent, stint: Stint): void;
  /** The agent's program is about to be started. */
  onAwake(agent: Agent): void;
  /** A stint has ended: the windows take back what they showed of it. */
  onStintOver(agent: Agent, stint: Stint): void;
  onAsleep(agent: Agent): void;
}

type LauncherDeps = Pick<
  AgentsParts,
  | "home"
  | "environment"
  | "providerOf"
  | "eventsOf"
  | "binFor"
  | "services"
  | "preferences"
  | "chats"
  | "accounts"
  | "identityFor"
  | "mailbox"
  | "noteRunning"
> & { openElsewhere: OpenElsewhere };

export function createLauncher(
  deps: LauncherDeps,
  roster: Roster,
  host: TerminalHost,
  undelivered: Undelivered,
  events: LauncherEvents,
): Launcher {
  const { home, providerOf, mailbox } = deps;
  /** One at a time: each reads a whole conversation into memory. */
  const forgetting = inTurn();
  let closed = false;

  async function launch(agent: Agent, alone?: boolean): Promise<void> {
    if (closed || agent.leaving || agent.starting?.stopped === false) return;
    if (!agent.stint) await start(agent, alone);
    // The agent is woken while its program still ends.
    else if (agent.stint.stopping) startAgain(agent);
  }

  async function start(agent: Agent, alone = false): Promise<void> {
    const attempt = { stopped: false };
    agent.starting = attempt;
    agent.lastLine = undefined;
    events.onAwake(agent);
    let failure: Error | undefined;
    try {
      // First of all: what follows writes into the conversation.
      await deps.openElsewhere.assertClosed(agent.record, launchFolder(home, agent.record.id));
      await undelivered.collect(agent);
      const command = await commandOf(agent);
      if (!attempt.stopped) {
        const { id, wakesUntil } = agent.record;
        if (wakesUntil !== undefined && wakesUntil <= Date.now()) {
          mailbox.fromOffice(id, notWoken);
          // The turn that begins with this tells what is to wake it still.
          agent.record.wakesUntil = Number.MAX_SAFE_INTEGER;
        }
        undelivered.programStarts(agent);
        agent.stint = startStint(command, host, stintEvents(agent));
      }
    } catch (error) {
      failure = error as Error;
    }
    if (agent.starting === attempt) {
      agent.starting = undefined;
      // A window may show the agent as awake already.
      if (!agent.stint) fallAsleep(agent, alone ? failure?.message : undefined);
    }
    try {
      if (failure) throw failure;
      await agent.stint?.started;
    } catch (error) {
      if (!alone) throw error;
    }
    deps.noteRunning();
  }

  async function commandOf(agent: Agent): Promise<Command> {
    const { record, journal } = agent;
    const provider = providerOf(record);
    matchConversation(agent, provider, roster, deps.accounts);
    deps.chats.follow(record, true);
    if (record.branch && !isFolder(record.cwd)) await restoreWorktree(record.repoPath, record.cwd, record.branch);
    if (!isFolder(record.cwd)) throw new Refusal(`${record.name}'s folder is not there any more: ${record.cwd}`);
    const token = randomBytes(24).toString("hex");
    const parts = await deps.services.launchParts(record, { office: deps.services.usesOffice(provider) });
    const files = await prepare(provider, agent, token, parts);
    const env = await environmentOf(agent, provider, [files.env, ...parts.map(({ env }) => env ?? {})]);
    const resumed = record.started || record.forkOf !== undefined;
    const { file, prefix } = resolveCommand(deps.binFor(provider));
    // The person's own rules come last.
    const openings = [files.opening, earlierWork(record), ...parts.map(({ opening }) => opening ?? "")];
    const houseRules = openingText([...openings, deps.preferences().houseRules]);
    await renewOpening(record, provider, openingText([houseRules, record.options?.instructions ?? ""]));
    const allowTools = fromAll(parts, "allowTools");
    const args = provider.args({
      agent: record,
      files,
      permissionMode: process.env.QM_PERMISSION_MODE,
      options: { ...record.options, permissionMode: startMode(record) },
      houseRules,
      pluginDirs: fromAll(parts, "plugins"),
      allowTools,
    });
    const asks = parts.flatMap(({ rules }) => rules?.ask ?? []);
    const allowed = new Set(allowTools.filter((tool) => !asks.includes(tool)));
    const size = agent.size ?? FIRST_SIZE;
    const bound = () => provider.keys.bound(record.configDir);
    return { file, args: [...prefix, ...args], cwd: record.cwd, env, size, token, resumed, allowed, journal, bound };
  }

  /** A conversation keeps its first opening text: unless it drops that, a new one never reaches the agent. */
  async function renewOpening(record: AgentRecord, provider: AgentProvider, text: string): Promise<void> {
    const file = join(launchFolder(home, record.id), "opening.txt");
    const isNew = !record.started && !record.forkOf;
    if (!isNew && (await readFile(file, "utf8").catch(() => undefined)) === text) return;
    const forgot = record.started && (await forgetting(() => forget(record, provider)));
    // A fork takes its opening text from the other conversation: the next launch renews it.
    if (forgot || isNew) writeWhole(file, text, PRIVATE);
    else await rm(file, { force: true });
  }

  async function prepare(provider: AgentProvider, agent: Agent, token: string, parts: LaunchPart[]) {
    const source = deps.eventsOf(provider);
    const mcpUrl = deps.services.ask.officeUrl();
    const rules = parts.map((part) => part.rules ?? {});
    if (!source) throw new Refusal("Local servers are not running yet.");
    source.programStarts(agent.record.id, token, () => provider.transcript.file(agent.record));
    const files = await provider.prepare({
      dir: launchFolder(home, agent.record.id),
      cwd: agent.record.cwd,
      configDir: agent.record.configDir,
      ...(await inRepository(agent.record)),
      hookUrl: source.url(),
      mcpUrl,
      agentToken: token,
      platform: process.platform,
      rules: { allow: fromAll(rules, "allow"), ask: fromAll(rules, "ask"), deny: fromAll(rules, "deny") },
      folders: fromAll(parts, "folders"),
    });
    return { ...files, env: { QM_AGENT_TOKEN: token, ...(mcpUrl && { QM_MCP_URL: mcpUrl }), ...files.env } };
  }

  const environmentOf = async (
    { record }: Agent,
    provider: AgentProvider,
    launch: Environment[],
  ): Promise<Environment> => ({
    ...(await deps.environment()),
    ...Object.assign({}, ...launch),
    ...deps.accounts.envFor(provider.id, record.configDir),
    ...(await deps.identityFor(record.repoPath)),
  });

  const stintEvents = (agent: Agent): StintEvents => ({
    onOutput: (_run, text) => events.onOutput(agent, text),
    onScreen: (stint) => events.onScreen(agent, stint),
    onExit(stint) {
      const words = lastWords(agent, stint);
      agent.stint = undefined;
      for (const change of agent.changes.splice(0)) change();
      void undelivered.collect(agent, stint);
      events.onStintOver(agent, stint);
      // Not the program was at fault, but its terminal, and the conversation is whole.
      if (stint.terminalBroke && !stint.stopping && steadyNow() - stint.startedAt > STEADY_MS) startAgain(agent);
      deps.noteRunning();
      const next = agent.relaunch;
      agent.relaunch = false;
      if (!next) return fallAsleep(agent, words);
      void start(agent, true);
    },
  });

  /** Why the program ended by itself: one that never got ready has printed that. */
  function lastWords(agent: Agent, stint: Stint): string | undefined {
    if (stint.stopping || stint.prompts.refused) return undefined;
    if (stint.terminalBroke) return "Its terminal broke down.";
    if (stint.ready) return seemsAtRest(agent) ? undefined : "Its program ended in the middle of its work.";
    const { screen, label } = providerOf(agent.record);
    const printed = screen.lastLine(stint.screen());
    if (printed && TOO_LONG.test(printed))
      return "What it is told at its start is too long. Tell it less in the playbook.";
    return printed && NO_PROGRAM.test(printed) ? `${label} was not found on this computer.` : printed;
  }

  function fallAsleep(agent: Agent, lastLine?: string) {
    agent.lastLine = lastLine || undefined;
    mailbox.programEnded(agent.record.id);
    events.onAsleep(agent);
  }

  /** Has the end of the stint followed by a new launch, which gets the agent's waiting letters. */
  function startAgain(agent: Agent) {
    agent.relaunch = true;
    mailbox.programRestarts(agent.record.id);
  }

  async function stop(agent: Agent) {
    agent.relaunch = false;
    if (agent.starting) agent.starting.stopped = true;
    await agent.stint?.end();
  }

  function relaunch(agent: Agent) {
    if (!agent.stint || !isAwake(agent) || closed || agent.leaving) return;
    startAgain(agent);
    void agent.stint.end();
  }

  return {
    launch,
    relaunch,
    async between(agent, change) {
      // A launch under way has read the record already.
      while (agent.starting) await pause(LOOK_MS);
      if (!agent.stint) return change();
      await new Promise<void>((resolve, reject) => {
        agent.changes.push(() => {
          try {
            resolve(change());
          } catch (error) {
            reject(error);
          }
        });
        relaunch(agent);
      });
    },
    stop,
    async close() {
      closed = true;
      mailbox.close();
      await Promise.all(roster.all().map(stop));
      await Promise.all(roster.all().map((agent) => undelivered.collect(agent)));
    },
  };
}

/** A program that is to resume a missing conversation, or begin an existing one, would end at once. */
function matchConversation(
  { record }: Agent,
  { transcript }: AgentProvider,
  roster: Roster,
  accounts: Pick<LauncherDeps["accounts"], "findConversation">,
): void {
  // The login's folder may have been deleted, and the conversation may lie under another login.
  if (record.started && !transcript.exists(record)) accounts.findConversation(record);
  const source = record.forkOf && { ...record, sessionId: record.forkOf };
  if (source && !transcript.exists(source)) delete record.forkOf;
  const exists = transcript.exists(record);
  // A program that was killed at once, or met a full disk, leaves a file without a message: no conversation can go on or
  // begin there.
  const isStuck = !exists && isFile(transcript.file(record));
  if (isStuck) record.sessionId = randomUUID();
  if (exists === record.started && !isStuck) return;
  record.started = exists;
  if (exists) delete record.forkOf;
  roster.persistNews();
}

/** An agent that can't forget is launched all the same. */
const forget = (record: AgentRecord, { transcript }: AgentProvider): Promise<boolean> =>
  transcript.forgetInstructions(record).then(
    () => true,
    (error) => {
      console.error(`the old opening text of ${record.id}:`, error);
      return false;
    },
  );

const fromAll = <Name extends string>(parts: { [Key in Name]?: string[] }[], name: Name): string[] =>
  parts.flatMap((part) => part[name] ?? []);

const earlierWork = ({ earlier, branch }: AgentRecord): string =>
  earlier && earlier !== branch
    ? `What was committed earlier in this conversation lies on the branch ${earlier}, not in your folder, which is a new one.`
    : "";

/** An argument ends at a NUL byte: one in a skill's text would cut off the rest. */
const openingText = (pieces: string[]): string =>
  pieces
    .filter((piece) => piece.trim())
    .join("\n\n")
    .replaceAll("\0", "");
