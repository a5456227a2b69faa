import { type ReactNode, useEffect, useRef } from "react";
import { Guarded } from "../guard/Guarded";
import { useGuarded } from "../guard/guarded";
import { open } from "../state/open";
import { SmallButton } from "../ui/Controls";
import { WatchLine } from "./cards/watch/WatchLine";
import type { Parts } from "./composer/box";
import { Composer } from "./composer/Composer";
import { Place } from "./Place";
import { ProcBar } from "./ProcBar";
import type { ChatViewProps } from "./props";
import type { ChatRow } from "./row";
import type { UsedTalk } from "./useTalk";
import { useWhole } from "./useWhole";
import { NeedBox, SideQuestion } from "./Waiting";

interface FootProps {
  chat: ChatViewProps;
  talk: UsedTalk;
  rows: readonly ChatRow[];
  /** Brings a row of the conversation into sight. */
  onShowRow(id: string): void;
  needClosed: boolean;
  onCloseNeed(closed: boolean): void;
  onSend(parts: Parts, atOnce?: boolean): void;
  onStop(): void;
  /** The way back to the end of the conversation, when it is out of sight. */
  latest: ReactNode;
}

/** Below the conversation: what waits for the person, what goes on, and the message box. */
export function Foot(props: FootProps) {
  const { chat, talk: used, rows, onShowRow, needClosed, onCloseNeed, onSend, onStop, latest } = props;
  const { agentId, agentName, asleep, need, visible, onTerminal } = chat;
  const { talk, box, busy, working } = used;
  const { error, btw, stopping } = used.state;
  // Beside others a prompt that no look may cover would cover theirs: a line leads to it.
  const brief = useGuarded() && chat.tiled;
  const here = { agentId, agentName, asleep, working, visible };
  const hears = need === undefined && !asleep;
  // What was refused because of a prompt can go once that is answered, and what a sleeping agent missed once it is awake.
  useEffect(() => {
    if (hears) return;
    return () => talk.tell("");
  }, [hears, talk]);
  const foot = useRef<HTMLDivElement>(null);
  useWhole(foot, chat.tiled === true);
  return (
    <div ref={foot} className="stack chat-foot">
      <Guarded>
        {need && (
          <NeedBox
            agentName={agentName}
            need={need}
            more={chat.moreNeeds}
            actions={chat.needActions}
            closed={needClosed || brief === true}
            whole={chat.tiled === true}
            onClose={brief ? () => open("answer", { agentId }) : onCloseNeed}
            onTerminal={onTerminal}
          />
        )}
        <div className="chat-asks fade-below">
          <Place of="Asks" {...here} />
        </div>
        {error && (
          <div className="across chat-banner bad" role="alert">
            <span className="grow">{error}</span>
            {onTerminal && <SmallButton onClick={onTerminal}>Open terminal</SmallButton>}
          </div>
        )}
      </Guarded>
      {btw && <SideQuestion agentId={agentId} btw={btw} onDismiss={talk.dismissBtw} />}
      {!asleep && (
        <div className="wraps statusrow">
          <ProcBar agentId={agentId} visible={visible} />
          <Place of="Status" {...here} />
          <WatchLine rows={rows} agentId={agentId} agentName={agentName} jump={onShowRow} />
        </div>
      )}
      <Place of="AboveBox" {...here} />
      <Composer
        {...{ agentId, agentName, box, asleep, busy, visible, stopping, onSend, onStop }}
        blocked={need !== undefined}
        mode={chat.mode}
        isPicked={chat.isPicked}
        info={chat.info}
        actions={chat.actions}
        limits={chat.limits}
        onWake={chat.onWake}
        onError={talk.tell}
        latest={latest}
      />
    </div>
  );
}
