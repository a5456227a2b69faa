// Who is at the other end of a connection to one of the app's own servers.
import { run } from "../../base/run";

const ASK_MS = 3_000;

type RunForOutput = (program: string, args: string[]) => Promise<string>;

const ask: RunForOutput = async (program, args) => (await run(program, args, { timeoutMs: ASK_MS })).stdout;

/** The processes that hold a connection from or to that local port; null when it can't be told. */
export async function peerPids(port: number, run = ask): Promise<number[] | null> {
  const listed = await run("lsof", ["-nP", `-iTCP:${port}`, "-sTCP:ESTABLISHED", "-Fp"]).catch(() => "");
  const holders = numbers(listed.matchAll(/^p(\d+)$/gm));
  if (holders.length > 0) return holders;
  const sockets = await run("ss", ["-tnp", "state", "established"]).catch(() => "");
  const ours = sockets.split("\n").filter((line) =>
    // Asked for one state, it prints no column for it; the addresses are the third and fourth then.
    line
      .trim()
      .split(/\s+/)
      .slice(2, 5)
      .some((field) => field.endsWith(`:${port}`)),
  );
  const found = numbers(ours.join("\n").matchAll(/pid=(\d+)/g));
  return found.length > 0 ? found : null;
}

function numbers(matches: Iterable<RegExpMatchArray>): number[] {
  return [...new Set(Array.from(matches, ([, digits]) => Number(digits)))];
}

/** Whether nobody but the agent's program, and the app itself, holds the connection. */
export function fromAgentProgram(pids: readonly number[] | null, program: number | undefined, app: number): boolean {
  const others = (pids ?? []).filter((pid) => pid !== app);
  return program !== undefined && others.length > 0 && others.every((pid) => pid === program);
}
