import { answer } from "../state/agentActions";
import { useAsk } from "../state/attention";

/** Stands in for the card of what an agent asks where that has no room, and leads to its answers. */
export function AskPill({ agentId }: { agentId: string }) {
  const ask = useAsk(agentId);
  if (!ask) return null;
  return (
    <button type="button" className="pill ask" title="Waiting for you: click to answer" onClick={() => answer(agentId)}>
      {ask}
    </button>
  );
}
