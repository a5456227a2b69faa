import { isRecord } from "../../shared/clean";
import type { Todo, TodoStatus } from "../../shared/todos/board";
import { fitting, flag, listOf, number, recordOf, type Test, type Tests, text } from "../base/fields";
import { APP } from "./actors";

const actor = recordOf({ kind: text, name: text });
const link = recordOf({ agentId: text, itemId: text, at: number, excerpt: text });
const STATUSES: readonly TodoStatus[] = ["open", "doing", "blocked", "done"];
const status: Test = (value) => STATUSES.includes(value as TodoStatus);

const NEEDED = { id: text, list: text, title: text };

const FIELDS: Tests<Todo> = {
  ...NEEDED,
  ...{ parent: text, notes: text, status, needsYou: flag, auto: flag, named: flag, order: number },
  ...{ createdAt: number, createdBy: actor, createdLink: link, updatedAt: number, updatedBy: actor },
  ...{ labels: listOf(text), claimedBy: actor, since: number, blockedWhy: text },
  ...{ doneAt: number, doneBy: actor, doneNote: text, doneLink: link, doneHow: text, doneFiles: listOf(text) },
  ...{ stale: flag, closedAtTurnEnd: flag, closedBy: text },
  history: listOf(recordOf({ at: number, by: actor, what: text })),
  doneCommits: listOf(recordOf({ sha: text, subject: text })),
};

const DEFAULTS = {
  ...{ notes: "", status: "open", needsYou: false, order: 0, history: [] },
  ...{ createdAt: 0, createdBy: APP, updatedAt: 0, updatedBy: APP },
} as const;

/** The task as it is, or without what it can't hold; undefined when it is none. */
export function todoIn(value: unknown): Todo | undefined {
  if (!isRecord(value) || !recordOf(NEEDED)(value)) return undefined;
  const todo = fitting(value, FIELDS);
  const isWhole = Object.keys(DEFAULTS).every((name) => Object.hasOwn(todo, name));
  // The task's own values come last and win: one with order 3 and no notes gets notes "" and keeps
  // order 3.
  return (isWhole ? todo : { ...DEFAULTS, ...todo }) as unknown as Todo;
}
