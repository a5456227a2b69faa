import type { Scope, WorkflowDef } from "./definition";

/** How a skill that a workflow names stands: switched on, readable for the task alone, or not in the library. */
export type SkillState = "ready" | "granted" | "gone";
export type SkillStates = Record<string, SkillState>;

/** One workflow as a project's list has it: it reads, or it has problems. */
export interface WorkflowEntry {
  id: string;
  scope: Scope;
  /** The built-in one has neither file nor hash. */
  file?: string;
  hash?: string;
  workflow?: WorkflowDef;
  problems?: string[];
  /** It stands in the place of one of the same id there. */
  overrides?: Exclude<Scope, "project">;
  skills?: SkillStates;
}

/** The workflows that another project keeps for itself. */
export interface OtherWorkspace {
  project: string;
  name: string;
  workflows: WorkflowEntry[];
}
