import type { RefObject } from "react";
import { OutlineIcon } from "../../ui/Icons";
import { Blank } from "../Blank";
import { LiveLine } from "../LiveLine";
import { Place } from "../Place";
import type { ChatViewProps } from "../props";
import type { ShownRow } from "../row";
import type { RowActions } from "../rows/RowView";
import type { UsedTalk } from "../useTalk";
import type { Chunk } from "./chunks";
import { Rows } from "./Rows";

interface ConversationProps {
  log: RefObject<HTMLDivElement | null>;
  /** Holds all that is in the log: its size says when something grew. */
  flow: RefObject<HTMLDivElement | null>;
  chat: ChatViewProps;
  talk: UsedTalk;
  rows: readonly ShownRow[];
  /** What is drawn of them, and how many aren't. */
  drawn: readonly Chunk[];
  hidden: number;
  onEarlier(): void;
  /** What a message said that a link led to and that is gone. */
  lost?: string;
  onForgetLost(): void;
  actions: RowActions;
}

/** All that was said and done, and what the agent does now. */
export function Conversation(props: ConversationProps) {
  const { log, flow, rows, drawn, hidden, lost } = props;
  const { agentId, agentName, activity, detail, asleep, need, visible } = props.chat;
  const { state, busy, working, since } = props.talk;
  const { loading, known, bytes, more, stopping } = state;
  return (
    // biome-ignore lint/a11y/noNoninteractiveTabindex: with the keyboard in it, PageUp and the others scroll it
    <div ref={log} className="chat-log" role="log" aria-label={`Conversation with ${agentName}`} tabIndex={0}>
      <div ref={flow} className="chat-flow">
        {!rows.length && (
          <Blank agentId={agentId} name={agentName} asleep={asleep} loading={loading || !known} bytes={bytes} />
        )}
        {lost !== undefined && (
          <div className="msg note td-lost" role="note" aria-label="Message not found">
            <span>
              <b>That message is no longer in this chat.</b>
              {lost && ` It said: “${lost}”`}
            </span>
            <button type="button" className="take-off" aria-label="Dismiss" onClick={props.onForgetLost}>
              <OutlineIcon name="cross" size={10} />
            </button>
          </div>
        )}
        {(hidden > 0 || more) && (
          <button type="button" className="text-s text-quiet lifts brightens earlier" onClick={props.onEarlier}>
            Show earlier{hidden > 0 && ` (${hidden} more)`}
          </button>
        )}
        <Rows chunks={drawn} rows={rows} agentId={agentId} agentName={agentName} busy={busy} actions={props.actions} />
        {busy && !need && <LiveLine {...{ agentName, activity, stopping, since, visible }} detail={detail} />}
        <Place of="End" agentId={agentId} agentName={agentName} asleep={asleep} working={working} visible={visible} />
      </div>
    </div>
  );
}
