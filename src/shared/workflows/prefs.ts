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
