import type { Desktop, DesktopOptions, InstanceLock } from "./types";

export type * from "./types";

/**
 * Takes the home folder for this process, before anything else is written or started. Null when the app runs already:
 * it was told of this start, and this process ends with 0.
 */
export async function lockInstance(_home: string): Promise<InstanceLock | null> {
  throw new Error("The desktop isn't built yet.");
}

/**
 * Starts the app's loopback server and, in the background, the browser; resolves as soon as the server's address is
 * known, so that the rest of the start goes on while the browser comes up.
 */
export async function createDesktop(_options: DesktopOptions): Promise<Desktop> {
  throw new Error("The desktop isn't built yet.");
}
