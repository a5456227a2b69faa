/*
 * Adds remote control to an agent's chat menu: one row that switches it and shows its state, and
 * further rows once there is a link to use. Everything shown follows from the agent's remote
 * state, and every click goes through one helper to askRemote. Without a remote state no rows
 * appear at all, not even the dividing line.
 */
import { agentOf, useTeam } from "../state/agents";
import { askRemote, type RemoteAction, useRemote } from "../state/remote";
import { useActivity } from "../state/world";
import { MenuItem } from "../ui/Controls";
import { OutlineIcon } from "../ui/Icons";
import type { IconName } from "../ui/icons";
import { RemoteTag } from "./RemoteTag";
import "./remote.css";

/**
 * The rows appear in this order. The action also serves as the React key, so no action may occur
 * twice.
 */
const WHEN_ON: [label: string, icon: IconName, action: RemoteAction][] = [
  ["Copy phone link", "copy", "link"],
  ["Show QR code", "qr", "qr"],
  ["Turn off remote control", "power", "off"],
];

/** Remote control in the menu of an agent's chat. */
export function RemoteRows({ agentId, close }: { agentId: string; close(): void }) {
  const agent = useTeam(() => agentOf(agentId));
  const remote = useRemote(agent);
  const asleep = useActivity(agentId) === "asleep";
  if (!remote) return null;
  const isOff = remote.state === "off";
  // Closes the menu before the request goes out, whichever row was clicked.
  const ask = (action: RemoteAction) => () => {
    close();
    askRemote(agentId, action);
  };
  // Only "off" offers to turn remote control on. When it is unavailable or still starting, a click
  // on the main row asks for "off", so the person can withdraw the wish.
  const about = isOff ? "Continue this agent from your phone" : "Turn remote control off";
  // A reason takes the place of the usual tooltip and also stands in small print under the row's
  // name.
  const reason = remote.state === "unavailable" ? remote.reason : undefined;
  return (
    <>
      <hr className="menu-line" />
      <MenuItem className="menu-item remote-row" title={reason ?? about} onClick={ask(isOff ? "on" : "off")}>
        <OutlineIcon name="phone" size={14} />
        <span>
          Remote control
          {reason && <small>{reason}</small>}
        </span>
        <span className="end">{isOff ? "Off" : <RemoteTag state={remote} asleep={asleep} />}</span>
      </MenuItem>
      {remote.state === "on" &&
        WHEN_ON.map(([label, icon, action]) => (
          <MenuItem key={action} onClick={ask(action)}>
            <OutlineIcon name={icon} size={14} />
            {label}
          </MenuItem>
        ))}
    </>
  );
}
