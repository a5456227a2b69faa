// The person's notes: each is a Markdown file of its project's folder, and nothing else is kept of it.

export interface NoteInfo {
  /** 8 hexadecimal digits. */
  id: string;
  title: string;
  updatedAt: number;
}

/** What the notes window can show the notes of. */
export interface NotesContext {
  /** The project of the main window that was last in front. */
  folder: string | null;
  projects: { path: string; name: string }[];
}

/** One that a task of the notes can be given to. */
export interface NoteAgent {
  id: string;
  name: string;
  provider: string;
}

/** What became of the note when its lines were made into tasks. */
export interface MadeTasks {
  /** The note with the marks of the new tasks. */
  text: string;
  made: { line: number; id: string }[];
  /** Why the board took no further line. */
  refused?: string;
}

/** Where the notes window found room for its side panel. */
export type PanelSide = "left" | "right";
