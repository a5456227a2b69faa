/*
 * Checks the numbers that widgets are handed: rounding and limits of what is left, unknown kept
 * apart from zero, and each task counted once.
 */
import { expect, test } from "vitest";
import { METERS } from "../../../shared/looks/look";
import type { Todo, TodoHistoryEntry } from "../../../shared/todos/board";
import { type KnownOfAgent, metersFor, todosUpdatedBy } from "./meters";

const nothing: KnownOfAgent = { limits: { fiveHour: null, sevenDay: null }, tokens: null, todosUpdated: null };

test("a widget gets what it asked for, and what isn't known is no zero", () => {
  const fiveHour = { pct: 42.5, resetsAt: 9 };
  const known = { ...nothing, limits: { fiveHour, sevenDay: { pct: 104, resetsAt: 8 } }, costUsd: 0 };
  // 100 - 42.5 is 57.5 and rounds to 58; 100 - 104 is -4 and is held at 0. A cost of 0 is known,
  // so it stays.
  expect(metersFor(["usage", "cost"], known)).toEqual({
    usage: { fiveHour: { left: 58, resetsAt: 9 }, sevenDay: { left: 0, resetsAt: 8 } },
    cost: 0,
  });
  // The cost is undefined here and drops out, while what is null stays null.
  expect(metersFor(METERS, nothing)).toEqual({
    usage: { fiveHour: null, sevenDay: null },
    tokens: null,
    todos: null,
  });
  expect(metersFor([], known)).toEqual({});
});

test("a task that an agent changed often since it was hired counts once", () => {
  const did = (id: string, at: number): TodoHistoryEntry => ({
    at,
    what: "updated",
    by: { kind: "agent", name: id, id },
  });
  const histories = [[did("a", 5), did("a", 6)], [did("a", 4), did("b", 7)], [did("b", 6), did("a", 9)], []];
  const todos = histories.map((history) => ({ history }) as Todo);
  // From 5 on, the first task counts once for its 5 and 6, the third for its 9. In the second, a's
  // only entry is at 4, too early.
  expect(todosUpdatedBy(todos, "a", 5)).toBe(2);
});
