/*
 * Sends the requests of the code view through ask to real repositories in temporary folders, and
 * compares the answers with what git itself says there. One large repository and its worktree are
 * made once and shared: the first group's cases stage, discard and commit in them one after
 * another, so their order matters, and the bases at the end use them again. The other cases make
 * their own repository and hire an agent under a name of its own, because the hired agents, the
 * identities and the list of landed work are shared by the whole run.
 */
import { chmodSync, existsSync, readFileSync, readlinkSync, renameSync, rmSync, symlinkSync } from "node:fs";
import { join } from "node:path";
import { afterAll, beforeAll, describe, expect, it, vi } from "vitest";
import { textOf } from "../../shared/code";
import { newRepo, oddSettings, removeTempFolders, repoAt, type TestRepo, tempFolder } from "./fixture";
import { ask, hire, identities, landed } from "./fixtures/requests";
import { worktreeFor } from "./worktrees";

vi.setConfig({ testTimeout: 90_000, hookTimeout: 90_000 });
afterAll(removeTempFolders);

/**
 * With -z git ends each name with a zero byte and quotes nothing, so a name may hold line breaks.
 * The last one leaves an empty piece: "a\0b\0" gives a, b and "", which the filter drops.
 */
const zero = (output: string) => output.split("\0").filter(Boolean);
const paths = (files: { path: string }[]) => files.map((file) => file.path).sort();

/** Names that a careless program takes for something else. */
const AWKWARD_NAMES = [
  "with blank.txt",
  " leading blank",
  "quo\"te's.txt",
  "line\nbreak.txt",
  "übersicht – 概要.md",
  "-x",
  "--force",
  "*.txt",
  ":(top)magic",
  "..dots",
  "a -> b",
  "tab\tin it",
  "deep/er/file",
];

/** A repository with everything that is awkward, and an agent's worktree in which all of it changed. */
let repo: TestRepo;
/**
 * The agent's worktree. The checkout in repo stays on main, so main is also the point from which
 * the branch's changes count.
 */
let work: TestRepo;
let submoduleWas: string;
/**
 * 15 characters a line make 5,250,000 in all.
 */
const BIG = "a line of text\n".repeat(350_000);

// Three layers come to lie over main: a commit on the branch, what is staged after it, and what is
// only written. The order of the steps decides which file ends in which layer.
beforeAll(async () => {
  const library = newRepo();
  submoduleWas = library.commit("library", { "lib.txt": "1" });
  repo = newRepo();
  for (const name of AWKWARD_NAMES) repo.write(name, `${name}\n`);
  repo.write("logo.png", new Uint8Array([137, 80, 0, 1]));
  repo.write("big.txt", BIG);
  // Twenty equal lines, so that git would take the later move for a rename if it were let. The
  // cases expect one file deleted and one added.
  repo.write("old name.txt", "the same text before and after\n".repeat(20));
  repo.write("gone.txt", "gone");
  // A byte order mark and Windows line ends, which have to reach the view unchanged.
  repo.write("crlf.txt", "\uFEFFone\r\ntwo\r\n");
  repo.write(".pvd/spec.md", "spec");
  symlinkSync("big.txt", join(repo.dir, "link"));
  repo.git("submodule", "add", "-q", library.dir, "module");
  repo.commit("everything");
  oddSettings(repo);
  const made = (await worktreeFor({ repoPath: repo.dir, name: "scout", rootDir: tempFolder() }))!;
  hire("scout", repo.dir, { cwd: made.path, branch: made.branch, base: made.base });
  work = repoAt(made.path);
  // A new worktree has only an empty folder for the submodule; this checks its commit out.
  work.git("submodule", "update", "-q", "--init");

  // Committed on the branch …
  for (const name of AWKWARD_NAMES.slice(0, 4)) work.write(name, "committed\n");
  renameSync(join(work.dir, "old name.txt"), join(work.dir, "new\nname.txt"));
  rmSync(join(work.dir, "gone.txt"));
  // Two files that main never had: one will be dropped with the deletion staged, the other just
  // deleted from the folder.
  work.commit("Änderung\n\nmit Text", { "added then dropped": "x", "added, deleted by hand": "x" });
  // … staged, and only written.
  for (const name of AWKWARD_NAMES.slice(4, 8)) work.write(name, "staged\n");
  // Removed before git add -A, so the index forgets it too. The other file goes after that, and
  // the index still has it.
  rmSync(join(work.dir, "added then dropped"));
  work.git("add", "-A");
  rmSync(join(work.dir, "added, deleted by hand"));
  // Overlaps with the staged names above: --force and *.txt get one text in the index and another
  // in the folder, while the names after them are only written.
  for (const name of AWKWARD_NAMES.slice(6)) work.write(name, "written\n");
  for (const name of AWKWARD_NAMES) work.write(`new/${name}`, "new");
  work.write("logo.png", new Uint8Array([137, 80, 0, 2]));
  work.write(".pvd/spec.md", "changed");
  rmSync(join(work.dir, "link"));
  // The link now points out of the repository. Whoever followed it would show that file's text
  // instead of the link's own.
  symlinkSync("/etc/passwd", join(work.dir, "link"));
  // The submodule is a repository with settings of its own, so it needs a name and an address
  // before it can commit.
  repoAt(join(work.dir, "module")).git("config", "user.email", "a@example.org");
  repoAt(join(work.dir, "module")).git("config", "user.name", "A");
  repoAt(join(work.dir, "module")).commit("newer", { "lib.txt": "2" });
});

