// What agents know of workflows without asking: from their start, and again with each message.
import type { AgentRecord } from "../../shared/agents";
import type { RunWorkflow } from "../../shared/workflows/definition";
import type { SkillStates, WorkflowEntry } from "../../shared/workflows/entries";
import { defaultWorkflow, enabledHere, usesNoWorkflow, type WorkflowPrefs } from "../../shared/workflows/prefs";
import type { Services } from "../agents/services";
import { workflowOpening, workflowRemind } from "./brief";
import type { Workflows } from "./engine";

interface JoinAgentsDeps {
  workflows: Pick<Workflows, "core" | "tasks" | "decisions">;
  services: Pick<Services, "addToLaunch" | "addToPrompt" | "on">;
  byId(agentId: string): AgentRecord | undefined;
  skills(workflow: RunWorkflow, project: string): SkillStates;
  prefs(): WorkflowPrefs;
  /** The workflows that a project has. */
  list(project: string): WorkflowEntry[];
}

export function joinAgents({ workflows, services, byId, skills, prefs, list }: JoinAgentsDeps): void {
  const isOn = ({ repoPath }: AgentRecord) => prefs().enabled && !usesNoWorkflow(prefs(), repoPath);

  /** Programs ask once, at their start, what tools there are: the others would be told to use what they don't have. */
  const equipped = new Set<string>();

  services.addToLaunch((agent, { office }) => {
    const { id, repoPath, builder } = agent;
    equipped.delete(id);
    if (!office || builder || !isOn(agent)) return undefined;
    equipped.add(id);
    const entries = enabledHere(prefs(), repoPath, list(repoPath));
    return { opening: workflowOpening(entries, defaultWorkflow(prefs(), repoPath)) };
  });

  /** What a program was doing when it ended is over, too. */
  const turnOver = ({ id, owed = [] }: AgentRecord) =>
    workflows.decisions.turnOver(id, (run) => !owed.some((note) => note.run === run));
  services.on("turnEnded", turnOver);
  services.addToLaunch((agent) => void turnOver(agent));

  services.addToPrompt((agentId) => {
    const agent = byId(agentId);
    if (!agent) return undefined;
    const run = workflows.core.openRun(agentId);
    return workflowRemind({
      enabled: isOn(agent) && equipped.has(agentId),
      subagent: !!agent.parent,
      builder: !!agent.builder,
      open: run !== undefined,
      step: workflows.tasks.currentStep(agentId),
      skills: run?.workflow && skills(run.workflow, agent.repoPath),
    });
  });
}
