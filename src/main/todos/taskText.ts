// Tasks as agents read them.
import { agoTold } from "../../shared/times";
import type { Todo } from "../../shared/todos/board";
import { todoLine, who } from "../../shared/todos/line";
import type { TodoHit } from "../../shared/todos/search";
import { oneLine } from "../../shared/words";

const FLAT_LENGTH = 200;

/**
 * Lines are joined before the cut, so the limit counts the characters of the joined text. A longer
 * one simply ends there, without a mark.
 */
const flat = (text: string): string => oneLine(text).slice(0, FLAT_LENGTH);

export function todoFull(todo: Todo): string {
  const { notes, createdBy, createdLink, doneBy, doneAt, doneNote, doneHow, doneFiles, doneCommits, doneLink } = todo;
  // A task that was reopened may still have its finisher, so the status must agree before the line
  // about it is written.
  const finisher = todo.status === "done" && doneBy;
  const lines = [
    todoLine(todo),
    notes && `Notes: ${notes}`,
    createdLink?.excerpt &&
      `Made in ${createdBy.name}'s message ${agoTold(createdLink.at)}: "${flat(createdLink.excerpt)}"`,
    finisher && `Done by ${who(finisher)} ${agoTold(doneAt ?? todo.updatedAt)}${doneNote ? `: ${doneNote}` : ""}`,
    doneHow && `How: ${doneHow}`,
    doneFiles?.length && `Files: ${doneFiles.join(", ")}`,
    doneCommits?.length && `Commits: ${doneCommits.map(({ sha, subject }) => `${sha} ${subject}`).join("; ")}`,
    doneLink?.excerpt && `Finished in ${doneBy?.name ?? "an agent"}'s message: "${flat(doneLink.excerpt)}"`,
    "History:",
    ...todo.history.map(
      ({ what, by, at, note }) => `- ${what} by ${who(by)} ${agoTold(at)}${note ? ` (${oneLine(note)})` : ""}`,
    ),
  ];
  // Parts that are missing leave undefined, an empty string or a 0 from an empty array, and all of
  // these drop out here instead of leaving blank lines.
  return lines.filter(Boolean).join("\n");
}

export function hitLines({ todo, where, snippet }: TodoHit): string {
  // Empty unless the task is done and its finisher known.
  const by = todo.status === "done" && todo.doneBy ? `; done by ${todo.doneBy.name}` : "";
  return `${todoLine(todo)}${by}\n  matches ${where.join(", ")}: ${snippet}`;
}
