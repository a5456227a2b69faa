import { workflowsShown } from "../../shared/workflows/prefs";
import { useSetting } from "../state/preferences";
import { useWorkflows } from "../state/workflows";

/** Switched off, workflows stay in sight until the last open task is over. */
export function useWorkflowsShown(): boolean {
  const enabled = useSetting("workflows").enabled;
  return useWorkflows(({ open }) => workflowsShown(enabled, open));
}
