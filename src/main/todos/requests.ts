import type { Handlers } from "../../bridge/table";
import { isRecord, trimmedText } from "../../shared/clean";
import type { BulkOp, NewTodo, TodoPatch } from "../../shared/todos/board";
import { LIST_MAX } from "../../shared/todos/lists";
import type { Boards } from "./boards";
import type { Pads } from "./pads";
import type { PersonsTodos } from "./person";

interface TodoRequestsDeps {
  boards: Pick<Boards, "answer">;
  person: PersonsTodos;
  pads: Pads;
  /** Closes what the ends of agents' turns left open. */
  sweep(folder: string): Promise<unknown>;
}

export function todoRequests({ boards, person, pads, sweep }: TodoRequestsDeps): Handlers {
  return {
    "todos:get": async (_, folder, since) => {
      // Has to be finished before the answer is made, or the page would get the board as it was
      // before the sweep.
      await sweep(folder);
      return boards.answer(folder, since);
    },
    "todos:add": async (_, folder, todo) => void (await person.addByPerson(String(folder), newTodo(todo))),
    "todos:update": (_, folder, id, patch) => person.updateByPerson(String(folder), String(id), patchOf(patch)),
    "todos:ask": (_, ...asked) => person.askAgent(...asked),
    "todos:remove": (_, folder, id) => person.removeByPerson(folder, id),
    "todos:done": (_, folder, id) => person.doneByPerson(folder, id),
    "todos:reopen": (_, folder, id) => person.reopenByPerson(folder, id),
    "todos:move": (_, folder, id, list, index) =>
      person.moveByPerson(String(folder), String(id), String(list), Number(index) || 0),
    "todos:bulk": (_, folder, ids, op) => {
      // An unknown operation gives 0 and leaves the board alone. Ids that are no array become an
      // empty list, which also ends in 0.
      const edit = bulkOp(op);
      return edit ? person.bulkByPerson(String(folder), textsIn(ids) ?? [], edit) : 0;
    },
    "todos:add-label": (_, folder, name, color) => person.addLabelByPerson(folder, name, color),
    "todos:rename-label": (_, folder, from, to) => person.renameLabelByPerson(folder, from, to),
    "todos:recolor-label": (_, folder, name, color) => person.recolorLabelByPerson(folder, name, color),
    "todos:remove-label": (_, folder, name) => person.removeLabelByPerson(folder, name),
    "todos:add-list": (_, folder, name) => person.addList(folder, name),
    "todos:rename-list": (_, folder, from, to) => person.renameList(folder, from, to),
    "todos:remove-list": (_, folder, name) => person.removeList(folder, name),
    "todos:needs-you": (_, folder) => person.needsYou(folder),
    "todos:pad-get": (_, folder) => pads.pad(folder),
    "todos:pad-set": (_, folder, text, before) => pads.setPad(folder, text, before),
    "todos:pad-make": async (_, folder) => (await pads.padToTasks(folder)).length,
    "todos:pad-undo": (_, folder) => pads.undoPad(folder),
  };
}

/**
 * Other types are dropped, not converted: a title of 5 counts as not given.
 */
const textIn = (value: unknown): string | undefined => (typeof value === "string" ? value : undefined);
/**
 * Here the entries are converted: 1 and "a" become "1" and "a". Only something that is no array
 * counts as not given.
 */
const textsIn = (value: unknown): string[] | undefined => (Array.isArray(value) ? value.map(String) : undefined);

/** What a page may say of a new task, and of one that there is. */
function fieldsOf(given: unknown) {
  // Anything but a record is read as an empty one, so every field comes out undefined instead of
  // the reading failing.
  const { title, list, notes, needsYou, parent, labels } = isRecord(given) ? given : {};
  return {
    title: textIn(title),
    list: textIn(list),
    notes: textIn(notes),
    needsYou: typeof needsYou === "boolean" ? needsYou : undefined,
    parent: textIn(parent),
    labels: textsIn(labels),
  };
}

/**
 * A new task must have a title, so a missing one becomes an empty string. It stands after the
 * spread, which would otherwise put undefined over it.
 */
const newTodo = (given: unknown): NewTodo => ({ ...fieldsOf(given), title: fieldsOf(given).title ?? "" });

function patchOf(given: unknown): TodoPatch {
  const { status, blockedWhy } = isRecord(given) ? given : {};
  // "done" is not among these, so a patch that asks for it changes no status. Finishing has a
  // request of its own, which also records who did it.
  const known = (["open", "doing", "blocked"] as const).find((each) => each === status);
  return { ...fieldsOf(given), status: known, blockedWhy: textIn(blockedWhy) };
}

function bulkOp(given: unknown): BulkOp | undefined {
  const { op, on, list } = isRecord(given) ? given : {};
  if (op === "done" || op === "reopen" || op === "remove") return { op };
  // A missing `on` counts as false, so it takes the mark away.
  if (op === "needsYou") return { op, on: !!on };
  // A name that is blank after trimming gets through here, but the bulk edit then skips every
  // task.
  if (op === "move") return { op, list: trimmedText(list, LIST_MAX) };
  return undefined;
}
