// How an agent begins a task and hands in its plan: what the office's workflow tools stand on.
import { relative, resolve } from "node:path";
import type { AgentRecord } from "../../shared/agents";
import type { ChatItem } from "../../shared/chat";
import { Refusal } from "../../shared/refusal";
import { itemBrief, workflowBrief } from "../../shared/workflows/brief";
import type { RunWorkflow } from "../../shared/workflows/definition";
import type { SkillStates } from "../../shared/workflows/entries";
import { requestOf } from "../../shared/workflows/intent";
import { laneStepIds } from "../../shared/workflows/lanes";
import type { Run } from "../../shared/workflows/run";
import { contained, readBytes } from "../git/paths";
import { stepOf } from "./core";
import type { Workflows } from "./engine";

const PLAN_MAX = 100_000;

export interface ForAgentsDeps {
  workflows: Workflows;
  byId(agentId: string): AgentRecord | undefined;
  /** The agent's conversation, as far as it is kept. */
  itemsOf(agentId: string): readonly ChatItem[];
  skills(workflow: RunWorkflow, project: string): SkillStates;
  /** How the person can answer from elsewhere; added to what waits for them. */
  hint(agentId: string): string;
}

export interface BegunTask {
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

export function createForAgents({ workflows, byId, itemsOf, skills, hint }: ForAgentsDeps) {
  function addedBrief({ title, items, workflow }: Run, agentId: string, planFirst: boolean): string {
    const steps = workflow ? laneStepIds(workflow).filter((id) => stepOf(workflow, id)?.kind !== "plan") : [];
    return itemBrief({ item: items.length + 1, title, planFirst, steps, refused: workflows.refusedSteps(agentId) });
  }

  return {
    begin(agentId: string, title: string, followUp = false, requested?: string): BegunTask {
      if (!workflows.applies(agentId, requested)) return { none: true, planFirst: false, brief: NONE_APPLIES };
      const open = workflows.addition(agentId, title, followUp);
      if (open) {
        const planFirst = workflows.planWanted(agentId);
        return { added: true, planFirst, brief: addedBrief(open, agentId, planFirst) };
      }
      // After what the app began from a commit, the agent has heard of no workflow yet.
      const goesOn = followUp && !workflows.mine(agentId)[0]?.auto;
      const run = workflows.byId(workflows.begin(agentId, title, { followUp, workflow: requested }))!;
      const planFirst = run.rounds.length === 1 && workflows.planWanted(agentId);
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
      const inside = relative(agent.cwd, resolve(agent.cwd, path));
      const file = await contained(agent.cwd, inside).catch(() => {
        throw new Refusal("The plan must be a file inside your worktree.");
      });
      const bytes = await readBytes(file, path).catch(() => {
        throw new Refusal(`There is no plan at ${path}. Write it there first.`);
      });
      const markdown = bytes.toString("utf8").slice(0, PLAN_MAX);
      const check = await workflows.intentCheck(agentId, markdown, requestOf(itemsOf(agentId)));
      return { ...workflows.submitPlan(agentId, inside, markdown, check), hint: hint(agentId) };
    },
  };
}
