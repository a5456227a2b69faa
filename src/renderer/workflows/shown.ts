import { workflowsShown } from "../../shared/workflows/prefs";
import { useProjects } from "../state/projects";
import { useWorkflows } from "../state/workflows";

/** Switched off, workflows stay in sight until the last open task is over. */
export function useWorkflowsShown(): boolean {
  const enabled = useProjects(({ prefs }) => !!prefs?.workflows.enabled);
  return useWorkflows(({ open }) => workflowsShown(enabled, open));
}
