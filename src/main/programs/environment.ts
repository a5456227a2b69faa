import { homedir } from "node:os";
import type { Environment } from "../providers/provider";
import { extendedPath, type LoginPath } from "./loginPath";

export type ProgramEnvironment = ReturnType<typeof createEnvironment>;

/**
 * The app and all it starts look for programs in the same places: the login shell's PATH, the app's own, and where
 * installers put them. What is found to be there can then also be started.
 */
export function createEnvironment(
  loginPath: LoginPath,
  /** Takes out what only the app is to see, puts in what all else needs. */
  prepare: (environment: Environment) => Environment,
) {
  const own = process.env.PATH ?? "";
  /** What every agent program and terminal starts from, as far as it is known by now. */
  const get = () => {
    // A Mac app's own PATH names the system's old programs only, so the person's stand before them.
    if (process.platform !== "win32") process.env.PATH = extendedPath(`${loginPath()}:${own}`, homedir());
    return prepare({ ...process.env });
  };
  // Also for what the app runs by itself.
  void loginPath.ready.then(get);
  return {
    get,
    /** The same once the login shell was asked. Before that a program may seem to be missing. */
    whole: () => loginPath.ready.then(get),
  };
}
