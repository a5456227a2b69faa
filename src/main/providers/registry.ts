// The only place where agent programs are named.
import type { AgentRecord } from "../../shared/agents";
import { claudeProgram } from "./claude";
import type { AgentProvider } from "./provider";

const all: readonly AgentProvider[] = [claudeProgram];

export const providers = (): readonly AgentProvider[] => all;

/** An unknown id, and a record from before there were several programs, mean Claude Code. */
export const providerById = (id: string | undefined): AgentProvider =>
  all.find((each) => each.id === id) ?? claudeProgram;
export const providerOf = (agent: Pick<AgentRecord, "provider">): AgentProvider => providerById(agent.provider);
