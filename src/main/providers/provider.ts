// What the app needs to know about one kind of agent program. Nothing outside `providers/` names a program or
// assumes what its screen looks like.
import type { AgentRecord, ChangedLines, HireOptions } from "../../shared/agents";
import type { ChatItem, PastSession, SubagentInfo } from "../../shared/chat";
import type {
  AgentEvent,
  AskQuestion,
  BtwOverlay,
  PermissionCard,
  PermissionDecision,
  QuestionAnswer,
  StatusReading,
  TerminalMenu,
} from "../../shared/events";
import type { LimitWindow } from "../../shared/limitWindows";
import type { ProgramTools } from "../../shared/mcp/manage";
import type { Doing } from "../../shared/modes";
import type { AccountRow } from "../../shared/projects";
import type { Detection, MailPlan, ProgramTraits, SlashCommand, StaleMail } from "../../shared/providers";
import type { Reading } from "./readings";
import type { Screen } from "./screen";

/** Runs the program with an argument list and gives its standard output; fails when the program fails. */
export type RunProgram = (args: string[]) => Promise<string>;

export interface AgentProvider extends ProgramTraits {
  bin: string;
  detect(programPath: string, run?: RunProgram): Promise<Detection>;
  accounts: AccountSupport;
  /** Asks the program how much is left of a login's allowances. */
  limits: { read(run: RunProgram): Promise<LimitWindow[]> };
  calls: CallTranslator;
  transcript: TranscriptReader;
  screen: ScreenReader;
  keys: ProgramKeys;
  /** The program reports each request by itself: the totals of its status readings would count requests twice. */
  countsRequests: boolean;
  /** How an agent is launched that only reads: its permission mode, and the tools it is denied. */
  reading: { mode: string; deny: string[] };
  commands: { list(folder: string, login: string): Promise<SlashCommand[]> };
  tools: ToolManager;
  events: { start(options: EventOptions): Promise<EventHandle> };
  env(environment: Environment): Environment;
  prepare(input: PrepareInput): Promise<LaunchFiles>;
  args(input: LaunchInput): string[];
  /** Only for a program whose launches can't be told the way to the office, as the capability `mail` says. */
  mail?: MailConnection;
}

/** The program's own lists of MCP servers and plugins: the arguments that print and change them. */
export interface ToolManager {
  list: { servers: string[]; plugins: string[] };
  parse(servers: string, plugins: string): ProgramTools;
  /** The arguments for one change; refuses any other action. */
  manage(action: Record<string, unknown>): string[];
}

/**
 * The program's one connection to the office, made once, in a list of servers that the person has there. With it comes
 * the app's plugin, through which the program reports.
 */
export interface MailConnection {
  status(): "connected" | "missing";
  problem(): { kind: "left-behind"; program: string; names: string[] } | { kind: "missing"; names: [] } | null;
  /** What connecting changes, before it does. */
  plan(): MailPlan;
  /** Entries that a removed build of the app left there. */
  stale(): StaleMail[];
  removeStale(programPath: string, name: string): Promise<void>;
  connect(programPath: string): Promise<void>;
  disconnect(programPath: string): Promise<void>;
}

export type Environment = Record<string, string | undefined>;

export type LoginStatus = Pick<AccountRow, "loggedIn" | "cloud" | "email">;

/** How the program is pointed at another login's config folder. */
export interface AccountSupport {
  ownHome(): string;
  /** Entries of the own folder that every account folder links to. */
  shared: string[];
  env(folder: string): Record<string, string>;
  /**
   * How the login reaches its model, for a program that the app starts by itself: that can't ask the person, and runs
   * without most of their settings. Without a folder it is the program's own login.
   */
  reach(environment: Environment, folder?: string): { env: Environment; settings: Record<string, unknown> };
  signInArgs: string[];
  status(programPath: string, environment: Environment): Promise<LoginStatus>;
  /** What an account's folder lacks of what the person answered once, so that no agent there is asked again. */
  firstFiles(folder: string): Record<string, string>;
  /** A missing folder means the program's own. */
  shareConversation(agent: AgentRecord, fromFolder?: string, toFolder?: string): void;
}

