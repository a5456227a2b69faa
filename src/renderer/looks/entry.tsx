/*
 * Registers the looks with the app as one view: what lies over the window, the notice, a settings
 * pane and the watchers to start.
 */
import { watchLooks } from "../guard/guarded";
import { followLooks } from "../state/looks";
import type { View } from "../state/views";
import { late } from "../ui/late";
import { together } from "../ui/together";
import { Over } from "./Over";
import { SetAside } from "./SetAside";

/**
 * Imported on demand, so the pane's code doesn't load along with this module.
 */
const LooksPane = late(() => import("./pane/LooksPane").then((file) => file.LooksPane));

function start(): () => void {
  // Gives back one function that ends both.
  return together(followLooks(), watchLooks());
}

export const looks: View = {
  Over,
  Notice: SetAside,
  settings: [{ id: "looks", label: "Looks", group: "Office", icon: "looks", Pane: LooksPane }],
  start,
};
