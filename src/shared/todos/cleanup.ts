// The tidy of a whole board: a small model reads every title, and of what it says a plan is made that changes nothing
// until the person applies it.
import { trimmedText } from "../clean";
import { clipped, oneLine } from "../words";
import type { Todo } from "./board";
import { INBOX } from "./lists";
import { labelFrom, listFrom, rowsIn } from "./modelAnswer";
import { isAppLine } from "./requests";

/** A smaller list is no area of its own. */
const AREA_MIN = 5;

/** A model's word on one task; what it left out is fine as it is. */
export interface CleanupAnswer {
  id: string;
  drop?: "echo" | "chore";
  /** The kind of work. */
  kind?: string;
  /** The earlier task that is the same piece of work. */
  family?: string;
  list?: string;
}

interface Row {
  id: string;
  title: string;
}

export interface TidyPlan {
  /** How many tasks were read. */
  read: number;
  remove: (Row & { why: "echo" | "chore" })[];
  nest: (Row & { parent: string; parentTitle: string })[];
  label: (Row & { label: string })[];
  move: (Row & { from: string; to: string })[];
}

/** How many steps of each kind were done. */
export interface TidyResult {
  removed: number;
  nested: number;
  labelled: number;
  moved: number;
  /** Where the old board is kept. */
  backup: string;
}

const CHORES = [
  "push|pull|rebase|merged?|commit|approved?|hold|skip|retry|reopen|request admin|confirm|verify",
  "test seeded|delete stale|build approved|run\\s+(?:the\\s+)?review",
  "open(?:ed)?\\s+(?:pr|pull request|scratch|a test|the test)",
  "start\\s+(?:[\\w/-]+\\s+)*(?:test\\s+(?:instance|app|copy)|instance|pull request step|project build)",
].join("|");

/** Begins like something that only moves work along. */
export const CHORE_TITLE = new RegExp(`^(?:${CHORES})\\b`, "i");

/** The person entered it by hand. */
const written = ({ auto, createdBy }: Todo): boolean => !auto && createdBy.kind === "human";

export const umbrellasOf = (todos: readonly Todo[]): Set<string> =>
  new Set(todos.flatMap(({ parent }) => (parent ? [parent] : [])));

/** Tells for each task of a board whether the tidy may remove it: a request that is over, without parts. */
export function removable(todos: readonly Todo[]): (todo: Todo) => boolean {
  const umbrellas = umbrellasOf(todos);
  return ({ id, auto, status }) => !!auto && status === "done" && !umbrellas.has(id);
}

/** Tells whether the tidy may put a task elsewhere: not what the person wrote, nor what an agent is on. */
export function movable(todos: readonly Todo[]): (todo: Todo) => boolean {
  const inHand = todos.filter(({ status, claimedBy }) => status === "doing" && claimedBy?.kind === "agent");
  // With an umbrella its parts move, too.
  const held = new Set(inHand.flatMap(({ id, parent }) => (parent ? [id, parent] : [id])));
  return (todo) => !written(todo) && !held.has(todo.id);
}

/** Unfinished work never goes under finished work, where nobody looks. */
export const fitsUnder = (todo: Todo, umbrella: Todo): boolean =>
  todo !== umbrella && !umbrella.parent && (todo.status === "done" || umbrella.status !== "done");

/** The lists that stand for a part of the project, in the order in which the tasks name them. */
export function areasOf(todos: readonly Todo[]): string[] {
  const sizes = listSizes(todos);
  return [...sizes].flatMap(([list, size]) => (list !== INBOX && size >= AREA_MIN ? [list] : []));
}

function listSizes(todos: readonly Todo[]): Map<string, number> {
  const sizes = new Map<string, number>();
  for (const { list } of todos) sizes.set(list, (sizes.get(list) ?? 0) + 1);
  return sizes;
}

