/*
 * Lists the subtasks of a task, each with a tick and a button that opens it, and adds new ones
 * from a text field. The list is drawn from `parts` alone, so a new subtask shows once the board
 * hands it down.
 */
import type { Todo } from "../../../shared/todos/board";
import { useChange } from "../change";
import { Doing } from "../Doing";
import { Tick } from "../Tick";

export function Subtasks({ id, parts, onOpen }: { id: string; parts: readonly Todo[]; onOpen(id: string): void }) {
  const change = useChange();
  return (
    <>
      {parts.length === 0 && (
        <p className="faint">
          Nothing under this task yet. A subtask is a smaller task that is part of it; the task is done when its last
          one is.
        </p>
      )}
      <ul className="subtasks" aria-label="Subtasks">
        {parts.map((part) => (
          <li key={part.id}>
            <Tick todo={part} />
            <button type="button" className="grow underlines" onClick={() => onOpen(part.id)}>
              {part.title}
            </button>
            {part.status === "doing" && <Doing todo={part} looks={["pill work", "pill ask"]} />}
            <span className="faint num">#{part.id}</span>
          </li>
        ))}
      </ul>
      <input
        className="field"
        aria-label="Add a subtask"
        placeholder="+ Add a subtask"
        onKeyDown={(event) => {
          // Enter is the only way to add; there is no button.
          if (event.key !== "Enter") return;
          const title = event.currentTarget.value.trim();
          // The field keeps its own text, so it is emptied by hand, after the title is read. This
          // doesn't wait for the board: a refused title is not put back.
          event.currentTarget.value = "";
          // Spaces alone add nothing. The parent is what makes the new task a subtask.
          if (title) void change((todos, folder) => todos.add(folder, { title, parent: id }));
        }}
      />
    </>
  );
}
