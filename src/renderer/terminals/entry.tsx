/*
 * Gives the agents their own terminal tab. Each listed agent keeps a mounted TerminalView and only
 * the shown one is visible, so switching agents changes visibility instead of building a terminal
 * anew.
 */
import type { ListedAgent } from "../../shared/agents";
import { showChat } from "../state/agentActions";
import type { View } from "../state/views";
import { TerminalView } from "../text/terminal/lateTerminal";

function AgentTerminals({ agents, shown }: { agents: ListedAgent[]; shown?: string }) {
  return (
    <div className="stack tall" hidden={!shown}>
      {agents.map(({ id }) => (
        <TerminalView key={id} ptyId={id} visible={id === shown} picked ask={{ agentId: id, onAttached: showChat }} />
      ))}
    </div>
  );
}

export const agentTerminals: View = {
  tab: {
    name: "terminal",
    icon: "terminal",
    useFace: ({ cwd }) => ({ label: "Terminal", about: "The agent's own terminal", reveal: cwd }),
    Lasting: AgentTerminals,
  },
};
