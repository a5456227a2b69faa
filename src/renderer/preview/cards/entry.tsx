/*
 * Offers the chat a fold that groups browser calls into cards, whose component is imported
 * dynamically.
 */
import type { View } from "../../state/views";
import { late } from "../../ui/late";
import { groupBrowser } from "./runs";

const BrowserCard = late(() => import("./BrowserCard").then((file) => file.BrowserCard));

export const browserCards: View = { chat: { foldFirst: (rows) => groupBrowser(rows, BrowserCard) } };
