import { useLayoutEffect, useRef } from "react";
import { paintTodoRef } from "./links";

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
  return <button ref={mark} type="button" className="todo-ref" data-todo={id} data-bare={bare ? "" : undefined} />;
}
