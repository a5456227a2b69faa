// Records that an agent's work has landed, whoever took it there: its own git, the person, or another program.
import type { AgentRecord } from "../../../shared/agents";
import type { LandingKind } from "../../../shared/workflows/definition";
import { heldBy } from "../../../shared/workflows/landing";
import type { Parts } from "../parts";

export interface LandedDeps extends Pick<Parts, "workflows" | "held" | "attachCommits" | "byId" | "push"> {
  /** Finishes those of a run's tasks on the todo board that the agent is still on. */
  finishLinked(agentId: string, todos: readonly string[]): Promise<void>;
  /** Writes the agents' records. */
  saveAgents(): void;
}

export type Landed = ReturnType<typeof createLanded>;

export function createLanded({ workflows, held, attachCommits, finishLinked, byId, saveAgents, push }: LandedDeps) {
  /** Kept in the agent's record: git goes on with a push when the app is killed. */
  function letThrough(agentId: string, head?: string): void {
    const agent = byId(agentId);
    if (!agent || agent.letThrough === head) return;
    agent.letThrough = head;
    saveAgents();
  }

  /** Nothing holds it any more; what went out by a push may still wait to be merged. */
  function settled(agentId: string, by: LandingKind = "merge"): void {
    const entry = held.of(agentId);
    if (entry && (by === "merge" || heldBy(entry) === by)) held.clear(agentId);
    push("landing");
  }
  return {
    settled,
    /** That head may be pushed, and nobody was passed over. */
    mayPush(agentId: string, head: string): void {
      letThrough(agentId, head);
      settled(agentId, "pr");
    },
    /** It is there, whatever was still open. */
    async record(agent: AgentRecord, head: string, by: LandingKind): Promise<void> {
      const { id } = agent;
      await attachCommits(agent);
      if (!workflows.landing.landedHead(id, head)) {
        const unchecked = by === "pr" && byId(id)?.letThrough !== head;
        workflows.landing.landing(id, head, { by, anyway: true, unchecked });
        // Nobody else says so when the person landed it; the agent may add what was done.
        for (const { status, landed, todos } of workflows.core.mine(id)) {
          if (status !== "done" || landed?.head !== head) continue;
          await finishLinked(id, todos).catch((error) => console.error("todos:", error));
        }
      }
      letThrough(id);
      settled(id, by);
    },
  };
}
