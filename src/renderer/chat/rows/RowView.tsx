/*
 * Turns each row of a conversation into what is drawn for it. Row switches on the row's kind and
 * hands over to a card or to one of the small components here. Text of kind "user" is first tested
 * for agent mail and for special cards, and only what is left is drawn as the person's own
 * message. What a row can do comes in through one shared `actions` object, which the memo around
 * Row compares by identity along with the other props.
 */
import { memo } from "react";
import { parseAgentMail } from "../../../shared/mail";
import { spanLabel } from "../../../shared/times";
import { PixelIcon } from "../../pixel/PixelIcon";
import { Copy } from "../../ui/Copy";
import { Markdown, Picture, type ShowPicture, StepGroupView, ToolCard } from "../cards";
import { Delegation } from "../cards/delegation/Delegation";
import { Folded } from "../Folded";
import { UserText } from "../message/UserText";
import { messageCardFor } from "../parts";
import { pendingWords } from "../pending";
import type { AssistantRow, CardProps, ChatRow, UserRow } from "../row";
import { EventChips } from "./EventChips";
import { JumpButtons } from "./JumpButtons";
import { HandoffCard, MailRow, SubagentReport } from "./Mail";
import { HookStrip, SummaryNote } from "./Notes";
import "./rows.css";

/** What a row can do. The same object for all rows of a chat, or each event would draw them all. */
export interface RowActions {
  onImage: ShowPicture;
  /** Absent where nothing can be taken back. */
  onRewind?(message: UserRow): void;
  /**
   * Takes no message, since it takes back the whole queue. Without it the button is missing even
   * on rows that allow it.
   */
  onTakeBack?(): void;
}

interface RowViewProps extends Pick<CardProps, "agentId" | "agentName" | "live"> {
  /**
   * Compared by identity in the memo, so a changed row has to be a new object; one altered in
   * place would not be drawn again.
   */
  row: ChatRow;
  actions: RowActions;
}

const TAKE_BACK = "Take every queued message back into the input box: Claude has no way to take back just one";
const REWIND =
  "Go back to before this message: restore the conversation, and the code too where the agent's program tracked changes";

/** Surely fits without being folded, and needs no measuring. */
const isBrief = (text: string) => text.length < 400 && !text.includes('@"') && text.split("\n").length < 8;

/**
 * The message as the person wrote it, with arrows and actions. While it is pending it shows what
 * it waits for and perhaps "Take back"; after that, "Copy" and perhaps "Rewind". The two sets
 * never show together.
 */
function UserMessage({ row, agentId, actions }: { row: UserRow; agentId: string; actions: RowActions }) {
  const { id, text, pending, takeback } = row;
  const { onImage, onRewind, onTakeBack } = actions;
  // Made once and put into either wrapper: the plain one for brief texts, Folded from 400
  // characters or 8 lines on, or when the text contains @ followed by a double quote.
  const said = <UserText agentId={agentId} text={text} onImage={onImage} />;
  return (
    <div className={`msg user ${pending ? "pending" : ""}`} data-user-msg="" data-row={id}>
      <JumpButtons />
      {isBrief(text) ? (
        <div className="said">{said}</div>
      ) : (
        <Folded className="said" more="Show more">
          {said}
        </Folded>
      )}
      {pending ? (
        <p className="wraps note pending-line">
          {pendingWords(row)}
          {takeback && onTakeBack && (
            <button type="button" className="underlines" title={TAKE_BACK} onClick={onTakeBack}>
              <PixelIcon name="back" scale={1} /> Take back
            </button>
          )}
        </p>
      ) : (
        <div className="msg-actions">
          <Copy text={text} />
          {onRewind && (
            <button type="button" className="small-btn rewind" title={REWIND} onClick={() => onRewind(row)}>
              Rewind
            </button>
          )}
        </div>
      )}
    </div>
  );
}

