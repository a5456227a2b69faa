import { steadyNow } from "../../base/clock";
import { every, type Stop } from "../../base/timers";

export interface SleeperAgent {
  id: string;
  /** The agent does nothing, is to do nothing by itself later, and isn't followed from a phone. */
  idle: boolean;
  /** When it last worked, its program was started, or the person typed into its terminal. */
  quietSince: number;
}

interface SleeperDeps {
  /** The running agents that aren't subagents, as they are now. */
  agents(): SleeperAgent[];
  /** How long an agent may be quiet; 0 lets all stay awake. */
  afterMs(): number;
  /** Why the agent can't sleep now; empty when it can. */
  blocker(id: string): Promise<string>;
  sleep(id: string): void;
  now?(): number;
}

/** Puts agents to sleep that have been quiet too long. */
export function createSleeper({ agents, afterMs, blocker, sleep, now = steadyNow }: SleeperDeps) {
  const due = (after: number) => agents().filter((agent) => agent.idle && now() - agent.quietSince >= after);

  async function pass(): Promise<void> {
    const after = afterMs();
    if (after <= 0) return;
    for (const { id } of due(after)) {
      if (await blocker(id)) continue;
      // Asking took its time: the agent may have got a message meanwhile.
      if (due(after).some((agent) => agent.id === id)) sleep(id);
    }
  }

  return { pass, start: (periodMs: number): Stop => every(periodMs, "sleeper", pass) };
}
