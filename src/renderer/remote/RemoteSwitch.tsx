/*
 * Asks for confirmation before remote control is switched, in words that fit whether the agent is
 * asleep, working or idle. It first looks up what else the restart would end, and shows no dialog
 * until that answer is in. Only a yes reaches qm.setRemote; either answer closes the dialog.
 */
import { useEffect, useState } from "react";
import { endsToo } from "../state/agentActions";
import { agentOf } from "../state/agents";
import { isAsleep, isBusy } from "../state/fold";
import { useWorld } from "../state/world";
import { ConfirmDialog } from "../ui/Modal";
import { qm } from "../ui/qm";
import { run } from "../ui/toasts";

/** Asked before every switch, since the agent's program starts again for it. */
export function RemoteSwitch({ agentId, on, onClose }: { agentId: string; on: boolean; onClose(): void }) {
  const name = agentOf(agentId)?.name ?? "this agent";
  const state = useWorld(({ world }) => world.get(agentId));
  const working = isBusy(state);
  const [stopped, setStopped] = useState<string>();
  // Undefined means that the answer is still awaited. A failed lookup sets an empty text, so the
  // dialog appears without that detail instead of never.
  useEffect(() => void endsToo([agentId]).then(setStopped, () => setStopped("")), [agentId]);
  if (stopped === undefined) return null;
  const turn = on ? "on" : "off";
  // The stopped text is joined straight after a full stop, here and in the idle sentence, so it
  // has to bring its own leading space.
  const restarts =
    `${name} restarts on the same session to ${on ? "take the phone link" : "let go of it"}. ` +
    `A turn in progress ends, and ${name} starts again where it was.${stopped}`;
  return (
    <ConfirmDialog
      title={`Turn ${turn} remote control for ${name}?`}
      body={
        isAsleep(state)
          ? `${name} is asleep. The change waits until it wakes.`
          : working
            ? restarts
            : `${name} is idle. It restarts on the same session now${stopped ? `.${stopped}` : ", and nothing is lost."}`
      }
      confirm={`${working ? "Restart and turn" : "Turn"} ${turn}`}
      onAnswer={(yes) => {
        // Closes at once, without waiting for the switch, which goes on through `run`.
        onClose();
        if (yes) void run(() => qm.setRemote(agentId, on));
      }}
    />
  );
}
