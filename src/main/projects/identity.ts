// Who commits and acts on GitHub for a project. Tokens are asked of `gh` when needed and live only in memory.
import { spawnSync } from "node:child_process";
import { isRecord } from "../../shared/clean";
import { cleanIdentity, profileFor } from "../../shared/identity";
import type { GhLogin, Identity, IdentityProfile } from "../../shared/projects";
import { readJson, writeJson } from "../base/files";
import { run } from "../base/run";

const ASK_MS = 10_000;
const ASK_NOW_MS = 3_000;

/** Runs `gh` and gives what it printed; fails when it fails. */
export type RunGh = (args: string[]) => Promise<string>;

const runGh: RunGh = async (args) => (await run("gh", args, { timeoutMs: ASK_MS })).stdout;

/** For a launch that can't wait; empty when there is no answer. */
function runGhNow(args: string[]): string {
  const stdio: ["ignore", "pipe", "ignore"] = ["ignore", "pipe", "ignore"];
  const { status, stdout } = spawnSync("gh", args, {
    timeout: ASK_NOW_MS,
    killSignal: "SIGKILL",
    encoding: "utf8",
    stdio,
  });
  return status === 0 ? stdout : "";
}

/** The logins in the output of `gh auth status --json hosts`; none in anything else, as an older `gh` prints. */
export function parseGhLogins(text: string): GhLogin[] {
  let answer: unknown;
  try {
    answer = JSON.parse(text);
  } catch {
    return [];
  }
  const hosts = isRecord(answer) && isRecord(answer.hosts) ? answer.hosts["github.com"] : undefined;
  return (Array.isArray(hosts) ? hosts : []).flatMap((row) =>
    isRecord(row) && row.state === "success" && typeof row.login === "string"
      ? [{ login: row.login, active: row.active === true }]
      : [],
  );
}

const tokenArgs = (login: string) => ["auth", "token", "--user", login];

export interface GhTokens {
  refresh(logins: readonly string[]): Promise<void>;
  get(login: string): string | undefined;
}

export function createGhTokens(
  ask: (login: string) => Promise<string | undefined>,
  askNow: (login: string) => string | undefined,
): GhTokens {
  const tokens = new Map<string, string>();
  return {
    async refresh(logins) {
      for (const login of new Set(logins)) {
        const token = await ask(login);
        if (token) tokens.set(login, token);
        else tokens.delete(login);
      }
    },
    get(login) {
      const token = tokens.get(login) ?? askNow(login);
      if (token) tokens.set(login, token);
      return token || undefined;
    },
  };
}

/** What a program started for a profile finds in its environment. Who commits is set even while the login is out. */
export function identityEnv(profile: IdentityProfile | undefined, token: string | undefined): Record<string, string> {
  if (!profile) return {};
  const { gitName, gitEmail } = profile;
  return {
    // Git refuses every commit by an empty name.
    ...(gitName && { GIT_AUTHOR_NAME: gitName, GIT_COMMITTER_NAME: gitName }),
    GIT_AUTHOR_EMAIL: gitEmail,
    GIT_COMMITTER_EMAIL: gitEmail,
    ...(token && { GH_TOKEN: token, GITHUB_TOKEN: token }),
  };
}

export interface IdentityStore {
  get(): Identity;
  /** Saves a whole record and asks for the tokens of its logins. */
  save(next: unknown): Promise<void>;
  /** The environment of a program that works in that folder. */
  envFor(folder: string): Record<string, string>;
  refreshTokens(): Promise<void>;
  /** The logins that `gh` holds. */
  logins(): Promise<GhLogin[]>;
}

export function createIdentity(file: string, gh = runGh, ghNow = runGhNow): IdentityStore {
  let identity = cleanIdentity(readJson(file));
  const tokens = createGhTokens(
    (login) =>
      gh(tokenArgs(login))
        .then((token) => token.trim() || undefined)
        .catch(() => undefined),
    (login) => ghNow(tokenArgs(login)).trim() || undefined,
  );
  const refreshTokens = () => tokens.refresh(identity.profiles.map(({ login }) => login));
  return {
    get: () => identity,
    async save(next) {
      identity = cleanIdentity(next);
      writeJson(file, identity);
      await refreshTokens();
    },
    envFor(folder) {
      const profile = profileFor(identity, folder);
      return identityEnv(profile, profile && tokens.get(profile.login));
    },
    refreshTokens,
    logins: () => gh(["auth", "status", "--json", "hosts"]).then(parseGhLogins, () => []),
  };
}
