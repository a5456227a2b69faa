// The app's own numbers, as a widget is given those that it asked for.
import type { AccountLimits, LimitReading } from "../../../shared/events";
import type { Meter } from "../../../shared/looks/look";
import type { Todo } from "../../../shared/todos/board";

/** What the window knows of an agent. */
export interface KnownOfAgent {
  limits: AccountLimits;
  tokens: { input: number; output: number } | null;
  costUsd?: number;
  /** Null without a board. */
  todosUpdated: number | null;
}

const leftOf = (reading: LimitReading | null) =>
  reading && { left: Math.min(100, Math.max(0, Math.round(100 - reading.pct))), resetsAt: reading.resetsAt };

/** A number that the window doesn't know is null or absent, never 0. */
export function metersFor(want: readonly Meter[], known: KnownOfAgent): Record<string, unknown> {
  const { limits, tokens, costUsd, todosUpdated } = known;
  const all: { [Name in Meter]?: unknown } = {
    usage: { fiveHour: leftOf(limits.fiveHour), sevenDay: leftOf(limits.sevenDay) },
    tokens: tokens && { input: tokens.input, output: tokens.output },
    cost: costUsd,
    todos: todosUpdated,
  };
  return Object.fromEntries(want.flatMap((name) => (all[name] === undefined ? [] : [[name, all[name]]])));
}

/** How many tasks the agent had a hand in since then. */
export const todosUpdatedBy = (todos: readonly Todo[], agentId: string, since: number): number =>
  todos.filter(({ history }) => history.some(({ by, at }) => by.id === agentId && at >= since)).length;
