// Whether Claude Code is there, someone is signed in, and its first-run questions were answered. One that still has them
// would ask them in the middle of a chat.
import { readFile } from "node:fs/promises";
import { homedir } from "node:os";
import { join, sep } from "node:path";
import type { Detection } from "../../../shared/providers";
import { RunFailure, run } from "../../base/run";
import type { RunProgram } from "../provider";
import { parseJson, recordOf, textOf } from "./json";

const VERSION_MS = 10_000;
const STATUS_MS = 15_000;
const NOT_FOUND = "Not found on your PATH or the usual places. Install it, or set where it is.";
const INSTALL = "curl -fsSL https://claude.ai/install.sh | bash";
const TRUST = "Claude also asks once whether you trust the folder it opens in: choose “Yes, I trust this folder”.";
const SIGNED_OUT =
  "Claude Code is installed but not signed in. Open a terminal below and sign in with your own account; " +
  `its first run also asks a few questions, such as the text style. ${TRUST}`;
const FIRST_RUN =
  "Claude Code is signed in, but its first-run questions (text style, security notes) have not been answered yet. " +
  `Open a terminal below and answer them once; it takes a moment. ${TRUST}`;

interface SignIn {
  loggedIn: boolean;
  apiProvider?: string;
  configDirectory?: string;
}
type Onboarding = "done" | "not-done" | "unknown";

export async function detectClaude(path: string, runProgram: RunProgram = runner(path)): Promise<Detection> {
  let printed: string;
  try {
    printed = await runProgram(["--version"]);
  } catch {
    return {
      state: "not-installed",
      hint: path.includes(sep) ? `No Claude Code answers at ${path}.` : NOT_FOUND,
      install: INSTALL,
    };
  }
  const version = printed.match(/\d+\.\d+\.\d+/)?.[0];
  const status = parseSignIn(await signInOutput(runProgram));
  const folder = status?.loggedIn ? status.configDirectory : undefined;
  const found = { ...(version && { version }), path };
  return { ...signInState(status, folder ? await onboardingIn(folder, homedir()) : "unknown"), ...found };
}

const runner =
  (path: string): RunProgram =>
  async (args) =>
    (await run(path, args, { timeoutMs: VERSION_MS })).stdout;

/** What `auth status` prints, also when it fails, as it does for one who is signed out; nothing when it takes too long. */
export async function signInOutput(runProgram: RunProgram): Promise<string> {
  let timer: NodeJS.Timeout | undefined;
  const tooLong = new Promise<string>((done) => {
    timer = setTimeout(done, STATUS_MS, "");
  });
  const output = runProgram(["auth", "status"]).catch((error) => (error instanceof RunFailure ? error.stdout : ""));
  return Promise.race([output, tooLong]).finally(() => clearTimeout(timer));
}

/** Null for an older program, which doesn't know the question. */
export function parseSignIn(output: string): SignIn | null {
  const { loggedIn, apiProvider, configDirectory } = recordOf(parseJson(output));
  if (typeof loggedIn !== "boolean") return null;
  const texts = Object.entries({ apiProvider, configDirectory }).filter(([, value]) => textOf(value) !== undefined);
  return { loggedIn, ...Object.fromEntries(texts) };
}

/** What can't be told holds nobody back. */
export function signInState(status: SignIn | null, onboarding: Onboarding): Pick<Detection, "state" | "hint"> {
  if (!status) return { state: "ready" };
  // Another provider, such as a cloud platform, has no login to ask for.
  const elsewhere = status.apiProvider !== undefined && status.apiProvider !== "firstParty";
  if (!status.loggedIn) return elsewhere ? { state: "ready" } : { state: "needs-sign-in", hint: SIGNED_OUT };
  return onboarding === "not-done" ? { state: "needs-sign-in", hint: FIRST_RUN } : { state: "ready" };
}

async function onboardingIn(folder: string, home: string): Promise<Onboarding> {
  const files = configJsonPaths(folder, home).map((file) => readFile(file, "utf8").catch(() => null));
  const answers = (await Promise.all(files)).map(onboardingOf);
  return answers.find((answer) => answer === "done") ?? answers.find((answer) => answer === "not-done") ?? "unknown";
}

function onboardingOf(text: string | null): Onboarding {
  const config = parseJson(text ?? "");
  if (typeof config !== "object" || config === null) return "unknown";
  return recordOf(config).hasCompletedOnboarding === true ? "done" : "not-done";
}

/** The program's own folder may have its record beside it. */
export function configJsonPaths(folder: string, home: string): string[] {
  const inside = join(folder, ".claude.json");
  return folder === join(home, ".claude") ? [inside, join(home, ".claude.json")] : [inside];
}
