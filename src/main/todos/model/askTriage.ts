// A small model's word on what the person tells an agent: is it a task, and a part of which one? It is asked for every
// message that may be work, so the question is short.

import type { Todo } from "../../../shared/todos/board";
import { isGenericList } from "../../../shared/todos/lists";
import { labelFrom, listFrom, objectIn, titleFrom } from "../../../shared/todos/modelAnswer";
import { clipped } from "../../../shared/words";

type TaskName = Pick<Todo, "id" | "title">;

interface TriageInput {
  message: string;
  /** The task that the agent is on. */
  current?: TaskName;
  /** The agent's tasks, the latest last. */
  recent: readonly Pick<Todo, "id" | "title" | "status">[];
  /** What the agent said last. */
  said?: string;
  /** Open tasks that look like the message. */
  alike: readonly TaskName[];
  /** The title of the agent's open workflow run. */
  run?: string;
  lists: readonly string[];
}

export type TriageAnswer =
  | { action: "none" }
  | { action: "subtask"; parent: string; title: string; label?: string }
  | { action: "new"; title: string; list?: string; label?: string };

const INSTRUCTION = `You keep a project's todo board. The person just sent a coding agent a message. Decide whether it is a piece of work that deserves a task of its own. Answer with JSON only, one of:
{"action":"none"} when it is only a question, an explanation, chat, an approval, a go-ahead, a chore (commit, push, rebase, start or stop a test instance) or a step of the workflow that the agent already follows. A message that asks the agent to do or change something is never none.
{"action":"subtask","parent":"12","title":"...","label":"bug"} when it corrects, fixes, changes, extends or redoes the work of a task listed below, or what the agent last said, even when that task is already done. Follow-ups like "make it a table instead", "now in Firefox too" and "use a darker blue" are this. "parent" is that task's number, in quotes.
{"action":"new","title":"...","list":"Checkout","label":"feature"} when it changes direction, or is new work that no task below covers.
"title": one line of at most 70 characters that starts with a verb, in your words and not the person's.
"label": the kind of work, one of "feature", "bug", "research", "design", "chore", "test", "release".
"list": the part of the project it belongs to, in one or two words. Take an existing list when one fits; never Misc, Other, General or the app's own name.`;

const name = ({ id, title }: TaskName) => `todo#${id} "${clipped(title.trim(), 80)}"`;

export function triagePrompt({ message, current, recent, said, alike, run, lists }: TriageInput): string {
  const recently = recent.slice(-5).map((task) => `${name(task)} (${task.status})`);
  return [
    INSTRUCTION,
    lists.length > 0 ? `Lists: ${lists.slice(0, 8).join(", ")}.` : "There are no lists yet.",
    current ? `The agent is on ${name(current)}.` : "The agent has no task in hand.",
    said?.trim() && `The agent last said: ${clipped(said.trim(), 400)}`,
    run && `Its workflow run is open: ${clipped(run.trim(), 120)}. A message that only moves that run along is none.`,
    alike.length > 0 && `Open tasks that look like it: ${alike.slice(0, 3).map(name).join("; ")}.`,
    recently.length > 0 && `Its recent tasks: ${recently.join("; ")}.`,
    `Message: ${clipped(message.trim(), 900)}`,
  ]
    .filter(Boolean)
    .join("\n");
}

/** `ids` are those of the board's tasks. */
export function parseTriage(answer: string, ids: readonly string[]): TriageAnswer {
  const said = objectIn(answer) ?? {};
  const title = titleFrom(said.title);
  if (!title) return { action: "none" };
  const word = labelFrom(said.label);
  const label = word ? { label: word } : {};
  const { action, parent } = said;
  if (action === "new") {
    const list = listFrom(said.list);
    return { action, title, ...(list && !isGenericList(list) && { list }), ...label };
  }
  if (action === "subtask" && typeof parent === "string" && ids.includes(parent)) {
    return { action, parent, title, ...label };
  }
  return { action: "none" };
}
