// The PATH of the person's login shell: an app started from the desktop gets only the system's short one.
import { spawnSync } from "node:child_process";
import { join } from "node:path";
import { RunFailure, run } from "./run";

const SHELL_TIMEOUT_MS = 5_000;
const FRESH_MS = 300_000;

/** Start-up files may print anything around the markers. */
const PRINT_PATH = `printf '__QM__%s__QM__' "$PATH"`;

export function parseLoginPath(output: string): string | undefined {
  return /__QM__([\s\S]*)__QM__/.exec(output)?.[1] || undefined;
}

/** The PATH of an installed copy: the login shell's, then where the agent programs and Homebrew install. */
export function packagedPath(loginPath: string, home: string): string {
  return [...loginPath.split(":"), join(home, ".local", "bin"), "/opt/homebrew/bin", "/usr/local/bin"]
    .filter(Boolean)
    .join(":");
}

export interface LoginPathOptions {
  /** Blocks until the answer is there. */
  readSync(): string;
  readAsync(): Promise<string | undefined>;
  now?(): number;
  ttlMs?: number;
}

/** Only the very first call waits for a shell; later ones have it read again behind the caller's back. */
export function cachedLoginPath({
  readSync,
  readAsync,
  now = Date.now,
  ttlMs = FRESH_MS,
}: LoginPathOptions): () => string {
  let known: { path: string; at: number } | undefined;
  let refreshing = false;
  return () => {
    if (!known) {
      known = { path: readSync(), at: now() };
      return known.path;
    }
    const held = known;
    if (!refreshing && now() - held.at > ttlMs) {
      refreshing = true;
      readAsync()
        .then((path) => {
          if (path) held.path = path;
        })
        .catch(() => {
          // The old value serves until the next try.
        })
        .finally(() => {
          held.at = now();
          refreshing = false;
        });
    }
    return held.path;
  };
}

/** Reads the PATH from the login shell that the environment names. */
export function loginPathReader(env: NodeJS.ProcessEnv = process.env, timeoutMs = SHELL_TIMEOUT_MS): () => string {
  const own = env.PATH ?? "";
  const shell = env.SHELL || "/bin/zsh";
  const args = ["-ilc", PRINT_PATH];
  if (process.platform === "win32") return cachedLoginPath({ readSync: () => own, readAsync: async () => own });
  return cachedLoginPath({
    readSync() {
      // Without a terminal of its own an interactive shell would take ours; it also ignores a polite end.
      const options = { env, timeout: timeoutMs, killSignal: "SIGKILL", detached: true, encoding: "utf8" } as const;
      const { stdout } = spawnSync(shell, args, { ...options, stdio: ["ignore", "pipe", "ignore"] });
      // What a start-up file left running may hold the output open; the PATH is there all the same.
      return parseLoginPath(stdout ?? "") ?? own;
    },
    readAsync: () =>
      run(shell, args, { env, timeoutMs }).then(
        ({ stdout }) => parseLoginPath(stdout),
        (error) => (error instanceof RunFailure ? parseLoginPath(error.stdout) : undefined),
      ),
  });
}
