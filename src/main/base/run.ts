import { type ChildProcess, spawn } from "node:child_process";
import { StringDecoder } from "node:string_decoder";
import { endsWithUs } from "../../desktop/endsWithUs";
import { reasonOf } from "../../shared/failure";
import { type Outlet, outlet } from "./outlet";

export interface RunOptions {
  cwd?: string;
  /** The whole environment; this process's own when absent. */
  env?: NodeJS.ProcessEnv;
  /** After this long the program and what it started are ended. */
  timeoutMs?: number;
  /** The most that either output may hold, 16 MiB when absent. */
  maxBytes?: number;
  /** Written to its standard input, which is empty otherwise. */
  input?: string | Uint8Array;
  /** Exit codes that are an answer, not a failure; 0 when absent. */
  okCodes?: readonly number[];
  /** Ends the program and what it started. */
  signal?: AbortSignal;
  /** It ends with the app, also where that is killed: else it goes on, and leaves nothing half done. */
  endsWithApp?: boolean;
  /** It prints until its own end, also when the app ends first: hooks fail where nobody takes what they print. */
  outlives?: boolean;
  /** Gets each whole line of either output as it comes. */
  onLine?(line: string): void;
}

export interface RunResult<Out = string> {
  code: number;
  stdout: Out;
  stderr: string;
}

/** Why a program gave no answer: it could not start, took too long, said too much, was ended, or left with a bad code. */
export type RunFailureReason = "start" | "timeout" | "overflow" | "signal" | "code";

export class RunFailure extends Error {
  override readonly name = "RunFailure";
  constructor(
    message: string,
    readonly reason: RunFailureReason,
    readonly code: number | null,
    readonly stdout: string,
    readonly stderr: string,
  ) {
    super(message);
  }
}

const MAX_BYTES = 16 * 1024 * 1024;
/** How long an ended program gets to tidy up (git removes its locks) before it is killed. */
const GRACE_MS = 2_000;
/** How long an ended program's outputs must be silent to be whole: what it left running may hold them open for good. */
const SILENCE_MS = 100;

/**
 * Runs a program with a list of arguments, never through a shell, and gives what it printed.
 * Everything but an exit code in `okCodes` rejects with a `RunFailure`.
 */
