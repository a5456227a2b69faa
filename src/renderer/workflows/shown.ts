import { useProjects } from "../state/projects";
import { useWorkflows } from "../state/workflows";

/** Switched off, workflows stay in sight until the last open task is over. */
export function useWorkflowsShown(): boolean {
  const on = useProjects(({ prefs }) => !!prefs?.workflows.enabled);
  const open = useWorkflows((known) => known.open > 0);
  return on || open;
}
