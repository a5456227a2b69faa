// What the agents can reach of the app: the office's server knows no service, only these members. Each service fills its
// own from its own step of the start (`office.offer`); a member that is missing takes its tools away.
import type { AgentActivity } from "../../shared/agents";
import type { MemoryNote } from "../../shared/chat";
import type { BroadcastRow } from "../../shared/mail";
import type { OfficeToolNames } from "../../shared/mcp/office";
import type { SpawnRequest, SubagentResult } from "../../shared/subagents";
import type { OfficeTools } from "./tool";

/**
 * The tools that a service offers this agent now. It is asked for every request, so the tools themselves are made once:
 * their schemas take their time.
 */
export type ToolsFor<Family extends keyof OfficeToolNames = keyof OfficeToolNames> = (
  callerId: string,
) => Partial<OfficeTools<Family>>;

export interface McpServerOptions {
  /** The agent that this launch's token names: the only thing that tells who calls. */
  agentForToken(token: string): string | null;
  /** The agent's program knows now what it can do here. */
  onToolsListed?(callerId: string): void;
  /** It was launched to plan before it changes anything. */
  plansFirst?(callerId: string): boolean;

  listAgents(callerId: string): OfficeAgent[];
  send(fromId: string, toName: string, message: string, expectsReply: boolean): "delivered" | "queued";
  broadcast?(fromId: string, message: string, expectsReply: boolean): { id: string; results: Told[] };
  remember(callerId: string, text: string): void;
  recall(callerId: string, query: string): MemoryNote[];
  subagents?: SubagentService;

  library?: ToolsFor<"library">;
  todos?: ToolsFor<"todos">;
  chatMod?: ToolsFor<"chatMod">;
  workflows?: ToolsFor<"workflows">;
  builder?: ToolsFor<"builder">;

  /**
   * Answers the small programs that run beside an agent, such as git's hooks: they wait for it. Nothing to say, and what
   * it throws, is an empty answer.
   */
  hook?(callerId: string, event: string, payload: Record<string, unknown>): HookAnswer | Promise<HookAnswer>;
  /** The plugin in the agent's program works: it has called. */
  onPluginCall?(callerId: string): void;
}

export type HookAnswer = object | null | undefined;

interface OfficeAgent {
  name: string;
  activity: AgentActivity | "offline";
  branch: string | null;
  /** The one that asks. */
  you: boolean;
}

/** How a broadcast went for one agent. */
type Told = Omit<BroadcastRow, "id">;

/** An agent's subagents; what is refused is a sentence for the agent. `left`: it doesn't wait any more. */
export interface SubagentService {
  spawn(callerId: string, request: SpawnRequest, left?: AbortSignal): Promise<SubagentResult>;
  wait(callerId: string, ids: string[], left?: AbortSignal): Promise<SubagentResult>;
  /** A sentence. */
  stop(callerId: string, id: string): string | Promise<string>;
}

export interface Office {
  /** Fills members of what the agents can reach; each has one who fills it. */
  offer(members: Partial<McpServerOptions>): void;
}
