import { type Node, useNodesState } from "@xyflow/react";
import { useCallback, useEffect } from "react";

/**
 * A chart's cards with the sizes that they were measured at: one without a size loses its arrows for a moment, and the
 * keyboard with a menu or a field that is open there. `settle` takes back what was moved meanwhile.
 */
export function useCards<Card extends Node>(made: Card[]) {
  const [cards, setCards, onNodesChange] = useNodesState(made);
  const settle = useCallback(
    () =>
      setCards((now) => {
        const sizes = new Map(now.map(({ id, measured }) => [id, measured]));
        return made.map((card) => ({ ...card, measured: sizes.get(card.id) }));
      }),
    [made, setCards],
  );
  useEffect(settle, [settle]);
  return { cards, settle, onNodesChange };
}
