// Remote control from a phone, as commands of the palette.
import type { RemoteState } from "../../shared/events";

export type RemoteAction = "on" | "off" | "link" | "qr";

export interface RemoteCommand {
  name: string;
  description: string;
  action: RemoteAction;
}

/** Heard by the remote control in the agent's chat, which asks, shows the code and copies the link. */
export const REMOTE_EVENT = "qm:remote";

export function remoteCommands(agentName: string, { state }: RemoteState): RemoteCommand[] {
  if (state === "off")
    return [
      {
        name: "remote-on",
        description: `Turn on remote control for ${agentName}: continue it from your phone`,
        action: "on",
      },
    ];
  const off: RemoteCommand = {
    name: "remote-off",
    description: `Turn off remote control for ${agentName}`,
    action: "off",
  };
  if (state !== "on") return [off];
  return [
    { name: "remote-link", description: `Copy the phone link for ${agentName}`, action: "link" },
    { name: "remote-qr", description: `Show a QR code to open ${agentName} on your phone`, action: "qr" },
    off,
  ];
}

export function askRemote(agentId: string, action: RemoteAction): void {
  window.dispatchEvent(new CustomEvent(REMOTE_EVENT, { detail: { agentId, action } }));
}
