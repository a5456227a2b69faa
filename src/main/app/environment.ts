import { homedir } from "node:os";
import type { Environment } from "../providers/provider";
import { extendedPath, type LoginPath } from "./loginPath";

export interface ProgramEnvironment {
  /** What every agent program and terminal starts from. */
  get(): Environment;
  /** Settles once the login shell was asked. Before that a program may seem to be missing. */
  ready: Promise<void>;
}

/**
 * The app and all it starts look for programs in the same places: its own PATH, the login shell's, and where installers
 * put them. What is found to be there can then also be started.
 */
export function createEnvironment(
  loginPath: LoginPath,
  /** Takes out what only the app is to see, puts in what all else needs. */
  prepare: (environment: Environment) => Environment,
): ProgramEnvironment {
  const own = process.env.PATH ?? "";
  const update = () => {
    if (process.platform !== "win32") process.env.PATH = extendedPath(`${own}:${loginPath()}`, homedir());
  };
  return {
    ready: loginPath.load().then(update),
    get() {
      update();
      return prepare({ ...process.env });
    },
  };
}
