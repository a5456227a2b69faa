// Skills that are published in repositories. The skills installer, an outside program that `npx` fetches, puts them where
// several agent programs look for skills.
import { existsSync, readdirSync } from "node:fs";
import { delimiter, join } from "node:path";
import { isRecord, parseJson } from "../../../shared/clean";
import type { OfferedSkill } from "../../../shared/library/skills";
import { Refusal } from "../../../shared/refusal";
import { RunFailure, type RunResult, run } from "../../base/run";

/** Later versions don't start on every Node that people have. */
const INSTALLER = "skills@1.7.0";
const REPOSITORY = /^(?:https:\/\/github\.com\/)?[a-z\d][a-z\d-]{0,38}\/[a-z\d][\w.-]*\/?$/i;
const SKILL_NAME = /^[a-z\d][\w.-]{0,99}$/i;

/** What an install put in its place. */
export interface InstalledSkill {
  name: string;
  path: string;
}

/** Runs the installer, which prints what it does line by line. A bad exit code is an answer, too. */
export type RunInstaller = (args: readonly string[], onLine?: (line: string) => void) => Promise<RunResult>;

interface NpxDeps {
  /** The person's home folder. */
  home: string;
  env(): NodeJS.ProcessEnv;
  /** The app ends: so does what still runs. */
  signal: AbortSignal;
  /** Where this system's programs are, besides the PATH. */
  places?: string[];
  silentMs?: number;
}

const PLACES = ["/opt/homebrew/bin", "/usr/local/bin"];
/** The installer speaks as soon as it runs. Until then npm fetches it, and waits for good where nothing answers. */
const SILENT_MS = 30_000;
const OFFLINE = "The internet can't be reached, and skills come from there. Try again when you are online.";

export function npxRunner(deps: NpxDeps): RunInstaller {
  const { home, env, signal, places = PLACES, silentMs = SILENT_MS } = deps;
  return async (args, onLine) => {
    const own = env();
    const folders = [...(own.PATH ?? "").split(delimiter), ...places, ...nodeFolders(home)].filter(Boolean);
    const npx = folders.map((folder) => join(folder, "npx")).find((file) => existsSync(file));
    if (!npx) {
      throw new Refusal("npx was not found. Install Node.js, or run `npx skills add <repository> -g` in a terminal.");
    }
    const silence = new AbortController();
    const timer = setTimeout(() => silence.abort(), silentMs);
    return run(npx, ["-y", INSTALLER, ...args], {
      // A project's own settings for npm are not for this.
      cwd: home,
      // Without a network it would try for minutes.
      env: { ...own, HOME: home, PATH: folders.join(delimiter), NO_COLOR: "1", npm_config_fetch_retries: "0" },
      signal: AbortSignal.any([signal, silence.signal]),
      onLine: (line) => {
        const said = saidLines(line);
        if (said.length > 0) clearTimeout(timer);
        if (onLine) said.forEach(onLine);
      },
    })
      .catch((failure) => {
        if (silence.signal.aborted) throw new Refusal(OFFLINE);
        if (!(failure instanceof RunFailure) || failure.reason === "start") throw failure;
        return { code: failure.code ?? 1, stdout: failure.stdout, stderr: failure.stderr };
      })
      .finally(() => clearTimeout(timer));
  };
}

/** Where Node's own installers put `npx`. */
function nodeFolders(home: string): string[] {
  const versions = join(home, ".nvm", "versions", "node");
  let known: string[] = [];
  try {
    known = readdirSync(versions).sort().reverse();
  } catch {
    // That one isn't in use here.
  }
  return [
    join(home, ".volta", "bin"),
    join(home, ".local", "share", "fnm", "aliases", "default", "bin"),
    ...known.map((version) => join(versions, version, "bin")),
  ];
}

/** The skills that a repository offers. */
export async function listSkills(repository: string, runInstaller: RunInstaller): Promise<OfferedSkill[]> {
  checkRepository(repository);
  return offeredIn(succeeded(await runInstaller(["add", repository, "-l"])).stdout);
}

