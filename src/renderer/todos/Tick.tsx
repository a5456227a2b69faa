import type { Todo } from "../../shared/todos/board";
import { useChange } from "./change";
import { isDone } from "./todoView";

/** Finishes a task or takes it up again. */
export function Tick({ todo }: { todo: Todo }) {
  const change = useChange();
  const done = isDone(todo);
  return (
    <span className="check">
      <input
        type="checkbox"
        aria-label={`${done ? "Reopen" : "Finish"} ${todo.title}`}
        checked={done}
        onChange={() => void change(({ done: finish, reopen }, folder) => (done ? reopen : finish)(folder, todo.id))}
      />
    </span>
  );
}