export interface CanonicalCall {
  id: string;
  name: string;
  input: Record<string, unknown>;
}

export interface CallTranslator {
  translate(call: { id: string; name: string; args: Record<string, unknown> }): CanonicalCall[];
  /** The tool's results stay out of the chat. */
  silentResult(name: string): boolean;
}

/** Follows one conversation; made stopped. */
export interface TranscriptFollower {
  start(): void;
  stop(): void;
  /** Settles when the first read is over. */
  readonly ready: Promise<void>;
  readonly hasEarlier: boolean;
  readonly bytes: number;
  /** `before` is the first item that the asker still has. */
  earlier(before?: string): Promise<{ items: ChatItem[]; replace: boolean }>;
  /** Items in front of that one can be given without reading. */
  holdsBefore(id: string): boolean;
}

/** With `replace` the items are the whole list, else they follow those given before. */
export type OnItems = (items: ChatItem[], replace: boolean) => void;

/** A conversation that a program has open, and the command line that started it. */
export interface OpenSession {
  sessionId: string;
  command: string;
}

/** A moment of a conversation, with the length of its file then where that is known. */
export interface ConversationPoint {
  at: number;
  bytes?: number;
}

export interface TranscriptReader {
  exists(agent: AgentRecord): boolean;
  follow(agent: AgentRecord, onItems: OnItems): TranscriptFollower;
  /** The whole conversation; asked again, only what was added is read. */
  readAll(agent: AgentRecord): Promise<ChatItem[]>;
  subagents(agent: AgentRecord): Promise<SubagentInfo[]>;
  subagentConversation(agent: AgentRecord, subagentId: string): Promise<ChatItem[]>;
  /** The project's newest 40 conversations, or all, of the program's own login and of those in `configDirs`. */
  history(folder: string, worktreeRoot: string, configDirs?: readonly string[], all?: boolean): Promise<PastSession[]>;
  /** The programs that have a conversation open, whoever started them, of the same logins; with `only` just those in that one. */
  openSessions(configDirs?: readonly string[], only?: string): Promise<OpenSession[]>;
  /** Whether the login of that config folder has the conversation; without one, the program's own. */
  holds(sessionId: string, configDir?: string): boolean;
  /** The branch that the newest message was said on; undefined where the conversation names none. */
  branchOf(agent: AgentRecord): string | undefined;
  /** The conversation's last permission mode; undefined where it names none. */
  modeOf(agent: AgentRecord): string | undefined;
  /** What the person chose there by commands; a choice that is undefined was left to the program. */
  chosenIn(items: readonly ChatItem[]): Pick<HireOptions, "model" | "effort">;
  /** The session that a rewind has forked to since then; `taken` are the sessions of other agents. */
  forkedSession(agent: AgentRecord, sinceMs: number, sessionsOfOthers: ReadonlySet<string>): Promise<string | null>;
  /** Has the next program resume the conversation from before that message; false where that can't be done. */
  resumeBefore(agent: AgentRecord, id: string): Promise<boolean>;
  /** Has the next program take new instructions in place of those that the conversation began with. */
  forgetInstructions(agent: AgentRecord): Promise<unknown>;
  /** The messages in the program's queue when it ended; `conversations` are those that it had, oldest first. */
  leftInQueue(
    agent: AgentRecord,
    conversations: readonly (ConversationPoint & { sessionId: string })[],
  ): Promise<string[]>;
  /** The messages that were taken back out of the queue since then. */
  takenOutOfQueue(agent: AgentRecord, since: ConversationPoint): Promise<string[]>;
  /**
   * The messages that began a turn or were queued since then, and the shell commands that ran, also where a rewind took
   * them out again; an empty text is one without its words.
   */
  messagesSince(agent: AgentRecord, since: ConversationPoint): Promise<string[]>;
  /** The conversation's file, or where that is expected to begin. */
  file(agent: AgentRecord): string;
  /** Its program doesn't delete the conversation, however long the agent sleeps. */
  keepYoung(agent: AgentRecord): Promise<void>;
  /** How long the conversation's file is. */
  length(agent: AgentRecord): number;
  /** The program reported where it writes the agent's conversation. */
  noteFile(agent: AgentRecord, sessionId: string, file: string): void;
}