function Reply({ row, agentId, agentName }: { row: AssistantRow; agentId: string; agentName: string }) {
  // `hooks` may be absent and then counts as none. `took` is tested against undefined further
  // down, so that a duration of 0 still gets its line.
  const { id, text, took, hooks = [] } = row;
  return (
    <div className="msg assistant" data-row={id}>
      {hooks.map((hook, i) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: they keep their order
        <HookStrip key={i} hook={hook} agentName={agentName} />
      ))}
      <div className="who">
        <span>{agentName}</span>
        <Copy text={text} />
      </div>
      <Markdown text={text} agentId={agentId} reply={id} />
      {took !== undefined && <p className="note took">worked for {spanLabel(took)}</p>}
    </div>
  );
}

/**
 * A command and what it printed. The output block is red only when there is nothing but stderr;
 * with both, the text keeps its normal look.
 */
function Shell({ row: { id, command, out } }: { row: ChatRow & { kind: "shell" } }) {
  // `out` may be absent, and then both texts are empty and no output block is drawn.
  const { stdout = "", stderr = "" } = out ?? {};
  // Empty parts are dropped before joining, so one stream alone brings no blank line. "a" and "b"
  // become two lines, stdout first.
  const said = [stdout, stderr].filter(Boolean).join("\n");
  return (
    <div className="msg shell" data-row={id}>
      <code>
        <span aria-hidden="true">! </span>
        {command}
      </code>
      {said && <pre className={stderr && !stdout ? "is-error" : ""}>{said}</pre>}
    </div>
  );
}

function Row({ row, agentId, agentName, live, actions }: RowViewProps) {
  switch (row.kind) {
    case "user": {
      // Mail from agents arrives as a row of kind "user" and must be caught first, or it would be
      // drawn as the person's words, with arrows and "Rewind".
      const mail = parseAgentMail(row.text);
      if (mail) return <MailRow mail={mail} />;
      // The card is picked by the text alone and gets only the row: none of the actions reach it.
      const Card = messageCardFor(row.text);
      return Card ? <Card row={row} /> : <UserMessage row={row} agentId={agentId} actions={actions} />;
    }
    case "assistant":
      return <Reply row={row} agentId={agentId} agentName={agentName} />;
    // A finished thought without a measured time still gets a sentence; only undefined counts as
    // unmeasured, not 0.
    case "thinking":
      return (
        <div className="msg think">
          <span className="dot" />
          {row.took === undefined ? "Thought about it" : `Thought for ${spanLabel(row.took)}`}
        </div>
      );
    case "tool":
      return <ToolCard run={row.run} working={live} onImage={actions.onImage} />;
    case "group":
      return <StepGroupView group={row} active={live} onImage={actions.onImage} />;
    // The row brings its own component along, so a new kind of card needs no case here.
    case "card":
      return (
        <row.Card
          calls={row.calls}
          refs={row.refs}
          agentId={agentId}
          agentName={agentName}
          live={live}
          onImage={actions.onImage}
        />
      );
    case "delegation":
      return <Delegation agentId={agentId} calls={row.calls} />;
    case "report":
      // Two different ids: `agentId` is the agent whose conversation this is, `row.agentId` the
      // subagent that reports.
      return <SubagentReport agentId={agentId} subagentId={row.agentId} body={row.body} />;
    case "image":
      return (
        <div className="msg user">
          <Picture src={row.src} label="Attached picture" onOpen={actions.onImage} />
        </div>
      );
    // Passing the status is what makes the card read "to" instead of "from".
    case "handoff-out":
      return <HandoffCard who={row.to} handoff={row.handoff} body={row.text} status={row.status} />;
    case "shell":
      return <Shell row={row} />;
    case "command":
      return (
        <div className="msg cmd" data-row={row.id}>
          <code>{`${row.name} ${row.args}`.trim()}</code>
        </div>
      );
    case "events":
      return <EventChips chips={row.chips} />;
    // With a detail the note can be unfolded; without one it is a plain line and has no button.
    case "note":
      return row.detail ? (
        <SummaryNote text={row.text} detail={row.detail} label={row.detailLabel} />
      ) : (
        <div className="msg note">{row.text}</div>
      );
    default:
      // Compiles only while every kind has its case above, so a new kind of row shows up as a type
      // error here.
      return row satisfies never;
  }
}

/** One row of a conversation; drawn again only when it says something else. */
export const RowView = memo(Row);
