import type { View } from "../state/views";
import { watchWaits } from "../state/waits";
import { followWorkflows } from "../state/workflows";
import { WorkflowGates } from "./gates/WorkflowGates";

function start(): () => void {
  const stops = [watchWaits(), followWorkflows()];
  return () => {
    for (const stop of stops) stop();
  };
}

export const workflows: View = { start, chat: { Asks: WorkflowGates } };