/** Gives a driver the screen as it is now, the keyboard, and time. */
export interface ScreenIo {
  screen(): Screen;
  write(keys: string): void;
  sleep(ms: number): Promise<void>;
  bound(): Promise<BoundKeys>;
}

/** The keys of actions for which the person may have chosen others. */
export interface BoundKeys {
  /** Submits the input box: mostly Enter. */
  submit: string;
  /** Leads to the next permission mode. */
  nextMode: string;
  /** Stops the turn. */
  stop: string;
  /** Stops the program's own subagents, once it is pressed a second time. */
  stopAgents: string;
}

export interface MenuState {
  /** Position of the highlighted option, from 0. */
  highlighted: number;
  /** Names the menu, so that a new one in its place can be told apart. */
  key?: string;
}

export interface PlanMenu extends MenuState {
  options: string[];
}

export interface FolderPrompt {
  path: string;
  highlighted: "yes" | "no";
}

/** A menu as it stands on the screen. */
export interface ScreenMenu extends TerminalMenu {
  highlighted: number;
}

export interface RewindList {
  /** The messages in view. */
  entries: { text: string; current: boolean }[];
  /** How many more messages stand above those. */
  above: number;
  highlighted: number;
}

/** The message to go back to. Others may look the same in the program's list: the conversation tells which is meant. */
export interface RewindTarget {
  id: string;
  /** The conversation as the agent's program holds it. */
  items: readonly ChatItem[];
  /** When this run of the program began. */
  startedAt: number;
}

