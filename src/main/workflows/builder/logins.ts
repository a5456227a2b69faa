import type { AgentRecord } from "../../../shared/agents";
import { DEFAULT_PROVIDER } from "../../../shared/providers";
import type { Agents } from "../../agents";
import type { Records } from "../../agents/crew/records";

interface LoginsDeps {
  records: Pick<Records, "all" | "persist">;
  /** The logins of agent programs. */
  accounts: {
    dirOf(provider: string | undefined, account: string | undefined): string | undefined;
    moveConversation(agent: AgentRecord, account: string): void;
  };
  /** The login that a program's new agents get. */
  loginOf(provider: string): string | undefined;
  agents: Pick<Agents, "relaunch" | "sleepBlocker">;
}

/**
 * No list lets the person move a workflow builder to another login. Where its own was removed, it goes on with the one
 * that new agents get; what it is doing it still ends on the old one.
 */
export async function leaveRemovedLogins({ records, accounts, loginOf, agents }: LoginsDeps): Promise<void> {
  const left = records
    .all()
    .filter(({ builder, account, provider }) => builder && account && !accounts.dirOf(provider, account));
  if (left.length === 0) return;
  for (const agent of left) accounts.moveConversation(agent, loginOf(agent.provider ?? DEFAULT_PROVIDER) ?? "");
  records.persist();
  for (const { id } of left) if (!(await agents.sleepBlocker(id))) agents.relaunch(id);
}
