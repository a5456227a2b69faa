/*
 * Offers the widget slots, one at the window's bottom and three in the chat, and starts the feeds
 * and the keyboard handling behind them.
 */
import type { Slot } from "../../../shared/looks/look";
import type { Here } from "../../chat/parts";
import { useCurrent } from "../../state/agents";
import type { View } from "../../state/views";
import { together } from "../../ui/together";
import { followFeeds } from "./feeds";
import { keepKeys } from "./keyboard";
import { WidgetSlot } from "./WidgetSlot";

/**
 * Called outside any render, so each slot's component keeps its identity and isn't mounted anew.
 */
const inChat = (slot: Slot) => (here: Here) => <WidgetSlot slot={slot} agentId={here.agentId} />;

const Bottom = () => <WidgetSlot slot="window-bottom" agentId={useCurrent()?.id} />;

export const widgets: View = {
  Bottom,
  chat: { Behind: inChat("chat-behind"), Top: inChat("chat-top"), AboveBox: inChat("above-composer") },
  start() {
    return together(followFeeds(), keepKeys());
  },
};
