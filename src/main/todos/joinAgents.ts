// What agents know of the board without asking, and what the board learns of their turns.
import type { AgentRecord } from "../../shared/agents";
import { isHidden } from "../../shared/crew";
import { reminderLine } from "../../shared/todos/requests";
import { similarLine } from "../../shared/todos/search";
import { type TrackingMode, trackingHint } from "../../shared/todos/tracking";
import type { Services } from "../agents/services";
import type { AgentsTodos } from "./agents";
import type { Tracking } from "./tracking";

interface JoinAgentsDeps {
  services: Pick<Services, "on" | "addToLaunch" | "addToPrompt">;
  byId(agentId: string): AgentRecord | undefined;
  mode(): TrackingMode;
  agents: Pick<AgentsTodos, "similarDone">;
  tracking: Pick<Tracking, "told" | "turnEnded" | "cutOff" | "gone">;
  /** Makes a task of a message that asks for work; nobody waits for it. */
  triageRequest(agentId: string, prompt: string, isOwn: () => Promise<boolean>): Promise<unknown>;
}

export function joinAgents({ services, byId, mode, agents, tracking, triageRequest }: JoinAgentsDeps): void {
  services.addToLaunch(async (agent, { office }) => {
    // No turn of it goes on; and from now on its project's board is at hand.
    await tracking.cutOff(agent.id).catch((error) => console.error("todos:", error));
    return office && !agent.parent ? { opening: trackingHint(mode()) } : undefined;
  });

  services.addToPrompt(async (agentId, prompt, { isFromTimer }) => {
    tracking.told(agentId);
    const agent = byId(agentId);
    if (!agent || isHidden(agent)) return undefined;
    if (mode() === "full") triageRequest(agentId, prompt, isFromTimer).catch((error) => console.error("todos:", error));
    return [reminderLine(prompt), similarLine(await agents.similarDone(agentId, prompt))].filter(Boolean).join("\n");
  });

  services.on("turnEnded", async ({ id }, { activity, interrupted }) => {
    if (activity === "idle") await tracking.turnEnded(id, { interrupted });
  });
  services.on("asleep", ({ id }) => tracking.cutOff(id));
  services.on("removed", (id, { repoPath }) => tracking.gone(id, repoPath));
}
