// How tasks are taken, finished and taken up again, and what is kept of the work.
import { trimmedText } from "../clean";
import { Refusal } from "../refusal";
import type { Actor, MessageLink, Todo, TodoBoard, TodoCommit, TodoStatus } from "./board";
import { changeTodo, findTodo, isUnfinished, stamped, subtasksOf, without } from "./find";

export const NOTE_MAX = 500;
const HOW_MAX = 1_500;
const FILES_MAX = 30;
const COMMITS_MAX = 10;

/** What not every task has. */
type Extra = { [Field in keyof Todo]-?: object extends Pick<Todo, Field> ? Field : never }[keyof Todo];

const ALWAYS: readonly TodoStatus[] = ["open", "doing", "blocked", "done"];
/** While it stands so, a task keeps these. What an open one loses is gone when somebody takes it up again. */
const KEPT_WHILE: Record<Extra, readonly TodoStatus[]> = {
  ...{ parent: ALWAYS, auto: ALWAYS, named: ALWAYS, createdLink: ALWAYS, labels: ALWAYS },
  ...{ claimedBy: ["doing", "blocked"], blockedWhy: ["blocked"], stale: ["open", "doing"] },
  ...{ doneAt: ["done"], doneBy: ["done"], doneNote: ["done"], doneLink: ["done"] },
  ...{ closedAtTurnEnd: ["done"], closedBy: ["done"] },
  // When it was worked on, and how it was done, stays known.
  ...{ since: ALWAYS, doneHow: ALWAYS, doneFiles: ALWAYS, doneCommits: ALWAYS },
};
const EXTRAS = Object.keys(KEPT_WHILE) as Extra[];

/** The task as it stands from now on, without what isn't true of it then. */
export const standing = (todo: Todo, status: TodoStatus): Todo => ({
  ...without(todo, ...EXTRAS.filter((field) => !KEPT_WHILE[field].includes(status))),
  status,
});

export interface DoneExtra {
  how?: string;
  files?: string[];
}

export interface TaskWork {
  /** The newest first. */
  commits: TodoCommit[];
  files: string[];
}

const uniqFiles = (files: readonly string[]): string[] =>
  [...new Set(files.map((file) => file.trim()).filter(Boolean))].slice(0, FILES_MAX);

/** Nobody goes on by itself with what was cut off: another may take it. */
function isFree({ id, status, stale, claimedBy }: Todo, actor: Actor): void {
  if (status === "doing" && !stale && claimedBy && claimedBy.id !== actor.id) {
    throw new Refusal(`${claimedBy.name} is already doing todo ${id}.`);
  }
}

/** Whoever is on it already goes on: what they did until now is part of it. */
function taken(todo: Todo, claimedBy: Actor, since: number): Todo {
  const goesOn = claimedBy.id && isHeldBy(todo, claimedBy.id) && !todo.stale;
  if (goesOn) return { ...standing(todo, "doing"), claimedBy, since: workedSince(todo) };
  return { ...standing(todo, "open"), status: "doing", claimedBy, since };
}

/** The work may have begun before anybody knew that it is a task. */
export function claimTodo(board: TodoBoard, id: string, by: Actor, at: number, since = at): TodoBoard {
  isFree(findTodo(board, id), by);
  const next = changeTodo(board, id, (todo) => stamped(taken(todo, by, since), "claimed", by, at));
  return reopenAbove(next, id, by, at);
}

/** The person puts an agent on it. */
export function assignTodo(board: TodoBoard, id: string, agent: Actor, by: Actor, at: number): TodoBoard {
  isFree(findTodo(board, id), agent);
  const next = changeTodo(board, id, (todo) =>
    stamped(taken(todo, agent, at), "assigned", by, at, { note: agent.name }),
  );
  return reopenAbove(next, id, by, at);
}

export function askedTodo(
  board: TodoBoard,
  id: string,
  agent: Actor,
  by: Actor,
  at: number,
  question: string,
): TodoBoard {
  const note = `${agent.name}: ${trimmedText(question, NOTE_MAX)}`;
  return changeTodo(board, id, (todo) => stamped(todo, "asked", by, at, { note }));
}

/** An umbrella is finished with its parts, and with the last of them unless something else holds it up. */
export function doneTodo(
  board: TodoBoard,
  id: string,
  by: Actor,
  note: string,
  at: number,
  link?: MessageLink,
  extra: DoneExtra = {},
): TodoBoard {
  const before = findTodo(board, id);
  const doneNote = trimmedText(note, NOTE_MAX);
  const how = trimmedText(extra.how, HOW_MAX);
  const files = uniqFiles([...(extra.files ?? []), ...(before.doneFiles ?? [])]);
  const done: Todo = {
    ...standing(before, "open"),
    status: "done",
    doneAt: at,
    doneBy: by,
    ...(doneNote && { doneNote }),
    ...(link && { doneLink: link }),
    ...(how && { doneHow: how }),
    ...(files.length > 0 && { doneFiles: files }),
  };
  let next = changeTodo(board, id, () => stamped(done, "done", by, at, { note: doneNote, link }));

  const unfinished = subtasksOf(next, id).filter(isUnfinished);
  for (const part of unfinished) next = doneTodo(next, part.id, by, "Its umbrella is done.", at);
  if (unfinished.length > 0 || !done.parent) return next;
  const umbrella = findTodo(next, done.parent);
  const waits = umbrella.status === "blocked" || umbrella.needsYou;
  if (!isUnfinished(umbrella) || waits || subtasksOf(next, umbrella.id).some(isUnfinished)) return next;
  return doneTodo(next, umbrella.id, by, "Its last subtask is done.", at);
}

