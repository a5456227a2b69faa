import { followLooks } from "../state/looks";
import type { View } from "../state/views";
import { late } from "../ui/late";

const LooksPane = late(() => import("./pane/LooksPane").then((file) => file.LooksPane));

export const looks: View = {
  settings: [{ id: "looks", label: "Looks", group: "Office", icon: "looks", Pane: LooksPane }],
  start: followLooks,
};
