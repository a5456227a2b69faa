// Agents with those that work for them: they move together, and the person sees one.
import { isWorking, type SwitchAgent, type SwitchReport } from "../../shared/accounts";
import { topOf } from "../../shared/crew";

export interface Family {
  top: SwitchAgent;
  /** With the one at the top. */
  members: SwitchAgent[];
}

export function familiesOf(agents: readonly SwitchAgent[]): Family[] {
  const families = new Map<string, Family>();
  for (const agent of agents) {
    const top = topOf(agents, agent);
    const family = families.get(top.id) ?? { top, members: [] };
    family.members.push(agent);
    families.set(top.id, family);
  }
  return [...families.values()];
}

export const works = ({ members }: Family): boolean => members.some(isWorking);

/** Who leaves of those picked: nobody moves away from one of theirs who is at work and stays. */
export const leavers = (picked: readonly Family[], stopWorking: boolean): Family[] =>
  picked.filter((family) => stopWorking || !works(family));

const WORDS: Record<SwitchReport["state"], string> = {
  stopping: "Stopping its turn",
  starting: "Starting",
  continued: "Moved, goes on",
  moved: "Moved",
  failed: "Failed",
  left: "Not moved",
};

interface Progress {
  state: SwitchReport["state"] | "waiting";
  words: string;
  error?: string;
}

/** How far a family has come: what went wrong for one of them is told first. With `over` nobody moves any more. */
export function progressOf(
  { top, members }: Family,
  reports: ReadonlyMap<string, SwitchReport>,
  over: boolean,
): Progress {
  const failed = members.flatMap(({ id }) => reports.get(id) ?? []).find(({ state }) => state === "failed");
  const report = failed ?? reports.get(top.id);
  if (!report) {
    return over
      ? { state: "left", words: "At work by then, not moved" }
      : { state: "waiting", words: "Waits its turn" };
  }
  const { id, name, state, error } = report;
  return {
    state,
    words: WORDS[state],
    ...(error && { error: id === top.id ? error : `${name}, which works for it: ${error}` }),
  };
}

const ARRIVED: readonly Progress["state"][] = ["moved", "continued"];

export const isWhole = (all: readonly Progress[]): boolean => all.every(({ state }) => ARRIVED.includes(state));

/** How it went for all of them. */
export function sumOf(all: readonly Progress[]): string {
  const count = (states: readonly Progress["state"][]) => all.filter(({ state }) => states.includes(state)).length;
  const [failed, left] = [count(["failed"]), count(["left"])];
  const sums = [`${count(ARRIVED)} of ${all.length} moved`, failed && `${failed} failed`, left && `${left} not moved`];
  return sums.filter(Boolean).join(" · ");
}
