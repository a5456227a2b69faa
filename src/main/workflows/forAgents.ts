// What an agent says of its task through the office's workflow tools, from the beginning to the end.
import { basename, dirname, join, relative, resolve } from "node:path";
import type { ChatItem } from "../../shared/chat";
import { Refusal } from "../../shared/refusal";
import type { RunWorkflow } from "../../shared/workflows/definition";
import type { SkillStates } from "../../shared/workflows/entries";
import { laneStepIds } from "../../shared/workflows/lanes";
import { PLAN_DIR } from "../../shared/workflows/plan";
import { hasLanded, type Run } from "../../shared/workflows/run";
import type { WorkSince } from "../agents/doing/workSince";
import { isInside, realFolder } from "../base/folders";
import { shared } from "../base/once";
import { hideOwn } from "../git/hiddenOwn";
import { contained, readBytes } from "../git/paths";
import { itemBrief, workflowBrief } from "./brief";
import { stepOf } from "./core";
import type { FollowUp } from "./followUp";
import { requestOf } from "./model/askIntent";
import type { Parts } from "./parts";
import type { StepDoneResult, StepReports } from "./reports";

const PLAN_MAX = 100_000;

interface ForAgentsDeps extends Pick<Parts, "workflows" | "byId" | "hint"> {
  /** The agent's conversation, as far as it is kept. */
  itemsOf(agentId: string): readonly ChatItem[];
  skills(workflow: RunWorkflow, project: string): SkillStates;
  workSince: WorkSince;
  followUp: Pick<FollowUp, "kickChecks" | "autoAudit">;
  /** Attaches the agent's new commits to its tasks. */
  attachCommits(agentId: string): Promise<void>;
  /** Finishes those of a run's tasks on the todo board that the agent is still on. */
  finishLinked(agentId: string, todos: readonly string[], summary?: string): Promise<void>;
}

interface BegunTask {
  /** No workflow applies, and nothing was recorded. */
  none?: true;
  /** It became more work of the open task. */
  added?: true;
  /** A plan is wanted before any edit. */
  planFirst: boolean;
  brief?: string;
}

const NONE_APPLIES =
  "No workflow applies in this project, so no task is recorded and nothing is asked of you: work as usual.";

export type ForAgents = ReturnType<typeof createForAgents>;

export function createForAgents(deps: ForAgentsDeps) {
  const { workflows, byId, itemsOf, skills, workSince, followUp, attachCommits, finishLinked, hint } = deps;

  function addedBrief({ title, items, workflow }: Run, agentId: string, planFirst: boolean): string {
    const steps = workflow ? laneStepIds(workflow).filter((id) => stepOf(workflow, id)?.kind !== "plan") : [];
    return itemBrief({
      item: items.length + 1,
      title,
      planFirst,
      steps,
      refused: workflows.decisions.refusedSteps(agentId),
    });
  }

  const looks = shared<void>(0);

  return {
    begin(agentId: string, title: string, followUp = false, requested?: string): BegunTask {
      if (!workflows.tasks.applies(agentId, requested)) return { none: true, planFirst: false, brief: NONE_APPLIES };
      const open = workflows.tasks.addition(agentId, title, followUp);
      if (open) {
        const planFirst = workflows.tasks.planWanted(agentId);
        return { added: true, planFirst, brief: addedBrief(open, agentId, planFirst) };
      }
      // After what the app began from a commit, the agent has heard of no workflow yet.
      const goesOn = followUp && !workflows.core.mine(agentId)[0]?.auto;
      const run = workflows.core.byId(workflows.tasks.begin(agentId, title, { followUp, workflow: requested }))!;
      const planFirst = run.rounds.length === 1 && workflows.tasks.planWanted(agentId);
      const { workflow, project } = run;
      if (!workflow || goesOn) return { planFirst };
      const fellBackFrom = requested && requested !== workflow.id ? requested : undefined;
      return {
        planFirst,
        brief: workflowBrief(workflow, { fellBackFrom, planFirst, skills: skills(workflow, project) }),
      };
    },

    /** Takes the plan from the agent's worktree; `path` as the agent named it. */
    async submitPlan(agentId: string, path: string): Promise<{ questions: number; hint: string }> {
      const agent = byId(agentId);
      if (!agent) throw new Refusal("Unknown agent.");
      // Where a link leads to the worktree, its program may know the folder by another name.
      const full = resolve(agent.cwd, path);
      const inside = relative(realFolder(agent.cwd), join(realFolder(dirname(full)), basename(full)));
      const file = await contained(agent.cwd, inside).catch(() => {
        throw new Refusal("The plan must be a file inside your worktree.");
      });
      const bytes = await readBytes(file, path).catch(() => {
        throw new Refusal(`There is no plan at ${path}. Write it there first.`);
      });
      const markdown = bytes.toString("utf8").slice(0, PLAN_MAX);
      const check = await workflows.plans.intentCheck(agentId, markdown, requestOf(itemsOf(agentId)));
      const { questions } = workflows.plans.submitPlan(agentId, inside, markdown, check);
      // Every agent has a file of that name: committed with all the rest, it would be a conflict at the next merge.
      if (isInside(PLAN_DIR, inside)) {
        await hideOwn(join(agent.cwd, inside)).catch((error) => console.error("hiding a plan:", error));
      }
      return { questions, hint: hint(agentId) };
    },

    /**
     * Settles when a report of the agent's may be taken. Where something of its task is out already, or the person will be
     * asked by a message, it counts what is committed by now.
     */
    async caughtUp(agentId: string): Promise<void> {
      const run = workflows.core.openRun(agentId);
      if (!run || (!hasLanded(run) && !byId(agentId)?.options?.remote)) return;
      // Reports that come together share one look: they are taken in their order.
      await looks.get(agentId, () => attachCommits(agentId));
    },

    stepDone(
      agentId: string,
      step?: string,
      o?: Parameters<StepReports["stepDone"]>[2],
    ): StepDoneResult & { hint: string } {
      const done = workflows.reports.stepDone(agentId, step, o);
      // The person may decide at once, and has to know what about.
      void attachCommits(agentId);
      void (done.checking ? followUp.kickChecks(agentId) : followUp.autoAudit(agentId));
      return { ...done, hint: hint(agentId) };
    },

    done(agentId: string, summary?: string): void {
      if (!workflows.core.openRun(agentId) && workflows.core.deps.noWorkflow(agentId)) return;
      workflows.tasks.done(agentId, summary);
      const todos = workflows.core.mine(agentId)[0]?.todos ?? [];
      finishLinked(agentId, todos, summary).catch((error) => console.error("todos:", error));
      void followUp.kickChecks(agentId);
    },

    /** Before its steps are done; a task that changed nothing leaves no trace. */
    async end(agentId: string, why: string, asked = false) {
      const run = workflows.core.taskNow(agentId);
      const { commits, files } = await workSince(agentId, run.startedAt);
      // The plan of the last task may still lie there.
      const changed = commits.length > 0 || files.some((file) => !isInside(PLAN_DIR, file));
      return workflows.tasks.endByAgent(agentId, why, { changed, asked });
    },
  };
}
