// An MCP server that is started here and talked to over its standard input and output. It leads a group of its own, so
// that what a launcher like npx started for it ends with it.
import { type ChildProcess, spawn } from "node:child_process";
import { getDefaultEnvironment } from "@modelcontextprotocol/sdk/client/stdio.js";
import { deserializeMessage, serializeMessage } from "@modelcontextprotocol/sdk/shared/stdio.js";
import type { Transport } from "@modelcontextprotocol/sdk/shared/transport.js";
import { resolveCommand } from "../base/command";
import { endGroup, lineByLine } from "../base/run";

interface ServerCommand {
  command: string;
  args: string[];
  env: Record<string, string>;
  cwd?: string;
}

const KEPT_ERRORS = 1_200;
/** A program that is no MCP server may print without end, and reading that would keep all else waiting. */
const MOST_NOISE = 500;
const MOST_BYTES = 16 * 1024 * 1024;
/** Those that never end when their input does are ended after that. */
const GRACE_MS = 1_000;

export interface ServerProcess extends Transport {
  /** The last line that it wrote about its troubles. */
  complaint(): string;
}

export function serverProcess({ command, args, env, cwd }: ServerCommand): ServerProcess {
  let child: ChildProcess | undefined;
  let ended: Promise<void> = Promise.resolve();
  let errors = "";
  let noise = 0;
  let bytes = 0;

  const transport: ServerProcess = {
    complaint: () => errors.trim().split("\n").pop()?.trim() ?? "",
    start: () =>
      new Promise((resolve, reject) => {
        const { file, prefix } = resolveCommand(command);
        const started = spawn(file, [...prefix, ...args], {
          env: { ...getDefaultEnvironment(), ...env },
          cwd,
          stdio: ["pipe", "pipe", "pipe"],
          windowsHide: true,
          detached: process.platform !== "win32",
        });
        child = started;
        ended = new Promise((over) => {
          started.on("exit", () => over());
          // It couldn't start.
          started.on("error", () => over());
        });
        started.on("spawn", resolve);
        started.on("error", reject);
        started.on("close", () => transport.onclose?.());
        started.stdin.on("error", () => {});
        started.stderr.setEncoding("utf8").on("data", (text: string) => {
          errors = (errors + text).slice(-KEPT_ERRORS);
        });
        const read = lineByLine(hear);
        started.stdout.on("data", (chunk: Buffer) => {
          bytes += chunk.length;
          read(chunk);
          if (noise <= MOST_NOISE && bytes <= MOST_BYTES) return;
          errors = "It prints more than an MCP server says.";
          started.stdout.destroy();
          endGroup(started, "SIGKILL");
        });
      }),
    async send(message) {
      if (!child?.stdin?.writable) throw new Error("Connection closed");
      child.stdin.write(serializeMessage(message));
    },
    async close() {
      if (!child) return;
      child.stdin?.end();
      const grace = new Promise<void>((over) => setTimeout(over, GRACE_MS).unref());
      await Promise.race([ended, grace]);
      endGroup(child, "SIGKILL");
    },
  };

  /** A server may also print what is no message. */
  function hear(line: string): void {
    if (noise > MOST_NOISE) return;
    try {
      transport.onmessage?.(deserializeMessage(line));
    } catch (error) {
      noise++;
      transport.onerror?.(error as Error);
    }
  }
  return transport;
}
