// Who commits and acts on GitHub for a project. Tokens are asked of `gh` when needed and live only in memory.
import { isRecord, recordIn } from "../../shared/clean";
import { cleanIdentity, profileFor } from "../../shared/identity";
import type { GhLogin, IdentityProfile } from "../../shared/projects";
import { readClean, writeJson } from "../base/files";
import { shared } from "../base/once";
import { run } from "../base/run";

const ASK_MS = 10_000;
/** A program that is about to start waits no longer for its token. */
const LAUNCH_ASK_MS = 3_000;

/** Runs `gh` and gives what it printed; fails when it fails. */
type RunGh = (args: string[], timeoutMs?: number) => Promise<string>;

const runGh: RunGh = async (args, timeoutMs = ASK_MS) => (await run("gh", args, { timeoutMs })).stdout;

/** The logins in the output of `gh auth status --json hosts`; none in anything else, as an older `gh` prints. */
export function parseGhLogins(text: string): GhLogin[] {
  const answer = recordIn(text);
  const hosts = isRecord(answer.hosts) ? answer.hosts["github.com"] : undefined;
  return (Array.isArray(hosts) ? hosts : []).flatMap((row) =>
    isRecord(row) && row.state === "success" && typeof row.login === "string"
      ? [{ login: row.login, active: row.active === true }]
      : [],
  );
}

const tokenArgs = (login: string) => ["auth", "token", "--user", login];

function createGhTokens(ask: (login: string, timeoutMs?: number) => Promise<string | undefined>) {
  const tokens = new Map<string, string>();
  const asking = shared<string | undefined>(0);
  return {
    async refresh(logins: readonly string[]) {
      for (const login of new Set(logins)) {
        const token = await ask(login);
        if (token) tokens.set(login, token);
        else tokens.delete(login);
      }
    },
    async get(login: string) {
      const token = tokens.get(login) ?? (await asking.get(login, () => ask(login, LAUNCH_ASK_MS)));
      if (token) tokens.set(login, token);
      return token;
    },
  };
}

/** What a program started for a profile finds in its environment. Who commits is set even while the login is out. */
function identityEnv(profile: IdentityProfile | undefined, token: string | undefined): Record<string, string> {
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

export type IdentityStore = ReturnType<typeof createIdentity>;

export function createIdentity(file: string, gh = runGh) {
  let identity = readClean(file, cleanIdentity);
  const tokens = createGhTokens((login, timeoutMs) =>
    gh(tokenArgs(login), timeoutMs).then(
      (token) => token.trim() || undefined,
      () => undefined,
    ),
  );
  const refreshTokens = () => tokens.refresh(identity.profiles.map(({ login }) => login));
  return {
    get: () => identity,
    /** Saves a whole record and asks for the tokens of its logins. */
    async save(next: unknown) {
      const clean = cleanIdentity(next);
      writeJson(file, clean);
      identity = clean;
      await refreshTokens();
    },
    /** The environment of a program that works in that folder. */
    async envFor(folder: string) {
      const profile = profileFor(identity, folder);
      return identityEnv(profile, profile && (await tokens.get(profile.login)));
    },
    refreshTokens,
    /** The logins that `gh` holds. */
    logins: () => gh(["auth", "status", "--json", "hosts"]).then(parseGhLogins, () => []),
  };
}
