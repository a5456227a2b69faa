import type { Actor } from "../../shared/todos/board";
import { useNameNow } from "../state/agents";
import { actorTag } from "./todoView";

/** Names whoever made a task, with a dot for what they are. */
export function Who({ by }: { by: Actor }) {
  const name = useNameNow(by.id, by.name);
  const { isMe, label, forMain } = actorTag({ ...by, name });
  return (
    <span className={`unwrapped made-by ${isMe ? "me" : ""}`}>
      <i className="dot" />
      {label}
      {forMain && <span className="smaller"> for {forMain}</span>}
    </span>
  );
}
