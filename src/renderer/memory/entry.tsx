/*
 * Offers the memory notes as a tab for the agent it is given, with the view's code behind a
 * dynamic import of its own.
 */
import type { View } from "../state/views";
import { late } from "../ui/late";

declare module "../state/layout" {
  interface Tabs {
    tools: object;
  }
}

const MemoryView = late(() => import("./MemoryView").then((file) => file.MemoryView));

export const memory: View = {
  tab: {
    name: "tools",
    icon: "memory",
    useFace: () => ({ label: "Agent Memory", short: "Memory", about: "Notes every agent in this project shares" }),
    Content: ({ agent }) => <MemoryView agentId={agent.id} />,
  },
};
