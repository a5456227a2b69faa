// The PATH of the person's login shell: an app started from the desktop gets only the system's short one.
import { spawnSync } from "node:child_process";
import { join } from "node:path";
import { setTimeout as pause } from "node:timers/promises";
import { RunFailure, run } from "./run";

const SHELL_TIMEOUT_MS = 5_000;
const FRESH_MS = 300_000;

/** Start-up files may print anything around the markers. */
const PRINT_PATH = `printf '__QM__%s__QM__' "$PATH"`;

export function parseLoginPath(output: string): string | undefined {
  return /__QM__([\s\S]*)__QM__/.exec(output)?.[1] || undefined;
}

/** Where programs are looked for: a PATH, then the folders that the agent programs and Homebrew install into. */
export function extendedPath(path: string, home: string): string {
  const folders = [...path.split(":"), join(home, ".local", "bin"), "/opt/homebrew/bin", "/usr/local/bin"];
  return [...new Set(folders)].filter(Boolean).join(":");
}

export interface LoginPathOptions {
  /** Serves while nothing could be read. */
  own: string;
  /** Blocks until the answer is there. */
  readSync(): string | undefined;
  readAsync(): Promise<string | undefined>;
  now?(): number;
  ttlMs?: number;
}

export interface LoginPath {
  /** The PATH. Only the very first call waits for a shell; later ones have it read again behind the caller's back. */
  (): string;
  /** Reads it without blocking; calls meanwhile get the app's own. */
  load(): Promise<void>;
}

export function cachedLoginPath({
  own,
  readSync,
  readAsync,
  now = Date.now,
  ttlMs = FRESH_MS,
}: LoginPathOptions): LoginPath {
  let known: { path: string; at: number } | undefined;
  let reading = false;

  async function read(): Promise<void> {
    reading = true;
    // A failure leaves the old value until the next try.
    const path = await readAsync().catch(() => undefined);
    known = { path: path || known?.path || own, at: now() };
    reading = false;
  }

  const get = () => {
    if (!known && reading) return own;
    if (!known) known = { path: readSync() || own, at: now() };
    else if (!reading && now() - known.at > ttlMs) void read();
    return known.path;
  };
  return Object.assign(get, { load: read });
}

/** Reads the PATH from the login shell that the environment names. */
export function loginPathReader(env: NodeJS.ProcessEnv = process.env, timeoutMs = SHELL_TIMEOUT_MS): LoginPath {
  const own = env.PATH ?? "";
  const shell = env.SHELL || "/bin/zsh";
  const args = ["-ilc", PRINT_PATH];
  if (process.platform === "win32") return cachedLoginPath({ own, readSync: () => own, readAsync: async () => own });
  return cachedLoginPath({
    own,
    readSync() {
      // Without a terminal of its own an interactive shell would take ours; it also ignores a polite end.
      const options = { env, timeout: timeoutMs, killSignal: "SIGKILL", detached: true, encoding: "utf8" } as const;
      const { stdout } = spawnSync(shell, args, { ...options, stdio: ["ignore", "pipe", "ignore"] });
      // What a start-up file left running may hold the output open; the PATH is there all the same.
      return parseLoginPath(stdout ?? "");
    },
    readAsync: () => {
      const answer = run(shell, args, { env, timeoutMs }).then(
        ({ stdout }) => parseLoginPath(stdout),
        (error) => (error instanceof RunFailure ? parseLoginPath(error.stdout) : undefined),
      );
      // A shell that won't end gets some time to, but nobody waits for that.
      return Promise.race([answer, pause(timeoutMs, undefined, { ref: false })]);
    },
  });
}
