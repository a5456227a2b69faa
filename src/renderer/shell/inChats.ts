// Every folder that shows something in the agents' chats, in the order in which it stands in each place there.
import type { ChatParts } from "../chat/parts";
import { crewInChat } from "../subagents/entry";

export const IN_CHATS: readonly ChatParts[] = [crewInChat];