/** Readers take the text of the agent's screen and never fail; drivers read it before and after every key. */
export interface ScreenReader {
  trustPrompt(screen: Screen): FolderPrompt | null;
  answerTrust(io: ScreenIo, trust: boolean): Promise<boolean>;
  addDirPrompt(screen: Screen): FolderPrompt | null;
  answerAddDir(io: ScreenIo, yes: boolean): Promise<boolean>;
  /** The input box is the last thing drawn and nothing is in its way: typing reaches it. */
  inputReady(screen: Screen): boolean;
  looksWorking(screen: Screen): boolean;
  /** The person's hooks run for a message: the program reports no other one before they are done. */
  checksPrompt(screen: Screen): boolean;
  /** What the model's service answered, while the program tries again. */
  retrying(screen: Screen): string | undefined;
  /** A menu or a panel is open, which would take or swallow typed text. */
  anyMenu(screen: Screen): boolean;
  /** A prompt is still there and takes no keys, until what is being written below it is sent or cleared. */
  promptWaits(screen: Screen): boolean;
  planMenu(screen: Screen): PlanMenu | null;
  genericMenu(screen: Screen): ScreenMenu | null;
  /** The terminal is too small for what is open: parts of it are scrolled away. */
  isCut(screen: Screen): boolean;
  answerMenu(io: ScreenIo, detect: (screen: Screen) => MenuState | null, want: number): Promise<boolean>;
  /** Answers the plan menu at that option; words go along with the one that asks for them. */
  answerPlan(io: ScreenIo, want: number, words: string): Promise<boolean>;
  /** The program's question menu, or null. */
  parseAsk(screen: Screen): object | null;
  showsQuestion(question: AskQuestion): (screen: Screen) => boolean;
  driveAnswers(io: ScreenIo, questions: readonly AskQuestion[], answers: QuestionAnswer[]): Promise<boolean>;
  readMode(screen: Screen): string | null;
  setMode(io: ScreenIo, mode: string): Promise<boolean>;
  autoUnavailable(screen: Screen): boolean;
  /** A usage limit cut the turn off, and the program will go on after it; undefined while the screen doesn't tell. */
  goesOnLater(screen: Screen): boolean | undefined;
  /** The option that has it do so, where the menu asks what is to become of a turn that met the limit; else -1. */
  goOnLaterOption(menu: TerminalMenu): number;
  rewindList(screen: Screen): RewindList | null;
  /** The rewind list is open, or the confirmation that follows it. */
  inRewind(screen: Screen): boolean;
  /** A sentence that says what went wrong, or null. */
  openRewindList(io: ScreenIo): Promise<string | null>;
  /** False when the message isn't in the open list, or can't be told from others there. */
  driveRewind(io: ScreenIo, target: RewindTarget): Promise<boolean>;
  btwOverlay(screen: Screen): BtwOverlay | null;
  readRemote(text: string): { link: string } | { unavailable: string } | null;
  /** The input box speaks to one of the program's own subagents, and Esc would stop that one. */
  inSubagent(screen: Screen): boolean;
  /** Leads the keys back to the input box of the conversation; true when they were there, or something covers it. */
  toMainBox(io: ScreenIo): Promise<boolean>;
  /** Stops the program's own subagents, which go on when the turn that started them is stopped. */
  stopAgents(io: ScreenIo): Promise<void>;
  /** What is typed in the input box, all its lines; a hint that the program shows in an empty one is not. */
  typedText(screen: Screen): string;
  /** The same with its own line breaks, and with the pasted texts that the box folds: `pasted`, the newest last. */
  draftText(screen: Screen, pasted: readonly string[]): string;
  /** The same, where the screen alone doesn't tell the program's hint from a typed text. */
  readBox(io: ScreenIo): Promise<string>;
  /** Empties the input box; false when a text stays there. */
  clearBox(io: ScreenIo): Promise<boolean>;
  /** The input box holds a shell command with its "!", which would be said as words. */
  saysShellMark(screen: Screen): boolean;
  /** The input box holds that text, as far as it shows it: a long one may be folded. */
  holdsText(screen: Screen, text: string): boolean;
  /** The last line the program drew, for a program that ended during its launch. */
  lastLine(screen: Screen): string;
  /** What the screen shows of the conversation, without the program's own lines around it. */
  talkText(screen: Screen): string;
}

export interface ProgramKeys {
  paste(text: string): string;
  /** By the person's own settings in that config folder. */
  bound(configDir?: string): Promise<BoundKeys>;
  submitDelayMs: number;
  /** Deletes one line of the input box. */
  clearInput: string;
  /** The next key that gives queued messages back to the input box; null when there is none to press. */
  unqueueStep(screen: Screen, started: boolean): string | null;
  cancel: string;
  /** The keys that follow if the first one didn't stop the turn; without `keys` the first one again. */
  stopAgain: [delayMs: number, keys?: string][];
  /** The first key would only leave a mode of the input box: the next one stops the turn. */
  stopTakesTwo(screen: Screen): boolean;
  /** Whether the interrupt worked. `before` is the screen when its first key was pressed. */
  interrupted(before: Screen, now: Screen): boolean;
}

export interface PermissionRules {
  allow: string[];
  ask: string[];
  deny: string[];
}

export interface PrepareInput {
  /** The agent's own launch folder. */
  dir: string;
  /** Where the agent works, and the config folder of its login when it isn't the program's own. */
  cwd: string;
  configDir?: string;
  /** The first checkout of its repository. */
  checkout?: string;
  /** The project's folders whose settings hold, where the agent has its own: as it has them, and as the person has. */
  places?: { here: string; opened: string }[];
  hookUrl: string;
  /** Empty while the office has no tools to offer. */
  mcpUrl: string;
  agentToken: string;
  platform: string;
  rules: PermissionRules;
  /** Folders that the agent may read besides its own. */
  folders: string[];
}

