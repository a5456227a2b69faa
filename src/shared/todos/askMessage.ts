// What the person sends to an agent about a task of the board.
import { TOOL } from "../mcp/office";
import type { Todo } from "./board";

export type AskMode = "ask" | "work";

const SOURCE_MAX = 500;

const CLOSING: Record<AskMode, string> = {
  ask: "I have a question about it; answer in your reply, and change nothing on the board unless I ask.",
  work:
    `I've put you on this task, and the board shows that already. Call ${TOOL.todo_done} with a one-line note once your change ` +
    "is pushed (when I told you to push) or has been tested, not when the code is merely written. If you can't finish " +
    `it, use ${TOOL.todo_update} with status blocked and the reason.`,
};

/**
 * A finished task is traced to the message it was finished in, any other to the one it was made
 * in. With a `doneLink` whose excerpt is blank the result is "", without a look at `createdLink`.
 */
function sourceOf({ doneLink, createdLink }: Todo): string {
  const [link, moment] = doneLink ? [doneLink, "finished"] : [createdLink, "made"];
  const excerpt = link?.excerpt.trim();
  if (!excerpt) return "";
  // The ellipsis comes on top of the limit: an excerpt of 600 characters gives 501.
  const start = excerpt.length > SOURCE_MAX ? `${excerpt.slice(0, SOURCE_MAX)}…` : excerpt;
  return `Came from the message it was ${moment} in:\n${start}`;
}

export function askMessage(todo: Todo, mode: AskMode, words: string): string {
  const { id, title, list, status, notes } = todo;
  const parts = [
    `About todo#${id} "${title}" (${list}, ${status}).`,
    notes && `Notes: ${notes}`,
    sourceOf(todo),
    CLOSING[mode],
    words.trim(),
  ];
  // Empty notes, a missing source and blank words drop out here, so they leave no gap of blank
  // lines.
  return parts.filter(Boolean).join("\n\n");
}
