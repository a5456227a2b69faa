import { useLayoutEffect, useRef } from "react";
import { paintTodoRef } from "./taskLinks";

interface TodoLinkProps {
  id: string;
  /** The number alone. */
  bare?: boolean;
}

/** The mark of a task in a view; what it shows and where it leads is the same as in drawn texts. */
export function TodoLink({ id, bare }: TodoLinkProps) {
  const mark = useRef<HTMLButtonElement>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the mark carries both
  useLayoutEffect(() => paintTodoRef(mark.current!), [id, bare]);
  return (
    <button
      ref={mark}
      type="button"
      className="lifts brightens todo-ref"
      data-todo={id}
      data-bare={bare ? "" : undefined}
    />
  );
}

/** The number of the task that another one is part of; it may stand inside a button, which it doesn't press. */
export const UmbrellaLink = ({ id }: { id: string }) => (
  <span className="todo-up" role="link" tabIndex={0} data-todo={id} title={`Open todo#${id}, the task this is part of`}>
    todo#{id}
  </span>
);
