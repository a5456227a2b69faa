import type { ListedAgent } from "../../shared/agents";
import type { View } from "../state/views";
import { ChatPane } from "./ChatPane";
import { SENT_CARDS } from "./cards/mail/Sent";

function Chats({ agents, shown }: { agents: ListedAgent[]; shown?: string }) {
  return agents.map((agent) => <ChatPane key={agent.id} agent={agent} visible={agent.id === shown} />);
}

export const chat: View = {
  tab: {
    name: "chat",
    icon: "chat",
    useFace: () => ({ label: "Chat", about: "Talk with the agent" }),
    Lasting: Chats,
  },
  chat: { toolCards: SENT_CARDS },
  start() {
    import("./agentChats").then(({ recallBoxes }) => recallBoxes()).catch(() => {});
    return () => {};
  },
};
