/*
 * Makes merges through mergeInto break off on purpose, by hooks, locks, settings that git can't
 * read, conflicts and edits made meanwhile, and checks that nothing of the merge stays behind and
 * nobody's work is lost. Before each case a new repository comes with helpers: branch makes one to
 * merge, and state takes a snapshot to compare before and after. Some cases put a shell script in
 * front of git with useGit and gitBehind, so that something happens at an exact point of the
 * merge.
 */
import {
  chmodSync,
  copyFileSync,
  existsSync,
  mkdirSync,
  readFileSync,
  renameSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from "node:fs";
import { join } from "node:path";
import { afterAll, afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { gitBehind, type MergeRepo, removeTempFolders, repoToMerge, type TestRepo } from "./fixture";
import { useGit } from "./git";
import { mergeInto } from "./merge";
import { writeNames } from "./names";

vi.setConfig({ testTimeout: 90_000, hookTimeout: 90_000 });
afterAll(removeTempFolders);

let repo: TestRepo;
let branch: MergeRepo["branch"];
let state: MergeRepo["state"];
// A new repository for each case, since hooks, stashes and locks stay in the one that a case
// worked on.
beforeEach(() => {
  ({ repo, branch, state } = repoToMerge());
});
// Runs after a failed case too; otherwise the script that it put in front of git would serve the
// next ones.
afterEach(() => useGit(null));

describe("a merge that breaks off leaves the checkout as it was", () => {
  // As a project's profile names them, where git's own settings name nobody.
  const env = { GIT_AUTHOR_NAME: "Kim", GIT_COMMITTER_NAME: "Kim" };
  it.each([{ squash: false }, { squash: true, env }])(
    "with a hook that edits files and then refuses: %o",
    async (options) => {
      // The branch also deletes a file, so taking the merge back has to restore b as well as
      // remove what is new.
      repo.git("checkout", "-q", "qm/scout");
      repo.git("rm", "-q", "b");
      repo.commit("without b");
      repo.git("checkout", "-q", "main");
      const hook = "#!/bin/sh\necho formatted >> new; echo formatted >> 'a ü'\necho no way >&2; exit 1\n";
      // Git runs pre-merge-commit for a merge commit and pre-commit for an ordinary one, so the
      // hook stands under both names and refuses with or without squash.
      for (const name of ["pre-commit", "pre-merge-commit"]) {
        repo.write(`.git/hooks/${name}`, hook);
        chmodSync(join(repo.dir, ".git/hooks", name), 0o755);
      }
      // An empty name in the repository's settings goes before a global one, so the name can come
      // from env alone.
      if (options.env) repo.git("config", "user.name", "");
      const before = state();
      await expect(mergeInto(repo.dir, "qm/scout", "main", options)).rejects.toThrow(
        /^The merge did not go through, and main is unchanged: no way\. What was edited in the merged files meanwhile is in git's stash\.$/,
      );
      // Here the first two parts of the snapshot have to match; the stash that the refusal leaves
      // is looked at by itself below.
      expect(state().slice(0, 2)).toEqual(before.slice(0, 2));
      // It may as well have been the person, while the hook ran.
      expect(repo.git("show", "stash@{0}:new")).toBe("new\nformatted\n");
    },
  );

  it("with settings of submodules that git can't read, and a file whose name is no text", async () => {
    // Mode 160000 records a commit as a submodule's. No .gitmodules says where lib comes from, and
    // none is needed to write the entry.
    repo.git("update-index", "--add", "--cacheinfo", `160000,${repo.git("rev-parse", "HEAD").trim()},lib`);
    repo.git("commit", "-q", "-m", "a repository inside");
    branch("qm/ada", () => {
      // A conflict marker is no line of git's settings format, so git fails wherever it has to
      // read this file.
      repo.write(".gitmodules", "<<<<<<< HEAD\n");
      writeFileSync(writeNames(join(repo.dir, "caf\udce9")), "1\n");
      repo.git("add", ".gitmodules", ".");
      repo.git("commit", "-q", "-m", "work");
      rmSync(join(repo.dir, ".gitmodules"));
    });
    repo.write(".git/hooks/pre-merge-commit", "#!/bin/sh\necho no way >&2; exit 1\n");
    chmodSync(join(repo.dir, ".git/hooks/pre-merge-commit"), 0o755);
    const before = state();
    // The pattern ends right after the hook's words: as the hook edited nothing, no sentence about
    // a stash may follow, and the whole snapshot has to match.
    await expect(mergeInto(repo.dir, "qm/ada", "main")).rejects.toThrow(/main is unchanged: no way$/);
    expect(state()).toEqual(before);
  });

  it("as one commit, where git reads the settings of a submodule only after it has written all", async () => {
    const stage = (entry: string) => repo.git("update-index", "--add", "--cacheinfo", entry);
    const inside = () => stage(`160000,${repo.git("rev-parse", "HEAD").trim()},lib`);
    inside();
    // An empty folder is how a submodule looks that isn't checked out. Without it, git would take
    // lib for deleted.
    mkdirSync(join(repo.dir, "lib"));
    repo.commit("a repository inside", { ".gitmodules": '[submodule "lib"]\n\tpath = lib\n\turl = ../lib\n' });
    // The first two lines are valid and the third is not. The text goes into the index as
    // .gitmodules by its hash, so the broken file never stands in the folder under that name.
    repo.write("torn", '[submodule "lib"]\n\tpath = lib\nwrong 1\n');
    stage(`100644,${repo.git("hash-object", "-w", "torn").trim()},.gitmodules`);
    rmSync(join(repo.dir, "torn"));
    // HEAD has moved since the first call, so lib now names another commit and the branch changes
    // the submodule too.
    inside();
    const tree = repo.git("write-tree").trim();
    // The commit is made from the index alone. Nothing of the branch is checked out before the
    // merge does it.
    repo.git("branch", "qm/ada", repo.git("commit-tree", tree, "-p", "HEAD", "-m", "work").trim());
    repo.git("reset", "-q", "--hard");
    const before = state();
    await expect(mergeInto(repo.dir, "qm/ada", "main", { squash: true })).rejects.toThrow(/main is unchanged:/);
    expect(state()).toEqual(before);
  });

  it.each([
    ["takes out of the index", "git read-tree HEAD"],
    ["leaves staged", ""],
  ])(
    "with a hook that puts others in the place of files that it %s, and writes elsewhere through a link",
    async (_, unstage) => {
      repo.commit("a folder", { "sub/own": "1\n" });
      branch("qm/rex", () => {
        symlinkSync("sub", join(repo.dir, "link"));
        repo.commit("a link", { new: "new\n", "a ü": "theirs\n" });
      });
      // The hook replaces one merged file by another and one by a folder. Then it writes through
      // the link that the merge brought, into sub/own, which the merge itself doesn't touch.
      const meddle = "rm new 'a ü'; echo mine > new; mkdir 'a ü'; echo mine > 'a ü/in'; echo 2 > link/own";
      repo.write(".git/hooks/pre-merge-commit", `#!/bin/sh\n${meddle}\n${unstage}\necho no way >&2; exit 1\n`);
      chmodSync(join(repo.dir, ".git/hooks/pre-merge-commit"), 0o755);
      await expect(mergeInto(repo.dir, "qm/rex", "main")).rejects.toThrow(
        /no way\. What was edited in the merged files meanwhile is in git's stash\. What was edited meanwhile stands as it is: sub\/own\.$/,
      );
      // The merged files and the link are gone again, while the edit outside the merge stays in
      // place, not staged. What replaced the merged files has to be in the stash.
      expect(repo.git("status", "--porcelain")).toBe(" M sub/own\n");
      expect(["new", "a ü/in"].map((path) => repo.git("show", `stash@{0}:${path}`))).toEqual(["mine\n", "mine\n"]);
    },
  );

  it("with a hook that refuses or a conflict, where a sparse checkout leaves merged files out", async () => {
    branch("qm/rex", () => repo.commit("both", { "in/one": "1\n", "out/one": "1\n" }));
    await mergeInto(repo.dir, "qm/rex", "main");
    branch("qm/ada", () => repo.commit("again", { "in/one": "2\n", "out/one": "2\n", "out/new": "1\n" }));
    branch("qm/eve", () => repo.commit("theirs", { "out/two": "1\n" }));
    repo.commit("ours", { "out/two": "2\n" });
    // From here on, files under out are in the index but not in the folder, so their absence must
    // not be taken for somebody's deletion.
    repo.git("sparse-checkout", "set", "in");
    useGit(gitBehind(`case "$*" in merge-tree*) exit 129;; esac`));
    await expect(mergeInto(repo.dir, "qm/eve", "main")).rejects.toThrow("Merge conflict in out/two; the merge was");
    useGit(null);
    // Git runs commit-msg for merges and ordinary commits alike, so one hook serves both rounds.
    // It speaks on stdout, unlike the hooks above.
    repo.write(".git/hooks/commit-msg", "#!/bin/sh\necho no way; exit 1\n");
    chmodSync(join(repo.dir, ".git/hooks/commit-msg"), 0o755);
    // The -t option tells which entries are left out of the folder; a file of out that was written
    // back would show here.
    const before = [...state(), repo.git("ls-files", "-t")];
    for (const squash of [false, true]) {
      await expect(mergeInto(repo.dir, "qm/ada", "main", { squash })).rejects.toThrow("main is unchanged: no way");
      expect([...state(), repo.git("ls-files", "-t")]).toEqual(before);
      expect(existsSync(join(repo.dir, ".git/MERGE_HEAD"))).toBe(false);
    }
  });

  // The first lock stops whatever writes the index, the second only the move of the branch, when
  // the merge's files are already written.
  it.each(["index.lock", "refs/heads/main.lock"])(
    "while another git holds %s, and waits for it first",
    async (name) => {
      repo.commit("mine", { mine: "x" });
      const lock = join(repo.dir, ".git", name);
      writeFileSync(lock, "");
      const began = performance.now();
      const merged = mergeInto(repo.dir, "qm/scout", "main").catch((error: Error) => error.message);
      expect(await merged).toMatch(/^The merge did not go through, and main is unchanged: Another git command holds /);
      // Once, not again each time it looks whether there is something to take back.
      expect(performance.now() - began).toBeLessThan(20_000);
      rmSync(lock);
      expect(repo.git("status", "--porcelain")).toBe("");
      // Left behind, it would make the next commit a merge without the branch's changes.
      expect(existsSync(join(repo.dir, ".git/MERGE_HEAD"))).toBe(false);

      // The second time the lock goes away while the merge waits, and the same merge has to go
      // through.
      writeFileSync(lock, "");
      setTimeout(() => rmSync(lock), 300);
      await mergeInto(repo.dir, "qm/scout", "main");
      expect(readFileSync(join(repo.dir, "new"), "utf8")).toBe("new\n");
    },
  );

  it.each([{ squash: false }, { squash: true }])(
    "without what somebody stages while it waits for a lock, or while a hook runs: %o",
    async (options) => {
      repo.commit("mine", { mine: "x" });
      const inGit = (name: string) => join(repo.dir, ".git", name);
      // Prepares an index in which b is staged and keeps it aside. The reset takes the edit out of
      // the folder, but its blob stays in the repository, so the kept index can be put in place
      // later.
      repo.write("b", "an hour's work\n");
      repo.git("add", "b");
      copyFileSync(inGit("index"), inGit("staged"));
      repo.git("reset", "-q", "--hard");
      writeFileSync(inGit("index.lock"), "");
      // As git does it: what is staged and the end of the lock come in one moment.
      useGit(gitBehind(`case "$*" in *" merge "*) git "$@"; code=$?; touch .git/met; exit $code;; esac`));
      // The file met appears once a merge command has ended, so the staging falls into the time in
      // which the merge waits. Renaming the lock onto the index is one step, with no gap between.
      const stage = setInterval(() => {
        if (!existsSync(inGit("met"))) return;
        clearInterval(stage);
        repo.write("b", "an hour's work\n");
        copyFileSync(inGit("staged"), inGit("index.lock"));
        renameSync(inGit("index.lock"), inGit("index"));
      }, 50);
      await expect(mergeInto(repo.dir, "qm/scout", "main", options)).rejects.toThrow("main is unchanged");
      // M in the first column means staged, and the blank after it that the folder agrees: the
      // work is just as it was staged.
      expect(repo.git("status", "--porcelain")).toBe("M  b\n");
      expect(readFileSync(join(repo.dir, "b"), "utf8")).toBe("an hour's work\n");

      repo.git("reset", "-q", "--hard");
      for (const name of ["pre-commit", "pre-merge-commit"]) {
        // Git points a hook to an index by GIT_INDEX_FILE. Without it, git add writes the
        // repository's usual index, as a person would from another window.
        repo.write(`.git/hooks/${name}`, "#!/bin/sh\necho more work > b; unset GIT_INDEX_FILE; git add b; exit 1\n");
        chmodSync(join(repo.dir, ".git/hooks", name), 0o755);
      }
      await expect(mergeInto(repo.dir, "qm/scout", "main", options)).rejects.toThrow("is in git's stash");
      expect(repo.git("status", "--porcelain")).toBe("");
      expect(repo.git("show", "stash@{0}:b")).toBe("more work\n");
    },
  );

  it.each([{ squash: false }, { squash: true }])(
    "with what somebody saved in a file of the merge right before it: %o",
    async (options) => {
      // The script writes the file just before git gets the merge command, so the edit was there
      // first: it has to stay in place and not go to the stash.
      useGit(gitBehind(`case "$*" in *" merge --"[fn]*) echo mine > "a ü";; esac`));
      await expect(mergeInto(repo.dir, "qm/scout", "main", options)).rejects.toThrow(
        'What was edited meanwhile stands as it is: "a ü".',
      );
      expect(readFileSync(join(repo.dir, "a ü"), "utf8")).toBe("mine\n");
    },
  );
});
