import { useEffect } from "react";
import { finishInTerminal } from "../state/agentActions";
import { useAgent } from "../state/agents";
import { dropCard, hold, holdCard, useNeeds } from "../state/held";
import { needActions } from "../state/needActions";
import type { View } from "../state/views";
import { foldWaiting } from "../state/world";
import { qm } from "../ui/qm";
import { together } from "../ui/together";
import { InputDialog } from "./InputDialog";

/** What an agent waits for, over the window; it goes with the last thing it could ask. */
function Answer({ agentId, onClose }: { agentId: string; onClose(): void }) {
  const needs = useNeeds(agentId);
  const name = useAgent(agentId)?.name ?? "agent";
  const over = needs.length === 0;
  // biome-ignore lint/correctness/useExhaustiveDependencies: it closes once
  useEffect(() => {
    if (over) onClose();
  }, [over]);
  if (!needs[0]) return null;
  return (
    <InputDialog
      agentName={name}
      need={needs[0]}
      more={needs.length - 1}
      actions={needActions(agentId)}
      onClose={onClose}
      onFinishInTerminal={() => finishInTerminal(agentId)}
    />
  );
}

/** Each prompt of the agents' programs, from its opening until it is gone. */
function hearNeeds(): () => void {
  return together(
    qm.onPermission(holdCard),
    qm.onPermissionSettled(dropCard),
    qm.onTrustPrompt((id, folder) => hold("trusts", id, folder || undefined)),
    qm.onPlanMenu((id, open, options) => {
      foldWaiting();
      hold("plans", id, open ? (options ?? []) : undefined);
    }),
    qm.onQuestionMenu((id, _open, questions) => hold("questions", id, questions)),
    qm.onTerminalMenu((id, menu) => hold("menus", id, menu)),
  );
}

export const answers: View = { windows: { answer: Answer }, start: hearNeeds };
