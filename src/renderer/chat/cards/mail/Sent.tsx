/*
 * Draws the calls by which an agent writes to others as mail cards: to one with its program's own
 * tool, to one with the office's tool, or to the whole project at once. `SENT_CARDS` pairs a test
 * on the tool's name with the card that fits it. Each card takes the message from the call's input
 * and its fate from the result. When `unmade` finds the call unfinished, that tag replaces
 * whatever the result or its absence would have said.
 */
import { useEffect, useMemo } from "react";
import type { MailMessage } from "../../../../shared/agents";
import { parseBroadcastResult } from "../../../../shared/mail";
import type { OfficeToolName } from "../../../../shared/mcp/office";
import { OFFICE_SERVER } from "../../../../shared/mcp/tools";
import { counted } from "../../../../shared/words";
import { subagentsOf, useSubagentRecords } from "../../../state/subagentRecords";
import { SmallButton } from "../../../ui/Controls";
import { qm } from "../../../ui/qm";
import { run } from "../../../ui/toasts";
import type { ToolRun } from "../../row";
import { AgentMailCard } from "../../rows/Mail";
import { textOf } from "../tools/readCall";
import type { ToolCardEntry } from "../tools/registry";
import { unmade } from "../tools/verbs";
import { sendMessageCard } from "./sendMessage";
import { WaveIcon } from "./WaveIcon";
import "./mail.css";

interface SentProps {
  run: ToolRun;
  /**
   * The sender. Its subagent records are looked through for the addressee, and its project bounds
   * whom a broadcast can wake by name.
   */
  agentId: string;
}

/** Its program ended meanwhile: nobody knows whether it went. */
const cutOff = (run: ToolRun) =>
  unmade(run) === "unfinished" ? { tag: "Unfinished", tone: "wait" as const } : undefined;

/** What the agent says to one of its subagents, or to another agent. */
function SendMessageCard({ run, agentId }: SentProps) {
  const { input, result } = run;
  const infos = useSubagentRecords(agentId, (all) => all as (typeof all)[number][]);
  // The effect below depends on whether there is an answer, not on its content, so the records are
  // asked for on mounting and again once the result comes in.
  const answered = result !== undefined;
  // biome-ignore lint/correctness/useExhaustiveDependencies: with the answer there may be more to know
  useEffect(() => void subagentsOf(agentId), [agentId, answered]);
  // `look` brings a tag and a tone of its own, so `cutOff` has to be spread after it to replace
  // them.
  const { name, body, ...look } = useMemo(() => sendMessageCard(input, result, infos), [input, result, infos]);
  return <AgentMailCard from={name} body={body} expectsReply={false} {...look} {...cutOff(run)} />;
}

/** What the agent says to another one with the office's tool. */
function OfficeMessageCard({ run }: SentProps) {
  const { input, result } = run;
  // Goes by how the tool's answer begins: "Queued" means that the message still waits, and any
  // other text without an error counts as delivered.
  const went = (): { tag: string; tone: "wait" | "bad" | "ok" } => {
    if (!result) return { tag: "Sending…", tone: "wait" };
    if (result.isError) return { tag: "Not delivered", tone: "bad" };
    return result.text.startsWith("Queued") ? { tag: "Queued", tone: "wait" } : { tag: "Delivered", tone: "ok" };
  };
  // The tool's answer is shown as it came, and nothing until then. `cutOff` comes last so that it
  // wins over `went`.
  return (
    <AgentMailCard
      from={textOf(input, "to")}
      body={textOf(input, "message")}
      expectsReply={false}
      label="To agent"
      route={result?.text ?? ""}
      {...went()}
      {...cutOff(run)}
    />
  );
}

/** How a message went for one agent. */
interface BroadcastRow {
  name: string;
  status: MailMessage["status"];
  reason?: string;
  /**
   * Without it the row is keyed by its name, and waking the agent takes a lookup.
   */
  id?: string;
}

/**
 * Typed over all statuses, so a new one in the shared type doesn't compile until it has a word
 * here.
 */
