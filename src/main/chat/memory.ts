// What the agents of a project know together: short notes, kept in one file for each project.
import { randomUUID } from "node:crypto";
import { join } from "node:path";
import type { MemoryNote } from "../../shared/chat";
import { isRecord, trimmedText } from "../../shared/clean";
import { Refusal } from "../../shared/refusal";
import { isKnowledgeLine } from "../../shared/todos/progress";
import { isFile, readJson, writeJson } from "../base/files";
import { keepDamaged } from "../base/kept";
import { slug } from "../git/worktrees";

const MAX_TEXT = 2_000;
const MAX_NOTES = 200;

function notesIn(stored: unknown): MemoryNote[] {
  if (!Array.isArray(stored)) return [];
  return stored.flatMap((note) => {
    if (!isRecord(note) || typeof note.id !== "string" || typeof note.text !== "string") return [];
    const { id, text, by, at } = note;
    return [{ id, text, by: typeof by === "string" ? by : "", at: typeof at === "number" ? at : 0 }];
  });
}

/** All notes, oldest first. A file that holds something else may still hold what someone wants back. */
export function loadMemory(file: string): MemoryNote[] {
  const stored = readJson(file);
  const notes = notesIn(stored);
  const isWhole = Array.isArray(stored) ? notes.length === stored.length : !isFile(file);
  if (!isWhole) keepDamaged(file);
  return notes;
}

/** Adds a note; one that says the same is given back instead. */
export function remember(file: string, text: string, by: string, now = Date.now()): MemoryNote {
  const words = trimmedText(text, MAX_TEXT);
  if (!words) throw new Refusal("There is nothing to remember: the text is empty.");
  const notes = loadMemory(file);
  const known = notes.find((note) => note.text === words);
  if (known) return known;
  const note: MemoryNote = { id: randomUUID(), text: words, by, at: now };
  writeJson(file, fitting([...notes, note]));
  return note;
}

/** What is on the todo board, too, goes first: agents finish hundreds of tasks in a few days. */
function fitting(notes: MemoryNote[]): MemoryNote[] {
  const left = [...notes];
  while (left.length > MAX_NOTES)
    left.splice(
      Math.max(
        0,
        left.findIndex(({ text }) => isKnowledgeLine(text)),
      ),
      1,
    );
  return left;
}

export function forget(file: string, id: string): void {
  const notes = loadMemory(file);
  const left = notes.filter((note) => note.id !== id);
  if (left.length < notes.length) writeJson(file, left);
}

/** The notes that share most words with the query, newer ones first among equals; without words the newest. */
export function recall(notes: readonly MemoryNote[], query: string, limit = 10): MemoryNote[] {
  const words = new Set(query.toLowerCase().match(/[\p{L}\p{N}_-]{2,}/gu));
  const scored = notes.map((note) => {
    const text = note.text.toLowerCase();
    return { note, score: [...words].filter((word) => text.includes(word)).length };
  });
  return scored
    .filter(({ score }) => words.size === 0 || score > 0)
    .sort((a, b) => b.score - a.score || b.note.at - a.note.at)
    .slice(0, limit)
    .map(({ note }) => note);
}

export type ProjectMemory = ReturnType<typeof projectMemory>;

/** The notes of all projects; each is named by its folder. */
export function projectMemory(home: string, onChange: () => void) {
  const fileOf = (project: string) => join(home, "memory", `${slug(project)}.json`);
  return {
    all: (project: string) => loadMemory(fileOf(project)),
    remember(project: string, text: string, by: string): MemoryNote {
      const note = remember(fileOf(project), text, by);
      onChange();
      return note;
    },
    forget(project: string, id: string): void {
      forget(fileOf(project), id);
      onChange();
    },
    recall: (project: string, query: string) => recall(loadMemory(fileOf(project)), query),
  };
}
