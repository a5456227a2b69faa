import { existsSync } from "node:fs";
import { setTimeout as pause } from "node:timers/promises";
import { stripVTControlCharacters } from "node:util";
import type { GitInfo } from "../../shared/code";
import { reasonOf, systemWords } from "../../shared/failure";
import { Refusal } from "../../shared/refusal";
import { RunFailure, type RunFailureReason, type RunOptions, type RunResult, run } from "../base/run";
import { readNames } from "./names";
import { elsewhere, type GitProgram, parseGitVersion } from "./program";

let program: GitProgram | null = null;

/** Makes this git the one that every call runs; without one, plain `git` from the path. */
export function useGit(git: GitProgram | null): void {
  program = git;
}

export const gitProgram = (): GitProgram | null => program;
const gitBin = (): string => program?.bin ?? "git";

const gitProcessEnv = (): NodeJS.ProcessEnv => ({
  ...elsewhere(process.env),
  ...program?.env,
  GIT_OPTIONAL_LOCKS: "0",
  LANGUAGE: "en",
});

/** Git refused, was stopped or could not start. The first line of the message is the command, the rest what it said. */
export class GitError extends Error {
  override readonly name = "GitError";
  readonly code: number | null;
  readonly stdout: string;
  readonly stderr: string;
  readonly reason: RunFailureReason;

  constructor(args: readonly string[], failure: RunFailure) {
    const said = failure.reason === "code" ? failure.stderr : failure.message;
    // A commit message has lines of its own, which git didn't say.
    super(`Command failed: git ${args.join(" ").replaceAll("\n", " ")}\n${said}`);
    this.code = failure.code;
    this.stdout = failure.stdout;
    this.stderr = failure.stderr;
    this.reason = failure.reason;
  }
}

interface GitOptions extends Pick<RunOptions, "timeoutMs" | "input" | "okCodes" | "outlives"> {
  /** Added to git's environment. */
  env?: Record<string, string>;
  /** Undoes what a command did before it met a lock: at once, since others go on working while this one waits. */
  undo?: (failure: GitError) => Promise<unknown>;
}

const MAX_BYTES = 64 * 1024 * 1024;
/** Agents run git all the time: the pauses between looks at a lock that another one holds. */
const LOCK_WAITS = [50, 100, 200, 400, 800, 1_600];

/** Commands of the app during which the person's hooks run, for minutes maybe. */
const underWay = new Set<{ cwd: string }>();

/** The one way in which the app runs git. */
export const gitRun = (cwd: string, args: readonly string[], options?: GitOptions): Promise<RunResult> =>
  attempt(cwd, args, options, (how) => run(gitBin(), args, how));

/** The same for contents that need not be text. */
export const gitBytes = (cwd: string, args: readonly string[], options?: GitOptions): Promise<RunResult<Buffer>> =>
  attempt(cwd, args, options, (how) => run(gitBin(), args, { ...how, encoding: "buffer" }));

/** The names of files that git prints with `-z`. */
export const gitNames = async (cwd: string, args: readonly string[], options?: GitOptions): Promise<string[]> =>
  pieces(readNames((await gitBytes(cwd, args, options)).stdout));

async function attempt<R>(
  cwd: string,
  args: readonly string[],
  { undo, ...options }: GitOptions = {},
  start: (how: RunOptions) => Promise<R>,
): Promise<R> {
  const waits = [...LOCK_WAITS];
  const hooks = { cwd };
  for (;;) {
    try {
      if (options.outlives) underWay.add(hooks);
      const env = { ...gitProcessEnv(), ...options.env };
      return await start({ ...options, cwd, env, maxBytes: MAX_BYTES }).finally(() => underWay.delete(hooks));
    } catch (error) {
      if (!(error instanceof RunFailure)) throw error;
      if (error.reason === "start" && !existsSync(cwd)) throw new Refusal(`The folder ${cwd} is not there any more.`);
      const lost = lostRepository(error.stderr);
      if (lost) throw new Refusal(`${lost} Put it back, and the branches in it work again.`);
      const lock = lockIn(error.stderr);
      if (!lock) throw new GitError(args, error);
      await undo?.(new GitError(args, error));
      do {
        const wait = waits.shift();
        if (wait === undefined) {
          if ([...underWay].some((hooks) => hooks.cwd === cwd)) {
            throw new Refusal("Git's hooks are still running here: try again when they have ended.");
          }
          throw new Refusal(
            `Another git command holds ${lock}: try again in a moment, or delete that file if no git is running there.`,
          );
        }
        await pause(wait);
      } while (existsSync(lock));
    }
  }
}

