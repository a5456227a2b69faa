/*
 * Checks how a git is chosen and how it is run, by way of what the person would read in the end.
 * The first group mostly hands `resolveGit` an invented set of existing paths, so its cases don't
 * depend on the machine. The second makes real repositories in temporary folders, breaks them, and
 * compares the refusal or sentence that comes back. The git in use is state of the module, so a
 * test that sets it has to put `null` back.
 */
import { chmodSync, existsSync, mkdirSync, renameSync, rmSync, utimesSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterAll, describe, expect, it, vi } from "vitest";
import { Refusal } from "../../shared/refusal";
import { gitIn, newRepo, removeTempFolders, repoAt, tempFolder } from "./fixture";
import { GitError, git, gitInfo, gitSaid, useGit } from "./git";
import { dropOldLocks } from "./oldLocks";
import { elsewhere, parseGitVersion, resolveGit, withGitOnPath } from "./program";
import { plainWords } from "./sentences";

// One test waits through all the pauses for a lock, 50 + 100 + 200 + 400 + 800 + 1600 = 3150 ms,
// on top of the many starts of git.
vi.setConfig({ testTimeout: 90_000, hookTimeout: 90_000 });
afterAll(removeTempFolders);

describe("choosing a git", () => {
  // Only the paths in `files` exist; `more` is spread last, so a case can replace any default.
  const choose = (files: string[], more: Partial<Parameters<typeof resolveGit>[0]> = {}) =>
    resolveGit({
      gitDir: "/app/git",
      platform: "darwin",
      path: "/x::/usr/bin",
      exists: (path) => files.includes(path),
      xcodeSelectOk: () => false,
      prefer: "system",
      env: {},
      ...more,
    });
  const shipped = "/app/git/bin/git";

  it.each([
    ["a stub of a Mac without its tools is skipped", ["/usr/bin/git", shipped], {}, shipped],
    ["with the tools it counts", ["/usr/bin/git", shipped], { xcodeSelectOk: () => true }, "/usr/bin/git"],
    ["a Mac's usual places follow the path", ["/opt/homebrew/bin/git"], {}, "/opt/homebrew/bin/git"],
    ["the shipped one first when asked", ["/x/git", shipped], { prefer: "bundled" as const }, shipped],
    ["asked for but not there", ["/x/git"], { prefer: "bundled" as const }, "/x/git"],
    ["none at all", [], {}, undefined],
    ["Windows", ["C:\\b\\git.cmd"], { platform: "win32" as const, path: "C:\\a;C:\\b" }, "C:\\b\\git.cmd"],
  ])("%s", (_, files, more, bin) => {
    expect(choose(files, more)?.bin).toBe(bin);
  });

  it("gives the shipped git its environment, and puts it first on the agents' path", () => {
    // The folder of templates set here must give way to the shipped one. `toEqual` allows no
    // further keys, so a `GIT_CONFIG_SYSTEM` in the result would fail too.
    const env = { GIT_CONFIG_SYSTEM: "/mine", GIT_TEMPLATE_DIR: "/mine", PATH: "/bin" };
    const git = choose([shipped, "/app/git/ssl/cacert.pem"], { platform: "linux", env })!;
    expect(git.env).toEqual({
      GIT_EXEC_PATH: "/app/git/libexec/git-core",
      GIT_TEMPLATE_DIR: "/app/git/share/git-core/templates",
      PREFIX: "/app/git",
      GIT_SSL_CAINFO: "/app/git/ssl/cacert.pem",
    });
    expect(withGitOnPath(env, git, ":")).toMatchObject({ PATH: "/app/git/bin:/bin", PREFIX: "/app/git" });
    // `toBe` asks for the very same object: a system git adds nothing to the environment.
    expect(withGitOnPath(env, { ...git, source: "system" }, ":")).toBe(env);
  });

  it("leaves out what belongs to the place that the app was started from", () => {
    const kept = { PATH: "/bin", LANG: "C", COLORTERM: "truecolor", GIT_SSH: "mine" };
    const terminal = { TERM_PROGRAM: "Apple_Terminal", TERM_SESSION_ID: "1", ITERM_SESSION_ID: "2", TMUX: "3" };
    expect(elsewhere({ ...kept, ...terminal, GIT_DIR: "/hook" })).toEqual(kept);
  });

  it("tells the version of the git in use", async () => {
    expect(parseGitVersion("git version 2.39.5 (Apple Git-154)")).toBe("2.39.5");
    expect(await gitInfo()).toBeNull();
    // What this program prints holds no version of git, so `gitInfo` leaves that key out.
    useGit({ bin: "/bin/true", source: "system", env: {}, pathDirs: [] });
    expect(await gitInfo()).toEqual({ source: "system", bin: "/bin/true" });
    // Without this, the tests below would run `/bin/true` in place of git.
    useGit(null);
  });
});

