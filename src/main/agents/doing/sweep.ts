import { steadyNow } from "../../base/clock";
import { inPieces } from "../../base/pieces";
import type { Agent } from "../agent";
import type { Menus } from "../asks/menus";
import { isRunning, type Roster } from "../crew/roster";
import type { Turns } from "./turns";

const LIVELY_MS = 300;
const QUIET_MS = 1_000;
const LATELY_MS = 6_000;

/** How long until the next look: only a lively office is watched closely. */
const sweepDelay = (lastOutputs: readonly number[], now: number): number =>
  lastOutputs.some((at) => now - at < LATELY_MS) ? LIVELY_MS : QUIET_MS;

/** Looks at every running agent's screen for what comes without an event. Gives what stops it. */
export function startSweep(roster: Roster, menus: Menus, turns: Turns): () => void {
  let timer: NodeJS.Timeout;
  let stopped = false;
  const look = (agent: Agent) => {
    // Its program may have ended since the pass began. A menu reads otherwise on a larger screen.
    if (!isRunning(agent) || agent.stint.hasRoom) return;
    const screen = agent.stint.screen();
    menus.look(agent, screen);
    if (!menus.lookAside(agent, screen)) turns.look(agent, screen);
  };
  const next = (delay: number) => {
    timer = setTimeout(async () => {
      // The screens of twenty agents at once would hold up whoever types.
      await inPieces(roster.running(), look).catch((error) => console.error("idle sweep:", error));
      if (stopped) return;
      next(
        sweepDelay(
          roster.running().map(({ stint }) => stint.lastOutput),
          steadyNow(),
        ),
      );
    }, delay);
  };
  next(LIVELY_MS);
  return () => {
    stopped = true;
    clearTimeout(timer);
  };
}
