// Which tasks the lines of a note make: an item at the margin is a task, one that stands under it a part of that.
import { resolveList } from "../todos/lists";
import { PART_INDENT } from "./edits";
import { type NoteLine, noteLines } from "./lines";

interface NoteTask {
  line: number;
  title: string;
  done: boolean;
  /** The line of its umbrella, when that is made with it. */
  parent?: number;
  /** Its umbrella, when that is a task already. */
  parentTodo?: string;
  /** The board's list that the heading above names. */
  list?: string;
}

/** With `only`, of those lines alone. */
export function notePlan(text: string, lists: readonly string[], only?: ReadonlySet<number>): NoteTask[] {
  const plan: NoteTask[] = [];
  const isPlanned = ({ line, todo }: NoteLine) => !todo && (!only || only.has(line));
  let list: string | undefined;
  let top: NoteLine | undefined;
  for (const one of noteLines(text)) {
    const { line, kind, title, done, indent } = one;
    if (kind === "heading") {
      list = lists.find((each) => each === resolveList(lists, title));
      top = undefined;
    }
    if (kind !== "item" || !title) continue;
    const umbrella = indent >= PART_INDENT ? top : undefined;
    if (!umbrella) top = one;
    if (!isPlanned(one)) continue;
    plan.push({
      line,
      title,
      done,
      ...(umbrella && isPlanned(umbrella) && { parent: umbrella.line }),
      ...(umbrella?.todo && { parentTodo: umbrella.todo }),
      ...(list && { list }),
    });
  }
  return plan;
}
