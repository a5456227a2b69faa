// The lists of a board: one for each part of the project, matched loosely, so that they stay few.
import { trimmedText } from "../clean";
import { Refusal } from "../refusal";
import type { TodoBoard } from "./board";

/** Holds what was made of the person's requests until it has a title and a list. */
export const INBOX = "Inbox";
export const LIST_MAX = 60;

const GENERIC: ReadonlySet<string> = new Set([
  ...["request", "requests", "misc", "miscellaneous", "other", "others", "general", "todo", "todos", "to do"],
  ...["task", "tasks", "stuff", "things", "backlog", "new", "unsorted", "various", "default"],
  ...["application", "applications", "app"],
]);
const STOP: ReadonlySet<string> = new Set(["and", "the", "of", "for", "a", "to"]);

/** Letters and digits of every script, apart by one space. */
const normalised = (name: string): string => (name.toLowerCase().match(/[\p{L}\p{M}\p{N}]+/gu) ?? []).join(" ");

/** A name that says nothing about the part of the project. */
export const isGenericList = (name: string): boolean => GENERIC.has(normalised(name));

const wordsOf = (name: string): string[] =>
  normalised(name)
    .split(" ")
    .filter((word) => word && !STOP.has(word));

const variantsOf = (word: string): string[] => [
  word,
  word.replace(/s$/, ""),
  word.replace(/es$/, ""),
  word.replace(/ies$/, "y"),
];

function isSame(one: string, other: string): boolean {
  const variants = variantsOf(other);
  return variantsOf(one).some((variant) => variants.includes(variant));
}

/** The list that a name means, else the name itself. */
export function resolveList(lists: readonly string[], name: string): string {
  const asked = trimmedText(name, LIST_MAX);
  const words = wordsOf(asked);
  if (words.length === 0) return asked;
  const exact = lists.find((list) => normalised(list) === normalised(asked));
  if (exact !== undefined) return exact;

  let best: { list: string; found: number; length: number } | undefined;
  for (const list of lists) {
    const own = wordsOf(list);
    if (own.length === 0) continue;
    const found = words.filter((word) => own.some((other) => isSame(word, other))).length;
    const isIn = found === words.length || own.every((word) => words.some((other) => isSame(word, other)));
    if (!isIn) continue;
    if (!best || found > best.found || (found === best.found && own.length < best.length)) {
      best = { list, found, length: own.length };
    }
  }
  return best?.list ?? asked;
}

/** A list's name as it is kept. */
export function namedList(name: string): string {
  const list = trimmedText(name, LIST_MAX);
  if (!list) throw new Refusal("A list needs a name.");
  return list;
}

export function addList(board: TodoBoard, name: string): TodoBoard {
  const list = namedList(name);
  return board.lists.includes(list) ? board : { ...board, lists: [...board.lists, list] };
}

export function renameList(board: TodoBoard, from: string, to: string): TodoBoard {
  const list = namedList(to);
  if (list !== from && board.lists.includes(list)) throw new Refusal(`A list called ${list} already exists.`);
  return {
    ...board,
    lists: board.lists.map((each) => (each === from ? list : each)),
    todos: board.todos.map((todo) => (todo.list === from ? { ...todo, list } : todo)),
  };
}

/** Its tasks go with it, finished ones too. */
export function removeList(board: TodoBoard, name: string): TodoBoard {
  if (!board.lists.includes(name)) return board;
  return {
    ...board,
    lists: board.lists.filter((list) => list !== name),
    todos: board.todos.filter(({ list }) => list !== name),
  };
}

/** The lists for parts of the project. */
export const areaLists = ({ lists }: TodoBoard): string[] => lists.filter((list) => list !== INBOX);

/** The list that an agent means. It may make a new one for an area, up to `limit` of them; 0 is no limit. */
export function listFor(board: TodoBoard, name: string, limit: number): string {
  const list = resolveList(board.lists, name);
  if (list === INBOX) return INBOX;
  const isKnown = board.lists.includes(list);
  const areas = areaLists(board);
  const known = areas.length > 0 ? ` The lists are: ${areas.join(", ")}.` : "";
  if (!isKnown && isGenericList(name)) {
    throw new Refusal(
      `“${name}” says nothing about the area. Put it in a list for the part of the project it belongs to, or name a ` +
        `new area.${known}`,
    );
  }
  if (!isKnown && limit > 0 && areas.length >= limit) {
    throw new Refusal(
      `The board already has ${areas.length} lists and the limit is ${limit}; use one of them for this. The person can ` +
        `change the limit in Settings.${known}`,
    );
  }
  return list;
}

/** The same for a small model, which hears no refusal: undefined where there is one, or no name. */
export function listIfAllowed(board: TodoBoard, name: string | undefined, limit: number): string | undefined {
  try {
    return name?.trim() ? listFor(board, name, limit) : undefined;
  } catch (error) {
    if (error instanceof Refusal) return undefined;
    throw error;
  }
}