describe("an agent's changes in an awkward repository", () => {
  it("are those that git tells, and each has its two sides", async () => {
    const { files, base, branch, hint } = await ask("code:changes", "scout");
    expect({ base, branch, hint }).toEqual({ base: "main", branch: "qm/scout", hint: null });
    // A stash of everything but submodules says the same in another way.
    work.git("stash", "push", "-q", "--include-untracked");
    // A stash that includes untracked files is a commit whose third parent holds just those: the
    // first hash gives the tracked files as they stand in the folder, the second the new ones.
    const snapshot = work.git("rev-parse", "stash@{0}", "stash@{0}^3").trim().split("\n");
    // With --index, what was staged is staged again; without it, the later cases would find the
    // layers merged into one.
    work.git("stash", "pop", "-q", "--index");
    const tracked = zero(work.git("diff", "--name-only", "-z", "--no-renames", "main", snapshot[0]!));
    const fresh = zero(work.git("ls-tree", "-r", "-z", "--name-only", snapshot[1]!));
    // The stash leaves submodules out, so module is added by hand. What lies in .pvd is not listed
    // to the person.
    const expected = [...tracked, ...fresh, "module"].filter((path) => !path.startsWith(".pvd"));
    expect(paths(files)).toEqual(expected.sort());

    const status = new Map(files.map((file) => [file.path, file.status]));
    expect(status.get("gone.txt")).toBe("deleted");
    expect(status.get("old name.txt")).toBe("deleted");
    expect(status.get("new\nname.txt")).toBe("added");
    // The branch committed it and the folder no longer has it. Against main that is no change,
    // though it is one against HEAD.
    expect(status.has("added then dropped")).toBe(false);
    for (const { path, status } of files) {
      // These three are no plain text files and have a case of their own below.
      if (["logo.png", "link", "module"].includes(path)) continue;
      // An added file has an empty left side and a deleted one an empty right side. For the
      // others, git's blob on main and the file on disk say what has to stand there.
      const { original, current } = await ask("code:diff", "scout", path);
      expect(original, path).toBe(status === "added" ? "" : repo.git("cat-file", "blob", `main:${path}`));
      expect(current, path).toBe(status === "deleted" ? "" : readFileSync(join(work.dir, path), "utf8"));
    }
  });

  it("show a link's own text, a submodule's commit, and a sentence for what is not text", async () => {
    expect(await ask("code:diff", "scout", "link")).toEqual({ original: "big.txt", current: "/etc/passwd" });
    const moved = repoAt(join(work.dir, "module")).git("rev-parse", "HEAD").trim();
    expect(await ask("code:dirty-diff", "scout", "module")).toEqual({
      original: `Subproject commit ${submoduleWas}\n`,
      current: `Subproject commit ${moved}\n`,
    });
    expect(await ask("code:diff", "scout", "logo.png")).toEqual({
      original: "",
      current: "",
      note: "logo.png is not text, so there is nothing to compare here.",
    });
    // A file that didn't change can be asked for too. Its text goes through textOf here, while the
    // small ones are compared as they come.
    expect(textOf((await ask("code:diff", "scout", "big.txt")).current)).toBe(BIG);
    expect((await ask("code:diff", "scout", "crlf.txt")).current).toBe("\uFEFFone\r\ntwo\r\n");
  });

  it("have a submodule's new commit even where it is not checked out", async () => {
    const made = (await worktreeFor({ repoPath: repo.dir, name: "ivy", rootDir: tempFolder() }))!;
    hire("ivy", repo.dir, { cwd: made.path, branch: made.branch, base: made.base });
    const newer = repo.git("rev-parse", "HEAD").trim();
    // No submodule is checked out in this worktree. Git takes the hash for the index without
    // looking for such a commit, so a commit of the outer repository will do, and the answer has
    // to come from the index.
    repoAt(made.path).git("update-index", "--cacheinfo", `160000,${newer},module`);
    expect(await ask("code:diff", "ivy", "module")).toEqual({
      original: `Subproject commit ${submoduleWas}\n`,
      current: `Subproject commit ${newer}\n`,
    });
  });

  it("have a new repository under its plain name, which can be staged and looked at but not deleted", async () => {
    // Git lists a repository inside as a folder, with a slash at the end. The answers have to give
    // it without.
    const inner = newRepo(join(work.dir, "new one"));
    const commit = inner.commit("inner", { "a.txt": "1" });
    const { untracked } = await ask("code:status", "scout");
    expect(paths(untracked)).toContain("new one");
    expect(paths((await ask("code:changes", "scout")).files)).toContain("new one");
    expect(await ask("code:files", "scout")).toContain("new one");
    expect((await ask("code:dirty-diff", "scout", "new one")).current).toBe(`Subproject commit ${commit}\n`);
    await expect(ask("code:discard", "scout", "new one")).rejects.toThrow("is a repository of its own");
    await ask("code:stage", "scout", ["new one"]);
    expect(paths((await ask("code:status", "scout")).staged)).toContain("new one");
    // A merge would bring its commit's name only, which goes for every submodule; but those can be got elsewhere.
    const repositories = (await ask("code:changes", "scout")).files.filter((file) => file.repository);
    // The submodule is not among them, since .gitmodules says where to get it. The new repository
    // exists in this folder alone, so it keeps the mark.
    expect(paths(repositories)).toEqual(["new one"]);
    // Unstaged and removed again, as the next cases compare whole lists of the same worktree.
    await ask("code:unstage", "scout", ["new one"]);
    rmSync(inner.dir, { recursive: true });
  });

  it("stand in the groups that git puts them in", async () => {
    await expect(ask("code:status", "scout", "module")).rejects.toThrow("scout has a worktree of its own");
    const { staged, changed, untracked } = await ask("code:status", "scout");
    const list = (...args: string[]) => zero(work.git(...args)).filter((path) => !path.startsWith(".pvd"));
    // Each group is one comparison: staged is the index against HEAD, changed the folder against
    // the index, untracked what the index doesn't know. A file such as --force therefore stands in
    // two of them.
    expect(paths(staged)).toEqual(list("diff", "--cached", "--name-only", "-z", "--no-renames").sort());
    expect(paths(changed)).toEqual(list("diff", "--name-only", "-z", "--no-renames").sort());
    expect(paths(untracked)).toEqual(list("ls-files", "--others", "--exclude-standard", "-z").sort());
    // A file deleted only by hand still counts here, because the index knows it.
    expect(await ask("code:files", "scout")).toHaveLength(
      new Set(list("ls-files", "-z", "--cached", "--others", "--exclude-standard")).size,
    );
  });

  it("are staged, unstaged and discarded one by one, whatever their names mean to git", async () => {
    const staged = () => zero(work.git("diff", "--cached", "--name-only", "-z", "--no-renames"));
    // Taken as patterns or options, names such as *.txt, :(top)magic and --force would reach other
    // files or none. Comparing the staged list before and after shows that just the one file
    // moved.
    for (const name of AWKWARD_NAMES) {
      const before = staged();
      const path = `new/${name}`;
      await ask("code:stage", "scout", [path]);
      expect(staged().filter((other) => !before.includes(other))).toEqual([path]);
      await ask("code:unstage", "scout", [path]);
      expect(staged()).toEqual(before);
      // Discarding a file that git doesn't know deletes it. Discarding a known one brings back
      // HEAD's text, even where another text was staged.
      await ask("code:discard", "scout", path);
      expect(existsSync(join(work.dir, path)), path).toBe(false);
      await ask("code:discard", "scout", name);
      expect(readFileSync(join(work.dir, name), "utf8")).toBe(work.git("cat-file", "blob", `HEAD:${name}`));
    }
    await ask("code:discard", "scout", "link");
    // The link itself is restored, not the file that it names.
    expect(readlinkSync(join(work.dir, "link"))).toBe("big.txt");
    // This names the folder in which the copies lay. A folder is not deleted in place of a file.
    await expect(ask("code:discard", "scout", "new")).rejects.toThrow("new is in the way");
    expect(await ask("code:status", "scout")).toMatchObject({ untracked: [] });
  });

  it("are committed in full, and the commit reads as git has it", async () => {
    await expect(ask("code:commit", "scout", "  ")).rejects.toThrow("A commit message is required.");
    // The agents' plans stay out of a commit of everything, so this file is still untracked
    // afterwards, and it alone doesn't make something to commit.
    work.write(".quillmoor/plan.md", "plan");
    work.write("last ü.txt", "x");
    // The message begins like an option of git and has to arrive as text, with the line break at
    // its end gone.
    await ask("code:commit", "scout", "-m looks like an option\n\nbody ü\n");
    expect(work.git("status", "--porcelain", "-uall")).toBe("?? .quillmoor/plan.md\n");
    await expect(ask("code:commit", "scout", "again")).rejects.toThrow("Nothing to commit.");
    await expect(ask("code:commit-staged", "scout", "x")).rejects.toThrow("Nothing is staged.");

    // Newest first, and just the two commits that the branch has beyond main.
    const { commits, total, more } = await ask("code:log", "scout");
    expect([commits.map((commit) => commit.subject), total, more]).toEqual([
      ["-m looks like an option", "Änderung"],
      2,
      false,
    ]);
    const detail = await ask("code:commit-detail", "scout", commits[0]!.hash);
    expect(detail).toMatchObject({ author: "Ada Lovelace", subject: "-m looks like an option", body: "body ü" });
    const names = zero(work.git("diff", "--name-only", "-z", "--no-renames", "HEAD^", "HEAD"));
    // The log counts what git counts, with the file in .pvd, while the commit's own list leaves
    // that file out.
    expect(commits[0]!.files).toBe(names.length);
    expect(paths(detail.files)).toEqual(names.filter((path) => !path.startsWith(".pvd")).sort());
    // A hash in capitals is taken too. The moved file reads as new here: no left side, and 20
    // lines of 31 characters, 620, on the right.
    const diff = await ask("code:commit-diff", "scout", commits[1]!.hash.toUpperCase(), "new\nname.txt");
    expect([diff.original, diff.current.length]).toEqual(["", 620]);
    // An option in place of a hash is refused and must not get to git as one.
    await expect(ask("code:commit-diff", "scout", "--all", "x")).rejects.toThrow("That is not a commit.");
  });
});

