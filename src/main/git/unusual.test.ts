/*
 * Runs the git functions of the app in settings that are rare but valid: other hash formats,
 * sparse checkouts, filters, names that are no text, failing hooks, partial clones and a git that
 * refuses. The first group takes an agent's work the whole way, from a new worktree through diff,
 * staging, commit and history to the merge. The others set up one oddity each and check one or two
 * functions. Several tests replace git, the environment or a function of `process`, which the
 * shared clean-up sets back.
 */
import { chmodSync, mkdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterEach, describe, expect, it, vi } from "vitest";
import { branchDiff, changes } from "./changes";
import { commitAll } from "./commit";
import { discardFile } from "./discard";
import { gitBehind, newRepo, oddSettings, removeTempFolders, repoAt, type TestRepo, tempFolder } from "./fixture";
import { useGit } from "./git";
import { commitDetail, history } from "./history";
import { mergeInto } from "./merge";
import { writeNames } from "./names";
import { readWorktreeFile, writeWorktreeFile } from "./paths";
import { plainWords } from "./sentences";
import { branchFileDiff, commitDiff } from "./sides";
import { stage } from "./stage";
import { worktreeFor } from "./worktrees";

vi.setConfig({ testTimeout: 90_000 });
// Tests here swap the git in use, environment variables and `process.geteuid`. Left in place, they
// would change the outcome of the tests that follow.
afterEach(() => {
  useGit(null);
  vi.unstubAllEnvs();
  vi.restoreAllMocks();
  removeTempFolders();
});

/**
 * The name gives the branch `qm/fox`, which the merge below relies on.
 */
const hire = (repo: TestRepo) => worktreeFor({ repoPath: repo.dir, name: "fox", rootDir: tempFolder() });

/** A repository of git's own making, with the same two files as the others. */
function made(...options: string[]): TestRepo {
  const repo = repoAt(tempFolder());
  // The format of commit ids is fixed when a repository is made, so the options have to go to
  // `init` itself.
  repo.git("init", "-q", "-b", "main", ...options);
  for (const [name, value] of Object.entries({ "user.name": "Ada", "user.email": "ada@example.org" }))
    repo.git("config", name, value);
  repo.write("near/a", "1\n");
  repo.write("near/old", "1\n");
  repo.write("far/b", "1\n");
  repo.git("add", "-A");
  repo.git("commit", "-q", "-m", "base");
  return repo;
}

describe("an agent's work is seen, committed and merged in full", () => {
  it.each<[string, () => TestRepo]>([
    ["with names of 64 digits for commits", () => made("--object-format=sha256")],
    [
      "in a sparse checkout, also outside of what is checked out",
      () => {
        const repo = made();
        // Takes `far/b` out of the folder but not out of the commits, so a commit made from here
        // must not read as its deletion.
        repo.git("sparse-checkout", "set", "near");
        return repo;
      },
    ],
    [
      "where a filter keeps files in another form",
      () => {
        const repo = made();
        // Git stores `kept:1` while the file on disk says `1`. A diff that took the stored form
        // for one side would show every line as changed.
        repo.git("config", "filter.kept.clean", "sed s/^/kept:/");
        repo.git("config", "filter.kept.smudge", "sed s/^kept://");
        // The extra space makes `near/a` a changed file, so git stores it anew, this time through
        // the filter. The next commit brings back the old text in the filtered form.
        repo.commit("filtered", { ".gitattributes": "near/* filter=kept\n", "near/a": "1 \n" });
        repo.commit("as before", { "near/a": "1\n" });
        return repo;
      },
    ],
  ])("%s", async (_, make) => {
    const repo = make();
    const { path } = (await hire(repo))!;
    const work = repoAt(path);
    work.write("near/a", "2\n");
    work.write("new/c", "1\n");
    // Nothing is staged yet, so the current side comes from the disk, and the original has to come
    // in the form that the disk would have.
    expect(await branchFileDiff(path, "main", "near/a")).toEqual({ original: "1\n", current: "2\n" });
    rmSync(join(path, "near/old"));
    // Stages a deletion and a new file, but neither the edit of `near/a` nor the later `new/d`.
    // The commit has to take all four.
    await stage(path, ["near/old", "new/c"]);
    work.write("new/d", "1\n");
    await commitAll(path, "work");
    const listed = (await changes(path, "main")).map((file) => file.path);
    expect(listed).toEqual(["near/a", "near/old", "new/c", "new/d"]);
    const { commits } = await history(path, "main", {
      limit: 9,
      skip: 0,
      search: work.git("rev-parse", "HEAD").trim(),
    });
    expect((await commitDetail(path, commits[0]!.hash)).files).toHaveLength(4);
    expect((await commitDiff(path, commits[0]!.hash, "new/c")).current).toBe("1\n");
    await mergeInto(repo.dir, "qm/fox", "main");
    expect(readFileSync(join(repo.dir, "near/a"), "utf8")).toBe("2\n");
    // `far/b` is still there, also after the sparse checkout, and `near/old` is gone.
    expect(repo.git("ls-tree", "-r", "--name-only", "HEAD")).toContain("far/b\nnear/a\nnew/c\nnew/d\n");
  });
});

