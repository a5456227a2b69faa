// The run engine. Each part of it is a file of its own beside this one, and a member of that name.
import { createAudits } from "./audits";
import { createChecks } from "./checks";
import { createCommits } from "./commits";
import { createCore, type WorkflowsDeps } from "./core";
import { createDecisions } from "./decisions";
import { createGates } from "./gates";
import { createLanding } from "./landing";
import { createPlans } from "./plans";
import { createReports } from "./reports";
import { createTasks } from "./tasks";

export type Workflows = ReturnType<typeof createWorkflows>;

/** It keeps its log in that file, and alone writes there. */
export function createWorkflows(file: string, deps: WorkflowsDeps) {
  const core = createCore(file, deps);
  const tasks = createTasks(core);
  const reports = createReports(core);
  const audits = createAudits(core);
  return {
    core,
    tasks,
    reports,
    decisions: createDecisions(core, reports),
    plans: createPlans(core, tasks),
    gates: createGates(core, tasks),
    commits: createCommits(core, tasks),
    checks: createChecks(core),
    audits,
    landing: createLanding(core, tasks, audits),
  };
}
