// Runs the command of a check in a shell, as the person would type it.

import { spawn } from "node:child_process";
import { setTimeout as pause } from "node:timers/promises";
import { endsWithUs, letBegin, ONCE_KEPT } from "../../desktop/endsWithUs";
import { reasonOf } from "../../shared/failure";
import { steadyNow } from "../base/clock";
import { endGroup } from "../base/run";
import type { Environment } from "../providers/provider";
import type { CommandResult } from "./core";

const TIMEOUT_MS = 300_000;
const TAIL_MAX = 4_096;
/** So much output is held while a command runs. */
const KEEP_MAX = 262_144;
/** What the shell left running may hold its outputs open for good. */
const SILENCE_MS = 200;

interface CheckOptions {
  /** The whole environment. */
  env: Environment;
  timeoutMs?: number;
  tailMax?: number;
  /** Ends the command without an answer: the app is ending, and nothing is known of the check. */
  signal?: AbortSignal;
}

/** Never fails: a command that can't start, or takes too long, has not passed. */
export function runCheck(command: string, folder: string, options: CheckOptions): Promise<CommandResult> {
  const { env, timeoutMs = TIMEOUT_MS, tailMax = TAIL_MAX, signal } = options;
  const startedAt = steadyNow();
  let output = "";
  let timedOut = false;
  let heard = 0;
  const gather = (text: string) => {
    heard += 1;
    output = (output + text).slice(-KEEP_MAX);
  };
  return new Promise((resolve) => {
    const end = (exit: number | null) => {
      if (signal?.aborted) return;
      clearTimeout(timer);
      signal?.removeEventListener("abort", stop);
      resolve({ exit, timedOut, tail: tailOf(output, tailMax), ms: steadyNow() - startedAt });
    };
    // The next start runs it anew: two at once would spoil each other's work.
    const start = () =>
      spawn(ONCE_KEPT + command, {
        shell: true,
        cwd: folder,
        env,
        stdio: ["ignore", "pipe", "pipe", "pipe"],
        windowsHide: true,
        // A group of its own, so that all it starts ends with it.
        detached: process.platform !== "win32",
      });
    const child = endsWithUs(start, 0, letBegin);
    const stop = () => endGroup(child, "SIGKILL");
    const timer = setTimeout(() => {
      timedOut = true;
      stop();
      void pause(SILENCE_MS).then(() => end(null));
    }, timeoutMs);
    signal?.addEventListener("abort", stop);
    if (signal?.aborted) stop();
    for (const stream of [child.stdout, child.stderr]) stream?.setEncoding("utf8").on("data", gather);
    child.on("error", (error) => {
      gather(reasonOf(error));
      end(null);
    });
    child.on("close", (code) => !timedOut && end(code));
    child.on("exit", async (code) => {
      for (let before = -1; before !== heard; await pause(SILENCE_MS)) before = heard;
      if (!timedOut) end(code);
    });
  });
}

/** The end of what was printed, from the start of a line, as plain text. */
export function tailOf(output: string, most: number): string {
  const text = output
    .replace(/\x1b\[[0-9;?]*[ -/]*[@-~]/g, "")
    .replace(/\r\n?/g, "\n")
    .trim();
  if (text.length <= most) return text;
  return `…\n${text.slice(-most).replace(/^[^\n]*\n/, "")}`;
}

/** The environment of a check: the app's own settings, and the tokens that it gives its agents, are not for it. */
export const checkEnv = (environment: Environment): Environment =>
  Object.fromEntries(Object.entries(environment).filter(([name]) => !name.startsWith("QM_")));