it("a file whose name is no text is compared, written and taken back like any other", async () => {
  const repo = newRepo();
  // Half a surrogate pair has no form in UTF-8, so Node alone would write another name. The
  // newline would also split the name in any list that is read by lines.
  const name = "caf\udce9/\udce9\n.txt";
  mkdirSync(writeNames(join(repo.dir, "caf\udce9")));
  const put = (text: string) => writeFileSync(writeNames(join(repo.dir, name)), text);
  put("1\n");
  repo.commit("base");
  repo.git("checkout", "-q", "-b", "work");
  put("2\n");
  const [file] = await changes(repo.dir, "main");
  // Uses the path just as `changes` gave it, so what one function returns has to be good input for
  // the next.
  expect(await branchFileDiff(repo.dir, "main", file!.path)).toEqual({ original: "1\n", current: "2\n" });
  await writeWorktreeFile(repo.dir, name, "3\n");
  // Still one change: the text went into the same file and not into a second one with a similar
  // name.
  expect([await readWorktreeFile(repo.dir, name), (await changes(repo.dir, "main")).length]).toEqual(["3\n", 1]);
  await discardFile(repo.dir, name);
  expect([await readWorktreeFile(repo.dir, name), repo.git("status", "--short")]).toEqual(["1\n", ""]);
});

it("where a filter's program is gone, a diff has what the commit keeps", async () => {
  const repo = newRepo();
  repo.commit("base", { ".gitattributes": "a filter=lost\n", a: "1\n" });
  repo.git("config", "filter.lost.smudge", "false");
  // With `required`, git fails where the filter fails instead of passing the text on unfiltered.
  // It is set after the commit, which therefore stored the plain text.
  repo.git("config", "filter.lost.required", "true");
  expect(await branchFileDiff(repo.dir, "main", "a")).toEqual({ original: "1\n", current: "1\n" });
});

it("a message is committed as it was written, also where the person's settings have lines go from it", async () => {
  const repo = newRepo();
  // `strip` drops lines that begin with `#`, which here would take the subject and the heading.
  repo.git("config", "commit.cleanup", "strip");
  repo.write("a", "1\n");
  await commitAll(repo.dir, "#12: door\n\n# Why\nIt was open.");
  expect(repo.git("log", "-1", "--format=%B").trim()).toBe("#12: door\n\n# Why\nIt was open.");
});

it("a discarded file counts as taken back, though the person's hook fails behind it", async () => {
  const repo = newRepo();
  repo.commit("base", { a: "1\n" });
  repo.write(".git/hooks/post-checkout", "#!/bin/sh\nexit 1\n");
  // Git skips hooks that aren't executable. This one runs once the file is back, so its exit code
  // says nothing about whether the file was restored.
  chmodSync(join(repo.dir, ".git/hooks/post-checkout"), 0o755);
  repo.write("a", "2\n");
  await discardFile(repo.dir, "a");
  expect(readFileSync(join(repo.dir, "a"), "utf8")).toBe("1\n");
});

