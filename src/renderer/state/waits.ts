// What the agents' tasks wait for from the person, worked out once for every view that counts or marks it.
import { create } from "zustand";
import { type PersonWait, waitsForPerson, waitsOf } from "../../shared/workflows/waits";
import { useTeam } from "./agents";
import { useProjects } from "./projects";
import { ctxNow, perRun, useLandingHolds, useWorkflows } from "./workflows";

type Waits = Readonly<Record<string, readonly PersonWait[]>>;

/** By agent. */
export const useWaits = create<Waits>(() => ({}));

export const waitOf = (agentId: string): PersonWait | undefined => useWaits.getState()[agentId]?.[0];

const ofRun = perRun(waitsOf);
const said = (waits: readonly PersonWait[] = []) => waits.map(({ kind, run }) => `${kind} ${run?.id}`).join();

function look(): void {
  const { byAgent } = useWorkflows.getState();
  // Nobody can answer an agent that was removed.
  const team = useTeam.getState().all.map(({ id }) => id);
  const runs = team.flatMap((id) => byAgent.get(id) ?? []);
  const holds = useLandingHolds.getState().filter(({ agentId }) => team.includes(agentId));
  const next: Record<string, PersonWait[]> = {};
  for (const wait of waitsForPerson(runs, ctxNow(), holds, undefined, ofRun)) {
    next[wait.agentId] ??= [];
    next[wait.agentId]!.push(wait);
  }
  const now = useWaits.getState();
  const changed = [...new Set([...Object.keys(now), ...Object.keys(next)])].some(
    (id) => said(now[id]) !== said(next[id]),
  );
  if (changed) useWaits.setState(next, true);
}

export function watchWaits(): () => void {
  const stops = [
    useWorkflows.subscribe(look),
    useLandingHolds.subscribe(look),
    useTeam.subscribe((team, before) => team.all !== before.all && look()),
    useProjects.subscribe(({ prefs }, before) => prefs !== before.prefs && look()),
  ];
  look();
  return () => {
    for (const stop of stops) stop();
    useWaits.setState({}, true);
  };
}
