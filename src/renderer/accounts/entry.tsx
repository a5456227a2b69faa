/*
 * Offers the accounts screens to the renderer as one View: a dialog, a settings pane and a start
 * that joins two subscriptions.
 */
import { useSignIns, watchSignIns } from "../state/signIns";
import type { View } from "../state/views";
import { late } from "../ui/late";
import { together } from "../ui/together";
import { hearMoves } from "./moves";

declare module "../state/open" {
  // Declaration merging adds the key to the shared interface without an edit there.
  interface Openable {
    /** Many agents go to another login at once. */
    moveAgents: object;
  }
}

const Accounts = late(() => import("./Accounts").then((file) => file.Accounts));
const MoveAgents = late(() => import("./MoveAgents").then((file) => file.MoveAgents));

export const accounts: View = {
  windows: { moveAgents: MoveAgents },
  settings: [
    {
      id: "accounts",
      label: "Accounts",
      group: "Agents",
      icon: "power",
      Pane: Accounts,
      // A hook, so it has to follow React's rules for hooks.
      useWaits: () => useSignIns(({ count }) => count > 0),
    },
  ],
  start() {
    return together(watchSignIns(), hearMoves());
  },
};
