/*
 * Registers remote control as a view: two windows, whose code is fetched through dynamic imports,
 * and the chat menu rows, which load with this module.
 */
import type { View } from "../state/views";
import { late } from "../ui/late";
import { RemoteRows } from "./RemoteRows";

const PhonePanel = late(() => import("./PhonePanel").then((file) => file.PhonePanel));
const RemoteSwitch = late(() => import("./RemoteSwitch").then((file) => file.RemoteSwitch));

export const remote: View = {
  windows: { phone: PhonePanel, remote: RemoteSwitch },
  chat: { Menu: RemoteRows },
};
