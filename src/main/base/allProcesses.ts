import { run } from "./run";

/** Looking at a process that hangs can hang too. */
const ASK_MS = 5_000;
const MAX_BYTES = 8_000_000;

/**
 * All processes of the system, a line each with these columns; empty where it doesn't tell. On a Mac a heading takes all
 * that follows in its option, and lines are cut unless asked for whole.
 */
export async function allProcesses(...columns: string[]): Promise<string> {
  if (process.platform === "win32") return "";
  const args = ["-A", "-ww", ...columns.flatMap((column) => ["-o", `${column}=`])];
  return run("ps", args, { maxBytes: MAX_BYTES, timeoutMs: ASK_MS }).then(
    ({ stdout }) => stdout,
    () => "",
  );
}

/** Reads the column "etime", "days-hours:minutes:seconds", where the first fields may be missing. */
export function secondsIn(elapsed: string): number {
  const [clock, days] = elapsed.split("-").reverse();
  return clock!.split(":").reduce((sum, field) => sum * 60 + Number(field), 0) + Number(days ?? 0) * 86_400;
}
