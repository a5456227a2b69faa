// Whether a conversation is open in a program that isn't the agent's own: in a terminal of the person's, or in an editor.
import type { AgentRecord } from "../../../shared/agents";
import { Refusal } from "../../../shared/refusal";
import type { AgentsParts } from "../deps";

export type OpenElsewhere = ReturnType<typeof createOpenElsewhere>;

export function createOpenElsewhere({ accounts, providerOf }: Pick<AgentsParts, "accounts" | "providerOf">) {
  // Logins share conversations: it may have been opened under another than the agent's.
  const programs = (agent: Pick<AgentRecord, "provider">, sessionId?: string) => {
    const { id, transcript } = providerOf(agent);
    const folders = accounts.folders(id).map(({ dir }) => dir);
    return transcript.openSessions(folders, sessionId);
  };
  return {
    sessions: async (): Promise<ReadonlySet<string>> => new Set((await programs({})).map(({ sessionId }) => sessionId)),
    /**
     * Each of two programs in one conversation drops what the other one is told. A program that was given files from
     * `ownFolder` is the agent's own: an app that was killed left it behind, and it is ending.
     */
    async assertClosed(agent: Pick<AgentRecord, "provider" | "sessionId">, ownFolder?: string): Promise<void> {
      const open = await programs(agent, agent.sessionId);
      if (open.some(({ command }) => !ownFolder || !command.includes(ownFolder)))
        throw new Refusal("The conversation is still open in a terminal or an editor. Close it there first.");
    },
  };
}
