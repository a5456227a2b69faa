// Plain JavaScript: the start script asks who runs before anything is installed or built.
import { randomBytes } from "node:crypto";
import { existsSync, mkdirSync, readdirSync, readlinkSync, rmSync, symlinkSync } from "node:fs";
import { connect, createServer } from "node:net";
import { basename, dirname, join } from "node:path";

// The lock is a link `lock-<n>` to the socket its holder listens on. The system closes that socket with the process,
// so a lock whose socket refuses is a dead process's, whatever became of its number. A dead lock is never removed to
// be taken again (two starts could do that at once): the next start makes `lock-<n+1>`, which only one can, and the
// highest number holds.

/** The most that a socket's path may have on every system. */
const SOCKET_PATH = 100;

/** @param {string} home */
const ofHome = (home) => join(home, "desktop");

/**
 * Takes the home folder for this process, before anything else is written or started. Null when the app runs already:
 * it was told of this start, and this process ends with 0.
 * @param {string} home
 */
export const lockInstance = (home) => lockFolder(ofHome(home));

/**
 * Whether the app runs on that home folder; it is told of this start. One that is ending is waited for.
 * @param {string} home
 */
export async function isRunning(home) {
  const top = highest(ofHome(home));
  return top > 0 && (await answers(lockPath(ofHome(home), top)));
}

/**
 * Takes a folder for this process as long as it lives. Null when another one has it, and isn't leaving.
 * @param {string} folder
 */
export async function lockFolder(folder) {
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  let tell = () => {};
  /** @type {import("node:net").Server | undefined} */
  let server;
  let leaving = false;
  /** @type {Set<import("node:net").Socket>} */
  const waiting = new Set();
  /** @param {import("node:net").Socket} caller */
  const onStart = (caller) => {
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
      if (error.code === "EEXIST") continue;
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
        server?.close(resolve);
        for (const caller of waiting) caller.destroy();
      }),
  };
}

/** @param {string} folder @param {number} number */
const lockPath = (folder, number) => join(folder, `lock-${number}`);

/** @param {string} folder */
function locks(folder) {
  if (!existsSync(folder)) return [];
  return readdirSync(folder).flatMap((name) => (/^lock-\d+$/.test(name) ? [Number(name.slice(5))] : []));
}

/** @param {string} folder */
const highest = (folder) => Math.max(0, ...locks(folder));

/** @param {string} folder @param {number} number */
function removeLock(folder, number) {
  const path = lockPath(folder, number);
  try {
    rmSync(join(folder, basename(readlinkSync(path))), { force: true });
  } catch {
    // Its socket went with its process.
  }
  rmSync(path, { force: true });
}

/** @param {string} path @param {(caller: import("node:net").Socket) => void} onStart */
function listen(path, onStart) {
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
 * @param {string} path
 */
function answers(path) {
  return new Promise((resolve, reject) => {
    const caller = near(path, (short) => connect(short));
    caller.once("data", () => {
      caller.destroy();
      resolve(true);
    });
    caller.once("close", () => resolve(false));
    caller.once("error", (error) => {
      if (error.code === "ECONNREFUSED" || error.code === "ENOENT") resolve(false);
      // So many starts at once that they queue.
      else if (error.code === "EAGAIN") resolve(true);
      else reject(error);
    });
  });
}

/**
 * A socket in a deep folder is reached from that folder, since the system allows only short paths for it.
 * @template T
 * @param {string} path
 * @param {(path: string) => T} use
 */
function near(path, use) {
  if (Buffer.byteLength(path) <= SOCKET_PATH) return use(path);
  const before = process.cwd();
  process.chdir(dirname(path));
  try {
    return use(basename(path));
  } finally {
    process.chdir(before);
  }
}
