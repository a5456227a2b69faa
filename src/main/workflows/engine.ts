// The run engine. Each part of it is a file of its own beside this one, and a member of that name.
import { type Audits, createAudits } from "./audits";
import { type Checks, createChecks } from "./checks";
import { type Commits, createCommits } from "./commits";
import { type Core, createCore, type WorkflowsDeps } from "./core";
import { createDecisions, type StepDecisions } from "./decisions";
import { createGates, type Gates } from "./gates";
import { createLanding, type Landing } from "./landing";
import { createPlans, type Plans } from "./plans";
import { createReports, type StepReports } from "./reports";
import { createTasks, type Tasks } from "./tasks";

export interface Workflows {
  core: Core;
  tasks: Tasks;
  reports: StepReports;
  decisions: StepDecisions;
  plans: Plans;
  gates: Gates;
  commits: Commits;
  checks: Checks;
  audits: Audits;
  landing: Landing;
}

/** It keeps its log in that file, and alone writes there. */
export function createWorkflows(file: string, deps: WorkflowsDeps): Workflows {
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
