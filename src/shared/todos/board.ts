// A project's todo board, shared by the person and the agents.

/** Who made or changed a task. */
export interface Actor {
  kind: "human" | "agent";
  name: string;
  /** Missing for a sender of mail that is no agent of the project. */
  id?: string;
  provider?: string;
  /** For a subagent: the name of the agent at the top that it works for. */
  forMain?: string;
}

/** A message in an agent's chat. */
export interface MessageLink {
  agentId: string;
  /** Empty when the message was not in the chat yet. */
  itemId: string;
  at: number;
  /** The start of its text, as written; empty when it was no reply of the agent's. */
  excerpt: string;
}

export interface TodoCommit {
  sha: string;
  subject: string;
}

export interface TodoLabel {
  name: string;
  /** "#rrggbb" */
  color: string;
}

export type TodoEvent = "created" | "updated" | "claimed" | "assigned" | "asked" | "done" | "reopened" | "moved";

export interface TodoHistoryEntry {
  at: number;
  by: Actor;
  what: TodoEvent;
  note?: string;
  link?: MessageLink;
}

export type TodoStatus = "open" | "doing" | "blocked" | "done";

export interface Todo {
  /** A number that no other task of the board ever had. */
  id: string;
  list: string;
  title: string;
  /** The task that this one is a part of; that one is never a part itself. */
  parent?: string;
  notes: string;
  status: TodoStatus;
  /** Only the person can do it. */
  needsYou: boolean;
  /** The app made it from a request of the person's. */
  auto?: true;
  /** Somebody gave it a title or a list after it was made. */
  named?: true;
  /** Its place in its list; there may be gaps and ties. */
  order: number;
  createdAt: number;
  createdBy: Actor;
  createdLink?: MessageLink;
  updatedAt: number;
  updatedBy: Actor;
  /** Oldest first. */
  history: TodoHistoryEntry[];
  labels?: string[];
  claimedBy?: Actor;
  /** From then on its agent's work belongs to it. */
  since?: number;
  blockedWhy?: string;
  doneAt?: number;
  doneBy?: Actor;
  doneNote?: string;
  doneLink?: MessageLink;
  doneHow?: string;
  doneFiles?: string[];
  /** Newest first. */
  doneCommits?: TodoCommit[];
  /** The turn that worked on it was cut off, and nobody has said anything of it since. */
  stale?: true;
  /** The app finished it because the turn ended. */
  closedAtTurnEnd?: true;
  /** The app finished it: the turn ended, or the agent was found no longer at work. */
  closedBy?: "turn" | "stopped";
}

export interface TodoBoard {
  lists: string[];
  /** In the order in which they were made. */
  todos: Todo[];
  next: number;
  labels?: TodoLabel[];
}

export interface NewTodo {
  title: string;
  list?: string;
  notes?: string;
  needsYou?: boolean;
  parent?: string;
  labels?: string[];
  auto?: boolean;
}

/** What is missing stays as it is. */
export interface TodoPatch extends Pick<NewTodo, "notes" | "needsYou" | "list" | "labels"> {
  title?: string;
  /** "" takes the task out of its umbrella. */
  parent?: string;
  status?: TodoStatus;
  blockedWhy?: string;
}

/** One edit of many tasks. */
export type BulkOp =
  { op: "done" | "reopen" | "remove" } | { op: "needsYou"; on: boolean } | { op: "move"; list: string };

/** The fields of a task that changed; null for one that it hasn't any more. A new task has all. */
export type TodoChange = { id: string } & { [Field in keyof Todo]?: Todo[Field] | null };

/** What changed of a board since a version that a page holds: `withChanges` brings it up to date. */
export interface BoardChanges extends Omit<TodoBoard, "todos"> {
  todos: TodoChange[];
  removed: string[];
}

/** With `more`, the rest comes when that version is named. */
export type BoardPart = { version: string; more?: true } & ({ board: TodoBoard } | { changes: BoardChanges });

/** `key` names the project in pushes. */
export type BoardAnswer = { key: string } & BoardPart;
