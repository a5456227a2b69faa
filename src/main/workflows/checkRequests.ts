// The person's word on a task's checks: may their commands run, and what of one that failed?
import type { Handlers } from "../../bridge/table";
import { Refusal } from "../../shared/refusal";
import { type CheckApproval, checkCommands, commandDiff } from "../../shared/workflows/commands";
import type { WorkflowEntry } from "../../shared/workflows/entries";
import { checkSkipped } from "../../shared/workflows/texts";
import type { Approvals } from "./approvals";
import { stepOf } from "./core";
import type { DecisionNotes } from "./decisionNotes";
import type { FollowUp } from "./followUp";
import type { Parts } from "./parts";

interface CheckRequestsDeps extends Pick<Parts, "workflows"> {
  notes: DecisionNotes;
  approvals: Approvals;
  kickChecks: FollowUp["kickChecks"];
  /** The workflows that a project has now. */
  list(project: string): WorkflowEntry[];
  changed(): void;
}

/**
 * The handlers share one order: the engine logs the person's answer first, and only then are the
 * agent's checks kicked, so that the checks start from a log that has the answer.
 */
export function checkRequests(deps: CheckRequestsDeps): Handlers {
  const { workflows, approvals, kickChecks, list, changed, notes } = deps;

  // Refuses a run that is unknown as well as one without a workflow, so that the handlers can read
  // the workflow without asking again.
  function flowOf(runId: string) {
    const run = workflows.core.byId(runId);
    if (!run?.workflow) throw new Refusal("No such run.");
    return { agent: run.agent, project: run.project, workflow: run.workflow };
  }
  /** Commands run for minutes: the windows hear of them from the log. */
  const answered = (agentId: string) => void kickChecks(agentId, { answered: true });

  return {
    "workflows:check-approval": (_, runId): CheckApproval => {
      const { project, workflow } = flowOf(runId);
      const { id, name, hash = "" } = workflow;
      const commands = checkCommands(workflow);
      const before = approvals.previous(id, hash);
      // The hash has to match too. Where the project's file has changed since the run took its
      // workflow, no entry is found and the file is told as "".
      const entry = list(project).find((each) => each.id === id && each.hash === hash);
      return {
        workflow: name,
        file: entry?.file ?? "",
        hash,
        commands,
        ...(before && { before: { hash: before.hash, at: before.at, diff: commandDiff(before.commands, commands) } }),
      };
    },
    "workflows:check-approve": (_, runId, read) => {
      const { agent, workflow } = flowOf(runId);
      const { id, hash } = workflow;
      if (!hash) throw new Refusal("No such run.");
      // A caller that sends no hash passes. One that read "v1" while the run has "v2" is refused
      // before anything is approved.
      if (read !== undefined && read !== hash) {
        throw new Refusal("The task has another version of its workflow by now. Read its commands first.");
      }
      // Approving comes before commandsApproved, which logs a rerun for each check whose commands
      // were declined. Without that entry those checks would stay declined, and the kick below
      // would find nothing to run.
      approvals.approve(hash, { id, commands: checkCommands(workflow), at: Date.now() });
      workflows.checks.commandsApproved(runId);
      changed();
      answered(agent);
    },
    "workflows:check-decline": (_, runId) => workflows.checks.declineCommands(runId),
    "workflows:check-rerun": (_, runId, step) => {
      // Refuses a step that is no check, and then nothing is kicked.
      workflows.checks.rerunCheck(runId, step);
      answered(flowOf(runId).agent);
    },
    "workflows:check-run": (_, runId, step) => kickChecks(flowOf(runId).agent, { only: step }),
    "workflows:check-skip": (_, runId, step) =>
      notes.tell(runId, () => {
        // skipCheck throws for an id that is no check, so the step surely exists when its name is
        // read below.
        workflows.checks.skipCheck(runId, step);
        return checkSkipped(stepOf(flowOf(runId).workflow, step)!.name);
      }),
  };
}
