// What every list of an agent's files has in common.

const names = new Intl.Collator();

export const byName = (a: string, b: string): number => names.compare(a, b);
export const byPath = (a: { path: string }, b: { path: string }): number => names.compare(a.path, b.path);

/** Files in a sentence, the first of them where there are many. */
export const named = (paths: readonly string[]): string =>
  paths.length > 5 ? `${paths.slice(0, 5).join(", ")} and ${paths.length - 5} more` : paths.join(", ");

/** The project's product specification, which is not an agent's work. */
export const PVD_DIR = ".pvd";
export const isPvdPath = (path: string): boolean => path === PVD_DIR || path.startsWith(`${PVD_DIR}/`);

/** A new repository in the folder is listed with a slash behind its name. */
export const withoutSlash = (path: string): string => path.replace(/\/$/, "");

/** Leaves out the plan that an agent was asked to write: the office reads it, it is not the agent's work. */
export const NOT_WORK = [":(exclude).quillmoor/plan.md"];