export interface LaunchFiles {
  settingsFile: string;
  /** What it wouldn't find by itself and is told at its start. */
  opening: string;
  mcpFile?: string;
  env: Record<string, string>;
}

export interface LaunchInput {
  agent: AgentRecord;
  files: LaunchFiles;
  /** From the app's environment; holds if the agent has no choice of its own. */
  permissionMode?: string;
  options: HireOptions;
  houseRules: string;
  pluginDirs: string[];
  allowTools: string[];
}

/** One request to the model, counted exactly. */
export interface RequestRecord {
  id: string;
  at: number;
  model: string;
  input: number;
  cacheRead?: number;
  cacheWrite?: number;
  output: number;
}

/** What one request cost. Its id differs from that of the request's `RequestRecord`. */
export interface RequestPrice {
  id: string;
  at: number;
  model: string;
  usd: number;
  conversation: string;
}

/** Tells who a prompt is from. */
export interface PromptOrigin {
  /** The prompt was typed into the agent's program: no command and no timer of the agent's sent it. */
  fromProgram(): Promise<boolean>;
  /** The program sent the prompt by itself: a timer of the agent's has run out, or a usage limit is over. */
  isFromTimer(): Promise<boolean>;
}

/** Through these an event source reports to the app, and asks it. */
export interface EventOptions {
  agentForToken(token: string): string | null;
  onEvent(event: AgentEvent): void;
  /** Whether the program asks before it edits a file. */
  onHooks(agentId: string, on: boolean): void;
  onPermission(card: PermissionCard): void;
  onPermissionSettled(id: string): void;
  onStatus(reading: StatusReading, agentId: string): void;
  /** The agent wrote its plan, whose lines are counted in the status as well. */
  onPlanWritten(agentId: string, lines: ChangedLines): void;
  /** Where the program writes the conversation, as hooks and status lines report it. */
  onTranscript(agentId: string, sessionId: string, file: string): void;
  onUsage(agentId: string, records: RequestRecord[], cursor?: number): void;
  /** The same price may be reported again. */
  onPrices(agentId: string, prices: RequestPrice[]): void;
  onReadings(agentId: string, readings: Reading[]): void;
  onToolInput(agentId: string, json: string): void;
  onToolUse(agentId: string, tool: string, input: Record<string, unknown>): void;
  onToolFailed(agentId: string, tool: string, input: Record<string, unknown>, error: string): void;
  /** The agent may use that tool without asking. */
  isAllowed(agentId: string, tool: string): boolean;
  /** A sentence that refuses the edit, or null. */
  blockEdit(agentId: string, file: string, folder: string): string | null;
  /** The agent may write that file unasked in any mode. */
  mayWriteUnasked(agentId: string, file: string, folder: string): boolean;
  /** The program would do this unasked in its present mode, but the person wants to be asked. */
  mustAskPerson(agentId: string, whats: readonly Doing[], mode: string | undefined): Promise<boolean>;
  /** The command as it is to run, if it needs no asking; null for any other. */
  approvedCommand(agentId: string, command: string, folder: string): string | null;
  onCompact(agentId: string): void;
  reminderFor(agentId: string, prompt: string, origin: PromptOrigin): Promise<string | null> | string | null;
  callerIsProgram(agentId: string, port: number): Promise<boolean>;
}

export interface EventHandle {
  /** Where an agent that is about to be started reports to; empty for a source that serves no address. */
  url(): string;
  decide(requestId: string, decision: PermissionDecision): void;
  /** The permission request was answered in the terminal. */
  dismiss(agentId: string): void;
  hasPending(agentId: string): boolean;
  /** The program has just been let go on with a tool call, and may ask the person about it in a moment. */
  mayAsk(agentId: string): boolean;
  /** A program is about to be started with that token. The app reads in its conversation what it doesn't report. */
  programStarts(agentId: string, token: string, conversation: () => string): void;
  close(): void;
}
