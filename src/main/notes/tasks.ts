import { reasonOf } from "../../shared/failure";
import type { MadeTasks } from "../../shared/notes/notes";
import { notePlan } from "../../shared/notes/plan";
import type { NewTodo } from "../../shared/todos/board";
import { INBOX } from "../../shared/todos/lists";

interface NoteBoard {
  lists: readonly string[];
  add(todo: NewTodo): Promise<{ id: string }>;
  done(id: string): Promise<void>;
  /** The line is that task from now on. */
  made?(task: { line: number; id: string }): void;
}

/** Makes tasks of a note's lines, or of those given. The first one that the board refuses ends it. */
export async function makeTasks(
  text: string,
  board: NoteBoard,
  only?: ReadonlySet<number>,
): Promise<Omit<MadeTasks, "text">> {
  const ids = new Map<number, string>();
  const made = () => [...ids].map(([line, id]) => ({ line, id }));
  for (const { line, title, done, parent, parentTodo, list = INBOX } of notePlan(text, board.lists, only)) {
    const umbrella = parentTodo ?? (parent === undefined ? undefined : ids.get(parent));
    try {
      const { id } = await board.add(umbrella ? { title, parent: umbrella } : { title, list });
      ids.set(line, id);
      board.made?.({ line, id });
      if (done) await board.done(id);
    } catch (error) {
      return { made: made(), refused: reasonOf(error) };
    }
  }
  return { made: made() };
}
