import type { Push } from "../../bridge/table";
import type { AgentRecord } from "../../shared/agents";
import type { Workflows } from "./engine";
import type { HeldMerges } from "./heldMerges";

/** What the parts around the run engine are made of: each names what it takes. */
export interface Parts {
  workflows: Workflows;
  held: HeldMerges;
  push: Push;
  byId(agentId: string): AgentRecord | undefined;
  /** Attaches the new commits of the agent's branch to its tasks. */
  attachCommits(agent: AgentRecord): Promise<void>;
  /** Types a note of the office into the agent, once it is free, unless that run is called off by then. */
  tell(agentId: string, note: string, run?: string): void;
  wake(agentId: string): void;
  /** Tells the agent that it may push, as soon as it may; `again` also where it was told before. */
  askForPr(agentId: string, again?: boolean): Promise<void>;
  /** How the person can answer from elsewhere what waits for them. */
  hint(agentId: string): string;
  /** A program is ready to ask a model. */
  canAsk(): Promise<boolean>;
  /** Under whom a project's agents commit and push. */
  identityFor(folder: string): Promise<Record<string, string>>;
}
