import { createHash } from "node:crypto";
import { lstatSync, mkdirSync, mkdtempSync, readdirSync } from "node:fs";
import { connect } from "node:net";
import { join } from "node:path";

/** A socket's path can't be longer. */
const MOST_BYTES = 103;
const NAME_BYTES = "/qm-00000000-0000-0000-0000-000000000000.sock".length;
const PATIENCE_MS = 2_000;

/**
 * The browser tool leaves a process behind for each agent. It never ends by itself, and any page on this computer could
 * give it orders at a port of its own, such as to start a program.
 */
export function createToolProcesses(folder: string) {
  const sockets = socketFolder(folder);
  const socketOf = (agentId: string) => join(sockets, `qm-${agentId}.sock`);
  return {
    /** What an agent's program is given for it. */
    env: () => ({
      // Browsers connect to no such port: until it is closed, pages don't reach it either.
      AGENT_BROWSER_STREAM_PORT: "10080",
      // The tool's usual hour, which it doesn't keep for a browser that isn't its own.
      AGENT_BROWSER_IDLE_TIMEOUT_MS: "3600000",
      AGENT_BROWSER_SOCKET_DIR: sockets,
    }),
    /** Closes the port of the agent's process, as soon as that has done what it is at. */
    seal: (agentId: string) => void order(socketOf(agentId), "stream_disable"),
    end: (agentId: string) => order(socketOf(agentId), "close"),
    async endAll() {
      const names = readdirSync(sockets).filter((name) => name.endsWith(".sock"));
      await Promise.all(names.map((name) => order(join(sockets, name), "close")));
    },
  };
}

/** That folder, or a short one that is found again, where only this person can give orders either. */
function socketFolder(folder: string): string {
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  if (process.platform === "win32" || Buffer.byteLength(folder) + NAME_BYTES <= MOST_BYTES) return folder;
  const short = `/tmp/qm-${createHash("sha256").update(folder).digest("hex").slice(0, 16)}`;
  const found = lstatSync(short, { throwIfNoEntry: false });
  if (!found) mkdirSync(short, { mode: 0o700 });
  // Anybody may make such a folder there.
  else if (found.uid !== process.getuid?.() || (found.mode & 0o170077) !== 0o040000) return mkdtempSync("/tmp/qm-");
  return short;
}

/** Resolves when the process has answered; also when there is none, or it takes too long. */
function order(path: string, action: string): Promise<void> {
  return new Promise((resolve) => {
    const socket = connect(path);
    const timer = setTimeout(resolve, PATIENCE_MS);
    socket.on("error", () => {});
    socket.on("data", () => socket.end());
    socket.on("close", () => {
      clearTimeout(timer);
      resolve();
    });
    socket.write(`${JSON.stringify({ id: "app", action })}\n`);
    socket.unref();
  });
}
