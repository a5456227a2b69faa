/*
 * Draws what agents say to each other as cards inside a conversation. MailRow tries the readings
 * of a mail in a fixed order: a hand-off, then a subagent's task, then a plain message or a
 * broadcast. AgentMailCard draws all of these but the hand-off, and SubagentReport uses it too,
 * with a name it looks up after mounting. HandoffCard serves both directions and tells them apart
 * by whether it was given a status.
 */
import { type ReactNode, useEffect, useState } from "react";
import type { HandoffKind } from "../../../shared/agents";
import { type Handoff, parseHandoff } from "../../../shared/handoff";
import type { AgentMail } from "../../../shared/mail";
import { TOOL } from "../../../shared/mcp/office";
import { parseSubagentPrompt } from "../../../shared/subagents";
import { subagentsOf } from "../../state/subagentRecords";
import { OutlineIcon } from "../../ui/Icons";
import { lookUp } from "../../ui/lookUp";
import { WaveIcon } from "../cards/mail/WaveIcon";
import { Folded } from "../Folded";
import type { HandoffRow } from "../row";

/** The text with what stands between backticks as code. */
const withCode = (text: string): ReactNode[] =>
  text.split(/`([^`]+)`/).map((part, i) =>
    // biome-ignore lint/suspicious/noArrayIndexKey: pieces of a text that never changes
    i % 2 ? <code key={i}>{part}</code> : part,
  );

interface AgentMailCardProps {
  from: string;
  body: string;
  /**
   * Picks the default tag and whether the opened card says how to reply. A given `tag` or `route`
   * takes precedence.
   */
  expectsReply: boolean;
  label?: string;
  tag?: string;
  tone?: "go" | "ok" | "bad" | "wait";
  /**
   * Stands in bold above the body, which is still there in full.
   */
  summary?: string;
  /** Who else got it, and how to answer. */
  route?: string;
  /**
   * Changes the icon, the class and the spoken name only; the visible label, tag and route have to
   * be passed along with it.
   */
  broadcast?: boolean;
}

/** What another agent says in this agent's conversation: never to be taken for the person's words. */
export function AgentMailCard(props: AgentMailCardProps) {
  const { from, body, expectsReply, label = "From agent", tone = "", broadcast } = props;
  // The direction is read from the label's first letters, so a label for outgoing mail must start
  // with "To". "Task from" and "Report from" both give "from".
  const way = label.startsWith("To") ? "to" : "from";
  const name = `${broadcast ? "Broadcast" : "Message"} ${way} agent`;
  const tag = props.tag ?? (expectsReply ? "Asks for a reply" : "Reply");
  const reply = expectsReply ? `reply → ${TOOL.send_message} to “${from}”` : "";
  return (
    <article className={`mail ${broadcast ? "bc" : ""}`} aria-label={`${name} ${from}`}>
      <header className="text-s text-muted">
        {broadcast ? <WaveIcon /> : <OutlineIcon name="chat" size={12} />}
        <span className="text-plain medium cut">
          {label} “{from}”
        </span>
        <span className={`tag mail-tag ${tone}`}>{tag}</span>
      </header>
      {props.summary && <b className="mail-summary">{props.summary}</b>}
      <Folded
        className="mail-body"
        more="Read more"
        foot={(toggle, open) => {
          // A given route shows whether the card is open or folded, while the reply hint waits
          // until it is open. With neither a toggle nor a route the footer is left out altogether.
          const route = props.route ?? (open ? reply : "");
          return (
            (toggle || route) && (
              <footer>
                <span className="cut" title={route}>
                  {route}
                </span>
                {toggle}
              </footer>
            )
          );
        }}
      >
        {withCode(body)}
      </Folded>
    </article>
  );
}

/** A message that the office brought from another agent. */
export function MailRow({ mail: { from, body, expectsReply, broadcast } }: { mail: AgentMail }) {
  // A hand-off comes first because its card needs the parsed fields; the whole body goes along for
  // the part that unfolds.
  const handoff = parseHandoff(body);
  if (handoff) return <HandoffCard who={from} handoff={handoff} body={body} />;
  // Only the task found in the prompt is shown, not the prompt around it, and no reply is offered
  // even if the mail expects one.
  const task = parseSubagentPrompt(body);
  if (task) return <AgentMailCard from={from} body={task} expectsReply={false} label="Task from" tag="Task" />;
  if (!broadcast) return <AgentMailCard from={from} body={body} expectsReply={expectsReply} />;
  // A broadcast from “ann” that also went to bob and cy ends as: also sent to: bob, cy · reply to
  // “ann” only.
  const others = broadcast.also.length ? `also sent to: ${broadcast.also.join(", ")}` : "sent to you only";
  return (
    <AgentMailCard
      from={from}
      body={body}
      expectsReply={expectsReply}
      label="Broadcast from"
      tag="Broadcast"
      tone="go"
      broadcast
      route={`${others} · reply to “${from}” only`}
    />
  );
}

/**
 * Shows the report at once under the name "subagent" and puts in the real one when the records
 * arrive. If they hold no such subagent, the general name stays.
 */
export function SubagentReport({ agentId, subagentId, body }: { agentId: string; subagentId: string; body: string }) {
  const [name, setName] = useState("subagent");
  // What lookUp returns becomes the effect's cleanup, so it has to stay the arrow's return value.
  // Another agent or subagent starts a new lookup.
  useEffect(
    () =>
      lookUp(
        () => subagentsOf(agentId),
        (all) => {
          const found = all.find((one) => one.agentId === subagentId);
          if (found) setName(`${found.type} · ${found.description}`);
        },
      ),
    [agentId, subagentId],
  );
  return <AgentMailCard from={name} body={body} expectsReply={false} label="Report from" tag="Report" />;
}

/**
 * Typed as a Record, so a new kind of hand-off doesn't compile until it has a word here; the same
 * holds for the statuses below.
 */
const HANDOFF: Record<HandoffKind, string> = { review: "Review", continue: "Continue", answer: "Answer" };
const STATUS: Record<HandoffRow["status"], string> = {
  queued: "waiting its turn",
  dropped: "not delivered",
  delivered: "delivered",
};

interface HandoffCardProps {
  /** The other agent. */
  who: string;
  /**
   * Already parsed; `read` and `note` each get a line only if they say something.
   */
  handoff: Handoff;
  body: string;
  /** Of one that this agent sent. */
  status?: HandoffRow["status"];
}

/**
 * A status means that this agent sent the hand-off: it turns "from" into "to", adds the "out"
 * class and shows how the delivery stands. Without one, the card reads as received.
 */
export function HandoffCard({ who, handoff, body, status }: HandoffCardProps) {
  const way = status ? "to" : "from";
  const { kind, branch, base, read, note } = handoff;
  return (
    <article className={`mail handoff-card ${status ? "out" : ""}`} aria-label={`Hand-off ${way} agent ${who}`}>
      <header className="text-s text-muted">
        <OutlineIcon name="handoff" size={12} />
        <span className="text-plain medium cut">
          Hand-off {way} “{who}”
        </span>
        <span className="tag mail-tag">{HANDOFF[kind]}</span>
        {status && <span className={`tag ho-status ${status}`}>{STATUS[status]}</span>}
      </header>
      <dl>
        <dt>Branch</dt>
        <dd>
          <code>{branch}</code> from <code>{base}</code>
        </dd>
        {read && (
          <>
            <dt>Read with</dt>
            <dd>
              <code>{read}</code>
            </dd>
          </>
        )}
        {note && (
          <>
            <dt>Note</dt>
            <dd>{note}</dd>
          </>
        )}
      </dl>
      <details>
        <summary>What it was told</summary>
        <pre>{body}</pre>
      </details>
    </article>
  );
}
