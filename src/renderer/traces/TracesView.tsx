/*
 * Shows the messages of the mail state as cards, one for each trace that `tracesOf` makes of them.
 * Two filters, an agent and "dropped only", narrow the traces before `Days` gets them together
 * with the function that draws a card. The messages come from shared state, while the filters and
 * the one opened card are kept here and start afresh when the view is mounted again. Waking an
 * agent goes to the main process through `qm`.
 */
import { useState } from "react";
import { counted } from "../../shared/words";
import { BroadcastRows } from "../chat/cards/mail/Sent";
import { useAgentsHere, useTeam } from "../state/agents";
import { useMail } from "../state/mail";
import { Check, Chips } from "../ui/Controls";
import { clockLabel } from "../ui/days";
import { qm } from "../ui/qm";
import { Empty } from "../ui/Room";
import { Days, TabPage } from "../ui/TabPage";
import { run } from "../ui/toasts";
import { isLost, reasonOf, type Trace, tracesOf } from "./traces";
import "./traces.css";

/** What the agents have said to each other, as far as the window has heard. */
export function TracesView() {
  const messages = useMail((mail) => mail.messages);
  const here = useAgentsHere();
  const everywhere = useTeam(({ all }) => all);
  const [who, setWho] = useState<string>();
  const [lostOnly, setLostOnly] = useState(false);
  const [opened, setOpened] = useState("");

  // One map from id to name out of what all messages carry. Where two name the same id the later
  // message wins, and a message without subagents adds nothing.
  const subagents: Record<string, string> = Object.assign({}, ...messages.map((message) => message.subagents));
  const nameOf = (id: string) => everywhere.find((agent) => agent.id === id)?.name ?? subagents[id] ?? "removed agent";
  const involved = messages.flatMap(({ fromId, toId }) => [fromId, toId]);
  // An id that isn't among the agents here gives an empty array, which `flatMap` drops, so it is
  // no choice in the filter.
  const names = involved.flatMap((id) => here.find((agent) => agent.id === id)?.name ?? []);
  // The filter holds a name, the messages hold ids. Without a match this is undefined, and then
  // the agent filter lets every trace pass.
  const chosen = here.find(({ name }) => name === who)?.id;
  // A trace passes or fails as a whole: a broadcast to three agents of which one was asleep passes
  // "dropped only" and still shows its three copies.
  const shown = tracesOf(messages).filter(
    ({ fromId, copies }) =>
      (!chosen || fromId === chosen || copies.some(({ toId }) => toId === chosen)) &&
      (!lostOnly || copies.some(isLost)),
  );

  const card = ({ id, fromId, at, text, broadcast, copies }: Trace) => {
    const open = opened === id;
    // `tracesOf` starts each trace with one message, so there is a first copy to name.
    const to = broadcast ? counted(copies.length, "agent") : nameOf(copies[0]!.toId);
    return (
      <article key={id} className="trace">
        <button type="button" aria-expanded={open} onClick={() => setOpened(open ? "" : id)}>
          <span className="across trace-head">
            <span className="tag">{broadcast ? "Broadcast" : "Message"}</span>
            <b className="grow cut">
              {nameOf(fromId)} → {to}
            </b>
            <small>{clockLabel(at)}</small>
          </span>
          <span className={`text-muted ${open ? "as-written" : "cut"}`}>{text}</span>
        </button>
        <BroadcastRows
          rows={copies.map((copy) => ({
            id: copy.toId,
            name: nameOf(copy.toId),
            status: copy.status,
            reason: reasonOf(copy),
          }))}
          onWake={({ id }) => id && run(() => qm.wakeAgent(id))}
        />
      </article>
    );
  };

  return (
    <TabPage title="Traces" about="What agents have asked each other">
      {messages.length > 0 && (
        <div className="filters">
          <Chips label="With" all="Everyone" value={who} choices={names} onChange={setWho} />
          <Check label="Dropped only" checked={lostOnly} onChange={setLostOnly} />
        </div>
      )}
      {messages.length === 0 && (
        <Empty icon="traces" title="No messages yet.">
          When one agent asks another to review or help, it shows up here. Earlier messages stand in their chats.
        </Empty>
      )}
      {messages.length > 0 && shown.length === 0 && <p className="tab-none">Nothing matches.</p>}
      <Days items={shown} timeOf={({ at }) => at}>
        {card}
      </Days>
    </TabPage>
  );
}
