/*
 * Describes the chat as a view: its tab, the panes behind it, the cards it brings for tools, and
 * what runs at the start.
 */
import type { ListedAgent } from "../../shared/agents";
import { useAsk } from "../state/attention";
import { useLayout } from "../state/layout";
import type { View } from "../state/views";
import { ChatPane } from "./ChatPane";
import { SENT_CARDS } from "./cards/mail/Sent";

/**
 * Every agent keeps a mounted pane, and only "visible" changes with the choice, so a pane's state
 * outlasts a switch.
 */
function Chats({ agents, shown }: { agents: ListedAgent[]; shown?: string }) {
  return agents.map((agent) => <ChatPane key={agent.id} agent={agent} visible={agent.id === shown} />);
}

/** What the agent waits for is answered there, whatever else is looked at. */
function useFace({ id }: ListedAgent) {
  const ask = useAsk(id);
  const elsewhere = useLayout(({ view }) => view !== "chat");
  return { label: "Chat", about: "Talk with the agent", dot: ask && elsewhere ? "asks" : undefined };
}

export const chat: View = {
  tab: {
    name: "chat",
    icon: "chat",
    useFace,
    Lasting: Chats,
  },
  chat: { toolCards: SENT_CARDS },
  // Loaded on demand; a failure is swallowed, so the view starts without it.
  start() {
    import("./agentChats").then(({ recallBoxes }) => recallBoxes()).catch(() => {});
    return () => {};
  },
};
