/*
 * Runs the commit functions against real git repositories and compares index, status and committed
 * content before and after. Each test builds its own repository, brings files and index into an
 * awkward state, often installs a hook, then commits and asks git itself what came of it. Where a
 * commit is refused, the index must equal the snapshot taken just before the call, so that
 * snapshot has to come after the last change to the files. Hooks talk to the tests through their
 * exit status and through files inside .git, which git never lists as work.
 */
import { existsSync, mkdirSync, renameSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterAll, describe, expect, it, vi } from "vitest";
import { commitAll, commitStaged } from "./commit";
import { hook, newRepo, removeTempFolders, type TestRepo } from "./fixture";
import { gitFolders } from "./gitFiles";
import { forgetNewFiles } from "./newFiles";
import { stage, unstage } from "./stage";
import { worktreeStatus } from "./status";

vi.setConfig({ testTimeout: 90_000 });
afterAll(removeTempFolders);

/**
 * The two outputs complement each other: the first holds modes, blob ids and conflict stages, the
 * second tells an entry made by "add -N" from an empty file that is really staged.
 */
const indexOf = ({ git }: TestRepo) => [git("ls-files", "--stage"), git("status", "--porcelain")];

describe("a commit that a hook refuses", () => {
  it.each([
    ["in a whole project", ""],
    ["in a subfolder of its repository", "shop"],
  ])("leaves the index as it was, so that the next one takes the files as they are then: %s", async (_, folder) => {
    const repo = newRepo();
    const at = (name: string) => join(folder, name);
    // With an empty folder, join gives back the bare name, so the same steps serve both cases.
    const had = ["gone", "file", "folder/one", "folder/two"].map((name) => [at(name), "1\n"]);
    repo.commit("base", { [at("a")]: "1\n", ...Object.fromEntries(had), outside: "1\n" });
    repo.write(at("a"), "43\n");
    repo.write(at("mine"), "staged\n");
    repo.git("add", at("mine"));
    repo.write(at("new ü"), "43\n");
    repo.write(at("folder/named"), "1\n");
    // This entry has no content yet, and its file vanishes below when "folder" turns into a file.
    // A refused commit has to bring even such an entry back.
    repo.git("add", "-N", at("folder/named"));
    for (const name of ["gone", "file", "folder"]) rmSync(join(repo.dir, at(name)), { recursive: true });
    repo.write(at("file/now a folder"), "1\n");
    repo.write(at("folder"), "now a file\n");
    // Once the files say 44, grep finds nothing and itself returns 1, so the hook passes only
    // through its closing "exit 0".
    hook(repo, "grep -rq 43 . --include=a --include='new*' && { echo 43 is wrong; exit 1; }", "exit 0");
    const before = indexOf(repo);
    // The hook's own words arrive because commitAll's dry run, which runs no hook, still finds
    // something to commit and so the first error is thrown on.
    await expect(commitAll(join(repo.dir, folder), "answer 43")).rejects.toThrow("43 is wrong");
    expect(indexOf(repo)).toEqual(before);
    for (const name of ["a", "new ü"]) repo.write(at(name), "44\n");
    await commitAll(join(repo.dir, folder), "answer 44");
    expect(repo.git("status", "--porcelain")).toBe("");
    expect([repo.git("show", `HEAD:${at("a")}`), repo.git("show", `HEAD:${at("new ü")}`)]).toEqual(["44\n", "44\n"]);
  });

  it("does so also where the app ends before the hook, by its next start", async () => {
    const repo = newRepo();
    repo.commit("base", { "shop/a": "1\n", "shop/folder/in": "1\n" });
    repo.write("shop/new ü", "43\n");
    rmSync(join(repo.dir, "shop/folder"), { recursive: true });
    repo.write("shop/folder", "now a file\n");
    // A repository of its own inside the folder, unknown to the outer one, is among the new things
    // to be taken.
    newRepo(join(repo.dir, "shop/inner")).commit("inner", { b: "1\n" });
    repo.write("shop/mine", "1\n");
    repo.git("add", "-N", "shop/mine");
    const before = indexOf(repo);
    const files = ["index", "quillmoor-new-files.json"];
    // What lies there while the hook runs.
    hook(repo, ...files.map((file) => `cp .git/${file} .git/${file}.then`), "exit 1");
    await expect(commitAll(join(repo.dir, "shop"), "answer 43")).rejects.toThrow();
    expect(indexOf(repo)).toEqual(before);
    // The refused commit has already tidied up, so the copies made by the hook are put back to
    // recreate what an app that ended midway would leave.
    for (const file of files) renameSync(join(repo.dir, `.git/${file}.then`), join(repo.dir, ".git", file));
    // Without this difference the comparison after forgetNewFiles would prove nothing.
    expect(indexOf(repo)).not.toEqual(before);
    await forgetNewFiles((await gitFolders(repo.dir))!);
    expect(indexOf(repo)).toEqual(before);
    expect(existsSync(join(repo.dir, ".git", files[1]!))).toBe(false);
  });

  it("leaves a merge under way as it stands", async () => {
    const repo = newRepo();
    repo.commit("base", { a: "1\n", b: "1\n", c: "1\n" });
    repo.git("checkout", "-q", "-b", "theirs");
    repo.commit("theirs", { a: "theirs\n", b: "theirs\n", c: "theirs\n" });
    repo.git("checkout", "-q", "main");
    // "b" is left alone on this side, so it merges without conflict while "a" and "c" conflict.
    repo.commit("mine", { a: "mine\n", c: "mine\n" });
    expect(() => repo.git("merge", "-q", "theirs")).toThrow();
    repo.write("a", "both\n");
    // A missing file counts as "edited" in stateOf, so deleting it settles the conflict and
    // commitAll lets it through.
    rmSync(join(repo.dir, "c"));
    hook(repo, "exit 1");
    const before = indexOf(repo);
    await expect(commitAll(repo.dir, "settled")).rejects.toThrow();
    expect(indexOf(repo)).toEqual(before);
    hook(repo, "exit 0");
    await commitAll(repo.dir, "settled");
    // Two parents show that the commit concluded the merge rather than becoming an ordinary one.
    expect(repo.git("log", "-1", "--format=%P").trim().split(" ")).toHaveLength(2);
    expect(repo.git("ls-tree", "-r", "--name-only", "HEAD")).toBe("a\nb\n");
    expect(repo.git("show", "HEAD:a", "HEAD:b")).toBe("both\ntheirs\n");
  });
});

