/*
 * Opens the hand-off dialog as a window of the app and feeds it from the app's state. `Handoff`
 * finds the author by id among the agents here, passes the rest on as possible receivers and sends
 * through `handOver`.
 */
import { handOver } from "../state/agentActions";
import { useAgentsHere } from "../state/agents";
import { isAsleep } from "../state/fold";
import { useProviders } from "../state/providers";
import type { View } from "../state/views";
import { useWorld } from "../state/world";
import { late } from "../ui/late";

declare module "../state/open" {
  interface Openable {
    /** An agent's branch is to go to another one. */
    handoff: { agentId: string };
  }
}

/**
 * Imported on demand, so the dialog's code isn't part of what loads at first.
 */
const HandoffDialog = late(() => import("./HandoffDialog").then((file) => file.HandoffDialog));

function Handoff({ agentId, onClose }: { agentId: string; onClose(): void }) {
  const here = useAgentsHere();
  const providers = useProviders();
  const world = useWorld((doings) => doings.world);
  const author = here.find(({ id }) => id === agentId);
  // Draws nothing until the providers are known, or when the author is no longer among the agents.
  if (!author || !providers) return null;
  return (
    <HandoffDialog
      author={author}
      others={here.filter((agent) => agent !== author)}
      asleep={(id) => isAsleep(world.get(id))}
      providers={providers}
      onSend={(to, kind, note) => handOver(agentId, to, kind, note)}
      onClose={onClose}
    />
  );
}

export const handoff: View = { windows: { handoff: Handoff } };
