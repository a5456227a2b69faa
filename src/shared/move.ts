// Moving an agent's branch onto a base whose history was rewritten.

interface MoveCommit {
  sha: string;
  subject: string;
}

export interface MovePlan {
  branch: string;
  base: string;
  /** The branch's own commits, oldest first. */
  mine: MoveCommit[];
  /** How many of its commits the base has under other ids, by what they change. */
  already: number;
  /** The branch's head; the move names it, so that nothing committed since is left out. */
  head: string;
  blocked?: { kind: "working" } | { kind: "uncommitted"; count: number };
}

/** `backup` is the branch that keeps it as it was. */
export interface Moved {
  moved: number;
  backup: string;
  head: string;
}

export interface MoveRefusal {
  kind: "working" | "uncommitted" | "branch" | "conflict" | "error";
  message: string;
  /** The commit that doesn't apply, and where. */
  sha?: string;
  subject?: string;
  files?: string[];
  /** Uncommitted files. */
  count?: number;
}

export type MoveResult = ({ ok: true } & Moved) | ({ ok: false } & MoveRefusal);

export type UndoResult = { ok: true } | { ok: false; message: string };

/** The most commits that one move takes along. */
export const MOVE_MAX = 500;
