// What the notes window shows, and all that the person does in it.

import { create } from "zustand";
import { errText } from "../../bridge/errors";
import { carryMarks, childLines, indentUnder, PART_INDENT, topItemAbove } from "../../shared/notes/edits";
import { noteLines } from "../../shared/notes/lines";
import type { NoteAgent, NoteInfo, NotesContext } from "../../shared/notes/notes";
import { notePlan } from "../../shared/notes/plan";
import { loadTodos, useTodos } from "../state/todos";
import { createBatcher } from "../ui/batch";
import { holdKeys } from "../ui/keyboard";
import { keep, recall } from "../ui/memory";
import { qm } from "../ui/qm";
import { listen, together } from "../ui/together";
import { createSaver, type Typed } from "./saver";

const FOLDER = "qm.notes.folder";
const lastIn = (folder: string) => `qm.notes.last.${folder}`;

interface Book {
  projects: NotesContext["projects"];
  folder?: string;
  agents: readonly NoteAgent[];
  notes: readonly NoteInfo[];
  /** The open note, which belongs to a project of its own while another one is being chosen. `editor`: its first id. */
  open?: Typed & { editor?: string };
  pinned: boolean;
  error: string;
}

export const useBook = create<Book>(() => ({ projects: [], agents: [], notes: [], pinned: true, error: "" }));
const { getState: now, setState: set } = useBook;

const showError = (error: unknown) => set({ error: errText(error) });
export const clearError = () => set({ error: "" });

/** Does something the person asked for; a failure is told above the note, and everything stays as it was. */
export async function attempt(action: () => unknown): Promise<void> {
  try {
    await action();
  } catch (error) {
    showError(error);
  }
}

const isOpen = (note: { folder: string; id: string }) => {
  const { open } = now();
  return open?.id === note.id && open.folder === note.folder;
};

async function listNotes(folder: string): Promise<readonly NoteInfo[]> {
  const notes = await qm.notes.list(folder);
  if (now().folder === folder) set({ notes });
  return notes;
}

/** Whoever types on and on needs no new list for each letter. */
const LIST_MS = 400;
const lists = createBatcher<string>(LIST_MS, (folders) => void listNotes(folders.at(-1)!).catch(() => {}));

/** By the notes that somebody deleted while they were open: in which ones they go on. */
const goneOn = new Map<string, Promise<string>>();

async function write(typed: Typed): Promise<void> {
  const { folder, id, text } = typed;
  try {
    await qm.notes.write(folder, id, text);
  } catch (error) {
    if (errText(error) !== "No note.") throw error;
    // What was typed becomes a note of its own, with the letters behind it that are on their way.
    const made = goneOn.get(id) ?? qm.notes.create(folder);
    goneOn.set(id, made);
    made.catch(() => goneOn.delete(id));
    const own = await made;
    await qm.notes.write(folder, own, text);
    // Its editor stays, with the cursor where it is.
    if (isOpen(typed)) set({ open: { editor: id, ...now().open!, id: own } });
  }
  lists.later(folder);
}

const saver = createSaver(write, showError);

export function type(text: string): void {
  const { open } = now();
  if (!open || open.text === text) return;
  const typed = { ...open, text };
  set({ open: typed });
  saver.later(typed);
}

/** Another program may end its lines in its own way. */
const textOf = async ({ folder, id }: Pick<Typed, "folder" | "id">) =>
  (await qm.notes.read(folder, id)).replace(/\r\n?/g, "\n");

async function showNote(folder: string, id: string): Promise<void> {
  keep(lastIn(folder), id);
  if (isOpen({ folder, id })) return;
  const text = await textOf({ folder, id });
  if (now().folder === folder) set({ open: { folder, id, text } });
}

/** Shows a project's notes, with the one asked for, else the last one the person had open there. */
async function load(folder: string, asked = recall(lastIn(folder))): Promise<void> {
  await saver.now();
  let notes = await listNotes(folder);
  if (notes.length === 0) {
    await qm.notes.create(folder);
    notes = await listNotes(folder);
  }
  const { id } = notes.find((note) => note.id === asked) ?? notes[0]!;
  if (now().folder === folder) await showNote(folder, id);
}

/** Agents come and tasks change elsewhere. The marks of tasks are drawn from the board. */
export async function refresh(folder: string): Promise<void> {
  const [agents] = await Promise.all([qm.notes.agents(folder), loadTodos(folder)]);
  if (now().folder === folder) set({ agents });
}

async function turnTo(folder: string): Promise<void> {
  set({ folder, notes: [], agents: [] });
  await Promise.all([load(folder), refresh(folder)]);
}

export async function chooseProject(folder: string): Promise<void> {
  await saver.now();
  keep(FOLDER, folder);
  await turnTo(folder);
}

