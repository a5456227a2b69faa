import type { Todo } from "../../shared/todos/board";
import { useNameNow } from "../state/agents";
import { useAsk } from "../state/attention";

interface DoingProps {
  todo: Todo;
  /** How it looks while somebody is at it, and while they wait for the person. */
  looks: readonly [doing: string, asks: string];
}

/** Who is at a task, or what keeps them from it. */
export function Doing({ todo: { claimedBy }, looks: [doing, asks] }: DoingProps) {
  const ask = useAsk(claimedBy?.id);
  const name = useNameNow(claimedBy?.id, claimedBy?.name);
  if (ask) return <b className={asks}>{`${name} waits for you: ${ask}`}</b>;
  return <b className={doing}>{name ? `doing · ${name}` : "doing"}</b>;
}
