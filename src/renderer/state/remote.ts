// Remote control: an agent is continued from a phone, by a link that its program prints.
import type { ListedAgent } from "../../shared/agents";
import type { RemoteState } from "../../shared/events";
import { DEFAULT_PROVIDER } from "../../shared/providers";
import { run, toast } from "../ui/toasts";
import { useHeld } from "./held";
import { open } from "./open";
import { useProviders } from "./providers";

/** What nobody has told of yet: an agent that sleeps since the app began. */
const untold = (agent: ListedAgent): RemoteState => ({ state: agent.options?.remote ? "starting" : "off" });

/** Undefined for an agent whose program can't be continued from a phone. */
export function useRemote(agent: ListedAgent | undefined): RemoteState | undefined {
  const state = useHeld(({ remotes }) => remotes[agent?.id ?? ""]);
  const provider = agent?.provider ?? DEFAULT_PROVIDER;
  const can = useProviders((providers) => providers?.find(({ id }) => id === provider)?.capabilities.remote);
  return agent && can ? (state ?? untold(agent)) : undefined;
}

export type RemoteAction = "on" | "off" | "link" | "qr";

/** Turns it on or off once the person has confirmed, copies the link or shows its code: for any agent, wherever it shows. */
export function askRemote(agentId: string, action: RemoteAction): void {
  if (action === "qr") open("phone", { agentId });
  else if (action === "link") void copyLink(agentId);
  else open("remote", { agentId, on: action === "on" });
}

function copyLink(agentId: string): Promise<void> {
  return run(async () => {
    const remote = useHeld.getState().remotes[agentId];
    if (remote?.state !== "on") return;
    await navigator.clipboard.writeText(remote.link);
    toast("Link copied", "ok");
  });
}