it("a file whose committed text can't be had doesn't look new", async () => {
  const source = newRepo();
  source.commit("base", { a: "1\n" });
  source.git("config", "uploadpack.allowFilter", "true");
  const part = repoAt(tempFolder());
  part.git("clone", "-q", "--no-checkout", "--filter=blob:none", `file://${source.dir}`, ".");
  rmSync(source.dir, { recursive: true });
  part.write("a", "2\n");
  // The commit does have `a`, so an empty original would be wrong. `b` is in neither place, and
  // needs nothing fetched.
  await expect(branchFileDiff(part.dir, "main", "a")).rejects.toThrow(source.dir);
  expect(await branchFileDiff(part.dir, "main", "b")).toEqual({ original: "", current: "" });
});

it("a branch's patch has the form that everybody knows, whatever the person's settings", async () => {
  const repo = newRepo();
  repo.commit("base", { "ä b": "1\n2\n3\n" });
  repo.git("checkout", "-q", "-b", "work");
  repo.commit("work", { "ä b": "1\n2\n4\n" });
  // Taken before the odd settings, as the measure. `quotePath=false` keeps the `ä` readable in the
  // headers.
  const plain = repo.git("-c", "core.quotePath=false", "diff", "main", "work").trim();
  oddSettings(repo);
  repo.git("config", "diff.context", "0");
  expect(await branchDiff(repo.dir, "main", "work")).toBe(plain);
});

describe("what git refuses", () => {
  it("in a folder of somebody else's brings no agent into it unless the person asks for that", async () => {
    const repo = newRepo();
    repo.commit("base");
    // The computer's own settings may trust every folder.
    for (const [name, value] of Object.entries({ GIT_CONFIG_GLOBAL: "/dev/null", GIT_CONFIG_NOSYSTEM: "1" }))
      vi.stubEnv(name, value);
    // Git's own switch for tests, which makes it treat the folder as somebody else's. The next
    // line does the same for code that asks Node for the user.
    vi.stubEnv("GIT_TEST_ASSUME_DIFFERENT_OWNER", "1");
    vi.spyOn(process, "geteuid").mockReturnValue(process.geteuid!() + 1);
    await expect(hire(repo)).rejects.toThrow(
      `Somebody else owns this repository, so git doesn't work there. If you trust it, run git config --global --add safe.directory ${repo.dir}`,
    );
    expect(await worktreeFor({ repoPath: repo.dir, name: "fox", rootDir: tempFolder(), inPlace: true })).toBeNull();
  });

  it("because it isn't installed whole keeps nobody from a folder without a repository", async () => {
    // The script ends with 1 before any git can answer, as on a Mac without the developer tools.
    useGit(gitBehind("echo 'xcode-select: note: No developer tools were found.' >&2; exit 1"));
    expect(await worktreeFor({ repoPath: tempFolder(), name: "fox", rootDir: tempFolder() })).toBeNull();
  });

  it("because a key's passphrase can't be typed is said, and nobody is asked on the terminal of the start", async () => {
    const repo = newRepo();
    // Stands in for gpg: it notes which terminal it was told about and then fails, so that the
    // commit can't be signed.
    repo.write("gpg", `#!/bin/sh\necho "[$GPG_TTY]" >tty; exit 2\n`);
    chmodSync(join(repo.dir, "gpg"), 0o755);
    for (const [name, value] of Object.entries({ "commit.gpgSign": "true", "gpg.program": join(repo.dir, "gpg") }))
      repo.git("config", name, value);
    vi.stubEnv("GPG_TTY", "/dev/pts/99");
    const refusal = await commitAll(repo.dir, "x").catch(plainWords);
    expect(refusal).toMatch(/^Git couldn't sign the commit\. If its key has a passphrase, unlock it/);
    // Empty brackets show that the `GPG_TTY` set above didn't reach the program.
    expect(readFileSync(join(repo.dir, "tty"), "utf8")).toBe("[]\n");
  });
});
