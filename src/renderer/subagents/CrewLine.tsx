/*
 * Shows how many of an agent's subagents work, as a strip that opens a popup with the whole panel.
 * The records are polled while this is mounted, and the open questions, looked up by subagent id,
 * add a pill when someone is needed. With nobody working it renders nothing.
 */
import { useState } from "react";
import { subagentState } from "../../shared/subagents";
import { counted } from "../../shared/words";
import type { Here } from "../chat/parts";
import { Strip } from "../chat/Strip";
import { useClock } from "../chat/useClock";
import { useSubagentPoll, useSubagentRecords } from "../state/subagentRecords";
import { useSubagentAsks } from "../state/waits";
import { Popup } from "../ui/Popup";
import { CrewPanel } from "./CrewPanel";

/** How many subagents of the agent work, in the row above its message box. */
export function CrewLine({ agentId, agentName }: Here) {
  const infos = useSubagentRecords(agentId, (all) => all as (typeof all)[number][]);
  const asks = useSubagentAsks();
  const [opened, setOpen] = useState(false);
  useSubagentPoll(agentId, true);
  const at = Date.now();
  const working = infos.filter((info) => subagentState(info, at) === "working").length;
  // The wish to be open is kept apart from being open: the popup goes when the last one ends, and
  // returns if another starts before it was closed.
  const open = opened && working > 0;
  const now = useClock(open);
  // Stays below the hooks, because React needs the same hooks to run on each render.
  if (!working) return null;

  const needs = infos.filter((info) => asks.has(info.agentId)).length;
  return (
    <Strip
      label={`${counted(working, "subagent")} working`}
      works
      open={open}
      onOpen={setOpen}
      popup={() => (
        <Popup label="Subagents" className="above crew-pop" onClose={() => setOpen(false)}>
          <CrewPanel
            agentId={agentId}
            name={agentName}
            infos={infos}
            now={Math.max(now, at)}
            asks={asks}
            onLeave={() => setOpen(false)}
          />
        </Popup>
      )}
    >
      {needs > 0 && (
        <span className="pill ask">
          {needs} {needs === 1 ? "needs" : "need"} you
        </span>
      )}
    </Strip>
  );
}
