// Where a workflow is kept, and which of several with the same id counts.
import type { Scope } from "../../../shared/workflows/definition";
import type { WorkflowEntry } from "../../../shared/workflows/entries";

export const SCOPE_LABEL: Record<Scope, string> = {
  "built-in": "Built in",
  global: "Everything",
  project: "This project",
};

export const keyOf = ({ scope, id }: Pick<WorkflowEntry, "scope" | "id">): string => `${scope}:${id}`;

/** The entry that an edit of that workflow replaces. */
export const savedEntry = (entries: readonly WorkflowEntry[], id: string): WorkflowEntry | undefined => {
  const same = entries.filter((entry) => entry.id === id);
  return same.find(({ scope }) => scope !== "built-in") ?? same[0];
};

/** The saved workflow that the person changes with the builder. */
export type Edited = Pick<WorkflowEntry, "scope" | "id"> & { name: string };

export const goneSkills = ({ skills = {} }: WorkflowEntry): string[] =>
  Object.keys(skills).filter((id) => skills[id] === "gone");

/** Opens the builder, with the person's first words or a workflow to change; fails with a sentence. */
export type OpenBuilder = (first?: string, editing?: Edited) => Promise<unknown>;