// With "outside" staged, commitAll names the changed paths one by one and commits with --only;
// with nothing there it uses --include.
it.each([
  { outside: "nothing", staged: [] },
  { outside: "something", staged: ["outside"] },
])(
  "takes what a hook formats, in a subfolder with $outside staged outside, and leaves nothing of the old form staged",
  async ({ staged }) => {
    const repo = newRepo();
    const head = repo.commit("base", { "shop/a": "1\n", "shop/folder/in": "1\n", "shop/file": "1\n" });
    // Nobody fetched it.
    mkdirSync(join(repo.dir, "shop/lib"));
    // Mode 160000 records a commit instead of a file, so git sees a submodule at the empty folder.
    repo.git("update-index", "--add", "--cacheinfo", `160000,${head},shop/lib`);
    repo.commit("a repository inside");
    for (const name of staged) {
      repo.write(name, "1\n");
      repo.git("add", name);
    }
    // The filter leaves out deleted paths, which the loop would otherwise create anew by appending
    // to them.
    hook(repo, "for f in $(git diff --cached --name-only --diff-filter=AM); do echo formatted >> $f; git add $f; done");
    repo.write("shop/a", "2\n");
    repo.write("shop/new", "2\n");
    rmSync(join(repo.dir, "shop/folder"), { recursive: true });
    repo.write("shop/folder", "now a file\n");
    rmSync(join(repo.dir, "shop/file"));
    // The old path "shop/file" differs from the last commit but is a plain folder now, so
    // changedIn drops it and relies on "shop/file/in" to stand for it.
    repo.write("shop/file/in", "2\n");
    await commitAll(join(repo.dir, "shop"), "formatted");
    // Had the unformatted "shop/a" stayed staged, it would show here as "MM", differing from both
    // the commit and the file.
    expect(repo.git("status", "--porcelain")).toBe(staged.map((name) => `A  ${name}\n`).join(""));
    expect(repo.git("show", "HEAD:shop/a", "HEAD:shop/new", "HEAD:shop/file/in")).toBe("2\nformatted\n".repeat(3));
  },
);

