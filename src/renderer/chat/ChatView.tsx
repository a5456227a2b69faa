import { useEffect, useState } from "react";
import type { AgentActivity } from "../../shared/agents";
import type { ChatItem } from "../../shared/chat";
import type { AccountLimits, RemoteState } from "../../shared/events";
import { NeedPanel } from "../panel/NeedPanel";
import type { AgentActions, AgentInfo } from "../shell/agentInfo";
import { type Need, type NeedActions, needKey } from "../shell/needs";
import { qm } from "../ui/qm";

/** A wish to show one message of a chat. */
export interface Jump {
  agentId: string;
  itemId?: string;
  excerpt: string;
  /** Changes with every wish. */
  n: number;
}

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
  /** Any change gives the message box the keyboard. */
  focusTick: number;
  jump?: Jump;
  limits: AccountLimits;
  info: AgentInfo;
  actions: AgentActions;
  /** The subagents that wait for a permission. */
  waitingSubagents: string[];
  /** Only for a program that can be steered from a phone. */
  remote?: RemoteState;
  onWake(): void;
  onTerminal(): void;
}

/** The conversation with one agent. */
export function ChatView({ agentId, agentName, need, needActions, visible, onTerminal }: ChatViewProps) {
  const [items, setItems] = useState<ChatItem[]>([]);
  const [text, setText] = useState("");

  useEffect(() => {
    if (!visible) return;
    const load = () =>
      void qm.chatGet(agentId).then(
        (chat) => setItems(chat.items),
        () => {},
      );
    load();
    const stops = [
      qm.onChatReset((id) => id === agentId && load()),
      qm.onChatItems((id, _session, more) => id === agentId && setItems((before) => [...before, ...more])),
    ];
    return () => {
      for (const stop of stops) stop();
    };
  }, [agentId, visible]);

  if (!visible) return null;
  return (
    <section className="chat" aria-label={`Chat with ${agentName}`}>
      <div className="chat-log" style={{ flex: 1, overflow: "auto", padding: 16 }}>
        {items.map((item) => "text" in item && <p key={item.id}>{item.text}</p>)}
      </div>
      {need && <NeedPanel key={needKey(need)} need={need} actions={needActions} onFinishInTerminal={onTerminal} />}
      <form
        className="composer"
        style={{ padding: 16 }}
        onSubmit={(event) => {
          event.preventDefault();
          qm.chatSend(agentId, text).then(
            () => setText(""),
            () => {},
          );
        }}
      >
        <input
          className="field"
          aria-label={`Message ${agentName}`}
          value={text}
          onChange={(event) => setText(event.target.value)}
        />
      </form>
    </section>
  );
}
