import type { MadeTasks, NoteAgent, NoteInfo, NotesContext, PanelSide } from "../../shared/notes/notes";
import { ask, texts, type } from "../kinds";

// The notes window. A folder is a project's.
export const notes = {
  "notes:context": ask("notes.context", type<() => NotesContext>),
  "notes:list": ask("notes.list", texts<(folder: string) => NoteInfo[]>),
  "notes:read": ask("notes.read", texts<(folder: string, id: string) => string>),
  "notes:write": ask("notes.write", texts<(folder: string, id: string, text: string) => void>),
  // Answers the new note's id.
  "notes:create": ask("notes.create", texts<(folder: string) => string>),
  "notes:remove": ask("notes.remove", texts<(folder: string, id: string) => void>),
  // Makes tasks of the note's lines, or of those given.
  "notes:tasks": ask("notes.tasks", type<(folder: string, id: string, lines?: number[]) => MadeTasks>),
  "notes:agents": ask("notes.agents", texts<(folder: string) => NoteAgent[]>),
  "notes:ask": ask(
    "notes.ask",
    type<(folder: string, todoId: string, agentId: string, mode: "ask" | "work", words: string) => void>,
  ),
  // Opens a task in a main window, which the board is in.
  "notes:show-task": ask("notes.showTask", texts<(folder: string, todoId: string) => void>),
  // Whether the window can be called from any program by its shortcut.
  "notes:shortcut": ask("notes.shortcut", type<() => boolean>),
  // Makes room for a panel so wide; with 0 the window gets its size back.
  "notes:side": ask("notes.side", type<(width: number) => PanelSide | null>),
  "notes:toggle": ask("notes.toggle", type<() => void>),
  "notes:hide": ask("notes.hide", type<() => void>),
  // Both answer whether the window stays above all others.
  "notes:pin": ask("notes.pin", type<(on: boolean) => boolean>),
  "notes:pinned": ask("notes.pinned", type<() => boolean>),
};
