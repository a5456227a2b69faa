// The only place where agent programs are named.
import type { AgentRecord } from "../../shared/agents";
import { claudeProgram } from "./claude";
import type { AgentProvider } from "./provider";

/** Until conversations are read: an agent's chat stays empty. */
const unread: Pick<AgentProvider, "calls" | "transcript"> = {
  calls: { translate: ({ id, name, args }) => [{ id, name, input: args }], silentResult: () => false },
  transcript: {
    follow: () => ({ start() {}, stop() {} }),
    readAll: () => [],
    subagents: () => [],
    history: async () => [],
    forkedSession: () => null,
    forgetInstructions() {},
  },
};

const claude: AgentProvider = { ...claudeProgram, ...unread };
const all: readonly AgentProvider[] = [claude];

export const providers = (): readonly AgentProvider[] => all;

/** An unknown id, and a record from before there were several programs, mean Claude Code. */
export const providerById = (id: string | undefined): AgentProvider => all.find((each) => each.id === id) ?? claude;
export const providerOf = (agent: Pick<AgentRecord, "provider">): AgentProvider => providerById(agent.provider);
