/*
 * Sums up the fleet and the crew as lists of plain records, joined by the keys that figures share
 * with visits and seats.
 */
import type { Fleet } from "./cars/fleet";
import type { Crew } from "./crew/crew";

/** The subagents' cars, and where their passengers are. */
export function visitsOf({ visits }: Fleet, { figures }: Crew) {
  const rider = (key: string) => {
    const figure = figures.get(key);
    // The order decides: a figure that waits is in the car, whatever `arrived` says.
    return !figure ? "none" : figure.waiting ? "in the car" : figure.arrived ? "inside" : "rushing";
  };
  return [...visits.values()].map(({ key, phase, slot, pose }) => ({
    key,
    phase,
    rider: rider(key),
    slot,
    x: Math.round(pose.x),
    y: Math.round(pose.y),
    h: Math.round(pose.h * 100) / 100,
  }));
}

/** The subagents gathered at their agents' desks. */
export function gatheredIn({ figures, seats }: Crew) {
  return [...seats.retinue].flatMap(([key, seat]) => {
    const figure = figures.get(key);
    // The part of the key before the slash is the agent's own key.
    const lead = figures.get(key.slice(0, key.indexOf("/")));
    // A seat whose figure isn't there is left out.
    if (!figure) return [];
    const { x, y, facing } = figure.home;
    const desk = lead ? { x: lead.home.x, y: lead.home.y } : null;
    return [{ key, seat, x, y, facing, desk, subagents: lead?.subagents ?? 0 }];
  });
}
