import { useEffect, useRef, useState } from "react";
import type { Todo, TodoLabel } from "../../../shared/todos/board";
import { whenNear } from "../../text/near";
import { type RowActions, TaskRow } from "./TaskRow";

export interface RowsProps {
  todos: readonly Todo[];
  parts: ReadonlyMap<string, readonly Todo[]>;
  labels?: readonly TodoLabel[];
  /** The opened task. */
  opened?: Todo;
  picked: ReadonlySet<string>;
  /** Their places count, for what is dropped on them. */
  placed?: boolean;
  actions: RowActions;
}

/** A list may have thousands of tasks: so many are drawn at once, the others when they come near. */
const AT_ONCE = 30;
const ROW_PX = 60;

export function Rows(props: RowsProps) {
  const { todos } = props;
  const starts = Array.from({ length: Math.ceil(todos.length / AT_ONCE) }, (_, i) => i * AT_ONCE);
  return starts.map((start) => <Some key={start} {...props} start={start} />);
}

function Some({ todos, parts, labels, opened, picked, placed, actions, start }: RowsProps & { start: number }) {
  const some = todos.slice(start, start + AT_ONCE);
  const holder = useRef<HTMLDivElement>(null);
  const [near, setNear] = useState(start === 0);
  // The part that is opened is drawn with its umbrella.
  const openRow = opened?.parent ?? opened?.id;
  const drawn = near || some.some(({ id }) => id === openRow);
  useEffect(() => (drawn ? setNear(true) : whenNear(holder.current!, () => setNear(true))), [drawn]);

  if (!drawn) return <div ref={holder} style={{ height: some.length * ROW_PX }} />;
  return some.map((todo, i) => (
    <TaskRow
      key={todo.id}
      todo={todo}
      parts={parts.get(todo.id)}
      labels={labels}
      openId={openRow === todo.id ? opened?.id : undefined}
      picked={picked.has(todo.id)}
      place={placed ? start + i : undefined}
      {...actions}
    />
  ));
}
