import { useMemo } from "react";
import { needsYou } from "../../shared/todos/tasks";
import { useAttention } from "../state/attention";
import { useTodos } from "../state/todos";

/** How many tasks of the open project wait for the person. */
export function useNeeds(): number {
  const board = useTodos((known) => known.board);
  const asks = useAttention((attention) => attention.asks);
  return useMemo(() => (board ? needsYou(board, (agentId = "") => asks[agentId] !== undefined) : 0), [board, asks]);
}
