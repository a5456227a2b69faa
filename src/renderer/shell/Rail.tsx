/*
 * Gathers what several stores know about the agents and hands it to OfficeRail, which does the
 * drawing. Agents, their states and their roles are read as separate lists in the same order, then
 * joined by index into rows. Clicks go back to the stores as actions, and the usage shown is that
 * of the selected agent.
 */
import { useMemo } from "react";
import { useShallow } from "zustand/react/shallow";
import { WORKING } from "../../shared/agents";
import { select, showCard } from "../state/agentActions";
import { useAgentsHere, useCurrent } from "../state/agents";
import { markRead, standingOf, useAttention } from "../state/attention";
import { roleOf } from "../state/fold";
import { hideOffice, setRailWidth, toggleRail, toggleTerminals, useLayout, useTerminalsOpen } from "../state/layout";
import { useLimitsOf } from "../state/limits";
import { close, openNow } from "../state/open";
import { useSetting } from "../state/preferences";
import { useFolder } from "../state/projects";
import { useWorld } from "../state/world";
import { limitView } from "../ui/allowance";
import * as keyboard from "../ui/keyboard";
import { keysOf } from "../ui/shortcuts";
import type { FaceState } from "./Face";
import { OfficeRail } from "./OfficeRail";

function stateOf(id: string): FaceState {
  const { activity, ask } = standingOf(id);
  // An open question outranks the activity, so an agent that asks counts as waiting even while it
  // is asleep or blocked.
  if (ask) return "waiting";
  if (activity === "asleep" || activity === "blocked") return activity;
  return WORKING.has(activity) ? "working" : "idle";
}

function useUsage() {
  const current = useCurrent();
  const limits = useLimitsOf(current);
  const account = useSetting("accounts").find((one) => one.id === current?.account)?.name;
  // Without any reading there is nothing to show.
  if (!limits.fiveHour && !limits.sevenDay) return undefined;
  // Both windows are worked out from this one moment, so their times to the reset agree with each
  // other.
  const now = Date.now();
  return { five: limitView(limits.fiveHour, now), week: limitView(limits.sevenDay, now), account };
}

/** The agents at the left while the office is hidden. */
export function Rail() {
  const agents = useAgentsHere();
  // The selector builds a new array on each call. The shallow comparison keeps the old one while
  // the entries are equal, which spares renders and lets the memo of the rows hold.
  const states = useWorld(useShallow(() => agents.map(({ id }) => stateOf(id))));
  const roles = useWorld(
    useShallow(({ world }) =>
      agents.map(({ id }) => {
        const state = world.get(id);
        return state ? roleOf(state) : "senior";
      }),
    ),
  );
  const { marks, asks } = useAttention();
  const railSlim = useLayout((layout) => layout.railSlim);
  const railW = useLayout((layout) => layout.railW);
  const terminalOpen = useTerminalsOpen();
  const folder = useFolder();
  const current = useCurrent();
  const rows = useMemo(
    () => agents.map(({ id, name, cutOff }, i) => ({ id, name, cutOff, state: states[i]!, role: roles[i] })),
    [agents, states, roles],
  );
  return (
    <OfficeRail
      agents={rows}
      selected={current?.id ?? null}
      marks={marks}
      asks={asks}
      slim={railSlim}
      onSlim={toggleRail}
      officeKeys={keysOf("office")}
      onShow={() => {
        hideOffice(false);
        keyboard.open();
      }}
      onSelect={(id) => {
        // The first click on an agent selects it. Another click on the same one closes its card if
        // that is open and shows it if not.
        if (id !== current?.id) select(id);
        else if (openNow("card")) close("card");
        else showCard();
      }}
      usage={useUsage()}
      width={railW}
      onWidth={setRailWidth}
      terminalOpen={terminalOpen}
      onTerminal={folder ? toggleTerminals : undefined}
      onRead={(id) => markRead([id])}
    />
  );
}
