// What the person sees of the draft that the workflow builder handed in, and of what they saved through it.
import type { Scope, WorkflowDef } from "./definition";
import type { WorkflowDiff } from "./diff";
import type { SkillStates } from "./entries";

export interface DraftView {
  workflow: WorkflowDef;
  /** Against the saved workflow of the same id. */
  diff: WorkflowDiff;
  saved?: { scope: Scope };
  /** The saved workflow is no longer the one that the draft was made against. */
  stale: boolean;
  skills: SkillStates;
  /** Its check commands; `known` were approved for an earlier version. */
  commands: { text: string; known: boolean }[];
  /** Nobody has put anything into it yet: it is the saved workflow that an edit begins with. */
  untouched?: true;
  /** How many things the person changed in the builder's draft; absent for none. */
  edited?: number;
  /** When it last changed. It names this very state of the draft. */
  at: number;
}

/** How a draft is saved: as a new file in the project or for all, over the saved one, or beside it. */
export const SAVE_WAYS = ["project", "global", "replace", "copy"] as const;
export type SaveWay = (typeof SAVE_WAYS)[number];
/** What was done then. */
export const SAVED_AS: Record<SaveWay, string> = {
  project: "saved to the project",
  global: "saved for everything",
  replace: "replaced the saved one",
  copy: "saved as a copy",
};

/** One change saved through the builder. */
export interface HistoryEntry {
  at: number;
  how: SaveWay;
  by: string;
  summary: string;
}

/** A draft with changes that nobody saved. Opening the builder for something else would drop it: the person is asked. */
export interface UnsavedDraft {
  unsaved: { name: string; at: number };
}