export function run(
  program: string,
  args: readonly string[],
  options: RunOptions & { encoding: "buffer" },
): Promise<RunResult<Buffer>>;
export function run(
  program: string,
  args: readonly string[],
  options?: RunOptions & { encoding?: "utf8" },
): Promise<RunResult>;
export function run(
  program: string,
  args: readonly string[],
  options: RunOptions & { encoding?: "utf8" | "buffer" } = {},
): Promise<RunResult<string | Buffer>> {
  const { timeoutMs, maxBytes = MAX_BYTES, okCodes = [0], signal: ended, onLine } = options;
  return new Promise((resolve, reject) => {
    const stdout: Buffer[] = [];
    const stderr: Buffer[] = [];
    let stopped: "timeout" | "overflow" | "ended" | undefined;
    let timer: NodeJS.Timeout | undefined;
    let killer: NodeJS.Timeout | undefined;
    let silence: NodeJS.Timeout | undefined;
    let heard = 0;
    let over = false;
    const outlets: Outlet[] = [];
    const empty = () => {
      for (const [at, each] of outlets.splice(0).entries()) (at === 0 ? stdout : stderr).push(each.take(maxBytes));
    };

    const fail = (reason: RunFailureReason, message: string, code: number | null = null) => {
      clearTimeout(timer);
      clearTimeout(killer);
      ended?.removeEventListener("abort", onAbort);
      empty();
      reject(new RunFailure(message, reason, code, text(stdout), text(stderr)));
    };

    const onAbort = () => stop("ended");

    let child: ChildProcess;
    try {
      if (options.outlives) outlets.push(outlet(), outlet());
      const [out = "pipe", err = "pipe"] = outlets.map(({ fd }) => fd);
      const start = () =>
        spawn(program, args, {
          cwd: options.cwd,
          env: options.env,
          stdio: ["pipe", out, err],
          windowsHide: true,
          // A group of its own, so that what the program started ends with it.
          detached: process.platform !== "win32",
        });
      child = options.endsWithApp ? endsWithUs(start) : start();
    } catch (error) {
      // A NUL byte in an argument, for one, throws at once.
      fail("start", `${program} could not be started: ${reasonOf(error)}`);
      return;
    }

    const stop = (why: NonNullable<typeof stopped>) => {
      if (stopped) return;
      stopped = why;
      endGroup(child, "SIGTERM");
      killer = setTimeout(() => {
        endGroup(child, "SIGKILL");
        child.stdout?.destroy();
        child.stderr?.destroy();
      }, GRACE_MS);
    };
    const gather = (into: Buffer[]) => {
      let size = 0;
      const tell = onLine && lineByLine(onLine);
      return (chunk: Buffer) => {
        if (stopped || over) return;
        heard += 1;
        tell?.(chunk);
        size += chunk.length;
        if (size > maxBytes) {
          into.push(chunk.subarray(0, chunk.length - (size - maxBytes)));
          stop("overflow");
        } else into.push(chunk);
      };
    };
    child.stdout?.on("data", gather(stdout));
    child.stderr?.on("data", gather(stderr));
    // A program may leave before it has read everything; its exit code tells more than the broken pipe.
    child.stdin?.on("error", () => {});
    child.stdin?.end(options.input);
    if (timeoutMs) timer = setTimeout(() => stop("timeout"), timeoutMs);
    ended?.addEventListener("abort", onAbort);
    if (ended?.aborted) onAbort();

    child.on("error", (error) => fail("start", `${program} could not be started: ${reasonOf(error)}`));
    const end = (code: number | null, signal: NodeJS.Signals | null) => {
      if (over) return;
      over = true;
      clearTimeout(silence);
      empty();
      if (stopped === "timeout") fail("timeout", `${program} took longer than ${timeoutMs} ms.`);
      else if (stopped === "overflow") fail("overflow", `${program} printed more than ${maxBytes} bytes.`);
      else if (code === null) fail("signal", `${program} was ended by ${signal}.`);
      else if (!okCodes.includes(code)) {
        fail("code", text(stderr).trim() || `${program} ended with exit code ${code}.`, code);
      } else {
        clearTimeout(timer);
        ended?.removeEventListener("abort", onAbort);
        const out = Buffer.concat(stdout);
        resolve({ code, stdout: options.encoding === "buffer" ? out : out.toString("utf8"), stderr: text(stderr) });
      }
    };
    child.on("close", end);
    child.on("exit", (code, signal) => {
      const listen = () => {
        const before = heard;
        const look = () => {
          if (heard !== before) listen();
          else if (!stopped) end(code, signal);
        };
        // What has come in by then is read before the look.
        silence = setTimeout(() => setImmediate(look), SILENCE_MS);
      };
      listen();
    });
  });
}

/** Gives whole lines of an output that comes in pieces; a line as long as many pieces costs no more than its length. */
export function lineByLine(onLine: (line: string) => void): (chunk: Buffer) => void {
  const decoder = new StringDecoder("utf8");
  let begun: string[] = [];
  return (chunk) => {
    const [end = "", ...lines] = decoder.write(chunk).split("\n");
    begun.push(end);
    if (lines.length === 0) return;
    onLine(begun.join(""));
    begun = [lines.pop()!];
    lines.forEach(onLine);
  };
}

function text(chunks: Buffer[]): string {
  return Buffer.concat(chunks).toString("utf8");
}

/** Ends a program that leads a group of its own, and all that it started. */
export function endGroup(child: ChildProcess, signal: NodeJS.Signals): void {
  if (child.pid === undefined) return;
  try {
    if (process.platform === "win32") child.kill(signal);
    else process.kill(-child.pid, signal);
  } catch {
    // It has ended by itself.
  }
}