export function cleanupPrompt(
  rows: readonly Pick<Todo, "id" | "list" | "status" | "title">[],
  areas: readonly string[],
): string {
  return [
    `You tidy a project's todo board. Below stands one task per line: number | list | state | title. Answer with a JSON array only, with one object for each task that needs something: its "id" and those of the following fields that apply. Leave a task out when nothing applies.`,
    `"drop": "echo" for a line that the app itself put into the conversation: it starts with "[Quillmoor]" or "[Subagent hand-back]". "chore" only for the mechanics of git and of the process: a rebase, merge, push or pull, starting a test instance, an approval, a hold or a report of a workflow step, a branch clean-up. Never for a title that builds, adds, fixes or changes what the app does, even when it also mentions a push or a merge.`,
    `"kind": the kind of work in one word: feature, bug, research, design, test or release.`,
    `"family": the number of the earliest task above that is the same piece of work: a repeat of the same request, or a small part of it. Leave it out when the task stands alone.`,
    `"list": one of ${areas.slice(0, 12).join(", ") || "the lists of the board"}. Only when the task belongs in another list than its own.`,
    ...rows.map(({ id, list, status, title }) => [id, list, status, clipped(oneLine(title), 140)].join(" | ")),
  ].join("\n");
}

const idFrom = (value: unknown): string => (typeof value === "number" ? String(value) : trimmedText(value, 20));

/** `ids` are those of the tasks asked about; of two answers for one, the first counts. */
export function parseCleanup(answer: string, ids: readonly string[]): CleanupAnswer[] {
  const open = new Set(ids);
  return rowsIn(answer).flatMap((row) => {
    const id = idFrom(row.id);
    if (!open.delete(id)) return [];
    const [kind, family, list] = [labelFrom(row.kind), idFrom(row.family), listFrom(row.list)];
    return {
      id,
      ...((row.drop === "echo" || row.drop === "chore") && { drop: row.drop }),
      ...(kind && { kind }),
      ...(family && { family }),
      ...(list && { list }),
    };
  });
}

export function planTidy(todos: readonly Todo[], answers: readonly CleanupAnswer[]): TidyPlan {
  const said = new Map(answers.map((answer) => [answer.id, answer]));
  const byId = new Map(todos.map((todo) => [todo.id, todo]));
  const [mayGo, mayMove, umbrellas] = [removable(todos), movable(todos), umbrellasOf(todos)];

  const remove = todos.filter(mayGo).flatMap(({ id, title }) => {
    // The model alone removes nothing: the title has to say it, too.
    if (isAppLine(title)) return { id, title, why: "echo" as const };
    return said.get(id)?.drop === "chore" && CHORE_TITLE.test(title) ? { id, title, why: "chore" as const } : [];
  });
  const gone = new Set(remove.map(({ id }) => id));
  const staying = todos.filter(({ id }) => !gone.has(id));

  const families = new Map(
    staying.flatMap((todo) => {
      const family = byId.get(said.get(todo.id)?.family ?? "");
      const alone = !todo.parent && !umbrellas.has(todo.id);
      return family && family !== todo && alone && mayMove(todo) ? [[todo.id, family] as const] : [];
    }),
  );
  const nest = staying.flatMap((todo) => {
    const family = families.get(todo.id);
    if (!family || gone.has(family.id) || families.has(family.id) || !fitsUnder(todo, family)) return [];
    return { id: todo.id, title: todo.title, parent: family.id, parentTitle: family.title };
  });
  const nested = new Set(nest.map(({ id }) => id));

  const label = staying.flatMap(({ id, title, labels }) => {
    const kind = said.get(id)?.kind;
    return kind && !labels?.length ? { id, title, label: kind } : [];
  });

  const sizes = listSizes(todos);
  const areas = new Map(areasOf(todos).map((area) => [area.toLowerCase(), area]));
  const move = staying.flatMap((todo) => {
    const { id, title, parent, list: from } = todo;
    const to = areas.get(said.get(id)?.list?.toLowerCase() ?? "");
    const isLoose = from === INBOX || sizes.get(from)! < AREA_MIN;
    return to && to !== from && isLoose && !parent && !nested.has(id) && mayMove(todo) ? { id, title, from, to } : [];
  });

  return { read: todos.length, remove, nest, label, move };
}
