// A task on one line, as agents read it. The chat reads such lines back to draw them as cards.
import { agoTold } from "../times";
import { oneLine } from "../words";
import type { Actor, Todo, TodoStatus } from "./board";

export const who = ({ name, provider, forMain }: Actor): string =>
  `${name}${provider ? ` (${provider})` : ""}${forMain ? `, a subagent of ${forMain}` : ""}`;

/** One line, whatever its title and its reason hold. */
export function todoLine(todo: Todo): string {
  const { id, list, title, status, needsYou, claimedBy, blockedWhy, parent, labels } = todo;
  const facts = [
    status,
    needsYou && status !== "done" && "needs you",
    claimedBy && `${claimedBy.name} is on it`,
    blockedWhy && `blocked: ${blockedWhy}`,
    parent && `part of todo#${parent}`,
    labels?.length && `labels: ${labels.join(", ")}`,
  ].filter(Boolean);
  const made = `created by ${who(todo.createdBy)} ${agoTold(todo.createdAt)}, updated ${agoTold(todo.updatedAt)}`;
  return oneLine(`todo#${id} [${list}] ${title} — ${facts.join(", ")}; ${made}`);
}

/** A task as the tools write it, on a line of its own. */
export interface TodoRow extends Pick<Todo, "id" | "list" | "title" | "status" | "needsYou"> {
  /** Who works on it. */
  on?: string;
  /** Who made it. */
  by: string;
}

// The title ends at the last dash that a status follows: it may have dashes of its own, and so may the reason behind it.
const ROW = /^todo#(\d+) \[(.*?)\] (.*) — (open|doing|blocked|done)(?=,|$)(.*)$/;
const AGO = /^(.*?) (?:just now|\d+ (?:min|h|days) ago)/;

export function parseRow(line: string): TodoRow | undefined {
  const [, body = line, made = ""] = /^(.*); created by (.*)$/.exec(line) ?? [];
  const [, id, list, title, status, flags = ""] = ROW.exec(body) ?? [];
  if (id === undefined) return undefined;
  const on = /, ([^,]*?)(?: \([^)]*\))? is on it/.exec(flags)?.[1];
  return {
    id,
    list: list!,
    title: title!,
    status: status as TodoStatus,
    needsYou: flags.includes(", needs you"),
    ...(on && { on }),
    by: AGO.exec(made)?.[1] ?? "",
  };
}

/** A task's number as an agent gives it to a tool: it may stand there as in every answer, "todo#12". */
export const bareNumber = (written: string): string => written.trim().replace(/^(?:todo)?\s*#/i, "");

/** How the answer to `todo_add` begins, and the number that it names. */
export const addedLine = (id: string): string => `Added todo#${id}`;
export const addedIn = (answer: string): string | undefined => /todo#(\d+)/.exec(answer)?.[1];