// The rebase checks out "theirs" and replays it on "main", so all three cases stop at the same
// conflict in "shop/a", with "outside" already staged.
it.each([
  { commit: commitAll, step: ["cherry-pick", "theirs"] },
  { commit: commitStaged, step: ["cherry-pick", "theirs"] },
  { commit: commitAll, step: ["rebase", "main", "theirs"] },
])("ends a $step.0 with all that it brought, also from a subfolder: $commit.name", async ({ commit, step }) => {
  const repo = newRepo();
  repo.commit("base", { "shop/a": "1\n", outside: "1\n" });
  repo.git("checkout", "-q", "-b", "theirs");
  repo.commit("theirs", { "shop/a": "theirs\n", outside: "theirs\n" });
  repo.git("checkout", "-q", "main");
  repo.commit("mine", { "shop/a": "mine\n" });
  expect(() => repo.git(...step)).toThrow();
  repo.write("shop/a", "both\n");
  // commitStaged refuses any path still in conflict, while commitAll takes the settled file from
  // the folder.
  if (commit === commitStaged) repo.git("add", "shop/a");
  // "outside" lies beyond this folder: without endsWithAll, commitAll would leave it staged and
  // commitStaged would refuse.
  await commit(join(repo.dir, "shop"), "picked");
  expect(repo.git("status", "--porcelain")).toBe("");
  expect(repo.git("show", "HEAD:shop/a", "HEAD:outside")).toBe("both\ntheirs\n");
});

it("says plainly that there is nothing to commit where all that was staged was taken back since, and keeps it staged", async () => {
  const repo = newRepo();
  repo.commit("base", { a: "1\n", b: "1\n" });
  for (const name of ["a", "new"]) repo.write(name, "2\n");
  repo.git("add", "a", "new");
  // The file stays on disk, so taking everything in again cancels this staged deletion.
  repo.git("rm", "-q", "--cached", "b");
  repo.write("a", "1\n");
  // Only git holds it by now.
  rmSync(join(repo.dir, "new"));
  const before = indexOf(repo);
  // Status still lists changes, so the early check passes; git then exits with 1, and so does the
  // dry run, which turns the error into this refusal.
  await expect(commitAll(repo.dir, "nothing")).rejects.toThrow(/^Nothing to commit\.$/);
  expect(indexOf(repo)).toEqual(before);
});

it("says that hooks still run where something is staged meanwhile", async () => {
  const repo = newRepo();
  repo.commit("base", { a: "1\n" });
  for (const name of ["a", "b"]) repo.write(name, "2\n");
  // The first marker tells the test that the hook has begun, the second lets it finish, so staging
  // surely falls in between.
  hook(repo, "touch .git/begun", "until [ -e .git/end ]; do sleep 0.1; done");
  // Not awaited yet, as it can't settle before ".git/end" is written.
  const done = commitAll(repo.dir, "slow");
  await vi.waitUntil(() => existsSync(join(repo.dir, ".git/begun")), 20_000);
  await expect(stage(repo.dir, ["a"])).rejects.toThrow("Git's hooks are still running here");
  repo.write(".git/end", "");
  await done;
  await stage(repo.dir, ["a"]);
});

it("stages and unstages a file whose name is no text", async () => {
  const repo = newRepo();
  repo.commit("base", { a: "1\n" });
  // As latin1 the character becomes the single byte FC, which is not valid UTF-8; a plain string
  // path would be written as two bytes.
  writeFileSync(Buffer.from(`${repo.dir}/k\xfcche`, "latin1"), "1\n");
  const { untracked } = await worktreeStatus(repo.dir);
  await stage(
    repo.dir,
    untracked.map(({ path }) => path),
  );
  const { staged } = await worktreeStatus(repo.dir);
  expect(staged).toEqual([{ path: expect.stringMatching(/^k.che$/), status: "added" }]);
  await unstage(repo.dir, [staged[0]!.path]);
  // The path has to come back just as it was first listed, after a full round through stage and
  // unstage.
  expect(await worktreeStatus(repo.dir)).toMatchObject({ staged: [], untracked });
});
