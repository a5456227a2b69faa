import type { Handlers } from "../../bridge/table";
import type { AgentRecord } from "../../shared/agents";
import type { SubagentInfo } from "../../shared/chat";
import type { Wait } from "../../shared/waits";
import { shared } from "../base/once";
import type { AgentProvider } from "../providers/provider";
import type { Subagents } from "./subagents";

interface SubagentRequestsDeps {
  subagents: Subagents;
  byId(id: string): AgentRecord | undefined;
  providerOf(agent: AgentRecord): Pick<AgentProvider, "transcript">;
  /** Stops those of the agent's own program. */
  stopOwn(id: string): Promise<void>;
  /** What waits for the person. */
  waits(): readonly Wait[];
}

/** Those of its own program end with it, and nothing says so: `since` is when the one that runs now was started. */
const cutOff = (info: SubagentInfo, since = Number.POSITIVE_INFINITY): SubagentInfo =>
  info.done || info.updatedAt >= since ? info : { ...info, stopped: true };

/** An agent's subagents: those of its own program, then those that the office started for it. */
export function subagentRequests({ subagents, byId, providerOf, stopOwn, waits }: SubagentRequestsDeps): Handlers {
  /** One that waits for the person writes nothing meanwhile, which otherwise tells that it stopped. */
  const current = (info: SubagentInfo): SubagentInfo =>
    waits().some(({ subagentId }) => subagentId === info.agentId) ? { ...info, updatedAt: Date.now() } : info;
  // Several views and windows ask for the same list again and again.
  const lists = shared<SubagentInfo[]>(0);
  return {
    "subagents:list": (_asker, id) => {
      const agent = byId(id);
      if (!agent) return [];
      return lists.get(id, async () => [
        ...(await providerOf(agent).transcript.subagents(agent)).map((info) => cutOff(current(info), agent.queueSince)),
        ...(await subagents.infos(id)),
      ]);
    },
    async "subagents:stop"(_asker, id) {
      subagents.stopAll(id);
      const agent = byId(id);
      const own = agent ? await providerOf(agent).transcript.subagents(agent) : [];
      if (own.some((info) => !info.done && !cutOff(info, agent?.queueSince).stopped)) await stopOwn(id);
    },
    "subagents:chat": async (_asker, id, subagentId) => {
      const agent = byId(id);
      if (!agent) return [];
      const items = await subagents.conversation(id, subagentId);
      if (items.length > 0) return items;
      return providerOf(agent).transcript.subagentConversation(agent, subagentId);
    },
  };
}
