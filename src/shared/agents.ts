// Agents as both sides know them: their records, what they are hired with, and what they do.
import type { KeptSaid } from "./said";
import type { HeldMerge, LetLand } from "./workflows/landing";

export const ACTIVITIES = [
  "thinking",
  "researching",
  "implementing",
  "running",
  "delegating",
  "compacting",
  "idle",
  "waiting",
  "permission",
  "blocked",
  "asleep",
] as const;

export type AgentActivity = (typeof ACTIVITIES)[number];

/** At what somebody asked for. */
export const ON_TASK: ReadonlySet<AgentActivity> = new Set([
  "thinking",
  "researching",
  "implementing",
  "running",
  "delegating",
]);

/** The activities that count as working. A program compacts for itself: nothing that was asked for ends with it. */
export const WORKING: ReadonlySet<AgentActivity> = new Set([...ON_TASK, "compacting"]);

/** It has nothing left to do. Before its program's first word it has nothing either. */
export const isResting = (activity: AgentActivity | undefined): activity is "idle" | "waiting" | undefined =>
  activity === undefined || activity === "idle" || activity === "waiting";

/** No turn is under way. One that failed is over, too, though it left work: another model may be just what helps. */
export const isTurnOver = (activity: AgentActivity | undefined): boolean =>
  isResting(activity) || activity === "blocked" || activity === "asleep";

export type Effort = "low" | "medium" | "high" | "xhigh" | "max";
export const ALL_EFFORTS: readonly Effort[] = ["low", "medium", "high", "xhigh", "max"];

/** What an agent is launched with; only what the person chose is present. */
export interface HireOptions {
  provider?: string;
  model?: string;
  effort?: string;
  permissionMode?: string;
  budgetUsd?: number;
  instructions?: string;
  chrome?: boolean;
  remote?: boolean;
  inPlace?: boolean;
  account?: string;
  role?: string;
}

export interface ChangedLines {
  added: number;
  removed: number;
}

export interface TokenTotals {
  input: number;
  output: number;
}

/** How the task of a subagent ended. */
export interface TaskEnd {
  /** "failed": its program gave up the turn. "stopped": by whoever asked for it. "silent": without a word. */
  how: "answered" | "failed" | "stopped" | "silent";
  /** What it said last. */
  text: string;
  at: number;
}

/** One agent as kept in agents.json. */
export interface AgentRecord {
  id: string;
  name: string;
  /** The agent program's conversation id. */
  sessionId: string;
  /** The project folder it was hired into. */
  repoPath: string;
  /** Where its program runs: its worktree, else the project folder. */
  cwd: string;
  branch: string | null;
  base: string | null;
  provider?: string;
  account?: string;
  configDir?: string;
  /** The program's conversation exists, so a launch resumes it. */
  started: boolean;
  /** Its program has taken input there: its folder is trusted. */
  trusted?: true;
  hiredAt?: number;
  options?: HireOptions;
  /** The permission mode that the person chose since it was hired: whatever starts its program goes by that. */
  chosenMode?: string;
  /** The same from before its role named another: it holds again once that role goes. */
  ownMode?: string;
  /** The agent that it works for: this one is a subagent. */
  parent?: string;
  task?: string;
  taskEnd?: TaskEnd;
  /** It is its project's workflow builder, which works behind the scenes. */
  builder?: true;
  forkOf?: string;
  cloneOf?: string;
  /** It goes on with the conversation of an agent that is gone, whose work lies on this branch. */
  earlier?: string;
  group?: string;
  activeAt?: number;
  usageCursor?: number;
  costSeen?: number;
  tokensSeen?: TokenTotals;
  /** Lines of plans among those that its program counts: they are no work yet. */
  planLines?: ChangedLines;
  workedMs?: number;
  /** When its last program was started; absent once the messages that it left undelivered stand in `said`. */
  queueSince?: number;
  /** The conversation's length at that time: the clock may have been set back since. */
  queueFrom?: { sessionId: string; bytes: number };
  /** Conversations that this program has left since ("/clear"), oldest first: its queue went along into the next one. */
  queueWasIn?: string[];
  /** Shell commands that the person typed in the terminal, as the screen showed them: some of them may be queued. */
  shellTyped?: { begins: string; at: number }[];
  /** The agent works or asks a question: its program's end would leave that undone. */
  atWork?: true;
  /** A usage limit cut its turn off, and its program is to go on by itself, which the program's end would prevent. */
  goesOnLater?: true;
  /** When the person chose that its turn waits out a usage limit: its next program may meet that limit, too. */
  waitsOutLimit?: number;
  /** Its program will go on by itself at some time. One that starts at this time or later may not. */
  wakesUntil?: number;
  /** The messages of its journal that must outlive the app. */
  said?: readonly KeptSaid[];
  /** The letters in its mailbox that must outlive the app. */
  owed?: KeptLetter[];
  /** The head of its branch that its last push was let through with, until that is out. */
  letThrough?: string;
  /** What its git held back, until the person decides or it is out. */
  held?: HeldMerge;
  /** What the person let land of that. */
  letLand?: LetLand;
  /** The codes of the decisions that its person was last asked to answer by a message. */
  askedCodes?: string[];
  /** Its program's hooks are switched off: nothing keeps it from editing files. */
  hooksOff?: true;
  /** Its folder and branch are being deleted; `merged` says what may go with them. */
  removing?: { merged: boolean | string };
}

