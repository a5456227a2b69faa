// What the name of a terminal tells.

/** The person's own shells; every other terminal is an agent's. */
export const isShell = (ptyId: string) => ptyId.startsWith("term:");
