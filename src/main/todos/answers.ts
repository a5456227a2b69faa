// Tasks as agents read them. The chat reads the lines back to draw them as cards.
import type { Actor, Todo } from "../../shared/todos/board";
import type { TodoHit } from "../../shared/todos/search";
import { oneLine } from "../../shared/words";

const FLAT_LENGTH = 200;

/**
 * Each unit starts at one and a half of itself and rounds up, so 90 seconds read "2 min ago",
 * 5,400 "2 h ago" and 129,600 "2 days ago"; a count of one never comes up. A time ahead of `now`
 * counts as zero seconds.
 */
export function ago(time: number, now = Date.now()): string {
  const seconds = Math.max(0, Math.round((now - time) / 1000));
  if (seconds < 90) return "just now";
  if (seconds < 5_400) return `${Math.round(seconds / 60)} min ago`;
  if (seconds < 129_600) return `${Math.round(seconds / 3_600)} h ago`;
  return `${Math.round(seconds / 86_400)} days ago`;
}

/**
 * With the name "x", the provider "y" and `forMain` "z" this gives "x (y), a subagent of z".
 */
export const who = ({ name, provider, forMain }: Actor): string =>
  `${name}${provider ? ` (${provider})` : ""}${forMain ? `, a subagent of ${forMain}` : ""}`;

/**
 * The cut comes after `oneLine`, so the limit counts the text as it is shown. Nothing marks that
 * the rest is left out.
 */
const flat = (text: string): string => oneLine(text).slice(0, FLAT_LENGTH);

/** One line, whatever its title and its reason hold. */
export function todoLine(todo: Todo): string {
  const { id, list, title, status, needsYou, claimedBy, blockedWhy, parent, labels } = todo;
  // A fact that doesn't hold is false, undefined, empty or a zero length, and the filter drops it.
  const facts = [
    status,
    needsYou && status !== "done" && "needs you",
    claimedBy && `${claimedBy.name} is on it`,
    blockedWhy && `blocked: ${blockedWhy}`,
    parent && `part of todo#${parent}`,
    labels?.length && `labels: ${labels.join(", ")}`,
  ].filter(Boolean);
  const made = `created by ${who(todo.createdBy)} ${ago(todo.createdAt)}, updated ${ago(todo.updatedAt)}`;
  return oneLine(`todo#${id} [${list}] ${title} — ${facts.join(", ")}; ${made}`);
}

export function todoFull(todo: Todo): string {
  const { notes, createdBy, createdLink, doneBy, doneAt, doneNote, doneHow, doneFiles, doneCommits, doneLink } = todo;
  // `doneBy` counts only while the status is done, so a task with another status gets no "Done by"
  // line.
  const finisher = todo.status === "done" && doneBy;
  // Notes, `doneNote` and `doneHow` keep their own line breaks, so an entry here may span several
  // lines; excerpts and history notes are flattened. "History:" stands even when no entries
  // follow.
  const lines = [
    todoLine(todo),
    notes && `Notes: ${notes}`,
    createdLink?.excerpt &&
      `Made in ${createdBy.name}'s message ${ago(createdLink.at)}: "${flat(createdLink.excerpt)}"`,
    finisher && `Done by ${who(finisher)} ${ago(doneAt ?? todo.updatedAt)}${doneNote ? `: ${doneNote}` : ""}`,
    doneHow && `How: ${doneHow}`,
    doneFiles?.length && `Files: ${doneFiles.join(", ")}`,
    doneCommits?.length && `Commits: ${doneCommits.map(({ sha, subject }) => `${sha} ${subject}`).join("; ")}`,
    doneLink?.excerpt && `Finished in ${doneBy?.name ?? "an agent"}'s message: "${flat(doneLink.excerpt)}"`,
    "History:",
    ...todo.history.map(
      ({ what, by, at, note }) => `- ${what} by ${who(by)} ${ago(at)}${note ? ` (${oneLine(note)})` : ""}`,
    ),
  ];
  return lines.filter(Boolean).join("\n");
}

export function hitLines({ todo, where, snippet }: TodoHit): string {
  const by = todo.status === "done" && todo.doneBy ? `; done by ${todo.doneBy.name}` : "";
  return `${todoLine(todo)}${by}\n  matches ${where.join(", ")}: ${snippet}`;
}