/** The person's words go first, then the office's, then mail of other agents. */
export interface KeptLetter {
  from: "person" | "office" | "mail";
  text: string;
  /** The workflow run that it is about: once that is called off, nobody needs to hear it. */
  run?: string;
  message?: MailMessage;
  expectsReply?: boolean;
  /** The person handed this work over: it waits for the agent's next program, like the person's own words. */
  outlivesProgram?: boolean;
}

/** An agent as the windows list it. */
export interface ListedAgent extends AgentRecord {
  online: boolean;
  activity?: AgentActivity;
  /** The end of its program or of the app cut its turn off, and it didn't go on since. */
  cutOff?: true;
  /** Why its program ended by itself, before it was ready or in the middle of its work. */
  lastLine?: string;
}

/** What an earlier agent of the same name left behind in the repository. */
export interface Leftover {
  branch: string;
  path: string;
  hasBranch: boolean;
  hasFolder: boolean;
  /** The folder is one of git's worktrees of the repository. */
  registered: boolean;
  /** Commits on the branch that HEAD doesn't have. */
  unmerged: number;
  /** Changed files in the worktree, or entries of a folder that git doesn't know. */
  dirty: number;
}

export interface LeftoverInUse extends Leftover {
  /** The agent that still works on it, in whichever project of the same repository. */
  inUse?: string;
}

export type LeftoverChoice = "replace" | "reuse";
export type RemovalMode = "keep-worktree" | "discard";
/** What would go with an agent unseen. */
export interface Losses {
  /** What isn't committed in its worktree, in lines of git's short status. */
  dirty: string;
  /** The same of the subagents that go with it. */
  subagents?: { name: string; dirty: string }[];
  /** Files with text that was never saved in the file editor. */
  unsaved?: string[];
}
/** What an agent has committed and nobody has merged: it stays on its branch when the agent goes. */
export interface Unmerged {
  branch: string;
  base: string;
  /** What each commit says of itself, the newest first. */
  subjects: string[];
  /** The same of other branches on which it committed for its tasks. */
  others?: Pick<Unmerged, "branch" | "subjects">[];
}
export type Removal = { ok: true } | ({ ok: false } & Losses);

export interface AgentProfile {
  hiredAt: number | null;
  hiredEstimated: boolean;
  workedMs: number;
  turns: number;
  /** The three tools it used most, most used first. */
  tools: [name: string, count: number][];
  files: number;
  subagents: number;
  commits: number | null;
}

/** A command left running under an agent's program. */
export interface AgentProc {
  pid: number;
  command: string;
  /** Seconds since it started. */
  age: number;
}

export type HandoffKind = "review" | "continue" | "answer";
export type HandoffReceiver = { agent: string } | { hire: string };

export interface MailMessage {
  id: string;
  fromId: string;
  toId: string;
  text: string;
  status: "queued" | "delivered" | "dropped" | "asleep" | "limit";
  at: number;
  broadcast?: string;
  reason?: string;
  /** The names of those two that are subagents, by their ids: no window lists them. */
  subagents?: Record<string, string>;
}
