/*
 * Hooks the office into the chat: a strip at its top, and calls folded into lines.
 */
import type { View } from "../state/views";
import { late } from "../ui/late";
import { groupOffice } from "./calls";
import { OfficeStrip } from "./OfficeStrip";

const OfficeLine = late(() => import("./OfficeLine").then((file) => file.OfficeLine));

export const office: View = {
  chat: { Top: OfficeStrip, fold: (rows) => groupOffice(rows, OfficeLine) },
};
