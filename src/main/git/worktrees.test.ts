/*
 * Checks the life of an agent's worktree with real repositories: making it, finding and carrying
 * on what an earlier agent left, restoring it, and removing it without losing work. Before each
 * test `repo` and `place` are made anew. `place` names the repository, the agent and the root
 * folder, and nearly every call takes it, sometimes with a field changed. From it follow the
 * folder, `rootDir`/slug/name, and the branch, `qm/` and the name. As the new repository has no
 * commit, the tests make one before they expect a worktree.
 */
import {
  chmodSync,
  existsSync,
  mkdirSync,
  readFileSync,
  renameSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from "node:fs";
import { join } from "node:path";
import { afterAll, beforeEach, describe, expect, it, vi } from "vitest";
import { gitBehind, newRepo, removeTempFolders, repoAt, type TestRepo, tempFolder } from "./fixture";
import { useGit } from "./git";
import { DirtyWorktreeError, removeWorktree } from "./removeWorktree";
import { branchHead, standingBase } from "./repository";
import {
  attachLeftover,
  createWorktree,
  leftoverOf,
  nameTaken,
  removeLeftover,
  restoreWorktree,
  slug,
  worktreeFor,
} from "./worktrees";

vi.setConfig({ testTimeout: 90_000, hookTimeout: 90_000 });
afterAll(removeTempFolders);

let repo: TestRepo;
let place: { repoPath: string; name: string; rootDir: string };
beforeEach(() => {
  // A newline, a space and an umlaut in the project's folder, so that each test also shows whether
  // paths survive quoting and the reading of git's output.
  repo = newRepo(join(tempFolder(), "my\nprojekt ü"));
  // Only the folder above exists: `worktrees` itself has to be made along with the first worktree.
  place = { repoPath: repo.dir, name: "scout", rootDir: join(tempFolder(), "worktrees") };
});

describe("a worktree for an agent", () => {
  it("works in place until there is a commit, and outside repositories", async () => {
    // Both calls meet a repository without commits. `worktreeFor` answers null, which means
    // working in place, while `createWorktree` throws.
    expect(await worktreeFor(place)).toBeNull();
    await expect(createWorktree(place)).rejects.toThrow("This repository has no commits yet");
    repo.commit("one");
    expect(await worktreeFor({ ...place, inPlace: true })).toBeNull();
    expect(await worktreeFor({ ...place, repoPath: tempFolder() })).toBeNull();
    const made = await worktreeFor(place);
    expect(made).toEqual({ path: join(place.rootDir, slug(repo.dir), "scout"), branch: "qm/scout", base: "main" });
    expect(repoAt(made!.path).git("branch", "--show-current")).toBe("qm/scout\n");
  });

  it("is made though another git is just making one beside it", async () => {
    repo.commit("one");
    const first = join(tempFolder(), "first");
    // Plays an attempt that fails halfway: the branch is made already, and then git stumbles over
    // the entry of another worktree.
    const race = `git branch qm/scout; echo "fatal: failed to read $PWD/.git/worktrees/owl/commondir: Success" >&2; exit 128`;
    // `mkdir` succeeds just once, so the first `worktree add` fails and a second one gets through.
    // That the folder `first` exists proves that the failure took place.
    useGit(gitBehind(`case "$*" in "worktree add"*) mkdir ${first} 2>/dev/null && { ${race}; };; esac`));
    const made = await worktreeFor(place).finally(() => useGit(null));
    expect([made?.branch, existsSync(first), existsSync(made!.path)]).toEqual(["qm/scout", true, true]);
  });

  it("starts at the given branch and tracks nothing", async () => {
    repo.commit("one");
    const clone = tempFolder();
    repo.git("clone", "-q", repo.dir, clone);
    // Git by default sets an upstream for a branch that starts at a remote one. The agent's branch
    // must have none, so asking for it has to fail.
    const made = await worktreeFor({ ...place, repoPath: clone, base: "origin/main" });
    expect(made?.base).toBe("origin/main");
    expect(() => repoAt(made!.path).git("rev-parse", "@{upstream}")).toThrow();
  });

  it("takes the commit as the base of a detached checkout, and the branch that goes on from there", async () => {
    const commit = repo.commit("one");
    repo.git("checkout", "-q", "--detach");
    // Without a branch checked out there is no name to give, so the base is the commit's id.
    expect((await worktreeFor(place))?.base).toBe(commit);
    expect(await standingBase(repo.dir, commit)).toBe(commit);
    // An orphan branch shares no history with the commit, so it can't take its place as the base.
    repo.git("checkout", "-q", "--orphan", "other");
    repo.commit("anew");
    expect(await standingBase(repo.dir, commit)).toBe(commit);
    // Main has the commit in its history, so once it is checked out and goes on, it becomes the
    // base.
    repo.git("checkout", "-q", "main");
    repo.commit("two");
    expect(await standingBase(repo.dir, commit)).toBe("main");
  });

  it("stands although the person's hook fails behind it", async () => {
    repo.commit("one");
    repo.write(".git/hooks/post-checkout", "#!/bin/sh\necho no lfs here >&2; exit 2\n");
    chmodSync(join(repo.dir, ".git/hooks/post-checkout"), 0o755);
    const made = await worktreeFor(place);
    // Just the line for the branch: all files are there and unchanged, despite the hook's exit
    // code 2.
    expect(repoAt(made!.path).git("status", "--porcelain", "--branch")).toBe("## qm/scout\n");
    // A real refusal still has to come through, with the same failing hook in place.
    await expect(worktreeFor(place)).rejects.toThrow("already exists");
  });

  it("starts at the branch, not at a tag of the same name", async () => {
    repo.commit("one");
    // The tag stays at the first commit while the branch moves on. For a bare `main` git would
    // prefer the tag, so a worktree at `newer` shows that the branch was meant.
    repo.git("tag", "main");
    const newer = repo.commit("two");
    const made = await worktreeFor({ ...place, base: "main" });
    expect(made?.base).toBe("main");
    expect(repoAt(made!.path).git("rev-parse", "HEAD").trim()).toBe(newer);
  });

  it("leaves no branch behind where it can't be made", async () => {
    repo.commit("one");
    // No folder can be made below a file. A branch left over from the attempt would make git
    // refuse the same name next time.
    writeFileSync(place.rootDir, "a file in the way");
    await expect(worktreeFor(place)).rejects.toThrow("git said");
    expect(await branchHead(repo.dir, "qm/scout")).toBeNull();
  });

  it("says in one sentence why git refused, and takes no branch name for an option", async () => {
    repo.commit("one");
    await worktreeFor(place);
    await expect(worktreeFor(place)).rejects.toThrow(/^git said: a branch named 'qm\/scout' already exists$/);
    // A base that starts with a dash has to be looked up as a branch. Handed on as it is, git
    // would read it as an option.
    await expect(worktreeFor({ ...place, name: "rex", base: "--force" })).rejects.toThrow("There is no branch called");
  });
});

describe("what an earlier agent left", () => {
  it("is nothing for a free name, and counts commits and changes", async () => {
    expect(await leftoverOf(place)).toBeNull();
    repo.commit("one");
    const { path } = (await worktreeFor(place))!;
    const work = repoAt(path);
    // Gives the one unmerged commit, and the file below, which is in no commit, gives the one
    // change.
    work.commit("two", { two: "2" });
    work.write("new ü.txt", "x");
    expect(await leftoverOf(place)).toEqual({
      branch: "qm/scout",
      path,
      hasBranch: true,
      hasFolder: true,
      registered: true,
      unmerged: 1,
      dirty: 1,
    });
    // The folder's path depends on the repository, so the same name is free in another project.
    expect(await nameTaken({ ...place, repoPath: tempFolder() })).toBe(false);
    // Nothing else has what is committed on no branch.
    work.git("checkout", "-q", "--detach");
    // The branch stays at `two` and so still counts one. `three` is reached from the detached HEAD
    // alone.
    work.commit("three");
    expect(await leftoverOf(place)).toMatchObject({ unmerged: 1, dirty: 1 });
  });

  it("can be carried on from, with its uncommitted work or after its folder went", async () => {
    repo.commit("one");
    const { path } = (await worktreeFor(place))!;
    repoAt(path).write("draft", "mine");
    // The base of a leftover is what the project has checked out now, not the branch that it once
    // started from.
    repo.git("checkout", "-q", "-b", "next");
    expect(await attachLeftover(place)).toMatchObject({ path, branch: "qm/scout", base: "next" });
    expect(readFileSync(join(path, "draft"), "utf8")).toBe("mine");
    const done = repoAt(path).commit("done");
    rmSync(path, { recursive: true });
    await attachLeftover(place);
    // With the folder gone, the branch is enough: the new folder stands at its last commit.
    expect(repoAt(path).git("rev-parse", "HEAD").trim()).toBe(done);
  });

  it("comes back for the agent that it belongs to, as it stood", async () => {
    repo.commit("one");
    // The way to the person's home may be a link.
    const link = join(tempFolder(), "link");
    symlinkSync(tempFolder(), link);
    // Goes through the link, so the path that is asked for and the one with links resolved differ.
    // Both have to be taken for the same folder.
    const { path, branch } = await createWorktree({ ...place, rootDir: link });
    const tree = repoAt(path);
    const done = tree.commit("done");
    // The branch stays at `done` while HEAD goes on to `loose`, and one file is only staged. Git
    // keeps a worktree's HEAD and index in the main repository, so all this can outlast the
    // folder.
    tree.git("checkout", "-q", "--detach");
    const loose = tree.commit("loose");
    tree.write("staged", "");
    tree.git("add", "staged");
    rmSync(path, { recursive: true });
    await restoreWorktree(repo.dir, path, branch);
    expect(tree.git("rev-parse", branch, "HEAD")).toBe(`${done}\n${loose}\n`);
    // A blank second column means that the file is on disk again, just as it was staged.
    expect(tree.git("status", "--short")).toBe("A  staged\n");
  });

  it("comes back from its branch where git has forgotten it, but not beside another folder there", async () => {
    repo.commit("one");
    const { path, branch } = await createWorktree(place);
    const done = repoAt(path).commit("done");
    rmSync(path, { recursive: true });
    // Pruning drops git's entry for the missing folder, and with it the HEAD and index. What is
    // left to restore from is the branch.
    repo.git("worktree", "prune");
    await restoreWorktree(repo.dir, path, branch);
    expect(repoAt(path).git("rev-parse", branch, "HEAD")).toBe(`${done}\n${done}\n`);
    // The branch is now checked out in the moved folder. Restoring has to fail and must not leave
    // an empty folder at the old path.
    repo.git("worktree", "move", path, `${path}-moved`);
    await expect(restoreWorktree(repo.dir, path, branch)).rejects.toThrow("qm/scout");
    expect(existsSync(path)).toBe(false);
  });

  it("refuses a folder without its branch or one git does not know, and deletes both on request", async () => {
    repo.commit("one");
    const path = join(place.rootDir, slug(repo.dir), "scout");
    // Made by hand, so there is neither a branch nor an entry in git. The file in it still counts
    // as something to lose.
    mkdirSync(path, { recursive: true });
    writeFileSync(join(path, "a"), "");
    expect(await leftoverOf(place)).toMatchObject({ hasBranch: false, hasFolder: true, registered: false, dirty: 1 });
    await expect(attachLeftover(place)).rejects.toThrow("There is no branch qm/scout to carry on from.");
    // Takes away the first reason to refuse, so that the second one shows: git doesn't know the
    // folder.
    repo.git("branch", "qm/scout");
    await expect(attachLeftover(place)).rejects.toThrow("The folder for qm/scout is not one git knows");
    await removeLeftover(place);
    expect([existsSync(path), await branchHead(repo.dir, "qm/scout")]).toEqual([false, null]);
    // An empty name would drop out of the joined path and leave the folder that holds all
    // worktrees of this project.
    await expect(removeLeftover({ ...place, name: "" })).rejects.toThrow("Give the agent a name");
  });
});

describe("a worktree whose agent put a repository of its own into it", () => {
  it.each(["nothing", "a repository"])("is deleted only when asked: %s in place of .git", async (left) => {
    repo.commit("one", { a: "1" });
    const { path } = (await worktreeFor(place))!;
    // In a worktree `.git` is a file that leads to the main repository. Without it, or with
    // another repository there, git's answers in this folder aren't about the worktree.
    rmSync(join(path, ".git"));
    if (left === "a repository") newRepo(path).commit("mine");
    await expect(removeWorktree({ ...place, path })).rejects.toThrow("has uncommitted changes");
    expect(existsSync(join(path, "a"))).toBe(true);
    await expect(attachLeftover(place)).rejects.toThrow("is not one git knows");
    await removeWorktree({ ...place, path, force: true });
    expect(existsSync(path)).toBe(false);
    // Clears what is left under the name, such as the branch, after which the name is free again.
    await removeLeftover(place);
    expect(await nameTaken(place)).toBe(false);
  });
});

describe("removing a worktree", () => {
  it("with submodules deletes none of their commits that nobody else has", async () => {
    const library = newRepo();
    library.commit("library", { "lib.txt": "1" });
    repo.git("submodule", "add", "-q", library.dir, "module");
    // Has git's status pass over any change in the submodule, so the removal has to look there in
    // spite of it.
    repo.git("config", "-f", ".gitmodules", "submodule.module.ignore", "all");
    repo.commit("with a module");
    const { path } = (await worktreeFor(place))!;
    const work = repoAt(path);
    work.git("submodule", "update", "-q", "--init");
    const module = repoAt(join(path, "module"));
    module.git("config", "user.name", "Ada Lovelace");
    module.git("config", "user.email", "ada@example.org");
    module.write("lib.txt", "2");
    // First stage: a file edited in the submodule but not committed.
    await expect(removeWorktree({ ...place, path })).rejects.toMatchObject({ status: " M module" });
    // Second stage: everything is committed, also in the worktree, but that records just the id.
    // The commit itself is in the submodule's repository, which would go with the folder.
    module.commit("newer");
    work.git("add", "-f", "module");
    work.git("commit", "-q", "-m", "newer module");
    await expect(removeWorktree({ ...place, path })).rejects.toMatchObject({
      status: " M module (holds commits that were never pushed)",
    });
    // Now the library has the commit too, so the same call goes through without `force`.
    module.git("push", "-q", "origin", "HEAD:refs/heads/newer");
    await removeWorktree({ ...place, path });
    expect(existsSync(path)).toBe(false);
  });

  it("asks nothing about what a sandbox left there whose program was killed", async () => {
    repo.commit("one");
    const { path } = (await worktreeFor(place))!;
    for (const name of [".bashrc", ".claude/settings.json"]) {
      repoAt(path).write(name, "");
      // Empty and write-protected, unlike `.keep` below, which is empty but can be written. The
      // refusal names `.keep` alone.
      chmodSync(join(path, name), 0o444);
    }
    repoAt(path).write(".keep", "");
    await expect(removeWorktree({ ...place, path })).rejects.toMatchObject({ status: "?? .keep" });
    rmSync(join(path, ".keep"));
    await removeWorktree({ ...place, path });
    expect(existsSync(path)).toBe(false);
  });

  it("leaves uncommitted work alone, even where the person's git hides new files", async () => {
    repo.commit("one");
    // Makes a plain `git status` say nothing of `draft`, so the check has to ask for new files
    // itself.
    repo.git("config", "status.showUntrackedFiles", "no");
    const { path } = (await worktreeFor(place))!;
    repoAt(path).write("draft", "mine");
    // Turns the refusal into a value, so that its class and its fields can both be checked. Had
    // the removal gone through, the class check would fail.
    const refusal = await removeWorktree({ ...place, path }).catch((error) => error);
    expect(refusal).toBeInstanceOf(DirtyWorktreeError);
    expect(refusal).toMatchObject({ path, status: "?? draft" });
    expect(existsSync(join(path, "draft"))).toBe(true);
    await removeWorktree({ ...place, path, force: true });
    expect(existsSync(path)).toBe(false);
  });

  it("keeps commits that are on no branch", async () => {
    repo.commit("one");
    const { path } = (await worktreeFor(place))!;
    const work = repoAt(path);
    work.git("checkout", "-q", "--detach");
    work.commit("beside the branch");
    await expect(removeWorktree({ ...place, path })).rejects.toMatchObject({
      status: " M HEAD (holds commits that are on no branch)",
    });
    // Any branch that holds the commit will do: after this nothing would be lost, and no `force`
    // is needed.
    work.git("branch", "kept");
    await removeWorktree({ ...place, path });
    expect(existsSync(path)).toBe(false);
  });

  it.each([
    ["the project is away", (dir: string) => renameSync(dir, `${dir}.away`)],
    ["git forgot it", (dir: string) => rmSync(join(dir, ".git/worktrees"), { recursive: true })],
    ["the project is no repository now", (dir: string) => rmSync(join(dir, ".git"), { recursive: true })],
  ])("asks first where git can't tell what would be lost: %s", async (_, lose) => {
    repo.commit("one", { a: "1" });
    const { path } = (await worktreeFor(place))!;
    repoAt(path).write("draft", "mine");
    // Comes after the draft is written, so there is work to lose at the moment when git can no
    // longer vouch for it.
    lose(repo.dir);
    const refusal = await removeWorktree({ ...place, path }).catch((error) => error);
    expect(refusal).toBeInstanceOf(DirtyWorktreeError);
    // Looks just for the draft, as other files may be listed too where git can't say which are
    // unchanged.
    expect(refusal.status).toContain("?? draft");
    expect(readFileSync(join(path, "draft"), "utf8")).toBe("mine");
    await removeWorktree({ ...place, path, force: true });
    expect(existsSync(path)).toBe(false);
    // A removal that was cut short can be asked for again.
    await removeWorktree({ ...place, path });
  });

  it("removes one whose folder is gone, and never a folder that is no worktree", async () => {
    repo.commit("one");
    const { path } = (await worktreeFor(place))!;
    rmSync(path, { recursive: true });
    await removeWorktree({ ...place, path });
    // The folder was missing from the start, so what has to go is git's own entry, which would
    // keep the branch taken.
    expect(repo.git("worktree", "list", "--porcelain")).not.toContain("qm/scout");
    const other = tempFolder();
    // `force` gives up uncommitted work, but it doesn't turn any folder into one that may be
    // deleted. The call passes without an error and leaves it alone.
    await removeWorktree({ ...place, path: other, force: true });
    expect(existsSync(other)).toBe(true);
  });
});
