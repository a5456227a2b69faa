/*
 * Hooks the subagents into the renderer as a View: a header button that opens the crew window, a
 * column beside the chat and a status line in it. The window and the column come through late, by
 * dynamic import, apart from this module.
 */
import { useAgentsHere, useCurrent } from "../state/agents";
import { useBeside } from "../state/besideChat";
import { OpenButton } from "../state/OpenButton";
import type { View } from "../state/views";
import { useWorld } from "../state/world";
import { late } from "../ui/late";
import { CrewLine } from "./CrewLine";

declare module "../state/open" {
  interface Openable {
    /** The subagents of all the project's agents. */
    crew: object;
  }
}

const CrewWindow = late(() => import("./CrewWindow").then((file) => file.CrewWindow));
const SubagentColumn = late(() => import("./SubagentColumn").then((file) => file.SubagentColumn));

function CrewButton() {
  const agents = useAgentsHere();
  // An agent that the world doesn't hold counts as 0. Agents with 2 and 1 interns give "Subagents
  // 3"; a sum of 0 leaves out both the number and the badge.
  const live = useWorld(({ world }) => agents.reduce((sum, { id }) => sum + (world.get(id)?.interns.size ?? 0), 0));
  if (!agents.length) return null;
  return (
    <OpenButton
      opens="crew"
      icon="crew"
      label={live ? `Subagents ${live}` : "Subagents"}
      tip="Every agent's subagents together"
      badge={live || undefined}
      calm
    />
  );
}

/** The opened subagents of the selected agent, beside its chat. */
function Beside() {
  const agent = useCurrent();
  const opened = useBeside(agent?.id ?? "");
  return agent && opened ? (
    <SubagentColumn key={agent.id} agentId={agent.id} agentName={agent.name} {...opened} />
  ) : null;
}

export const subagents: View = {
  Header: CrewButton,
  Beside,
  windows: { crew: CrewWindow },
  chat: { Status: CrewLine },
};
