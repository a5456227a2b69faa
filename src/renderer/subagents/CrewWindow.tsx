/*
 * Gathers the subagents of all agents here into one room, with totals on top and a panel for each
 * agent that has any. One ticking clock serves the counts, the order and the panels, so that they
 * don't contradict each other. Showing something from a panel first selects its agent and closes
 * the room.
 */
import { counted } from "../../shared/words";
import { useClock } from "../chat/useClock";
import { select } from "../state/agentActions";
import { useAgentsHere } from "../state/agents";
import { useAllSubagents } from "../state/subagentRecords";
import { useSubagentAsks } from "../state/waits";
import { SmallButton } from "../ui/Controls";
import { Empty, Room } from "../ui/Room";
import { CrewPanel } from "./CrewPanel";
import { crewCounts } from "./crew";

/**
 * Starts from 0, so the totals are 0 when no group is left.
 */
const sum = (numbers: readonly number[]) => numbers.reduce((all, one) => all + one, 0);

/** The subagents of every agent of the project. */
export function CrewWindow({ onClose }: { onClose(): void }) {
  const agents = useAgentsHere();
  const ids = agents.map(({ id }) => id);
  const all = useAllSubagents(ids);
  const asks = useSubagentAsks();
  const now = useClock(true);
  // Agents without subagents drop out. First come those with a question for the person, then those
  // with more at work, then by name: one that waits with 1 working stands above one with 5 working
  // and no question.
  const groups = agents
    .map((agent, i) => {
      // Matched by position: the records are asked for with the ids in the order of the agents, so
      // both lists have to keep that order.
      const infos = all[i]!;
      const waits = infos.some(({ agentId }) => asks.has(agentId));
      return { agent, infos, waits, counts: crewCounts(infos, now) };
    })
    .filter(({ infos }) => infos.length > 0)
    .sort(
      (a, b) =>
        Number(b.waits) - Number(a.waits) ||
        b.counts.working - a.counts.working ||
        a.agent.name.localeCompare(b.agent.name),
    );
  const total = (state: "working" | "done" | "stopped") => sum(groups.map(({ counts }) => counts[state]));
  const facts = [
    ["Working", total("working"), groups.length ? `across ${counted(groups.length, "agent")}` : "none started yet"],
    ["Done", total("done"), "reported back"],
    ["Stopped", total("stopped"), "ended early"],
  ] as const;

  return (
    <Room title="Subagents" lead="Every agent's subagents together" slim onClose={onClose}>
      <div className="room-main parted">
        <div className="figures">
          {facts.map(([name, count, about]) => (
            <div key={name}>
              <span className="caption">{name}</span>
              <strong>{count}</strong>
              <small>{about}</small>
            </div>
          ))}
        </div>
        {groups.length === 0 && (
          <Empty icon="crew" title="No subagents">
            No agent has started subagents in this session yet.
          </Empty>
        )}
        {groups.map(({ agent: { id, name }, infos }) => {
          // Serves both the button below and the panel, which calls it before it opens a
          // conversation or a quote.
          const show = () => {
            select(id);
            onClose();
          };
          return (
            <div key={id} className="spaced crew-group">
              <CrewPanel agentId={id} name={name} infos={infos} now={now} asks={asks} onLeave={show} />
              <SmallButton onClick={show}>Open {name}</SmallButton>
            </div>
          );
        })}
      </div>
    </Room>
  );
}
