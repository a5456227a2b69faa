// What every agent does, folded from the agents' events.
import { create } from "zustand";
import type { AgentActivity, ListedAgent } from "../../shared/agents";
import type { AgentEvent, StatusReading } from "../../shared/events";
import { createBatcher } from "../ui/batch";
import { applyEvent, doing, emptyWorld, type WorldState } from "./fold";

export type BudgetAlert = "near" | "over";

interface Doings {
  world: WorldState;
  stats: ReadonlyMap<string, StatusReading>;
  budgets: ReadonlyMap<string, BudgetAlert>;
}

const nobody = (): Doings => ({ world: emptyWorld(), stats: new Map(), budgets: new Map() });

export const useWorld = create<Doings>(nobody);

type Fold = (doings: Doings) => Doings;

const apply = (folds: Fold[]) => useWorld.setState((doings) => folds.reduce((next, fold) => fold(next), doings));
const WAIT_MS = 150;
const batch = createBatcher<Fold>(WAIT_MS, apply);

const folding =
  (event: AgentEvent): Fold =>
  (doings) => ({ ...doings, world: applyEvent(doings.world, event) });

/** The agents of whom this window has heard what they do: a list says nothing newer of them. */
const heard = new Set<string>();

export function queueEvent(event: AgentEvent): void {
  if (event.type === "session-end" || (event.type === "activity" && !event.subagentId)) heard.add(event.agentId);
  batch.later(folding(event));
}

/** Somebody committed, merged or wrote files in a window: whoever shows an agent's work looks at it again. */
export function workChanged(): void {
  batch.later((doings) => {
    const next = [...doings.world].map(([id, state]) => [id, { ...state, workDone: state.workDone + 1 }] as const);
    return { ...doings, world: new Map(next) };
  });
}

/** Events may have gone by unheard: the next list knows better. */
export function missedEvents(): void {
  heard.clear();
}

/** What came until now shows at once: a prompt that opens asks what its event said. */
export const foldWaiting = () => batch.flush();

/** An event that the window makes itself. */
export function foldNow(event: AgentEvent): void {
  apply([folding(event)]);
}

export function queueReading(id: string, reading: StatusReading): void {
  batch.later((doings) => ({ ...doings, stats: new Map(doings.stats).set(id, reading) }));
}

export function setBudgetAlert(id: string, alert: BudgetAlert): void {
  useWorld.setState(({ budgets }) => ({ budgets: new Map(budgets).set(id, alert) }));
}

export function stopWorld(): void {
  batch.stop();
  heard.clear();
  useWorld.setState(nobody());
}

function own(agent: ListedAgent, activity: AgentActivity | undefined): Fold {
  return (doings) => {
    // Another session id would clear an open question of the agent.
    const sessionId = doings.world.get(agent.id)?.sessionId ?? agent.sessionId;
    const event: AgentEvent = activity
      ? { type: "activity", agentId: agent.id, sessionId, activity }
      : { type: "session-end", agentId: agent.id, sessionId };
    return folding(event)(doings);
  };
}

/** The agents as they were listed: what events told since stays. */
export function seedWorld(agents: readonly ListedAgent[]): void {
  const { world } = useWorld.getState();
  const folds = agents.flatMap((agent) => {
    const activity = agent.online ? (agent.activity ?? "idle") : undefined;
    const isNews = !heard.has(agent.id) && world.get(agent.id)?.activity !== (activity ?? "asleep");
    return isNews ? own(agent, activity) : [];
  });
  apply(folds);
}

export function activityOf(id: string): AgentActivity {
  return useWorld.getState().world.get(id)?.activity ?? "asleep";
}

export function useActivity(id: string): AgentActivity {
  return useWorld(({ world }) => world.get(id)?.activity ?? "asleep");
}

/** The same with what its subagents go on with. */
export function doingOf(id: string): AgentActivity {
  const state = useWorld.getState().world.get(id);
  return state ? doing(state) : "asleep";
}

export function useDoing(id: string): AgentActivity {
  return useWorld(() => doingOf(id));
}
