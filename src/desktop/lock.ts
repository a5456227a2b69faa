import { randomBytes } from "node:crypto";
import { mkdirSync, readdirSync, readlinkSync, rmSync, symlinkSync } from "node:fs";
import { connect, createServer, type Server, type Socket } from "node:net";
import { basename, dirname, join } from "node:path";
import type { InstanceLock } from "./types";

// The lock is a link `lock-<n>` to the socket its holder listens on. The system closes that socket with the process,
// so a lock whose socket refuses is a dead process's, whatever became of its number. A dead lock is never removed to
// be taken again (two starts could do that at once): the next start makes `lock-<n+1>`, which only one can, and the
// highest number holds.

/** The most that a socket's path may have on every system. */
const SOCKET_PATH = 100;

/**
 * Takes the home folder for this process, before anything else is written or started. Null when the app runs already:
 * it was told of this start, and this process ends with 0.
 */
export async function lockInstance(home: string): Promise<InstanceLock | null> {
  const folder = join(home, "desktop");
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  let tell = () => {};
  let server: Server | undefined;
  let leaving = false;
  const waiting = new Set<Socket>();
  const onStart = (caller: Socket) => {
    if (leaving) waiting.add(caller);
    else {
      caller.end("here");
      tell();
    }
  };
  const socket = join(folder, `start-${randomBytes(6).toString("hex")}`);

  for (;;) {
    const top = highest(folder);
    if (top && (await answers(lockPath(folder, top)))) {
      server?.close();
      rmSync(socket, { force: true });
      return null;
    }
    server ??= await listen(socket, onStart);
    const mine = lockPath(folder, top + 1);
    try {
      symlinkSync(basename(socket), mine);
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code === "EEXIST") continue;
      throw error;
    }
    if (highest(folder) === top + 1) break;
    rmSync(mine, { force: true });
  }
  const held = highest(folder);
  for (const number of locks(folder)) if (number < held) removeLock(folder, number);

  return {
    onSecondLaunch(listener) {
      tell = listener;
    },
    leave() {
      leaving = true;
    },
    // The link stays as a dead lock: a folder without any would begin to count anew.
    release: () =>
      new Promise((resolve) => {
        server?.close(() => resolve());
        for (const caller of waiting) caller.destroy();
      }),
  };
}

const lockPath = (folder: string, number: number) => join(folder, `lock-${number}`);

function locks(folder: string): number[] {
  return readdirSync(folder).flatMap((name) => (/^lock-\d+$/.test(name) ? [Number(name.slice(5))] : []));
}

const highest = (folder: string) => Math.max(0, ...locks(folder));

function removeLock(folder: string, number: number): void {
  const path = lockPath(folder, number);
  try {
    rmSync(join(folder, basename(readlinkSync(path))), { force: true });
  } catch {
    // Its socket went with its process.
  }
  rmSync(path, { force: true });
}

function listen(path: string, onStart: (caller: Socket) => void): Promise<Server> {
  return new Promise((resolve, reject) => {
    const server = createServer((caller) => {
      caller.on("error", () => {});
      onStart(caller);
    });
    server.once("error", reject);
    server.unref();
    near(path, (short) => server.listen(short, () => resolve(server)));
  });
}

/**
 * Whether a process holds the lock; the connection itself tells it of this start. One that is ending says nothing, and
 * the connection ends with it.
 */
function answers(path: string): Promise<boolean> {
  return new Promise((resolve, reject) => {
    const caller = near(path, (short) => connect(short));
    caller.once("data", () => {
      caller.destroy();
      resolve(true);
    });
    caller.once("close", () => resolve(false));
    caller.once("error", (error: NodeJS.ErrnoException) => {
      if (error.code === "ECONNREFUSED" || error.code === "ENOENT") resolve(false);
      // So many starts at once that they queue.
      else if (error.code === "EAGAIN") resolve(true);
      else reject(error);
    });
  });
}

/** A socket in a deep folder is reached from that folder, since the system allows only short paths for it. */
function near<T>(path: string, use: (path: string) => T): T {
  if (Buffer.byteLength(path) <= SOCKET_PATH) return use(path);
  const before = process.cwd();
  process.chdir(dirname(path));
  try {
    return use(basename(path));
  } finally {
    process.chdir(before);
  }
}
