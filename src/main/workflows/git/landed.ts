// Records that an agent's work has landed, whoever took it there: its own git, the person, or another program.
import type { AgentRecord } from "../../../shared/agents";
import type { LandingKind } from "../../../shared/workflows/definition";
import { heldBy } from "../../../shared/workflows/landing";
import type { Kept } from "../inRecords";
import type { Parts } from "../parts";

export interface LandedDeps extends Pick<Parts, "workflows" | "held" | "attachCommits" | "push"> {
  /** Finishes those of a run's tasks on the todo board that the agent is still on. */
  finishLinked(agentId: string, todos: readonly string[]): Promise<void>;
  /** The head that each agent's last push was let through with: git goes on with it when the app is killed. */
  letThrough: Kept<string>;
}

export type Landed = ReturnType<typeof createLanded>;

export function createLanded({ workflows, held, attachCommits, finishLinked, letThrough, push }: LandedDeps) {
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
      letThrough.set(agentId, head);
      settled(agentId, "pr");
    },
    /** It is there, whatever was still open. */
    async record(agent: AgentRecord, head: string, by: LandingKind): Promise<void> {
      const { id } = agent;
      await attachCommits(agent);
      if (!workflows.landing.landedHead(id, head)) {
        const unchecked = by === "pr" && letThrough.get(id) !== head;
        workflows.landing.landing(id, head, { by, anyway: true, unchecked });
        // Nobody else says so when the person landed it; the agent may add what was done.
        for (const { status, landed, todos } of workflows.core.mine(id)) {
          if (status !== "done" || landed?.head !== head) continue;
          await finishLinked(id, todos).catch((error) => console.error("todos:", error));
        }
      }
      letThrough.delete(id);
      settled(id, by);
    },
  };
}
