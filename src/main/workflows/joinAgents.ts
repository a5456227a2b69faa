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

export function joinAgents({ workflows, services, byId, skills, prefs, list }: JoinAgentsDeps) {
  const isOn = ({ repoPath }: AgentRecord) => prefs().enabled && !usesNoWorkflow(prefs(), repoPath);

  /**
   * Programs ask once, at their start, what tools there are: those that began without would be told to use what they don't
   * have. Whoever can't have them isn't listed.
   */
  const equipped = new Map<string, boolean>();

  services.addToLaunch((agent, { office }) => {
    const { id, repoPath, builder } = agent;
    equipped.delete(id);
    if (!office || builder) return undefined;
    equipped.set(id, isOn(agent));
    if (!isOn(agent)) return undefined;
    const entries = enabledHere(prefs(), repoPath, list(repoPath));
    return { opening: workflowOpening(entries, defaultWorkflow(prefs(), repoPath)) };
  });

  /** What a program was doing when it ended is over, too. */
  const turnOver = ({ id, owed = [] }: AgentRecord) =>
    workflows.decisions.turnOver(id, (run) => !owed.some((note) => note.run === run));
  services.on("turnEnded", turnOver);
  services.addToLaunch((agent) => {
    turnOver(agent);
    return undefined;
  });

  services.addToPrompt((agentId) => {
    const agent = byId(agentId);
    if (!agent) return undefined;
    const run = workflows.core.openRun(agentId);
    return workflowRemind({
      enabled: isOn(agent) && equipped.get(agentId) === true,
      subagent: !!agent.parent,
      builder: !!agent.builder,
      open: run !== undefined,
      step: workflows.tasks.currentStep(agentId),
      skills: run?.workflow && skills(run.workflow, agent.repoPath),
    });
  });

  return {
    /** Its program has to start again before it can record a task. */
    isStale(agentId: string): boolean {
      const agent = byId(agentId);
      return !!agent && isOn(agent) && equipped.get(agentId) === false;
    },
  };
}
