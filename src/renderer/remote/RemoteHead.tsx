/*
 * Decides whether an agent gets a remote tag and what a click on it does.
 */
import type { ListedAgent } from "../../shared/agents";
import { askRemote, useRemote } from "../state/remote";
import { useActivity } from "../state/world";
import { RemoteTag } from "./RemoteTag";
import "./remote.css";

/** Beside an agent's name: its remote control, unless that is off. */
export function RemoteHead({ agent }: { agent: ListedAgent }) {
  const remote = useRemote(agent);
  const asleep = useActivity(agent.id) === "asleep";
  if (!remote || remote.state === "off") return null;
  // While remote control is on, a click asks for the QR code. In the other states that get this
  // far, starting or unavailable, it asks to turn remote control off.
  const onClick = () => askRemote(agent.id, remote.state === "on" ? "qr" : "off");
  return <RemoteTag state={remote} asleep={asleep} onClick={onClick} />;
}