/** That the repository of a worktree is gone from where it was, or that the one there doesn't know it. */
function lostRepository(stderr: string): string | undefined {
  const project = /^fatal: not a git repository: (.+)[/\\]\.git[/\\]worktrees[/\\][^/\\]+$/m.exec(stderr)?.[1];
  if (!project) return undefined;
  if (!existsSync(project)) return `The folder ${project} is not there any more.`;
  return `The repository that knows this folder is not in ${project} any more.`;
}

/** The lock file that another git holds, when that is why this one gave up. A merge doesn't name it. */
function lockIn(stderr: string): string | undefined {
  const held = /Unable to create '(.+\.lock)': File exists|could not lock config file (.+): File exists/.exec(stderr);
  // Git reads of all worktrees, also of one that another git is just making.
  if (/failed to read .+commondir: /s.test(stderr)) return "worktrees";
  if (!held) return stderr.includes("error: Unable to write index") ? "index.lock" : undefined;
  return held[1] ?? `${held[2]}.lock`;
}

/** What git prints, without white space around it. */
export const git = async (cwd: string, ...args: string[]): Promise<string> => (await gitRun(cwd, args)).stdout.trim();

/** What git prints, exactly; `writeNames` writes the names of files in it back. */
export const raw = async (cwd: string, ...args: string[]): Promise<string> =>
  readNames((await gitBytes(cwd, args)).stdout);

/** Whether git agrees: any failure is a no. */
export function gitOk(cwd: string, ...args: string[]): Promise<boolean> {
  return gitRun(cwd, args).then(
    () => true,
    () => false,
  );
}

/** The pieces of output written with `-z`. */
export const pieces = (output: string): string[] => output.split("\0").filter(Boolean);

export const lines = (output: string): string[] => output.split("\n").filter(Boolean);

/** Git prints it where neither its settings nor the environment name the person. */
const NO_COMMITTER = /tell me who you are/;
/** Of a branch that it couldn't write it doesn't say why. */
const NO_ROOM = /No space left on device|Out of diskspace|couldn't write '.+\.lock'/;
/** What gpg and ssh-keygen say of a key that they may not use. */
const NO_KEY = /gpg failed to sign|incorrect passphrase supplied|find key in agent/;
/** Git works in nobody else's repository, and ends with the command that allows it. */
const NOT_OWNED = /^\t(git config --global --add safe\.directory .+)$/m;
/** What git says of these is no help, whichever of its lines one reads. */
export const SAID_BETTER = new RegExp(
  [NO_COMMITTER, NO_ROOM, NO_KEY, NOT_OWNED].map(({ source }) => source).join("|"),
  "m",
);

/** The command itself, what git is at, and what it advises after a hook refused a merge: that is taken back by then. */
const SAYS_NOTHING = /^(?:Command failed|Auto-merging |Not committing merge; use 'git commit')/;

/** So many lines of it are passed on: its last ones say most. */
const LINES = 1_000;

/** A reason behind what it is the reason of: several lines stand for themselves. */
export const because = (what: string, why: string): string => `${what}:${why.includes("\n") ? "\n" : " "}${why}`;

/** All that git and its hooks printed when it refused. */
export function gitSaid(error: unknown): string {
  const { stdout = "", stderr = "" } = error instanceof GitError ? error : {};
  if (NO_COMMITTER.test(stderr)) {
    return "Git doesn't know who commits here: set your name and e-mail with git config --global user.name and user.email.";
  }
  if (NO_ROOM.test(stderr)) return systemWords({ code: "ENOSPC" })!;
  if (NO_KEY.test(stderr)) {
    return "Git couldn't sign the commit. If its key has a passphrase, unlock it in a terminal first, then try again.";
  }
  const allow = NOT_OWNED.exec(stderr)?.[1];
  if (allow) return `Somebody else owns this repository, so git doesn't work there. If you trust it, run ${allow}`;
  // The hook of a push speaks on the one, and git on the other.
  const said = [`${stdout}\n${stderr}`, reasonOf(error)].find((text) => text.trim()) ?? "";
  const rows = stripVTControlCharacters(said)
    .split("\n")
    .map((row) => row.trimEnd())
    .filter((row) => row && !SAYS_NOTHING.test(row));
  return rows.slice(-LINES).join("\n").trim() || "git gave no reason.";
}

/** The git in use, for the settings. */
export async function gitInfo(): Promise<GitInfo | null> {
  if (!program) return null;
  const { source, bin } = program;
  const printed = await run(bin, ["--version"], { env: gitProcessEnv(), timeoutMs: 5_000 }).catch(() => null);
  const version = printed && parseGitVersion(printed.stdout);
  return { source, bin, ...(version && { version }) };
}
