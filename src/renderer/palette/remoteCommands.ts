// Remote control from a phone, as commands of the palette.
import type { RemoteState } from "../../shared/events";
import type { RemoteAction } from "../state/remote";

interface RemoteCommand {
  name: string;
  description: string;
  action: RemoteAction;
}

/**
 * When off, the only choice is to turn it on; when on, there are the link, the QR code and turning
 * it off.
 */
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
  // A state that is neither "off" nor "on" can still be turned off, but offers no link or QR code.
  if (state !== "on") return [off];
  return [
    { name: "remote-link", description: `Copy the phone link for ${agentName}`, action: "link" },
    { name: "remote-qr", description: `Show a QR code to open ${agentName} on your phone`, action: "qr" },
    off,
  ];
}
