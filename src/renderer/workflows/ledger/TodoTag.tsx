import { openTodo } from "../../state/todos";

/** A task that a run was linked to. */
export const TodoTag = ({ id }: { id: string }) => (
  <button
    type="button"
    className="tag"
    title={`Open todo#${id}`}
    onClick={(event) => {
      // The row that it stands in opens by a click, too.
      event.stopPropagation();
      openTodo(id);
    }}
  >
    todo#{id}
  </button>
);
