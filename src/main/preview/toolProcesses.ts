import { mkdirSync, readdirSync } from "node:fs";
import { connect } from "node:net";
import { join } from "node:path";

/** A socket's path can't be longer. */
const MOST_BYTES = 103;
const PATIENCE_MS = 2_000;

/**
 * The browser tool leaves a process behind for each agent. It never ends by itself, and any page on this computer could
 * give it orders at a port of its own, such as to start a program.
 */
export interface ToolProcesses {
  /** What the agent's program is given for it. */
  env(agentId: string): Record<string, string>;
  /** Closes the port of the agent's process, as soon as that has done what it is at. */
  seal(agentId: string): void;
  end(agentId: string): Promise<void>;
  endAll(): Promise<void>;
}

export function createToolProcesses(folder: string): ToolProcesses {
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  const socketOf = (agentId: string) => join(folder, `qm-${agentId}.sock`);
  return {
    env: (agentId) => ({
      // Browsers connect to no such port: until it is closed, pages don't reach it either.
      AGENT_BROWSER_STREAM_PORT: "10080",
      // The tool's usual hour, which it doesn't keep for a browser that isn't its own.
      AGENT_BROWSER_IDLE_TIMEOUT_MS: "3600000",
      ...(Buffer.byteLength(socketOf(agentId)) <= MOST_BYTES && { AGENT_BROWSER_SOCKET_DIR: folder }),
    }),
    seal: (agentId) => void order(socketOf(agentId), "stream_disable"),
    end: (agentId) => order(socketOf(agentId), "close"),
    async endAll() {
      const sockets = readdirSync(folder).filter((name) => name.endsWith(".sock"));
      await Promise.all(sockets.map((name) => order(join(folder, name), "close")));
    },
  };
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
