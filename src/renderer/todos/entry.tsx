import { useEffect } from "react";
import { counted } from "../../shared/words";
import { follow } from "../state/follow";
import { OpenButton } from "../state/OpenButton";
import { toggle } from "../state/open";
import { folderNow, useFolder, useProjects } from "../state/projects";
import { forgetTodos, loadTodos, openTodo, useTodos } from "../state/todos";
import type { View } from "../state/views";
import { followTodoRefs } from "../text/todos/taskLinks";
import { late } from "../ui/late";
import { qm } from "../ui/qm";
import { keysOf, matches } from "../ui/shortcuts";
import { together } from "../ui/together";
import { isTodoCall } from "./cards/read";
import { TodoCard } from "./cards/TodoCard";

/**
 * The board's code is imported separately from this entry, which itself holds only what the
 * header, shortcut and chat need.
 */
const TodoBoardModal = late(() => import("./TodoBoardModal").then((file) => file.TodoBoardModal));

function TodosButton() {
  const folder = useFolder();
  const needs = useTodos((known) => known.needs);
  if (!folder) return null;
  const waiting = needs > 0;
  return (
    <OpenButton
      opens="todos"
      icon="todo"
      label={waiting ? `Todos ${needs}` : "Todos"}
      tip={
        waiting
          ? `${counted(needs, "todo")} ${needs === 1 ? "needs" : "need"} you`
          : `The tasks for this project, yours and the agents' (${keysOf("todos")})`
      }
      badge={waiting ? needs : undefined}
    />
  );
}

function TodosWindow({ task, onClose }: { task?: string; onClose(): void }) {
  const folder = useFolder();
  // biome-ignore lint/correctness/useExhaustiveDependencies: closing is told once
  useEffect(() => {
    // The project may go while the window is open, and the window then closes itself.
    if (!folder) onClose();
  }, [folder]);
  // The folder as key mounts the board afresh for another project, so nothing typed or picked in
  // one carries over to the next.
  return folder && <TodoBoardModal key={folder} folder={folder} focusId={task} onClose={onClose} />;
}

function start(): () => void {
  return together(
    follow(
      () => loadTodos(folderNow()),
      (look) => {
        const deaf = qm.onTodosChanged(look);
        // Other changes to the projects are passed over; only a different active one calls for a
        // look.
        const stay = useProjects.subscribe((now, before) => {
          if (now?.active !== before?.active) look();
        });
        // Both subscriptions must end here, or a stopped view would go on loading.
        return () => {
          deaf();
          stay();
        };
      },
    ),
    followTodoRefs(openTodo),
    () => forgetTodos(),
  );
}

export const todos: View = {
  Header: TodosButton,
  windows: { todos: TodosWindow },
  onKey(event) {
    if (!matches(event, "todos") || !folderNow()) return false;
    // A held key toggles once, yet its repeats still count as handled. Without the check the
    // window would flicker open and shut.
    if (!event.repeat) toggle("todos");
    return true;
  },
  start,
  chat: { toolCards: [{ id: "todo", match: ({ name }) => isTodoCall(name), Card: TodoCard }] },
};
