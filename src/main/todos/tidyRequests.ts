/*
 * Hands a page's tidy requests to the tidy and pushes its progress back. A plan from a page may
 * hold anything, so planFrom and rowsOf rebuild it field by field into the right shape with short
 * texts. Whether its steps fit the board is left to applyTidy.
 */
import type { Handlers, Push } from "../../bridge/table";
import { isRecord, trimmedText } from "../../shared/clean";
import type { TidyPlan } from "../../shared/todos/cleanup";
import { LABEL_MAX } from "../../shared/todos/labels";
import { LIST_MAX } from "../../shared/todos/lists";
import { TITLE_MAX } from "../../shared/todos/tasks";
import type { Tidy } from "./tidy";

interface TidyRequestsDeps {
  tidy: Tidy;
  /** Names and sorts what agents left; gives how many tasks it named. */
  tidyInbox(folder: string): Promise<number>;
  push: Push;
}

export function tidyRequests({ tidy, tidyInbox, push }: TidyRequestsDeps): Handlers {
  return {
    "todos:tidy-inbox": (_, folder) => tidyInbox(folder),
    "todos:tidy-plan": (_, folder) =>
      tidy.tidyPlan(folder, (done, total) => push("todos-tidy-progress", { folder, done, total })),
    "todos:tidy-apply": (_, folder, plan) => tidy.applyTidy(String(folder), planFrom(plan)),
    "todos:tidy-cancel": (_, folder) => tidy.cancelTidy(folder),
    "todos:tidy-can-undo": (_, folder) => tidy.canUndoTidy(folder),
    "todos:tidy-undo": (_, folder) => tidy.undoTidy(folder),
  };
}

/** A plan that comes back from a page. */
function planFrom(given: unknown): TidyPlan {
  const plan = isRecord(given) ? given : {};
  // What is no number reads as 0, and any reason but "echo" becomes "chore".
  return {
    read: Number(plan.read) || 0,
    remove: rowsOf(plan.remove, ({ why }) => ({ why: why === "echo" ? "echo" : "chore" })),
    nest: rowsOf(plan.nest, ({ parent, parentTitle }) => ({
      parent: idOf(parent),
      parentTitle: trimmedText(parentTitle, TITLE_MAX),
    })),
    label: rowsOf(plan.label, ({ label }) => ({ label: trimmedText(label, LABEL_MAX) })),
    move: rowsOf(plan.move, ({ from, to }) => ({ from: trimmedText(from, LIST_MAX), to: trimmedText(to, LIST_MAX) })),
  };
}

/**
 * Null and undefined give an empty id instead of the words "null" and "undefined"; the number 1
 * gives "1".
 */
const idOf = (value: unknown): string => String(value ?? "").slice(0, 20);

const rowsOf = <Step>(rows: unknown, stepOf: (row: Record<string, unknown>) => Step) =>
  (Array.isArray(rows) ? rows : []).map((given) => {
    // A row that is no record isn't dropped: [7] gives one row with an empty id. The empty record
    // lets stepOf take fields from it without throwing.
    const row = isRecord(given) ? given : {};
    return { id: idOf(row.id), title: trimmedText(row.title, TITLE_MAX), ...stepOf(row) };
  });
