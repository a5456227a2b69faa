// The PATH of the person's login shell: an app started from the desktop gets only the system's short one.
import { join } from "node:path";
import { setTimeout as pause } from "node:timers/promises";
import { steadyNow } from "../base/clock";
import { singleFlight } from "../base/once";
import { run } from "../base/run";
import { loginShell } from "../base/shell";

const PATIENCE_MS = 5_000;
/** Start-up files write files and hold locks: what they began is broken off only when it will clearly never end. */
const HOPELESS_MS = 180_000;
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

interface LoginPathOptions {
  /** Serves until something could be read. */
  own: string;
  read(): Promise<string | undefined>;
  /** What the first reading waits for. */
  after?: Promise<unknown>;
  now?(): number;
  ttlMs?: number;
  patienceMs?: number;
}

export interface LoginPath {
  /** The PATH as last read. Once that is old, it is read again behind the caller's back. */
  (): string;
  /** Settles with the first answer, or when it takes too long; a late one still counts from then on. */
  ready: Promise<unknown>;
}

/** Begins to read by itself; nobody ever waits for a shell who doesn't want to. */
export function cachedLoginPath({
  own,
  read,
  after,
  now = steadyNow,
  ttlMs = FRESH_MS,
  patienceMs = PATIENCE_MS,
}: LoginPathOptions): LoginPath {
  let path = own;
  let readAt = 0;
  const refresh = singleFlight(async () => {
    // A failure leaves the old value until the next try.
    path = (await read().catch(() => undefined)) || path;
    readAt = now();
  });
  const get = () => {
    if (!refresh.running() && now() - readAt > ttlMs) void refresh();
    return path;
  };
  const first = async () => {
    await after;
    await Promise.race([refresh(), pause(patienceMs, undefined, { ref: false })]);
  };
  return Object.assign(get, { ready: first() });
}

interface LoginPathReaderOptions extends Pick<LoginPathOptions, "after" | "patienceMs"> {
  env?: NodeJS.ProcessEnv;
}

/** Reads the PATH from the login shell that the environment names. */
export function loginPathReader({
  after,
  env = process.env,
  patienceMs = PATIENCE_MS,
}: LoginPathReaderOptions = {}): LoginPath {
  const own = env.PATH ?? "";
  const ask = () => run(loginShell(env), ["-ilc", PRINT_PATH], { env, timeoutMs: HOPELESS_MS });
  const read = async () => (process.platform === "win32" ? own : parseLoginPath((await ask()).stdout));
  return cachedLoginPath({ own, read, after, patienceMs });
}
