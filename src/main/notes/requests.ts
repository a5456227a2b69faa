import { basename } from "node:path";
import type { Handlers } from "../../bridge/table";
import type { DesktopWindow } from "../../desktop";
import type { AgentRecord } from "../../shared/agents";
import { isHidden } from "../../shared/crew";
import { carryMarks } from "../../shared/notes/edits";
import { noteLines } from "../../shared/notes/lines";
import { DEFAULT_PROVIDER } from "../../shared/providers";
import { Refusal } from "../../shared/refusal";
import type { NewTodo } from "../../shared/todos/board";
import type { NoteStore } from "./store";
import { makeTasks } from "./tasks";
import type { NotesWindow } from "./window";

/**
 * Upper limit for the side panel's width: 1200 becomes 800, a negative number becomes 0, and what
 * is no number counts as 0.
 */
const PANEL_MAX = 800;

/** What the notes do on the projects' todo boards, as the person. */
export interface NotesTodos {
  board(folder: string): Promise<{ lists: readonly string[] }>;
  addByPerson(folder: string, todo: NewTodo): Promise<{ id: string }>;
  doneByPerson(folder: string, id: string): Promise<void>;
  /** Gives what the agent is to be told. */
  askAgent(folder: string, id: string, agentId: string, mode: string, words: string): Promise<string>;
}

interface NotesRequestsDeps {
  store: NoteStore;
  window: NotesWindow;
  /** Whether the shortcut reaches the app from any program. */
  shortcut: Promise<boolean>;
  todos: NotesTodos;
  agents(): readonly AgentRecord[];
  mainWindows: { front(): DesktopWindow | undefined; showing(project: string | undefined): DesktopWindow | undefined };
  /** What a window shows, and can choose from. */
  projects: { of(windowId: string): string | null; paths(windowId: string): string[] };
  projectKey(folder: string): string;
}

/** What the notes window asks. */
export function notesRequests(deps: NotesRequestsDeps): Handlers {
  const { store, window, shortcut, todos, agents, mainWindows, projects, projectKey } = deps;
  // Anything but letters, digits, dot, underscore and hyphen becomes an underscore, so a key like
  // "my shop" files its notes under "my_shop".
  const noteKey = (folder: string) => projectKey(String(folder)).replace(/[^A-Za-z0-9._-]/g, "_");
  return {
    "notes:context": () => {
      const front = mainWindows.front();
      if (!front) return { folder: null, projects: [] };
      const known = projects.paths(front.id).map((path) => ({ path, name: basename(path) }));
      return { folder: projects.of(front.id), projects: known };
    },
    "notes:list": (_, folder) => store.list(noteKey(folder)),
    "notes:read": (_, folder, id) => store.read(noteKey(folder), id),
    "notes:write": (_, folder, id, text) => store.write(noteKey(folder), id, text),
    "notes:create": (_, folder) => store.create(noteKey(folder)),
    "notes:remove": (_, folder, id) => store.remove(noteKey(folder), id),
    "notes:tasks": async (_, folder, id, lines) => {
      const read = () => store.read(noteKey(folder), String(id));
      const before = read();
      const write = (text: string) => store.write(noteKey(folder), String(id), text);
      const { lists } = await todos.board(folder);
      // Holds the text as first read plus the marks so far, without the person's later edits, so
      // that each task's line number still fits the text it was counted in.
      let marked = before;
      const board = {
        lists,
        // At once: should the app end before the last one, none becomes a task a second time.
        made(task: { line: number; id: string }) {
          // The note is read anew here, so the mark goes into what the person has written by now
          // and doesn't overwrite it.
          write(carryMarks(marked, read(), [task]));
          marked = carryMarks(marked, marked, [task]);
        },
        add: (todo: NewTodo) => todos.addByPerson(folder, todo),
        done: (task: string) => todos.doneByPerson(folder, task),
      };
      const result = await makeTasks(before, board, Array.isArray(lines) ? new Set(lines.map(Number)) : undefined);
      // The person may have gone on writing, in a text without the latest marks.
      const now = read();
      const there = new Set(noteLines(now).map(({ todo }) => todo));
      // Say t1 and t2 were made, and a later save by the person left out the mark of t2. Then t1
      // is in kept and is marked only in the base text, while t2 is in lost, is carried over to
      // the current text, and causes one more write.
      const lost = result.made.filter((task) => !there.has(task.id));
      const kept = result.made.filter((task) => there.has(task.id));
      const text = carryMarks(carryMarks(before, before, kept), now, lost);
      if (lost.length) write(text);
      return { text, ...result };
    },
    "notes:agents": (_, folder) =>
      agents()
        .filter((agent) => agent.repoPath === folder && !isHidden(agent))
        .map(({ id, name, provider = DEFAULT_PROVIDER }) => ({ id, name, provider })),
    "notes:ask": async (_, folder, todoId, agentId, mode, words) => {
      const message = await todos.askAgent(folder, String(todoId), agentId, mode, String(words));
      const project = agents().find(({ id }) => id === agentId)?.repoPath;
      const main = mainWindows.showing(project);
      if (!main) throw new Refusal("No window of the app is open for that agent.");
      main.push("notes-ask", { agentId, message });
    },
    "notes:show-task": async (_, folder, todoId) => {
      // With no window for that folder this does nothing and raises no refusal, unlike notes:ask.
      const main = mainWindows.showing(folder);
      main?.push("show-task", folder, todoId);
      await main?.focus();
    },
    "notes:shortcut": () => shortcut,
    "notes:toggle": window.toggle,
    "notes:side": (_, width) => window.side(Math.min(Math.max(Number(width) || 0, 0), PANEL_MAX)),
    "notes:hide": window.hide,
    "notes:pin": (_, on) => window.pin(Boolean(on)),
    "notes:pinned": window.pinned,
  };
}