/** Installs the named skills for all programs that read the installer's folder. */
export async function installSkills(
  repository: string,
  names: readonly string[],
  runInstaller: RunInstaller,
  onLine: (line: string) => void,
): Promise<InstalledSkill[]> {
  checkRepository(repository);
  if (names.length === 0 || !names.every((name) => SKILL_NAME.test(name))) {
    throw new Refusal("A skill name is a plain name: letters, digits, dots, dashes.");
  }
  // Without "universal" it writes into the folders of dozens of programs.
  const options = ["-g", "-y", "--json", "-a", "universal"];
  return installedIn(succeeded(await runInstaller(["add", repository, ...options, "-s", ...names], onLine)).stdout);
}

/** What the installer could take for an option or a path never gets to it. */
function checkRepository(repository: string): void {
  if (REPOSITORY.test(repository)) return;
  throw new Refusal("Give a GitHub repository such as owner/repo, or its github.com link.");
}

/** In the words of npm and of git. */
const SAYS_OFFLINE =
  /\b(?:EAI_AGAIN|ENOTFOUND|ECONNREFUSED|ETIMEDOUT|ENETUNREACH|EHOSTUNREACH)\b|Could(?: not|n't) (?:resolve host|connect to server)|Network is unreachable/;

function succeeded(result: RunResult): RunResult {
  if (result.code === 0) return result;
  if (SAYS_OFFLINE.test(result.stdout + result.stderr)) throw new Refusal(OFFLINE);
  throw new Refusal(failureWords(result) || "The skills CLI failed.");
}

const plain = (output: string) => output.replace(/\x1b\[[\d;?]*[a-z]/gi, "").replaceAll("\r", "\n");
const withoutMark = (line: string) => line.replace(/^[│◇●└┌├■]\s*/, "");
/** Frames of lines, turning wheels, and what the package runner says of itself. */
const isQuiet = (line: string) => !withoutMark(line).trim() || /^(?:[◒◐◓◑]|npm (?:notice|warn))/i.test(line);
const saidLines = (output: string) =>
  plain(output)
    .split("\n")
    .filter((line) => !isQuiet(line));

/** Git says this before it says what went wrong. */
const isBeginning = (line: string) => /Cloning into '.*'\.{3}$/.test(line);

/** The line that it marks as an error and the next one, else the last it said. */
function failureWords({ stdout, stderr }: RunResult): string {
  const errors = saidLines(stderr);
  const all = [...saidLines(stdout), ...errors].filter((line) => !isBeginning(line));
  const at = all.findIndex((line) => line.startsWith("■"));
  const words = at >= 0 ? all.slice(at, at + 2) : (errors.length ? errors : all).slice(-3);
  return words.map((line) => withoutMark(line).trim()).join(": ");
}

function offeredIn(output: string): OfferedSkill[] {
  const lines = plain(output).split("\n");
  const begin = lines.findIndex((line) => line.includes("Available Skills"));
  const skills: OfferedSkill[] = [];
  if (begin < 0) return skills;
  for (const line of lines.slice(begin + 1)) {
    if (line.startsWith("└")) break;
    const [, indent, words = ""] = /^│( {4}| {6})(\S.*)$/.exec(line) ?? [];
    const last = skills.at(-1);
    if (indent?.length === 4) skills.push({ name: words.trim(), description: "" });
    else if (indent && last) last.description = words.trim();
  }
  return skills;
}

function installedIn(output: string): InstalledSkill[] {
  const text = plain(output);
  const answer = parseJson(text.slice(Math.max(0, text.lastIndexOf("\n[") + 1)));
  if (!Array.isArray(answer)) throw new Refusal("The skills CLI finished but did not say what it installed.");
  return answer.flatMap((entry) => {
    const { name, path, status } = isRecord(entry) ? entry : {};
    if (typeof name !== "string" || typeof path !== "string" || !name || !path || status === "failed") return [];
    return [{ name, path }];
  });
}
