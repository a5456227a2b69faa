/*
 * Shows buttons that count the agent's running monitors and pending schedules, and a popup that
 * lists them. The rows are narrowed to watch calls, armedOf turns these into items for the current
 * time, and nothing is drawn when no item is left. Cancelling goes through the agent: after a
 * confirmation, the item's own stop message is sent to it as chat.
 */
import { useContext, useMemo, useState } from "react";
import { errText } from "../../../../bridge/errors";
import { counted } from "../../../../shared/words";
import { AskContext } from "../../../ui/AskContext";
import { SmallButton } from "../../../ui/Controls";
import { Popup } from "../../../ui/Popup";
import { qm } from "../../../ui/qm";
import type { ChatRow } from "../../row";
import { useSeen } from "../../useClock";
import { type ArmedItem, armedOf, isWatch } from "./armed";
import "./watch.css";

const GROUPS = [
  ["monitor", "Monitors"],
  ["schedule", "Scheduled"],
] as const;

interface WatchLineProps {
  rows: readonly ChatRow[];
  agentId: string;
  agentName: string;
  /** Brings a row of the conversation into sight. */
  jump(rowId: string): void;
}

/** What the agent still watches and waits for, in the row above its message box. */
export function WatchLine({ rows, agentId, agentName, jump }: WatchLineProps) {
  // An empty array drops a row, so flatMap filters and unwraps in one pass.
  const runs = useMemo(() => rows.flatMap((row) => (row.kind === "tool" && isWatch(row.run) ? row.run : [])), [rows]);
  const ask = useContext(AskContext);
  const [opened, setOpen] = useState(false);
  // The outcome of the last request. It is kept here and not in the popup, so it is still there
  // when the list is opened again.
  const [said, say] = useState("");
  const items = useSeen(
    (now) => armedOf(runs, now),
    (armed) => armed.length > 0,
  );
  // The reset below sets state while rendering. It can't loop, since `opened` is false on the next
  // pass.
  const open = opened && items.length > 0;
  // Once nothing is left, the next one doesn't open the list by itself.
  if (opened && !open) setOpen(false);
  // Has to stay below the hooks, which React needs to run in the same order on every render.
  if (!items.length) return null;

  // Removes nothing from the list by itself: an item goes once its run no longer counts as
  // pending. A failed send becomes the message shown, as errText is the rejection handler.
  const cancel = async ({ title, stop }: ArmedItem) => {
    const question = `Ask ${agentName} to cancel “${title}”?`;
    if (!(await ask({ title: question, body: `It costs ${agentName} a turn.`, confirm: "OK" }))) return;
    say(await qm.chatSend(agentId, stop).then(() => `Asked ${agentName} to cancel it.`, errText));
  };
  const monitors = items.filter(({ kind }) => kind === "monitor").length;
  // Works because an item has one of just two kinds; a third would be counted as scheduled.
  const scheduled = items.length - monitors;
  // Both buttons open and close the same popup. `name` is what a screen reader says, and is the
  // visible text unless given.
  const button = (text: string, name = text) => (
    <button
      type="button"
      className="inline text-s text-muted lifts procs-btn"
      aria-label={name}
      aria-haspopup="dialog"
      aria-expanded={open}
      onClick={() => setOpen(!open)}
    >
      <span className="dot procs-dot works" />
      {text}
    </button>
  );
  return (
    <div className="procs pop-anchor">
      {monitors > 0 && button(counted(monitors, "monitor"), `${counted(monitors, "monitor")} watching`)}
      {scheduled > 0 && button(`${scheduled} scheduled`)}
      {open && (
        <Popup label="Watching and waiting" className="above watch-pop" onClose={() => setOpen(false)}>
          {GROUPS.map(([kind, label]) => {
            // Keeps the order of the calls within a group; a group without items gets no heading.
            const group = items.filter((item) => item.kind === kind);
            return (
              group.length > 0 && (
                <section key={kind} aria-label={label}>
                  <h3 className="caption">{label}</h3>
                  {group.map((item) => (
                    <div key={item.key} className="across watch-item">
                      <button
                        type="button"
                        className="grow lifts"
                        title="Show its card in the conversation"
                        onClick={() => {
                          // Closes the list before moving to the card. The key is the run's id,
                          // which the card carries as data-row.
                          setOpen(false);
                          jump(item.key);
                        }}
                      >
                        <b className="cut">{item.title}</b>
                        <small className="act-fact cut">{item.detail}</small>
                      </button>
                      <small className="act-fact">{item.when}</small>
                      <SmallButton onClick={() => void cancel(item)}>Ask {agentName} to cancel it</SmallButton>
                    </div>
                  ))}
                </section>
              )
            );
          })}
          {said && (
            <p className="text-s text-muted watch-said" role="status">
              {said}
            </p>
          )}
        </Popup>
      )}
    </div>
  );
}