export function reopenTodo(board: TodoBoard, id: string, by: Actor, at: number): TodoBoard {
  const next = changeTodo(board, id, (todo) => stamped(standing(todo, "open"), "reopened", by, at));
  return reopenAbove(next, id, by, at);
}

/** What isn't finished has no finished umbrella. */
export function reopenAbove(board: TodoBoard, id: string, by: Actor, at: number): TodoBoard {
  const { parent, status } = findTodo(board, id);
  if (!parent || status === "done" || isUnfinished(findTodo(board, parent))) return board;
  return reopenTodo(board, parent, by, at);
}

/** Keeps what was done while a task was in hand, beside what is known already; nobody changed the task by that. */
export function attachWork(board: TodoBoard, id: string, { commits, files }: TaskWork): TodoBoard {
  const { doneCommits = [], doneFiles = [] } = findTodo(board, id);
  const short = commits.map(({ sha, subject }) => ({ sha: sha.slice(0, 12), subject: subject.trim().slice(0, 160) }));
  const older = doneCommits.filter((known) => !short.some(({ sha }) => sha === known.sha));
  const allCommits = [...short, ...older].slice(0, COMMITS_MAX);
  const allFiles = uniqFiles([...doneFiles, ...files]);
  return changeTodo(board, id, (todo) => ({
    ...todo,
    ...(allFiles.length > 0 && { doneFiles: allFiles }),
    ...(allCommits.length > 0 && { doneCommits: allCommits }),
  }));
}

export const isHeldBy = ({ status, claimedBy }: Todo, agentId: string): boolean =>
  status === "doing" && claimedBy?.id === agentId;

/** When a task was last taken, or given to an agent. */
export const takenAt = ({ history, createdAt }: Todo): number =>
  history.findLast(({ what }) => what === "claimed" || what === "assigned")?.at ?? createdAt;

/** From when on its agent's work belongs to a task. */
export const workedSince = (todo: Todo): number => todo.since ?? takenAt(todo);

/** The agent's turn was cut off: of what the app made of requests, nothing that was in hand is in work any more. */
export function markStale(
  board: TodoBoard,
  agentId: string,
  wasInHand: (todo: Todo) => boolean = () => true,
): TodoBoard {
  const isCut = (todo: Todo) => todo.auto && !todo.stale && isHeldBy(todo, agentId) && wasInHand(todo);
  if (!board.todos.some(isCut)) return board;
  return { ...board, todos: board.todos.map((todo) => (isCut(todo) ? { ...todo, stale: true } : todo)) };
}

/** Nobody works on what an agent held that is gone for good, or was called off: another may take it. */
export function letGo(board: TodoBoard, agentId: string, ids?: readonly string[]): TodoBoard {
  const isLeft = (todo: Todo) => isHeldBy(todo, agentId) && (!ids || ids.includes(todo.id));
  if (!board.todos.some(isLeft)) return board;
  const free = (todo: Todo): Todo => ({ ...standing(todo, "open"), stale: true });
  return { ...board, todos: board.todos.map((todo) => (isLeft(todo) ? free(todo) : todo)) };
}

/** The task that an agent is on. */
export function currentTodoOf({ todos }: TodoBoard, agentId: string): Todo | undefined {
  const held = todos.filter((todo) => isHeldBy(todo, agentId));
  return held.sort((one, other) => other.updatedAt - one.updatedAt || Number(other.id) - Number(one.id))[0];
}

/** What the project's memory keeps of a finished task; empty when nobody said or did anything. */
export function knowledgeLine(todo: Todo): string {
  const { id, title, doneBy, doneAt, updatedAt, doneNote, doneHow, doneFiles, doneCommits } = todo;
  const parts = [
    doneNote,
    doneHow && `How: ${doneHow}`,
    doneFiles?.length && `Files: ${doneFiles.join(", ")}`,
    doneCommits?.length && `Commits: ${doneCommits.map(({ sha, subject }) => `${sha} ${subject}`).join("; ")}`,
  ].filter(Boolean);
  if (parts.length === 0) return "";
  const day = new Date(doneAt ?? updatedAt).toISOString().slice(0, 10);
  return `Done todo#${id} "${title}" by ${doneBy?.name ?? "someone"} on ${day}. ${parts.join(" ")}`;
}

export const isKnowledgeLine = (text: string): boolean => /^Done todo#\d+ "/.test(text);
