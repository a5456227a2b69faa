/*
 * Registers the workflow tab of an agent: useFace decides whether the tab is there and what it
 * says, and Content passes the agent and the open folder to the panel, whose code sits behind a
 * dynamic import.
 */
import { useFolder } from "../../state/projects";
import type { View } from "../../state/views";
import { useRunsOf } from "../../state/workflows";
import { late } from "../../ui/late";
import { useWorkflowsShown } from "../shown";

declare module "../../state/layout" {
  interface Tabs {
    workflow: object;
  }
}

const WorkflowTab = late(() => import("./WorkflowTab").then((file) => file.WorkflowTab));

export const agentRuns: View = {
  tab: {
    name: "workflow",
    icon: "workflow",
    useFace({ id }) {
      const shown = useWorkflowsShown();
      const open = useRunsOf(id).some(({ status }) => status === "open");
      // Must stay below both hooks, so that each render calls the same ones. Without a face, there
      // is no tab to label.
      if (!shown) return undefined;
      return {
        label: "Workflow",
        about: "This agent's tasks, round by round",
        dot: open ? "A run is open" : undefined,
      };
    },
    Content: function Content({ agent }) {
      const folder = useFolder();
      return <WorkflowTab agentId={agent.id} agentName={agent.name} folder={folder} />;
    },
  },
};
