import {
  chmodSync,
  copyFileSync,
  existsSync,
  readFileSync,
  readlinkSync,
  renameSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from "node:fs";
import { join } from "node:path";
import { afterAll, afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import {
  gitBehind,
  type MergeRepo,
  newRepo,
  removeTempFolders,
  repoAt,
  repoToMerge,
  type TestRepo,
  tempFolder,
} from "./fixture";
import { useGit } from "./git";
import { finishReadiness, mergeInto } from "./merge";
import { createWorktree } from "./worktrees";

vi.setConfig({ testTimeout: 90_000, hookTimeout: 90_000 });
afterAll(removeTempFolders);

let repo: TestRepo;
let branch: MergeRepo["branch"];
let state: MergeRepo["state"];
beforeEach(() => {
  ({ repo, branch, state } = repoToMerge());
});
afterEach(() => useGit(null));

describe("a refused merge leaves the checkout as it was", () => {
  const refuses = async (sentence: string | RegExp, options = {}, from = repo.dir) => {
    const before = state();
    await expect(mergeInto(from, "qm/scout", "main", options)).rejects.toThrow(sentence);
    expect(state()).toEqual(before);
  };

  it.each([{ squash: false }, { squash: true }])("with a conflict: %o", async (options) => {
    repo.commit("mine", { "a ü": "mine\n", new: "also mine\n" });
    expect(await finishReadiness(repo.dir, repo.dir, "qm/scout", "main")).toMatchObject({ conflicts: ["a ü", "new"] });
    await refuses("Merge conflict in a ü, new; the merge was aborted and main is unchanged.", options);
  });

  it.each([["this git"], ["an older one", `case "$*" in merge-tree*) exit 129;; esac`]])(
    "where a file took the place of a folder that the agent worked in, with %s",
    async (_, script = "") => {
      repo.commit("settings", { "config/app.json": "1\n" });
      branch("qm/rex", () => repo.commit("edited", { "config/app.json": "2\n" }));
      branch("qm/ada", () => repo.commit("beside it", { other: "1\n" }));
      repo.git("rm", "-q", "config/app.json");
      repo.commit("one file", { config: "settings\n" });
      useGit(gitBehind(script));
      const before = state();
      const files = "(config, config/app.json|config/app.json, config)";
      const refusal = new RegExp(`^Merge conflict in ${files}; the merge was aborted and main is unchanged\\.$`);
      await expect(mergeInto(repo.dir, "qm/rex", "main")).rejects.toThrow(refusal);
      expect(state()).toEqual(before);
      await mergeInto(repo.dir, "qm/ada", "main");
      expect(repo.git("status", "--porcelain")).toBe("");
    },
  );

  it.each([{ squash: false }, { squash: true }])(
    "with a hook that edits files and then refuses: %o",
    async (options) => {
      repo.git("checkout", "-q", "qm/scout");
      repo.git("rm", "-q", "b");
      repo.commit("without b");
      repo.git("checkout", "-q", "main");
      const hook = "#!/bin/sh\necho formatted >> new; echo formatted >> 'a ü'\necho no way >&2; exit 1\n";
      for (const name of ["pre-commit", "pre-merge-commit"]) {
        repo.write(`.git/hooks/${name}`, hook);
        chmodSync(join(repo.dir, ".git/hooks", name), 0o755);
      }
      const before = state();
      await expect(mergeInto(repo.dir, "qm/scout", "main", options)).rejects.toThrow(
        /^The merge did not go through, and main is unchanged: no way\. What was edited in the merged files meanwhile is in git's stash\.$/,
      );
      expect(state().slice(0, 2)).toEqual(before.slice(0, 2));
      // It may as well have been the person, while the hook ran.
      expect(repo.git("show", "stash@{0}:new")).toBe("new\nformatted\n");
    },
  );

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
      const meddle = "rm new 'a ü'; echo mine > new; mkdir 'a ü'; echo mine > 'a ü/in'; echo 2 > link/own";
      repo.write(".git/hooks/pre-merge-commit", `#!/bin/sh\n${meddle}\n${unstage}\necho no way >&2; exit 1\n`);
      chmodSync(join(repo.dir, ".git/hooks/pre-merge-commit"), 0o755);
      await expect(mergeInto(repo.dir, "qm/rex", "main")).rejects.toThrow(
        /no way\. What was edited in the merged files meanwhile is in git's stash\. What was edited meanwhile stands as it is: sub\/own\.$/,
      );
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
    repo.git("sparse-checkout", "set", "in");
    useGit(gitBehind(`case "$*" in merge-tree*) exit 129;; esac`));
    await expect(mergeInto(repo.dir, "qm/eve", "main")).rejects.toThrow("Merge conflict in out/two; the merge was");
    useGit(null);
    repo.write(".git/hooks/commit-msg", "#!/bin/sh\necho no way; exit 1\n");
    chmodSync(join(repo.dir, ".git/hooks/commit-msg"), 0o755);
    const before = [...state(), repo.git("ls-files", "-t")];
    for (const squash of [false, true]) {
      await expect(mergeInto(repo.dir, "qm/ada", "main", { squash })).rejects.toThrow("main is unchanged: no way");
      expect([...state(), repo.git("ls-files", "-t")]).toEqual(before);
      expect(existsSync(join(repo.dir, ".git/MERGE_HEAD"))).toBe(false);
    }
  });

  it("with uncommitted work anywhere in the repository, but not for the plan file", async () => {
    repo.write("sub/.quillmoor/plan.md", "plan");
    repo.write(".quillmoor/plan.md", "plan");
    repo.write("b", "edited");
    const project = join(repo.dir, "sub");
    await refuses(`${project} has uncommitted changes; commit or stash them before merging.`, {}, project);
    repo.write("b", "b\n");
    expect((await finishReadiness(project, project, "qm/scout", "main")).baseReady).toBe(true);
    repo.git("add", ".quillmoor/plan.md");
    await refuses("has uncommitted changes");
    repo.git("reset", "-q");
    await mergeInto(project, "qm/scout", "main");
    expect(readFileSync(join(repo.dir, ".quillmoor/plan.md"), "utf8")).toBe("plan");
  });

  it.each([
    ["workflows", ".quillmoor/workflows/mine.json", ".quillmoor/workflows/theirs.json"],
    ["MCP servers", ".mcp.json", ".quillmoor/workflows/theirs.json"],
    ["more MCP servers", ".quillmoor/workflows/mine.json", ".mcp.json"],
  ])(
    "with %s that were saved to the project, once they are staged or the merge writes them",
    async (_, mine, theirs) => {
      repo.commit("saved", { [mine]: "1\n" });
      repo.git("checkout", "-q", "qm/scout");
      repo.commit("the agent saves, too", { [theirs]: "agent's\n" });
      repo.git("checkout", "-q", "main");
      repo.write(mine, "2\n");
      repo.write(theirs, "mine\n");
      await refuses("has uncommitted changes");
      rmSync(join(repo.dir, theirs));
      repo.git("add", mine);
      await refuses("has uncommitted changes");
      expect((await finishReadiness(repo.dir, repo.dir, "qm/scout", "main")).baseReady).toBe(false);
      repo.git("reset", "-q");
      repo.write(".quillmoor/workflows/new.json", "new\n");
      expect(await finishReadiness(repo.dir, repo.dir, "qm/scout", "main")).toMatchObject({
        ...{ baseReady: true, uncommitted: 2 },
      });
      await mergeInto(repo.dir, "qm/scout", "main");
      expect(repo.git("status", "--porcelain")).toBe(` M ${mine}\n?? .quillmoor/workflows/new.json\n`);
    },
  );

  it("when it would write over what the person's git ignores", async () => {
    repo.git("checkout", "-q", "qm/scout");
    repo.write("conf.local", "agent's");
    repo.write("build/out", "agent's");
    repo.git("add", "-f", "conf.local", "build/out");
    repo.git("commit", "-qm", "ignored files");
    repo.git("checkout", "-q", "main");
    repo.write("conf.local", "mine");
    repo.write("build", "a file of mine");
    await refuses(`Merging qm/scout would write over what git ignores in ${repo.dir}: build, conf.local.`);
    expect(readFileSync(join(repo.dir, "conf.local"), "utf8")).toBe("mine");
    const elsewhere = tempFolder();
    writeFileSync(join(elsewhere, "out"), "built");
    rmSync(join(repo.dir, "build"));
    rmSync(join(repo.dir, "conf.local"));
    symlinkSync(elsewhere, join(repo.dir, "build"));
    await refuses(`Merging qm/scout would write over what git ignores in ${repo.dir}: build.`);
    expect(readlinkSync(join(repo.dir, "build"))).toBe(elsewhere);
  });

  it("when it would write over edits that git was told to overlook", async () => {
    repo.git("update-index", "--assume-unchanged", "a ü", "b");
    repo.write("b", "my own setting");
    repo.write("a ü", "my own setting");
    await refuses(`Merging qm/scout would write over what git ignores in ${repo.dir}: a ü.`);
    expect(readFileSync(join(repo.dir, "a ü"), "utf8")).toBe("my own setting");
    repo.write("a ü", "a\n");
    repo.git("update-index", "--no-assume-unchanged", "a ü");
    await mergeInto(repo.dir, "qm/scout", "main");
    expect(readFileSync(join(repo.dir, "b"), "utf8")).toBe("my own setting");
  });

  it("when it would put a file in place of a submodule, but not because one was moved on", async () => {
    const library = newRepo();
    library.commit("library", { lib: "1" });
    repo.git("submodule", "add", "-q", library.dir, "module");
    repo.commit("with a module");
    const newer = library.commit("newer", { lib: "2" });
    branch("qm/rex", () => {
      repo.git("update-index", "--cacheinfo", `160000,${newer},module`);
      repo.git("commit", "-qm", "newer");
    });
    await mergeInto(repo.dir, "qm/rex", "main");
    await mergeInto(repo.dir, "qm/scout", "main");
    expect(repo.git("rev-parse", "HEAD:module").trim()).toBe(newer);
    const { path } = await createWorktree({ repoPath: repo.dir, name: "scout-2", rootDir: tempFolder() });
    const work = repoAt(path);
    work.git("rm", "-q", "module");
    work.commit("without", { module: "a file" });
    await expect(mergeInto(repo.dir, "qm/scout-2", "main")).rejects.toThrow(
      `Merging qm/scout-2 would replace a repository inside ${repo.dir}: module. Move what is in it away first.`,
    );
    expect(readFileSync(join(repo.dir, "module/lib"), "utf8")).toBe("1");
  });

  it.each(["index.lock", "refs/heads/main.lock"])(
    "while another git holds %s, and waits for it first",
    async (name) => {
      repo.commit("mine", { mine: "x" });
      const lock = join(repo.dir, ".git", name);
      writeFileSync(lock, "");
      const merged = mergeInto(repo.dir, "qm/scout", "main").catch((error: Error) => error.message);
      expect(await merged).toMatch(/^The merge did not go through, and main is unchanged: Another git command holds /);
      rmSync(lock);
      expect(repo.git("status", "--porcelain")).toBe("");
      // Left behind, it would make the next commit a merge without the branch's changes.
      expect(existsSync(join(repo.dir, ".git/MERGE_HEAD"))).toBe(false);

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
      repo.write("b", "an hour's work\n");
      repo.git("add", "b");
      copyFileSync(inGit("index"), inGit("staged"));
      repo.git("reset", "-q", "--hard");
      writeFileSync(inGit("index.lock"), "");
      // As git does it: what is staged and the end of the lock come in one moment.
      useGit(gitBehind(`case "$*" in *" merge "*) git "$@"; code=$?; touch .git/met; exit $code;; esac`));
      const stage = setInterval(() => {
        if (!existsSync(inGit("met"))) return;
        clearInterval(stage);
        repo.write("b", "an hour's work\n");
        copyFileSync(inGit("staged"), inGit("index.lock"));
        renameSync(inGit("index.lock"), inGit("index"));
      }, 50);
      await expect(mergeInto(repo.dir, "qm/scout", "main", options)).rejects.toThrow("main is unchanged");
      expect(repo.git("status", "--porcelain")).toBe("M  b\n");
      expect(readFileSync(join(repo.dir, "b"), "utf8")).toBe("an hour's work\n");

      repo.git("reset", "-q", "--hard");
      for (const name of ["pre-commit", "pre-merge-commit"]) {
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
      useGit(gitBehind(`case "$*" in *" merge --"[fn]*) echo mine > "a ü";; esac`));
      await expect(mergeInto(repo.dir, "qm/scout", "main", options)).rejects.toThrow(
        'What was edited meanwhile stands as it is: "a ü".',
      );
      expect(readFileSync(join(repo.dir, "a ü"), "utf8")).toBe("mine\n");
    },
  );

  it("on another branch, without common history, or in the middle of the person's own merge", async () => {
    repo.git("checkout", "-q", "-b", "next");
    await refuses(`main is not checked out in ${repo.dir} (it is on next); switch to main first.`);
    repo.git("checkout", "-q", "main");
    branch("same", () => repo.commit("nothing new"));
    repo.git("merge", "-q", "--no-ff", "--no-commit", "same");
    await refuses("has uncommitted changes");
    expect(repo.git("rev-parse", "MERGE_HEAD")).toBeTruthy();
    repo.git("merge", "--abort");
    repo.git("checkout", "-q", "--orphan", "fresh");
    repo.commit("rewritten");
    repo.git("branch", "-f", "main", "fresh");
    await refuses("qm/scout does not come from main's history: reset it onto main before landing.");
    expect(await finishReadiness(repo.dir, repo.dir, "qm/scout", "main")).toMatchObject({ unrelated: true, ahead: 0 });
    await expect(mergeInto(repo.dir, "qm/scout", "gone")).rejects.toThrow("There is no branch called gone.");
    // An agent that was hired on no branch is compared with the commit.
    const commit = repo.git("rev-parse", "qm/scout^").trim();
    await expect(mergeInto(repo.dir, "qm/scout", commit)).rejects.toThrow("compare with a branch first");
  });
});
