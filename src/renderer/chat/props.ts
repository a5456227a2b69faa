import type { AgentActivity } from "../../shared/agents";
import type { AccountLimits } from "../../shared/events";
import type { AgentActions, AgentInfo } from "../state/agentInfo";
import type { Jump } from "../state/layout";
import type { Need, NeedActions } from "../state/needs";
import type { PageItem } from "./row";

/** What a chat is given of its agent and the window. */
export interface ChatViewProps {
  agentId: string;
  agentName: string;
  activity: AgentActivity;
  detail?: string;
  mode?: string;
  asleep: boolean;
  /** The first thing it waits on, and how many more wait behind. */
  need?: Need;
  moreNeeds: number;
  needActions: NeedActions;
  /** A hidden chat keeps its state, draws nothing and asks for nothing. */
  visible: boolean;
  /** Other chats stand beside it. */
  tiled?: boolean;
  /** Of several chats side by side it has the keys that are pressed nowhere. */
  isPicked: boolean;
  jump?: Jump;
  limits: AccountLimits;
  info: AgentInfo;
  actions: AgentActions;
  /** What the window puts among the conversation: the hand-offs that it sent, and what other folders add. */
  own?: readonly PageItem[];
  /** Fails with the refusal. */
  onWake(): Promise<unknown>;
  /** Missing for an agent whose terminal nobody can open. */
  onTerminal?(): void;
}