/** Another program may have written the open note. */
async function readAgain(): Promise<void> {
  await saver.now();
  const { open } = now();
  if (!open) return;
  const text = await textOf(open).catch(() => open.text);
  if (text === open.text) return;
  if (now().open === open) return set({ open: { ...open, text } });
  // What is typed meanwhile takes the place of the old text alone.
  if (isOpen(open)) await qm.notes.write(open.folder, await qm.notes.create(open.folder), text);
}

/** The window came to the person: there may be other projects by now. */
async function lookAround(): Promise<void> {
  const { folder: inFront, projects } = await qm.notes.context();
  set({ projects });
  const { folder } = now();
  if (folder) return void (await Promise.all([refresh(folder), readAgain()]));
  const kept = recall(FOLDER);
  const known = inFront && projects.some(({ path }) => path === kept) ? kept : undefined;
  const first = known ?? inFront ?? projects[0]?.path;
  if (first) await turnTo(first);
}

export async function openNote(id: string): Promise<void> {
  // What is typed from now on belongs there.
  const typed = holdKeys(id);
  await typed.until(saver.now());
  const { folder } = now();
  if (folder) await typed.until(showNote(folder, id));
  typed.end();
}

export async function newNote(): Promise<void> {
  const { folder } = now();
  if (!folder) return;
  const typed = holdKeys();
  await typed.until(saver.now());
  const id = await typed.until(qm.notes.create(folder));
  keep(lastIn(folder), id);
  typed.name(id);
  if (now().folder === folder) set({ open: { folder, id, text: "" } });
  await typed.until(listNotes(folder));
  typed.end();
}

export async function deleteNote(id: string): Promise<void> {
  await saver.now();
  const { folder, open } = now();
  if (!folder) return;
  await qm.notes.remove(folder, id);
  await load(folder, open?.id === id ? undefined : open?.id);
}

/** Makes tasks of the open note's lines, or of those given; gives them by line. */
async function makeTasks(lines?: number[]): Promise<{ line: number; id: string }[]> {
  await saver.now();
  const before = now().open;
  if (!before) return [];
  const { folder, id } = before;
  await qm.notes.write(folder, id, before.text);
  const { text, made, refused } = await qm.notes.tasks(folder, id, lines);
  const { open } = now();
  if (open && isOpen(before)) {
    if (open.text === before.text) set({ open: { ...open, text } });
    else type(carryMarks(before.text, open.text, made));
  }
  loadTodos(folder).catch(() => {});
  if (refused) throw new Error(refused);
  return made;
}

/** Makes the whole note's tasks; gives those at the margin, which an agent can be given. */
export async function makeAll(): Promise<string[]> {
  const plan = notePlan(now().open?.text ?? "", useTodos.getState().board?.lists ?? []);
  const parts = plan.filter(({ parent, parentTodo }) => parent !== undefined || parentTodo).map(({ line }) => line);
  const made = await makeTasks();
  return made.filter(({ line }) => !parts.includes(line)).map(({ id }) => id);
}

export async function giveTasks(folder: string, tasks: readonly string[], agentId: string): Promise<void> {
  for (const id of tasks) await qm.notes.ask(folder, id, agentId, "work", "");
}

export async function makeTask(line: number): Promise<void> {
  await makeTasks([line, ...childLines(now().open?.text ?? "", line)]);
}

export async function makeSubtask(line: number): Promise<void> {
  const text = now().open?.text ?? "";
  const isPart = (noteLines(text)[line]?.indent ?? 0) >= PART_INDENT;
  if (!isPart) {
    const moved = indentUnder(text, line);
    if (moved === undefined) throw new Error("There is no item above it to be a subtask of.");
    type(moved);
  }
  const umbrella = topItemAbove(text, line);
  const above = umbrella && !umbrella.todo ? [umbrella.line] : [];
  await makeTasks([...above, line, ...(isPart ? [] : childLines(text, line))]);
}

/** Asks an agent about a line, which becomes a task first, or gives it that task. */
export async function askAbout(line: number, agentId: string, mode: "ask" | "work", words: string): Promise<void> {
  const { open } = now();
  if (!open) return;
  const known = noteLines(open.text)[line]?.todo;
  const made = known ? [] : await makeTasks([line, ...childLines(open.text, line)]);
  const task = known ?? made.find((one) => one.line === line)?.id;
  if (!task) throw new Error("That line is not an item.");
  await qm.notes.ask(open.folder, task, agentId, mode, words);
}

export async function pin(on: boolean): Promise<void> {
  // The page is loaded anew in another window.
  await saver.now();
  set({ pinned: await qm.notes.pin(on) });
}

/** Fills the window; what it returns stops it. */
export function startBook(): () => void {
  const look = () => void attempt(lookAround);
  const leave = () => void saver.now().catch(showError);
  look();
  void attempt(async () => set({ pinned: await qm.notes.pinned() }));
  return together(listen(window, "focus", look), listen(window, "pagehide", leave));
}