describe("a conflict", () => {
  it("stands among the changed files, and is not committed while it holds markers", async () => {
    const own = newRepo();
    own.commit("base", { "a ü.txt": "a", b: "b", c: "c" });
    own.git("checkout", "-q", "-b", "other");
    own.commit("theirs", { "a ü.txt": "theirs", c: "theirs" });
    own.git("checkout", "-q", "main");
    own.commit("mine", { "a ü.txt": "mine" });
    // One side deletes c and the other changes it: a conflict in which git writes no markers.
    rmSync(join(own.dir, "c"));
    own.commit("without c");
    // Git ends with an error on a conflict, so the helper throws; the merge stays under way for
    // what follows.
    expect(() => own.git("merge", "-q", "other")).toThrow();
    hire("bob", own.dir);
    const status = await ask("code:status", "bob");
    expect(status).toEqual({
      merging: true,
      staged: [],
      changed: [
        { path: "a ü.txt", status: "modified", conflict: true },
        { path: "c", status: "modified", conflict: true },
      ],
      untracked: [],
    });
    await expect(ask("code:commit", "bob", "wip")).rejects.toThrow("a ü.txt still holds conflict markers");
    // One file with markers refuses the whole request, so c must not have been staged either.
    await expect(ask("code:stage", "bob", ["c", "a ü.txt"])).rejects.toThrow("a ü.txt still holds conflict markers");
    // The text file has three entries, for base, mine and theirs. The deleted one has two, without
    // mine. That makes five, and the zero byte at the end adds an empty piece.
    expect(own.git("ls-files", "-u", "-z").split("\0")).toHaveLength(6);
    own.write("a ü.txt", "mine");
    rmSync(join(own.dir, "c"));
    await ask("code:commit", "bob", "settled");
    // Two parents: the commit ended the merge and is not an ordinary one beside it.
    expect(own.git("log", "-1", "--format=%p").trim().split(" ")).toHaveLength(2);
  });

  it("in a file that is not text is settled by the person, not by committing everything", async () => {
    const own = newRepo();
    // A zero byte makes the file binary to git, which writes no markers into it. That none are
    // found therefore doesn't mean that the conflict is settled.
    own.commit("base", { logo: "\0" });
    own.git("checkout", "-q", "-b", "other");
    own.commit("theirs", { logo: "\0theirs" });
    own.git("checkout", "-q", "main");
    own.commit("mine", { logo: "\0mine" });
    expect(() => own.git("merge", "-q", "other")).toThrow();
    hire("ben", own.dir);
    await expect(ask("code:commit", "ben", "wip")).rejects.toThrow("logo: the conflict is not settled.");
    await expect(ask("code:commit-staged", "ben", "wip")).rejects.toThrow("logo: the conflict is not settled.");
    // Staging the file by its name is how the person says that it is settled.
    await ask("code:stage", "ben", ["logo"]);
    // Settled for this side, no file differs, and the merge still waits for its commit.
    expect(await ask("code:status", "ben")).toEqual({ staged: [], changed: [], untracked: [], merging: true });
    await ask("code:commit", "ben", "mine it is");
    expect(own.git("status", "--porcelain")).toBe("");
  });

  it("is not committed without what else the merge brings: that would undo it wherever the branch lands", async () => {
    const own = newRepo();
    own.commit("base", { a: "a" });
    own.git("checkout", "-q", "-b", "other");
    own.commit("theirs", {
      a: "theirs",
      "neu ü": "new",
      ...Object.fromEntries([..."bcdefg"].map((name) => [name, name])),
    });
    own.git("checkout", "-q", "main");
    own.commit("mine", { a: "mine" });
    expect(() => own.git("merge", "-q", "other")).toThrow();
    // Only a is in conflict. The merge has staged the six files b to g and the new one already,
    // while notes is the person's own and no part of it.
    own.write("a", "both");
    own.write("notes", "not yet");
    hire("kim", own.dir);
    await ask("code:stage", "kim", ["a", "notes"]);
    // One file of the merge is enough to refuse the request, even with notes beside it.
    await expect(ask("code:unstage", "kim", ["neu ü", "notes"])).rejects.toThrow(/^neu ü: the merge that is under way/);
    await expect(ask("code:discard", "kim", "neu ü")).rejects.toThrow(/^neu ü: the merge that is under way/);
    // All at once may be hundreds.
    await expect(ask("code:unstage", "kim", [..."abcdefg"])).rejects.toThrow(
      /^a, b, c, d, e and 2 more: the merge that/,
    );
    // By itself, notes can be unstaged during the merge, so the refusals above are about the
    // merge's files.
    await ask("code:unstage", "kim", ["notes"]);
    await ask("code:commit-staged", "kim", "settled");
    // Apart from a, the commit has what the other branch has; notes stayed out.
    expect(own.git("diff", "--name-only", "other", "HEAD")).toBe("a\n");
  });
});

