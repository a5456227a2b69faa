import { posix, win32 } from "node:path";
import { isFile } from "../base/files";
import { run } from "../base/run";

/** The git that the app runs. */
export interface GitProgram {
  bin: string;
  /** The computer's own, or the one shipped with the app. */
  source: "system" | "bundled";
  /** Added to the environment of every run. */
  env: Record<string, string>;
  /** Put first on an agent terminal's path when the git is the shipped one. */
  pathDirs: string[];
}

type Platform = NodeJS.Platform;
type Environment = Record<string, string | undefined>;
type Exists = (path: string) => boolean;

/** Where a Mac usually has a git besides the path. */
const MAC_PLACES = ["/opt/homebrew/bin/git", "/usr/local/bin/git"];
const MAC_STUB = "/usr/bin/git";
/** The sub-folder of the Windows git that holds its programs. */
const WIN_SUB = "mingw64";

const pathsOf = (platform: Platform) => (platform === "win32" ? win32 : posix);

/** A working git that the computer has, or null. */
function systemGit(options: {
  platform: Platform;
  path: string;
  exists: Exists;
  xcodeSelectOk: () => boolean;
}): string | null {
  const { platform, exists } = options;
  const { delimiter, join } = pathsOf(platform);
  const names = platform === "win32" ? ["git.exe", "git.cmd"] : ["git"];
  const folders = options.path.split(delimiter).filter(Boolean);
  const candidates = folders.flatMap((folder) => names.map((name) => join(folder, name)));
  if (platform === "darwin") candidates.push(...MAC_PLACES);
  // Without Apple's command-line tools that program only opens their installer, so it isn't run to find out.
  const works = (bin: string) => platform !== "darwin" || bin !== MAC_STUB || options.xcodeSelectOk();
  return candidates.find((bin) => exists(bin) && works(bin)) ?? null;
}

/** What a git built to be moved needs in its environment; what `set` already holds stays in force. */
function bundledEnv(gitDir: string, platform: Platform, set: Environment, exists: Exists): Record<string, string> {
  const { join } = pathsOf(platform);
  if (platform === "win32") {
    return { GIT_EXEC_PATH: set.GIT_EXEC_PATH || join(gitDir, WIN_SUB, "libexec", "git-core") };
  }
  const env: Record<string, string> = {
    GIT_EXEC_PATH: set.GIT_EXEC_PATH || join(gitDir, "libexec", "git-core"),
    GIT_TEMPLATE_DIR: join(gitDir, "share", "git-core", "templates"),
  };
  if (!set.GIT_CONFIG_SYSTEM) env.GIT_CONFIG_SYSTEM = join(gitDir, "etc", "gitconfig");
  if (platform === "linux") {
    env.PREFIX = gitDir;
    const certificates = join(gitDir, "ssl", "cacert.pem");
    if (!set.GIT_SSL_CAINFO && exists(certificates)) env.GIT_SSL_CAINFO = certificates;
  }
  return env;
}

export function resolveGit(options: {
  gitDir: string;
  platform: Platform;
  path: string;
  exists: Exists;
  xcodeSelectOk: () => boolean;
  prefer: "system" | "bundled";
  env: Environment;
}): GitProgram | null {
  const { gitDir, platform, exists, env } = options;
  const { dirname, join } = pathsOf(platform);
  const windows = platform === "win32";

  const shipped = (): GitProgram | null => {
    const bin = windows ? join(gitDir, "cmd", "git.exe") : join(gitDir, "bin", "git");
    if (!exists(bin)) return null;
    const pathDirs = [dirname(bin)];
    if (windows) pathDirs.push(join(gitDir, WIN_SUB, "bin"), join(gitDir, WIN_SUB, "usr", "bin"));
    return { bin, source: "bundled", env: bundledEnv(gitDir, platform, env, exists), pathDirs };
  };
  const own = (): GitProgram | null => {
    const bin = systemGit(options);
    return bin ? { bin, source: "system", env: {}, pathDirs: [dirname(bin)] } : null;
  };
  return options.prefer === "bundled" ? (shipped() ?? own()) : (own() ?? shipped());
}

/**
 * The git to run, chosen once at start. A packaged app has the shipped git in `git` under its folder,
 * a development build in `build/git/<platform>-<processor>`.
 */
export async function chooseGit(appDir: string, packaged = false): Promise<GitProgram | null> {
  const { platform, arch, env } = process;
  const { join } = pathsOf(platform);
  const hasTools =
    platform === "darwin" &&
    (await run("/usr/bin/xcode-select", ["-p"], { timeoutMs: 3_000 }).then(
      () => true,
      () => false,
    ));
  return resolveGit({
    gitDir: packaged ? join(appDir, "git") : join(appDir, "build", "git", `${platform}-${arch}`),
    platform,
    path: env.PATH ?? "",
    exists: isFile,
    xcodeSelectOk: () => hasTools,
    prefer: env.QM_GIT === "bundled" ? "bundled" : "system",
    env,
  });
}

/** The three numbers in what git prints for `--version`. */
export function parseGitVersion(text: string): string | undefined {
  return /git version (\d+\.\d+\.\d+)/.exec(text)?.[1];
}

/**
 * What the app got from the hook, the editor or the terminal that it was started from. It ties git to one repository, has it
 * read paths in another way, and gpg ask for a passphrase on that terminal, where nobody looks. A Mac's shells keep their
 * history by the terminal's name, and other programs speak its language.
 */
const OF_THE_START = [
  ...["GIT_DIR", "GIT_WORK_TREE", "GIT_INDEX_FILE", "GIT_PREFIX", "GIT_COMMON_DIR", "GIT_OBJECT_DIRECTORY"],
  ...["GIT_ALTERNATE_OBJECT_DIRECTORIES", "GIT_QUARANTINE_PATH", "GIT_SHALLOW_FILE", "GIT_GRAFT_FILE", "GPG_TTY"],
  ...["GIT_LITERAL_PATHSPECS", "GIT_GLOB_PATHSPECS", "GIT_NOGLOB_PATHSPECS", "GIT_ICASE_PATHSPECS"],
  ...["TERM_PROGRAM", "TERM_PROGRAM_VERSION", "TERM_SESSION_ID", "LC_TERMINAL", "LC_TERMINAL_VERSION"],
  ...["__CFBundleIdentifier", "TERMINAL_EMULATOR", "VTE_VERSION", "WINDOWID", "TMUX", "TMUX_PANE", "STY"],
];
const OF_A_TERMINAL = /^(ITERM|KITTY|WEZTERM|ALACRITTY|GHOSTTY|KONSOLE|GNOME_TERMINAL|WT)_/;

/** The same environment for work in any other place. */
export const elsewhere = (env: Environment): Environment =>
  Object.fromEntries(Object.entries(env).filter(([name]) => !OF_THE_START.includes(name) && !OF_A_TERMINAL.test(name)));

/** An agent terminal's environment, in which `git` is the shipped one when the app runs that. */
export function withGitOnPath<E extends Environment>(env: E, git: GitProgram | null, delimiter: string): E {
  if (git?.source !== "bundled") return env;
  return { ...env, ...git.env, PATH: [...git.pathDirs, ...(env.PATH ? [env.PATH] : [])].join(delimiter) };
}
