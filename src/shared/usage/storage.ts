// What the projects, the agents' folders and the app itself take on the disk.

export interface StoragePlace {
  /** "folder", an agent's id, a path, or "rest" for what isn't listed by itself. */
  id: string;
  name: string;
  /** Who works there, or when last. */
  note: string;
  bytes: number;
  /** The part of it that an install or a build would bring back. */
  regen: number;
  /** "sub" is a subagent's place, "orphan" a worktree that no agent has any more. */
  kind: "folder" | "agent" | "sub" | "orphan" | "data";
  /** Of a subagent: its parent's id. */
  of?: string;
  path?: string;
}

/** A project, or the app's home folder. */
export interface StorageArea {
  path: string;
  name: string;
  bytes: number;
  places: StoragePlace[];
}

export interface StorageReport {
  /** When the last whole measurement began. */
  at: number | null;
  measuring: boolean;
  /** While measuring, those that are done and what was known of the others. */
  workspaces: StorageArea[];
  data: StorageArea | null;
}

/** For the window that asks: with the project it shows. */
export type ShownStorage = StorageReport & { active: string | null };
