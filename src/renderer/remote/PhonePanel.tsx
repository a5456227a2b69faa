/*
 * Shows an agent's remote link as a QR code, with buttons to copy it, open it in a browser or turn
 * remote control off. The link is derived from the agent's remote state on each render and exists
 * only while that state is "on". Once it is gone the panel renders nothing, and an effect asks the
 * parent to close it.
 */
import { useEffect } from "react";
import { agentOf, useTeam } from "../state/agents";
import { askRemote, useRemote } from "../state/remote";
import { IconButton } from "../ui/Icons";
import { DialogHead, Modal } from "../ui/Modal";
import { qm } from "../ui/qm";
import { run } from "../ui/toasts";
import { QrCode } from "./QrCode";
import "./remote.css";

/** The way to an agent from a phone. It goes with the link. */
export function PhonePanel({ agentId, onClose }: { agentId: string; onClose(): void }) {
  const agent = useTeam(() => agentOf(agentId));
  const remote = useRemote(agent);
  const link = remote?.state === "on" ? remote.link : undefined;
  // Calling the parent is a side effect, so it waits until after render. This covers both a link
  // that ends while the panel is open and one that was missing from the start.
  useEffect(() => {
    if (!link) onClose();
  }, [link, onClose]);
  if (!agent || !link) return null;
  // Gives a click handler that closes the panel first and then sends the request. Opening the
  // browser doesn't go through here, so that button leaves the panel open.
  const ask = (action: "link" | "off") => () => {
    onClose();
    askRemote(agentId, action);
  };
  return (
    <Modal label={`Remote control for ${agent.name}`} className="phone" onClose={onClose}>
      <DialogHead title={`Remote control · ${agent.name}`} onClose={onClose} />
      <div className="phone-body">
        <QrCode text={link} />
        <p>Point the phone camera here, or copy the link.</p>
        <p className="note">Leave Quillmoor open: closing its last window ends the agent.</p>
      </div>
      <div className="dialog-foot">
        <IconButton icon="copy" label="Copy phone link" onClick={ask("link")} />
        <IconButton icon="external" label="Open in browser" onClick={() => void run(() => qm.openExternal(link))} />
        <span className="grow" />
        <IconButton icon="power" label="Turn off remote control" onClick={ask("off")} />
      </div>
    </Modal>
  );
}
