// Finds tasks again, finished ones too: by words, and by what they have in common with a text.

import { type Matchable, matchItems } from "../matching";
import { TOOL } from "../mcp/office";
import type { Todo, TodoBoard, TodoStatus } from "./board";
import { isUnfinished } from "./find";

export interface TodoHit {
  todo: Todo;
  score: number;
  /** The names of the fields in which a word was found. */
  where: string[];
  /** A piece of text around a word. */
  snippet: string;
}

export interface SearchOptions {
  status?: TodoStatus | "any";
  limit?: number;
}

/** The fields that are searched, the weightiest first. */
const FIELDS: [name: string, weight: number, text: (todo: Todo) => string | undefined][] = [
  ["title", 4, ({ title }) => title],
  ["note", 3, ({ doneNote }) => doneNote],
  ["how", 3, ({ doneHow }) => doneHow],
  ["notes", 2, ({ notes }) => notes],
  ["labels", 2, ({ labels }) => labels?.join(" ")],
  ["files", 2, ({ doneFiles }) => doneFiles?.join(" ")],
  ["commits", 2, ({ doneCommits }) => doneCommits?.map(({ subject }) => subject).join(" ")],
  ["message", 1, ({ doneLink, createdLink }) => (doneLink ?? createdLink)?.excerpt],
];
const SNIPPET_LENGTH = 140;
const SNIPPET_BEFORE = 40;

/** Each word once, without its ending: so cut, a word is also found inside its other forms. */
function queryWords(query: string): string[] {
  const words = query.toLowerCase().match(/[\p{L}\p{M}\p{N}_.#/-]{2,}/gu) ?? [];
  return [...new Set(words.map((word) => word.replace(/(?:ing|ed|es|s)$/, "")).filter(Boolean))];
}

interface Found extends Omit<TodoHit, "snippet"> {
  /** How many of the words. */
  words: number;
  /** The field with most of them, and those. */
  best: { text: string; words: string[] };
}

function wordsIn(todo: Todo, words: readonly string[]): Found | undefined {
  const all = new Set<string>();
  const where: string[] = [];
  let score = 0;
  let best: Found["best"] | undefined;
  for (const [name, weight, textOf] of FIELDS) {
    const text = textOf(todo);
    if (!text) continue;
    const lower = text.toLowerCase();
    const here = words.filter((word) => lower.includes(word));
    if (here.length === 0) continue;
    for (const word of here) all.add(word);
    where.push(name);
    score += weight * here.length;
    if (here.length > (best?.words.length ?? 0)) best = { text, words: here };
  }
  return best && { todo, score, where, words: all.size, best };
}

function snippetOf({ text, words }: Found["best"]): string {
  const line = text.replace(/\s+/g, " ");
  const from = Math.max(0, line.toLowerCase().indexOf(words[0]!) - SNIPPET_BEFORE);
  return line.slice(from, from + SNIPPET_LENGTH).trim();
}

/** Looks for the words of a query, a task at a time: a large board takes its while. */
export function searcher(query: string, { status = "any", limit = 10 }: SearchOptions = {}) {
  const words = queryWords(query);
  const found: Found[] = [];
  const lastAt = ({ todo }: Found) => todo.doneAt ?? todo.updatedAt;
  return {
    add(todo: Todo): void {
      if (words.length === 0 || (status !== "any" && todo.status !== status)) return;
      const hit = wordsIn(todo, words);
      if (hit) found.push(hit);
    },
    /** Those with every word, else those with at least half of them; the best first. */
    best(): TodoHit[] {
      const whole = found.filter((hit) => hit.words === words.length);
      const hits = whole.length > 0 ? whole : found.filter((hit) => hit.words >= Math.ceil(words.length / 2));
      return hits
        .sort((one, other) => other.score - one.score || lastAt(other) - lastAt(one))
        .slice(0, limit)
        .map(({ todo, score, where, best }) => ({ todo, score, where, snippet: snippetOf(best) }));
    },
  };
}

/** What texts are compared with; as long as a task doesn't change, that is worked out once. */
function comparable(textOf: (todo: Todo) => string): (todo: Todo) => Matchable {
  const known = new WeakMap<Todo, Matchable>();
  return (todo) => {
    const entry = known.get(todo) ?? { id: todo.id, name: todo.title, description: "", when: textOf(todo) };
    known.set(todo, entry);
    return entry;
  };
}

const openTask = comparable(({ title }) => title);
const finishedTask = comparable(({ title, doneNote, doneHow }) => [title, doneNote, doneHow].join(" "));

/** Open tasks that look like a text, the best first. */
export const alikeOpen = ({ todos }: TodoBoard, text: string): { id: string; title: string }[] =>
  matchItems(text, todos.filter((todo) => isUnfinished(todo) && !todo.parent).map(openTask), 2).map(
    ({ id, name: title }) => ({ id, title }),
  );

/** Finished tasks of which it is known how they were done, to be compared with a text. */
export const knownWork = (todos: readonly Todo[]): Matchable[] =>
  todos
    .filter((todo) => !isUnfinished(todo) && (todo.doneNote || todo.doneHow || todo.doneCommits?.length))
    .map(finishedTask);

export interface DoneBefore {
  id: string;
  title: string;
  /** Who finished it. */
  by: string;
}

export const DONE_BEFORE = "Done before: todo#";

/** What an agent is told beside a message that looks like work of before. */
export function similarLine(tasks: readonly DoneBefore[]): string {
  if (tasks.length === 0) return "";
  const named = tasks.map(({ id, title, by }) => `${id} "${title.slice(0, 70)}" (done by ${by})`).join("; todo#");
  return (
    `${DONE_BEFORE}${named}. If it is the same kind of work, read how with ${TOOL.todo_get}, or ask whoever did it, ` +
    "before starting."
  );
}
