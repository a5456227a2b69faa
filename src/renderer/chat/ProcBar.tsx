/*
 * Shows the commands running under an agent and lets the person stop one or all of them. While the
 * chat is visible, the list is polled and merged by takeProcs into the one held, which the strip
 * and its popup draw. Stopping a command fetches the list again through the same path.
 */
import { useCallback, useEffect, useState } from "react";
import type { AgentProc } from "../../shared/agents";
import { ranFor } from "../../shared/times";
import { counted } from "../../shared/words";
import { SmallButton } from "../ui/Controls";
import { lookUp } from "../ui/lookUp";
import { Popup } from "../ui/Popup";
import { qm } from "../ui/qm";
import { run } from "../ui/toasts";
import { describeCommand } from "./procWords";
import { Strip } from "./Strip";
import { useClock } from "./useClock";

const POLL_MS = 3000;
/** Starts worked out from whole seconds differ a little each time. */
const SAME_START_MS = 2500;

interface Running extends Pick<AgentProc, "pid" | "command"> {
  since: number;
}

/** The new list, with the starts held before; the held list itself when nothing changed. */
function takeProcs(held: readonly Running[], procs: readonly AgentProc[], now: number): readonly Running[] {
  // At 100000 ms an age of 10 gives a start of 90000. A poll at 103400 with age 13 gives 90400,
  // only 400 off, so 90000 is kept and the time shown doesn't jump. A pid that comes back with
  // another command, or a start 2500 ms or more away, counts as new.
  const next = procs.map(({ pid, command, age }) => {
    const since = now - age * 1000;
    const known = held.find((one) => one.pid === pid && one.command === command);
    return { pid, command, since: known && Math.abs(known.since - since) < SAME_START_MS ? known.since : since };
  });
  const same = (one: Running, i: number) =>
    held[i]?.pid === one.pid && held[i].since === one.since && held[i].command === one.command;
  // Returning the held array lets React skip the render when a poll brings nothing new. The
  // comparison goes by position, so a changed order counts as a change.
  return next.length === held.length && next.every(same) ? held : next;
}

/** The commands that go on running under the agent, with ways to stop them. */
export function ProcBar({ agentId, visible }: { agentId: string; visible: boolean }) {
  const [procs, setProcs] = useState<readonly Running[]>([]);
  const [opened, setOpen] = useState(false);
  const open = opened && procs.length > 0;
  const now = useClock(open);
  // Works from the held list React hands it, so it needs no dependencies and the polling below
  // isn't restarted by each result.
  const take = useCallback((list: AgentProc[]) => setProcs((held) => takeProcs(held, list, Date.now())), []);

  useEffect(
    () => (visible ? lookUp(() => qm.listProcs(agentId), take, { everyMs: POLL_MS }) : undefined),
    [agentId, visible, take],
  );

  const stop = (pid: number) =>
    run(async () => {
      await qm.stopProc(agentId, pid);
      // Asks at once and doesn't wait for the next poll. If stopping fails, this is skipped.
      take(await qm.listProcs(agentId));
    });

  // Has to stay below the hooks, which must run on each render, also with an empty list.
  if (!procs.length) return null;
  return (
    <Strip
      label={`${counted(procs.length, "command")} running`}
      open={open}
      onOpen={setOpen}
      popup={() => (
        <Popup label="Running processes" className="above procs-pop" onClose={() => setOpen(false)}>
          <header>
            <b>Running</b> <span className="count plain">{procs.length}</span>
            <span className="grow" />
            {procs.length > 1 && (
              <SmallButton
                onClick={() => {
                  // The stops run side by side, and each fetches the list when it is done.
                  for (const { pid } of procs) stop(pid);
                }}
              >
                Stop all
              </SmallButton>
            )}
          </header>
          {procs.map(({ pid, command, since }) => {
            const { name, rest } = describeCommand(command);
            return (
              <div key={pid} className="across proc">
                <span className="dot procs-dot" />
                <span className="cut grow" title={command}>
                  <b className="procs-name">{name}</b> {rest && <code>{rest}</code>}
                </span>
                <small className="firm nums">running {ranFor((now - since) / 1000)}</small>
                <small className="firm nums" title="Process id">
                  {pid}
                </small>
                <SmallButton aria-label={`Stop ${command}`} onClick={() => stop(pid)}>
                  Stop
                </SmallButton>
              </div>
            );
          })}
        </Popup>
      )}
    />
  );
}
