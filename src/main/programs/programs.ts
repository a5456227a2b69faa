// Questions to the outside programs: each starts the whole program, so answers are kept for a while.
import { homedir } from "node:os";
import type { Detection } from "../../shared/providers";
import { resolveCommand } from "../base/command";
import { shared } from "../base/once";
import { run } from "../base/run";
import type { AgentProvider, RunProgram } from "../providers/provider";
import { type Accounts, withAccounts } from "./accounts";

const PROGRAMS_FRESH_MS = 900_000;
const RUN_MS = 30_000;

/** Runs a program and gives what it printed; fails when the program fails. */
type Runner = (file: string, args: string[]) => Promise<string>;

interface LoginRunnerDeps {
  keep: ProgramKeep;
  binFor(provider: AgentProvider): string;
  accounts: Pick<Accounts, "dirOf" | "reach">;
  /** Where it runs: nothing of a project reaches it there. */
  cwd: string;
}

/** Runs a program under one of its logins (empty: its own); the answers are kept. */
export function createLoginRunner({ keep, binFor, accounts, cwd }: LoginRunnerDeps) {
  return (provider: AgentProvider, account: string): RunProgram => {
    const ask = keep.ask(async (bin, args) => {
      const { file, prefix } = resolveCommand(bin);
      const { env } = await accounts.reach(provider.id, accounts.dirOf(provider.id, account));
      return (await run(file, [...prefix, ...args], { env, cwd, timeoutMs: RUN_MS })).stdout;
    }, account);
    return (args) => ask(binFor(provider), args);
  };
}

export interface ProgramKeep {
  /** A runner whose answers are remembered; each login (empty for the program's own) has answers of its own. */
  ask(run: Runner, login: string): Runner;
  detect(program: string, look: () => Promise<Detection>): Promise<Detection>;
  /** The person acted: everything is asked anew. */
  refresh(): void;
}

export function programKeep(now?: () => number): ProgramKeep {
  const answers = shared<string>(PROGRAMS_FRESH_MS, now);
  const detections = shared<Detection>(PROGRAMS_FRESH_MS, now);
  return {
    ask: (run, login) => (file, args) => answers.get([login, file, ...args].join("\0"), () => run(file, args)),
    detect: (program, look) => detections.get(program, look),
    refresh() {
      answers.clear();
      detections.clear();
    },
  };
}

/** The path of a program: the environment's, else the person's (`~` as in a shell), else the name it is installed under. */
export function binFor(
  { id, bin }: Pick<AgentProvider, "id" | "bin">,
  paths: Record<string, { path: string }>,
): string {
  return process.env[`QM_${id.toUpperCase()}_BIN`] || paths[id]?.path.replace(/^~(?=[\\/])/, homedir()) || bin;
}

interface DetectorDeps {
  keep: ProgramKeep;
  binFor(provider: AgentProvider): string;
  /** How many added accounts of the program are signed in. */
  signedIn(providerId: string): Promise<number>;
  runAs(provider: AgentProvider, account: string): RunProgram;
}

/** Tells whether a program can be used; the look itself is shared, the accounts are counted each time. */
export function createDetector({ keep, binFor, signedIn, runAs }: DetectorDeps) {
  return async (provider: AgentProvider): Promise<Detection> => {
    const file = binFor(provider);
    const look = () => provider.detect(file, runAs(provider, ""));
    const detection = await keep.detect([provider.id, file].join("\0"), look);
    if (detection.state !== "needs-sign-in") return detection;
    return withAccounts(detection, await signedIn(provider.id));
  };
}

export type Detector = ReturnType<typeof createDetector>;

/** The command that installs a missing program. It comes from the detection, never from a terminal's screen. */
export function installCommand(
  { state, install }: Detection,
  env: NodeJS.ProcessEnv = process.env,
): string | undefined {
  return state === "not-installed" && install ? env.QM_INSTALL_COMMAND || install : undefined;
}

/** How an install command is run, so that it sees the person's usual environment; on Windows they run it themselves. */
export function installLaunch(
  command: string,
  platform: NodeJS.Platform,
  shell: string | undefined,
): { file: string; args: string[] } | undefined {
  return platform === "win32" ? undefined : { file: shell || "/bin/sh", args: ["-lc", command] };
}