describe("committing everything", () => {
  it.each([".quillmoor", ".quillmoor/plan.md"])("works where git ignores %s", async (ignored) => {
    const own = newRepo();
    // Tracked before it is ignored, and git goes on watching a tracked file whatever .gitignore
    // says.
    own.commit("x", { ".quillmoor/plan.md": "old" });
    own.write(".gitignore", ignored);
    own.write(".quillmoor/plan.md", "plan");
    own.write("a", "1");
    hire("amy", own.dir);
    await ask("code:commit", "amy", "work");
    // The blank before M means not staged: the rest was committed and the plan's edit left alone.
    expect(own.git("status", "--porcelain")).toBe(" M .quillmoor/plan.md\n");
    // Now git forgets the plan but the file stays, ignored from here on. The next commit of
    // everything must neither fail over it nor add it again.
    own.git("rm", "-q", "--cached", ".quillmoor/plan.md");
    own.git("commit", "-q", "-m", "untracked");
    own.write("a", "2");
    await ask("code:commit", "amy", "more");
    expect(own.git("ls-files")).toBe(".gitignore\na\n");
  });
});

describe("landing", () => {
  it("merges what is committed, and tells what a merge would not bring along", async () => {
    const own = newRepo();
    own.commit("x", { a: "1" });
    const made = (await worktreeFor({ repoPath: own.dir, name: "mia", rootDir: tempFolder() }))!;
    hire("mia", own.dir, { cwd: made.path, branch: made.branch, base: made.base });
    const tree = repoAt(made.path);
    tree.write("b", "new");
    // The new branch starts from the same commit and takes the uncommitted file along, so the
    // refusal has three things to tell at once.
    tree.git("checkout", "-q", "-b", "aside");
    await expect(ask("code:merge", "mia")).rejects.toThrow(
      "qm/mia has nothing that main does not already have. 1 listed file is not committed and stays behind. " +
        "The worktree stands on aside, not on qm/mia.",
    );
    tree.git("checkout", "-q", "qm/mia");
    // The agent commits while the person is still asked, on a branch that it gave another name.
    tree.git("branch", "-m", "door");
    // The head as the person saw it. The commit after it makes this one old, and a merge that
    // names it is refused; with the new head it goes through.
    const { head } = await ask("code:place", "mia");
    await ask("code:commit", "mia", "b");
    await expect(ask("code:merge", "mia", head)).rejects.toThrow("The agent has committed more since.");
    expect(await ask("code:merge", "mia", (await ask("code:place", "mia")).head)).toBe("main");
    // One entry in all: the refused tries left none. The list is shared, so this has to run before
    // another case lands something.
    expect(landed).toEqual([["mia", tree.git("rev-parse", "HEAD").trim()]]);
    expect(readFileSync(join(own.dir, "b"), "utf8")).toBe("new");
    rmSync(made.path, { recursive: true });
    // With the worktree gone, the answer names the missing folder and not an error of git.
    await expect(ask("code:merge", "mia")).rejects.toThrow(`The folder ${made.path} is not there any more.`);
  });

  it("passes a hook's refusal on without the command line", async () => {
    const own = newRepo();
    own.commit("x", { a: "1" });
    const hook = (line: string) => own.write(".git/hooks/pre-commit", `#!/bin/sh\n${line} >&2; exit 1\n`);
    hook("echo 'a: 2 problems'");
    chmodSync(join(own.dir, ".git/hooks/pre-commit"), 0o755);
    own.write("a", "2");
    hire("ned", own.dir);
    // The pattern covers the whole message, so neither the command nor the commit's text in it may
    // show.
    await expect(ask("code:commit", "ned", "secret words")).rejects.toThrow(/^a: 2 problems$/);
    // String.raw leaves the backslashes for the shell's printf. The colour codes have to be gone
    // from the answer, and the six lines all there.
    hook(String.raw`printf 'Looking\nat\nall\nthe\nfiles\n\033[31ma: 2 problems\033[0m\n'`);
    await expect(ask("code:commit", "ned", "secret words")).rejects.toThrow(
      /^Looking\nat\nall\nthe\nfiles\na: 2 problems$/,
    );
  });

  it("says what is missing when git doesn't know the person", async () => {
    // Without global and system settings, the repository's own are the only ones that could name
    // somebody.
    vi.stubEnv("GIT_CONFIG_GLOBAL", "/dev/null");
    vi.stubEnv("GIT_CONFIG_NOSYSTEM", "1");
    const own = newRepo();
    own.commit("x", { a: "0" });
    const made = (await worktreeFor({ repoPath: own.dir, name: "anon", rootDir: tempFolder() }))!;
    repoAt(made.path).commit("y", { b: "1" });
    // Both sides now have a commit, so landing needs a merge commit and thus a name. The commits
    // come first, as the next lines take the name away.
    own.commit("z", { c: "1" });
    for (const name of ["user.name", "user.email"]) own.git("config", "--unset", name);
    // Keeps git from making up an address out of the login and the computer's name, which would
    // let the commit through.
    own.git("config", "user.useConfigOnly", "true");
    hire("anon", own.dir, { cwd: made.path, branch: made.branch, base: made.base });
    await expect(ask("code:merge", "anon")).rejects.toThrow(
      /^The merge did not go through, and main is unchanged: Git doesn't know who commits here/,
    );
    own.write("a", "1");
    hire("unknown", own.dir);
    await expect(ask("code:commit", "unknown", "x")).rejects.toThrow(/^Git doesn't know who commits here/);
    const who = { name: "Kim", email: "kim@work.example" };
    // Kept under the project's folder, yet it has to serve the agents in its worktree too, and the
    // merge that lands their work.
    identities.set(own.dir, {
      ...{ GIT_AUTHOR_NAME: who.name, GIT_AUTHOR_EMAIL: who.email },
      ...{ GIT_COMMITTER_NAME: who.name, GIT_COMMITTER_EMAIL: who.email },
    });
    const last = (dir: string) => repoAt(dir).git("log", "-1", "--format=%s, %an, %ce").trim();
    await ask("code:commit", "unknown", "x");
    expect(last(own.dir)).toBe("x, Kim, kim@work.example");
    // A second agent in the worktree of the first: it commits under the same name.
    hire("its subagent", own.dir, { cwd: made.path });
    for (const id of ["anon", "its subagent"]) {
      repoAt(made.path).write("b", id);
      await ask("code:commit", id, id);
      expect(last(made.path)).toBe(`${id}, Kim, kim@work.example`);
    }
    await ask("code:merge", "anon");
    expect(last(own.dir)).toBe(`Merge branch '${made.branch}', Kim, kim@work.example`);
    // The settings would otherwise stay hidden from the cases that follow.
    vi.unstubAllEnvs();
  });

  it("works before the first commit", async () => {
    const own = newRepo();
    // There is no HEAD yet, so unstaging and comparing have no commit to go by: the left side of a
    // new file is empty, and what is unstaged becomes untracked.
    hire("new", own.dir);
    await expect(ask("code:commit", "new", "x")).rejects.toThrow("Nothing to commit.");
    own.write("a", "1");
    own.write("b", "1");
    await ask("code:stage", "new", ["a", "b"]);
    await ask("code:unstage", "new", ["b"]);
    expect(await ask("code:dirty-diff", "new", "a")).toEqual({ original: "", current: "1" });
    // After the unstaging b is a file that git doesn't know, so discarding deletes it and the
    // first commit holds a alone.
    await ask("code:discard", "new", "b");
    await ask("code:commit-staged", "new", "first");
    expect(own.git("ls-files")).toBe("a\n");
  });
});

describe("discarding", () => {
  it("deletes nothing but the file that was named", async () => {
    const own = newRepo();
    own.commit("x", { file: "1", "folder/inner": "1" });
    hire("dan", own.dir);
    // A file becomes a folder and a folder a file. Bringing back either tracked path would mean
    // deleting something that was never named.
    rmSync(join(own.dir, "file"));
    own.write("file/new", "mine");
    rmSync(join(own.dir, "folder"), { recursive: true });
    own.write("folder", "mine too");
    await expect(ask("code:discard", "dan", "file")).rejects.toThrow("file is in the way");
    await expect(ask("code:discard", "dan", "folder/inner")).rejects.toThrow("folder is in the way");
    expect(readFileSync(join(own.dir, "file/new"), "utf8") + readFileSync(join(own.dir, "folder"), "utf8")).toBe(
      "minemine too",
    );
    // The path comes down to folder, the untracked file that was in the way. Once it is discarded
    // by its own name, the file inside can come back.
    await ask("code:discard", "dan", "x/../folder");
    await ask("code:discard", "dan", "folder/inner");
    expect(readFileSync(join(own.dir, "folder/inner"), "utf8")).toBe("1");
    renameSync(join(own.dir, "folder"), join(own.dir, "moved"));
    // A link now stands where the folder was. Writing folder/inner through it would change a file
    // in moved.
    symlinkSync("moved", join(own.dir, "folder"));
    await expect(ask("code:discard", "dan", "folder/inner")).rejects.toThrow("folder is in the way");
    expect(readlinkSync(join(own.dir, "folder"))).toBe("moved");
    rmSync(join(own.dir, "folder"));
    renameSync(join(own.dir, "moved"), join(own.dir, "folder"));
    // With the index locked, git can't restore anything. The edit still has to be there after the
    // refusal, so nothing may be deleted ahead of git.
    own.write(".git/index.lock", "");
    own.write("folder/inner", "2");
    await expect(ask("code:discard", "dan", "folder/inner")).rejects.toThrow("Another git command holds");
    expect(readFileSync(join(own.dir, "folder/inner"), "utf8")).toBe("2");
  });
});

describe("bases", () => {
  it("offers branches but none of an agent's, and takes only a commit", async () => {
    // Contains HEAD but isn't a remote's HEAD, so it has to stay in the list, while the clone's
    // origin/HEAD and the agents' branches drop out.
    repo.git("branch", "feature/HEADlines");
    const clone = repoAt(tempFolder());
    clone.git("clone", "-q", repo.dir, ".");
    expect(await ask("repo:branches", clone.dir)).toEqual({
      current: "main",
      branches: [
        { name: "main", kind: "local", checkedOut: true },
        { name: "origin/feature/HEADlines", kind: "remote", checkedOut: false },
        { name: "origin/main", kind: "remote", checkedOut: false },
      ],
    });
    expect(await ask("repo:branches", newRepo().dir)).toEqual({ current: "", branches: [], unborn: true });
    await expect(ask("code:set-base", "scout", "nowhere")).rejects.toThrow("There is no branch called nowhere.");
    // Git would read this as an option, so it is refused like a name that doesn't exist.
    await expect(ask("code:set-base", "scout", "--all")).rejects.toThrow("There is no branch called --all.");
    await ask("code:set-base", "scout", "feature/HEADlines");
    expect((await ask("code:branches", "scout")).current).toBe("feature/HEADlines");
  });

  it("may be renamed under an agent; where the whole project is gone, that is what the person hears", async () => {
    const own = newRepo();
    own.commit("base", { a: "a" });
    const worktree = repoAt(join(tempFolder(), "mia"));
    own.git("worktree", "add", "-q", "-b", "qm/mia", worktree.dir);
    worktree.commit("more", { b: "b" });
    hire("mia", own.dir, { cwd: worktree.dir, branch: "qm/mia", base: "main" });
    // The agent was hired with main as its base. After the renaming, the answers have to find the
    // same branch under its new name.
    own.git("branch", "-m", "main", "trunk");
    expect(await ask("code:changes", "mia")).toMatchObject({ base: "trunk", files: [{ path: "b" }] });
    expect((await ask("code:log", "mia", {})).commits.map(({ subject }) => subject)).toEqual(["more"]);
    // The worktree is still in its place, but its repository has moved away. The message names the
    // project's folder, which is what is missing.
    renameSync(own.dir, `${own.dir} moved`);
    await expect(ask("code:changes", "mia")).rejects.toThrow(`The folder ${own.dir} is not there any more.`);
  });
});
