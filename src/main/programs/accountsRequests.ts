import type { Handlers } from "../../bridge/table";
import type { AgentRecord } from "../../shared/agents";
import { withoutBuilders } from "../../shared/crew";
import type { Accounts } from "./accounts";

interface AccountsRequestsDeps {
  accounts: Accounts;
  agents(): readonly AgentRecord[];
}

/** The logins of agent programs. */
export function accountsRequests({ accounts, agents }: AccountsRequestsDeps): Handlers {
  /** A workflow builder is the office's own: no list has it, and it moves on by itself. */
  const ownAgents = () => withoutBuilders(agents());
  return {
    "accounts:list": () => accounts.list(ownAgents()),
    "accounts:needing-sign-in": () => accounts.needingSignIn(),
    "accounts:add": (_, provider, name) => accounts.add(provider, name),
    "accounts:rename": (_, id, name, provider) => accounts.rename(id, name, provider),
    "accounts:remove": (_, id) => accounts.remove(id, ownAgents()),
  };
}
