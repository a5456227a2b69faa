/*
 * Draws a card for the subagents that one reply started. Each call is paired with a record,
 * `delegated` derives its state from both, and those states feed the header, the bar and the rows.
 * Whether all calls are over decides if the clock runs, and with `known` whether records are
 * polled.
 */
import { useCallback, useRef, useState } from "react";
import type { SubagentState } from "../../../../shared/subagents";
import { counted } from "../../../../shared/words";
import { turnPanelTo } from "../../../state/agentActions";
import { useTeam } from "../../../state/agents";
import { openSubagent } from "../../../state/besideChat";
import { useSubagentPoll, useSubagentRecords } from "../../../state/subagentRecords";
import { useSubagentAsks } from "../../../state/waits";
import { QuietButton, SmallButton } from "../../../ui/Controls";
import type { DelegationCall } from "../../row";
import { useClock } from "../../useClock";
import { delegated, pairSubagents } from "./delegated";
import { StateBar, StateDot, SubagentRowView } from "./SubagentRow";
import "./delegation.css";

/**
 * The order in which the header names the states: one working and two done read "1 working · 2
 * done", and states without a subagent are left out.
 */
const ORDER: readonly SubagentState[] = ["working", "waiting", "done", "stopped"];
const isOver = (state: SubagentState) => state === "done" || state === "stopped";

/** It stands beside the selected agent's chat. */
function showSubagent(agentId: string, id: string): void {
  // Selects the agent first, as the conversation opens beside the selected agent's chat.
  if (useTeam.getState().selected !== agentId) turnPanelTo(agentId);
  openSubagent(agentId, id);
}

/** The subagents that one reply started: how far each has got, and what they answered. */
export function Delegation({ agentId, calls }: { agentId: string; calls: readonly DelegationCall[] }) {
  const card = useRef<HTMLElement>(null);
  const known = useSubagentRecords(agentId, (_infos, known) => known);
  // Runs parallel to `calls`: `infos[i]` belongs to `calls[i]`, and is undefined where no record
  // was paired.
  const infos = useSubagentRecords(agentId, (all) => pairSubagents(calls, all));
  const asks = useSubagentAsks();
  const [chosen, choose] = useState<boolean>();
  const at = Date.now();
  // Judged by the time of this render, because `useClock` below needs the outcome before it can
  // give a time.
  const settled = calls.every((call, i) => isOver(delegated(call, infos[i], known, at).state));
  // A hidden chat keeps its cards.
  const isSeen = useCallback(() => card.current?.checkVisibility() ?? false, []);
  // Goes on also for settled calls until the records are known, since states judged without them
  // may be wrong.
  useSubagentPoll(agentId, !settled || !known, isSeen);
  const now = useClock(!settled);

  // The clock's value may be older than this render, so the later of the two times counts.
  const all = calls.map((call, i) => delegated(call, infos[i], known, Math.max(now, at)));
  const counts = ORDER.map((state) => [state, all.filter((one) => one.state === state).length] as const);
  // Open while something runs and folded once all is over, unless the person has clicked.
  const open = chosen ?? !settled;
  const title = `Delegated to ${counted(calls.length, "subagent")}`;
  return (
    <article ref={card} className={`delegation ${settled ? "settled" : ""}`} aria-label={title}>
      <header>
        <StateDot state={settled ? (all.some(({ state }) => state === "done") ? "done" : "stopped") : "working"} />
        <b>{title}</b>
        <small className="grow cut">
          {counts.flatMap(([state, count]) => (count ? `${count} ${state}` : [])).join(" · ")}
        </small>
        <QuietButton aria-expanded={open} onClick={() => choose(!open)}>
          {open ? "Hide" : calls.length === 1 ? "Show result" : `Show ${calls.length} results`}
        </QuietButton>
      </header>
      <StateBar states={all.map(({ state }) => state)} />
      {open &&
        all.map(({ call, info, state, said }) => {
          // Without a record there is no conversation to open: `show` stays undefined, the row
          // unfolds in place on a click, and the button is left out.
          const show = info && (() => showSubagent(agentId, info.agentId));
          return (
            <SubagentRowView
              key={call.toolUseId}
              agentId={agentId}
              type={call.subagentType}
              description={call.description}
              info={info}
              state={state}
              said={said}
              now={now}
              ask={info && asks.get(info.agentId)}
              onOpen={show}
              actions={show && <SmallButton onClick={show}>Open conversation</SmallButton>}
            />
          );
        })}
    </article>
  );
}
