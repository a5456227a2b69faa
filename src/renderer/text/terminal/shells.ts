import { baseName } from "../../../shared/paths";
// What the name of a terminal tells.

/** The person's own shells; every other terminal is an agent's. */
export const isShell = (ptyId: string) => ptyId.startsWith("term:");

export interface ShellProcess {
  /** What runs in front. */
  front: string;
  /** What does at its prompt. */
  idle: string;
}

/** A login shell's name has a "-" before it. */
const nameOf = (program: string) => baseName(program).replace(/^-/, "").toLowerCase();

/** Whether something else than the shell itself has the terminal. */
export function isBusy(process: ShellProcess | undefined): boolean {
  return process !== undefined && process.front !== "" && nameOf(process.front) !== nameOf(process.idle);
}