const WORD: Record<MailMessage["status"], string> = {
  delivered: "Delivered",
  queued: "Queued",
  asleep: "Asleep",
  limit: "Not sent",
  dropped: "Dropped",
};

/** A line for each agent that was told. */
export function BroadcastRows({ rows, onWake }: { rows: readonly BroadcastRow[]; onWake?(row: BroadcastRow): void }) {
  return (
    <ul className="text-s told">
      {rows.map((row) => (
        <li className="across" key={row.id ?? row.name} data-status={row.status}>
          <span className="text-muted dot told-dot" />
          <b>{row.name}</b>
          <span className="text-muted">{WORD[row.status]}</span>
          <small className="grow cut">{row.reason}</small>
          {row.status === "asleep" && onWake && <SmallButton onClick={() => onWake(row)}>Wake</SmallButton>}
        </li>
      ))}
    </ul>
  );
}

/** Names are one agent's only in their project: that of the sender. */
async function wakeByName({ id, name }: BroadcastRow, senderId: string): Promise<void> {
  if (id) return qm.wakeAgent(id);
  // Asked for at the moment of waking, not when the card is drawn, so an agent removed in between
  // isn't found and the promise rejects with the error below.
  const agents = await qm.listAgents();
  const project = agents.find((agent) => agent.id === senderId)?.repoPath;
  const sleeper = agents.find((agent) => agent.name === name && agent.repoPath === project);
  if (!sleeper) throw new Error(`${name} was removed.`);
  await qm.wakeAgent(sleeper.id);
}

/** What the agent tells all others of its project at once. */
function BroadcastSentCard({ run: call, agentId }: SentProps) {
  const { input, result } = call;
  // Null without a result and for a failed one. A result that leaves this null has its text shown
  // under the message instead of rows.
  const sent = useMemo(() => (result && !result.isError ? parseBroadcastResult(result.text) : null), [result]);
  const rows = sent?.rows ?? [];
  // Queued counts as got: two delivered, one queued and one asleep read "3 got it".
  const got = rows.filter(({ status }) => status === "delivered" || status === "queued").length;
  // The missing result is checked first, because `sent` is null then too and would read "Not
  // sent". "Nobody" is for an answer that lists no agents.
  const went = !result ? "Sending…" : !sent ? "Not sent" : rows.length ? `${got} got it` : "Nobody";
  // Only the word is taken from `cutOff`; the colour of the tag goes by the result and `got`.
  const { tag } = cutOff(call) ?? { tag: went };
  const agents = counted(rows.length, "agent");
  return (
    <article className="mail bc" aria-label={`Broadcast to ${rows.length} agents`}>
      <header className="text-s text-muted">
        <WaveIcon />
        <span className="text-plain medium cut">Broadcast to {rows.length ? agents : "agents"}</span>
        <span className={`tag mail-tag ${!result ? "" : got > 0 ? "go" : "bad"}`}>{tag}</span>
      </header>
      <div className="mail-body">{textOf(input, "message")}</div>
      {result && !sent && <p className="wrong told-error">{result.text}</p>}
      {sent && <BroadcastRows rows={rows} onWake={(row) => run(() => wakeByName(row, agentId))} />}
    </article>
  );
}

/**
 * Compares the end of the name, so whatever stands before the server's name doesn't matter. The
 * two underscores and the whole tool name must follow it.
 */
const isOffice =
  (tool: OfficeToolName): ToolCardEntry["match"] =>
  ({ name }) =>
    name.endsWith(`${OFFICE_SERVER}__${tool}`);

/** What an agent sends reads as correspondence, not as calls of a tool. */
export const SENT_CARDS: readonly ToolCardEntry[] = [
  { id: "send-message", match: ({ name }) => name === "SendMessage", Card: SendMessageCard },
  { id: "office-message", match: isOffice("send_message"), Card: OfficeMessageCard },
  { id: "broadcast", match: isOffice("broadcast_message"), Card: BroadcastSentCard },
];