describe("running git", () => {
  it("turns failures into sentences", async () => {
    const repo = newRepo();
    const error = await git(repo.dir, "rev-parse", "nowhere", "--").catch((e) => e);
    expect(error).toBeInstanceOf(GitError);
    expect(error.message.split("\n")[0]).toBe("Command failed: git rev-parse nowhere --");
    expect(plainWords(error)).toBe("git said: bad revision 'nowhere'");
    expect(gitSaid(error)).toBe("fatal: bad revision 'nowhere'");
    // The only row starts with "Command failed", which `gitSaid` filters out, so its fallback is
    // left.
    expect(gitSaid(new Error("Command failed: git x\n"))).toBe("git gave no reason.");
    const stderr = "fatal: cannot update ref 'refs/heads/a': couldn't write '/r/.git/refs/heads/a.lock'";
    // This changes `error` itself; its message stays, but the sentence is now chosen by the new
    // `stderr`.
    const noRoom = Object.assign(error, { stderr });
    expect(plainWords(noRoom)).toBe("The disk is full. Make some room on it, then try again.");
    await expect(git("/no/such/folder", "status")).rejects.toThrow("The folder /no/such/folder is not there any more.");
    repo.commit("first", { a: "1" });
    const worktree = join(tempFolder(), "ann");
    repo.git("worktree", "add", "-q", worktree);
    // What a submodule there has lost is another matter.
    gitIn(
      worktree,
      "update-index",
      "--add",
      "--cacheinfo",
      `160000,${gitIn(worktree, "rev-parse", "HEAD").trim()},lib`,
    );
    mkdirSync(join(worktree, "lib"));
    const own = gitIn(worktree, "rev-parse", "--absolute-git-dir").trim();
    // Git's complaint names a path that goes on after `worktrees/ann`. `lostRepository` matches
    // only where the path ends with the worktree's name, so this stays a `GitError`.
    writeFileSync(join(worktree, "lib/.git"), `gitdir: ${own}/modules/lib\n`);
    await expect(git(worktree, "status")).rejects.toThrow(GitError);
    renameSync(repo.dir, `${repo.dir} moved`);
    await expect(git(worktree, "status")).rejects.toThrow(`The folder ${repo.dir} is not there any more. Put it back`);
    // The folder exists again, but its new repository has no entry for the worktree, which leads
    // to the other sentence.
    gitIn(tempFolder(), "init", "-q", repo.dir);
    const isOther = `The repository that knows this folder is not in ${repo.dir} any more. Put it back`;
    await expect(git(worktree, "status")).rejects.toThrow(isOther);
  });

  it("passes on all that the hook of a push says", async () => {
    const repo = newRepo();
    repo.commit("first", { a: "1" });
    repo.git("init", "-q", "--bare", "../origin.git");
    // One line goes to each stream: `gitSaid` puts stdout first and trims rows only at their end,
    // which keeps the indent of the second.
    repo.write(".git/hooks/pre-push", "#!/bin/sh\necho 'shop: 2 tests failed'; echo '  total.test.ts' >&2; exit 1\n");
    chmodSync(join(repo.dir, ".git/hooks/pre-push"), 0o755);
    const error = await git(repo.dir, "push", "../origin.git", "main").catch((error) => error);
    expect(plainWords(error).split("\n")).toEqual([
      "shop: 2 tests failed",
      "  total.test.ts",
      expect.stringMatching(/^error: failed to push some refs/),
    ]);
  });

  it("waits for a lock, then says who holds it", async () => {
    const repo = newRepo();
    const lock = join(repo.dir, ".git/index.lock");
    repo.write("a", "1");
    repo.write(".git/index.lock", "");
    // After the first failure the looks at the lock come at about 50, 150 and 350 ms, so the third
    // finds it gone and the command is run again.
    setTimeout(() => rmSync(lock), 300);
    await git(repo.dir, "add", "a");
    expect(repo.git("ls-files")).toBe("a\n");
    repo.write(".git/index.lock", "");
    repo.write("b", "1");
    // Nobody removes this lock, so the pauses run out. No command with hooks is under way here, so
    // the refusal names the file.
    const refusal = await git(repo.dir, "add", "b").catch((error) => error);
    expect(refusal).toBeInstanceOf(Refusal);
    expect(refusal.message).toContain(`Another git command holds ${lock}`);
  });

  it("waits for no lock from before the computer was started", async () => {
    const repo = newRepo();
    repo.commit("first", { a: "1" });
    const worktree = repoAt(join(tempFolder(), "ann"));
    repo.git("worktree", "add", "-q", "-b", "ann", worktree.dir);
    const names = ["worktrees/ann/index.lock", "refs/heads/ann.lock", "packed-refs.lock"];
    for (const lock of names.map((name) => join(repo.dir, ".git", name))) {
      writeFileSync(lock, "");
      // One second after the start of 1970, which is before any start of the computer.
      utimesSync(lock, 1, 1);
    }
    // This lock is new, so a running git may hold it and it has to stay. The commit below isn't
    // held up, since a worktree has an index of its own.
    repo.write(".git/index.lock", "");
    // The repository may lie among a person's files.
    const own = join(repo.dir, ".git/yarn.lock");
    writeFileSync(own, "");
    // As old as the locks that go, so age alone must not decide.
    utimesSync(own, 1, 1);
    await dropOldLocks(worktree.dir);
    // The fixture runs git directly, without the waiting in `attempt`: a leftover lock on the
    // index or the branch fails the test at once.
    worktree.commit("second", { a: "2" });
    expect([join(repo.dir, ".git/index.lock"), own].map(existsSync)).toEqual([true, true]);
  });

  it.each([
    ["GIT_DIR", "/elsewhere"],
    ["GIT_OBJECT_DIRECTORY", "/elsewhere"],
    ["GIT_LITERAL_PATHSPECS", "1"],
  ])("works on the folder it is given, whatever the app was started from: %s", async (name, value) => {
    const repo = newRepo();
    repo.commit("first", { a: "1" });
    // `gitProcessEnv` reads `process.env` at each call, so the stub counts from here on.
    vi.stubEnv(name, value);
    expect(await git(repo.dir, "ls-tree", "--name-only", "HEAD")).toBe("a");
    // Taken literally, `:(exclude)b` would be the name of a file that isn't there, and the output
    // would be empty.
    expect(await git(repo.dir, "ls-files", "--", ":(exclude)b")).toBe("a");
    vi.unstubAllEnvs();
  });
});
