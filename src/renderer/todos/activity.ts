// A task's history, told in lines.
import type { Todo, TodoEvent, TodoHistoryEntry } from "../../shared/todos/board";
import { counted } from "../../shared/words";
import { autoClosed } from "./todoView";

interface ActivityLine {
  text: string;
  /**
   * For edits told as one line, the time of the latest of them.
   */
  at: number;
  /** More than an edit. */
  key: boolean;
  /** The app closed the task by itself. */
  app: boolean;
}

/**
 * The empty default for note lets the endings below vanish when there is none: "Done by Ada", but
 * "Done by Ada: tests pass" with one.
 */
function tell(what: Exclude<TodoEvent, "updated">, { by: { name }, note = "", link }: TodoHistoryEntry): string {
  switch (what) {
    case "created":
      return `Made by ${name}${link ? " from its message" : ""}`;
    case "claimed":
      return `Claimed by ${name}`;
    case "assigned":
      return `${name} put ${note || "an agent"} on it`;
    case "asked":
      return `${name} asked ${note}`.trimEnd();
    case "done":
      return `Done by ${name}${note && `: ${note}`}`;
    case "reopened":
      return `Reopened by ${name}`;
    case "moved":
      // Leaves the switch for the last line, which also tells of words that no case knows.
      break;
    default:
      // Only a file can hold another word.
      what satisfies never;
  }
  return `${name} moved it${note && ` ${note}`}`;
}

/**
 * The keys are the reasons that autoClosed gives.
 */
const CLOSED = {
  stopped: (name: string) => `Closed by Quillmoor: ${name} had stopped, nobody said it was done`,
  turn: (name: string) => `Closed by Quillmoor when ${name}'s turn ended, nobody said it was done`,
};

/** Oldest first. Edits with nothing between them are one line. */
export function historyLines(todo: Todo): ActivityLine[] {
  const lines: ActivityLine[] = [];
  const closed = autoClosed(todo);
  // A task that was reopened can have several done entries. Only the last can be the app's
  // closing; earlier ones are told as usual.
  const lastDone = todo.history.findLast(({ what }) => what === "done");
  let edits = 0;
  for (const entry of todo.history) {
    const { at, what, by } = entry;
    if (what === "updated") {
      // The line so far gives way to one with the higher count, so three edits in a row leave a
      // single line that counts 3.
      if (edits > 0) lines.pop();
      edits++;
      lines.push({ text: `Edited ${counted(edits, "time")}`, at, key: false, app: false });
      continue;
    }
    // Any other event ends the run, and the next edit counts from 1 again.
    edits = 0;
    const app = closed !== undefined && entry === lastDone;
    lines.push({ text: app ? CLOSED[closed](by.name) : tell(what, entry), at, key: true, app });
  }
  return lines;
}
