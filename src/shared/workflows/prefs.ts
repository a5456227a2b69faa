// What the person chose for workflows: the care dial, and which workflow a project uses.
export const DIALS = ["economy", "balanced", "max"] as const;
/** How much care a task gets, and what it may cost. */
export type CareDial = (typeof DIALS)[number];

export interface WorkflowPrefs {
  enabled: boolean;
  dial: CareDial;
  /** When they were last switched on; 0 for never. */
  since: number;
  /** The workflow that a project uses, or "none"; Standard for a project that isn't here. */
  defaults: Record<string, string>;
  /** Those switched off in a project. */
  off?: Record<string, string[]>;
  /** The projects in which all are off. */
  offAll?: string[];
}

export const isDial = (value: unknown): value is CareDial => DIALS.includes(value as CareDial);

/** The id that means: no workflow. */
export const NONE = "none";
const STANDARD_ID = "standard";

export const defaultWorkflow = (prefs: WorkflowPrefs, project?: string): string =>
  (project && prefs.defaults[project]) || STANDARD_ID;

export const allOffHere = ({ offAll }: WorkflowPrefs, project?: string): boolean =>
  !!project && !!offAll?.includes(project);

export const isOffHere = (prefs: WorkflowPrefs, project: string | undefined, id: string): boolean =>
  !!project && (allOffHere(prefs, project) || !!prefs.off?.[project]?.includes(id));

export const enabledHere = <Entry extends { id: string }>(
  prefs: WorkflowPrefs,
  project: string | undefined,
  entries: readonly Entry[],
): Entry[] => entries.filter(({ id }) => !isOffHere(prefs, project, id));

export const usesNoWorkflow = (prefs: WorkflowPrefs, project?: string): boolean =>
  defaultWorkflow(prefs, project) === NONE || allOffHere(prefs, project);

/** The entry that a new task follows: the one it asks for, else the project's default, else Standard. */
export function pickEntry<Entry extends { id: string; workflow?: unknown }>(
  entries: readonly Entry[],
  requested: string | undefined,
  defaultId: string,
): Entry | undefined {
  const find = (id: string | undefined) => entries.find((entry) => entry.workflow && entry.id === id);
  const asked = find(requested);
  if (asked || defaultId === NONE) return asked;
  return find(defaultId) ?? find(STANDARD_ID);
}

// How the person's choices change the record.

export const switchWorkflows = (prefs: WorkflowPrefs, enabled: boolean, now: number): WorkflowPrefs => ({
  ...prefs,
  enabled,
  since: enabled && !prefs.enabled ? now : prefs.since,
});

export function withOff(prefs: WorkflowPrefs, project: string, id: string, off: boolean): WorkflowPrefs {
  const { [project]: here = [], ...others } = prefs.off ?? {};
  const ids = off ? [...new Set([...here, id])] : here.filter((other) => other !== id);
  return { ...prefs, off: ids.length > 0 ? { ...others, [project]: ids } : others };
}

export const withAllOff = (prefs: WorkflowPrefs, project: string, off: boolean): WorkflowPrefs => ({
  ...prefs,
  offAll: [...(prefs.offAll ?? []).filter((other) => other !== project), ...(off ? [project] : [])],
});

/** A project without an entry uses Standard. */
export function withDefault(prefs: WorkflowPrefs, project: string, id: string): WorkflowPrefs {
  const { [project]: _, ...others } = prefs.defaults;
  return { ...prefs, defaults: id === STANDARD_ID ? others : { ...others, [project]: id } };
}

/** They are off, and the tasks that are still open come to their end. */
export const windingDown = (enabled: boolean, open: number): boolean => !enabled && open > 0;

export const workflowsShown = (enabled: boolean, open: number): boolean => enabled || open > 0;
