/** A backslash separates names in Windows alone; elsewhere it may stand in one. */
const WINDOWS = /^(?:[a-z]:|\\)\\/i;

/** The last name of a path, whichever system it is of; all of it where there is none. */
export const baseName = (path: string): string =>
  path.split(WINDOWS.test(path) ? /[\\/]/ : "/").findLast(Boolean) ?? path;
