import type { Actor } from "../../shared/todos/board";
import { actorTag } from "./todoView";

/** Names whoever made a task, with a dot for what they are. */
export function Who({ by }: { by: Actor }) {
  const { tone, label, forMain } = actorTag(by);
  return (
    <span className={`made-by ${tone}`}>
      <i className="dot" />
      {label}
      {forMain && <small> for {forMain}</small>}
    </span>
  );
}
