import { usesNoWorkflow, type WorkflowPrefs } from "../../shared/workflows/prefs";

export interface StaleQuestion {
  agents: readonly { id: string; name: string; online: boolean; launchedAt: number }[];
  project: string;
  workflows: WorkflowPrefs;
  /** When the file of the project's workflow last changed. */
  changedAt: number;
}

/** The agents whose programs started before the project got its workflow: they have neither its tools nor its texts. */
export function staleAgents({ agents, project, workflows, changedAt }: StaleQuestion): { id: string; name: string }[] {
  if (!workflows.enabled || usesNoWorkflow(workflows, project)) return [];
  // A file's time has fractions of a millisecond, a launch has none.
  const set = Math.floor(Math.max(workflows.since, changedAt));
  return agents
    .filter(({ online, launchedAt }) => online && launchedAt > 0 && launchedAt < set)
    .map(({ id, name }) => ({ id, name }));
}
