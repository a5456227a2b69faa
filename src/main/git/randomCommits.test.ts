// Commits of random work in random states of the index, with a hook that refuses or lets them. QM_COMMITS says how many.
import { copyFileSync, existsSync, lstatSync, rmSync, statSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterAll, expect, test } from "vitest";
import { commitAll, commitStaged } from "./commit";
import { hook, newRepo, removeTempFolders } from "./fixture";
import { at, dice, PATHS, put, text, work } from "./fixtures/randomWork";
import { gitFolders } from "./gitFiles";
import { forgetNewFiles } from "./newFiles";

afterAll(removeTempFolders);

const COMMITS = Number(process.env.QM_COMMITS ?? 8);
/**
 * The first seed. With QM_COMMITS=1 and QM_FIRST=42 a run repeats seed 42 alone.
 */
const FIRST = Number(process.env.QM_FIRST ?? 1);
/** What lies in git's folder while a hook runs, and after the app has ended then. */
const LEFT = ["index", "quillmoor-new-files.json"];
const INDEX = "git ls-files --stage && git diff --cached --name-status && git status --porcelain=v2 -uall";
/** What git's arguments can name. */
const NAMES = PATHS.filter((path) => !/caf|gitmodules/.test(path));

/**
 * Builds a repository from the seed, commits in it and compares the outcome with what was noted
 * before. The random calls draw from one sequence, so adding, dropping or moving one changes what
 * the later ones give for the same seed.
 */
async function round(seed: number): Promise<string> {
  const luck = dice(seed);
  const { chance, below, pick } = luck;
  const repo = newRepo();
  const folder = chance(0.5) ? "shop" : ".";
  const cwd = join(repo.dir, folder);
  const { git } = repo;
  // Random arguments can make no sense to git, such as a path that isn't there; null then stands
  // for the failure and the round goes on. Calls that have to work use `git` itself, which throws.
  const allowed = (...args: string[]) => {
    try {
      return git(...args);
    } catch {
      return null;
    }
  };
  const edit = (steps: number) => {
    work(cwd, luck, steps);
    rmSync(join(cwd, ".gitmodules"), { recursive: true, force: true });
    for (const path of PATHS) {
      try {
        statSync(at(cwd, path));
      } catch (error) {
        // A link that leads to itself.
        if ((error as NodeJS.ErrnoException).code === "ELOOP") rmSync(at(cwd, path), { force: true });
      }
    }
  };
  repo.write(join(folder, "stays"), "1\n");
  for (const path of PATHS.slice(4)) {
    if (chance(0.6)) put(cwd, path, (full) => writeFileSync(full, text(below(5)).join("")));
  }
  rmSync(join(cwd, ".gitmodules"), { force: true });
  if (chance(0.3)) newRepo(join(cwd, "lib")).commit("inner", { b: "1\n" });
  repo.commit("base", { outside: "1\n", [join(folder, ".gitignore")]: "*.log\n" });
  // Nobody fetched it.
  if (chance(0.3)) rmSync(join(cwd, "lib/.git"), { recursive: true, force: true });
  // With its .git gone, lib is left an empty folder, like a submodule that was not fetched. Where
  // there was no lib, `force` makes this do nothing.
  if (!existsSync(join(cwd, "lib/.git"))) rmSync(join(cwd, "lib/b"), { force: true });
  const merges = chance(0.25);
  if (merges) {
    git("checkout", "-q", "-b", "theirs");
    edit(3);
    repo.commit("theirs", { outside: "theirs\n" });
    git("checkout", "-q", "-f", "main");
    edit(2);
    repo.commit("mine");
    // A conflict makes git exit with an error, which `allowed` swallows. The merge stays open for
    // the commit under test to finish.
    allowed("merge", "-q", "--no-commit", "--no-ff", "theirs");
    for (const path of git("diff", "--name-only", "--diff-filter=U", "-z").split("\0").filter(Boolean)) {
      const full = at(repo.dir, path);
      if (chance(0.9) && existsSync(full) && lstatSync(full).isFile()) writeFileSync(full, "settled\n");
    }
  }
  for (let n = 1 + below(3); n > 0; n--) {
    edit(below(4));
    for (let some = below(6); some > 0; some--) {
      const path = join(folder, pick(NAMES));
      // `add -A` stands twice to come up in two of five draws. `add -N` enters a path without its
      // content, and `rm --cached` drops the entry but leaves the file.
      const how = pick(["add -A", "add -A", "add -N", "rm -r -q --cached", "mv"]);
      allowed(...how.split(" "), "--", path, ...(how === "mv" ? [join(folder, `moved ${n}`)] : []));
    }
  }
  edit(below(3));
  if (chance(0.2)) newRepo(join(cwd, "new lib")).commit("inner", { b: "1\n" });
  if (chance(0.2))
    put(cwd, pick(NAMES), (full) => repo.write(join(folder, full.toString().slice(cwd.length), "a.log"), ""));
  if (chance(0.6)) {
    const name = pick(["outside", "outside too"]);
    repo.write(name, "2\n");
    git("add", pick(["-A", "-N"]), name);
  }

  const refuses = chance(0.6);
  // The hook copies both files while git waits for it, then exits with 1 to refuse or 0 to let the
  // commit through.
  hook(repo, ...LEFT.map((file) => `cp .git/${file} .git/then-${file} 2>/dev/null`), `exit ${Number(refuses)}`);
  const indexNow = () => git("-c", `alias.now=!${INDEX}`, "now").split("\n");
  const elsewhere = () => (folder === "." || merges ? "" : git("status", "--porcelain=v2", "--", ":(exclude)shop"));
  const [before, others, head] = [indexNow(), elsewhere(), git("rev-parse", "HEAD")];
  const commit = chance(0.75) ? commitAll : commitStaged;
  // Has to be read before the commit. It is null while the index holds a conflict, because git
  // writes no tree from that.
  const staged = allowed("write-tree");
  const error = await commit(cwd, "work").then(
    () => null,
    (failure: Error) => failure.message,
  );
  // The copy is there only if the hook ran, so this tells a refusal by the hook from one that came
  // before it.
  const asked = existsSync(join(repo.dir, ".git/then-index"));
  const story = `seed ${seed}: ${commit.name} in ${folder}${merges ? ", merging" : ""}, ${refuses ? "refused" : "let"}: ${error}`;
  if (error === null) {
    expect([refuses, elsewhere()], story).toEqual([false, others]);
    if (commit === commitStaged) expect(git("rev-parse", "HEAD^{tree}"), story).toBe(staged);
    else expect(git("status", "--porcelain", "--", folder), story).toBe("");
  } else {
    expect([git("rev-parse", "HEAD"), indexNow()], story).toEqual([head, before]);
    // Plays the app ending while the hook ran: the copied files are put back, and `forgetNewFiles`
    // has to bring the index to where it was before the commit.
    if (asked && existsSync(join(repo.dir, ".git", `then-${LEFT[1]}`))) {
      for (const file of LEFT) copyFileSync(join(repo.dir, `.git/then-${file}`), join(repo.dir, ".git", file));
      await forgetNewFiles((await gitFolders(repo.dir))!);
      expect(indexNow(), `${story}, and the app had ended`).toEqual(before);
    }
    // Git takes a deleted file for one in conflict that is like it.
    const known = merges ? /^Nothing |conflict|unable to stat/ : /^Nothing |^Outside this folder/;
    if (!asked) expect(error, story).toMatch(known);
    // Puts the claim to the test: staging the whole folder must yield no difference from HEAD.
    if (error === "Nothing to commit.") {
      git("add", "-A", "--", folder);
      expect(git("diff", "--cached", "--name-only", "--", folder), story).toBe("");
    }
  }
  rmSync(repo.dir, { recursive: true });
  return error === null
    ? `${commit.name} made it`
    : asked
      ? `${commit.name} refused`
      : error.replace(/.*?: /, "").slice(-60);
}

// Seeds count up from FIRST: the defaults, 8 and 1, give 1 to 8.
test.each(Array.from({ length: COMMITS }, (_, n) => FIRST + n))("commit %i", { timeout: 240_000 }, async (seed) => {
  const end = await round(seed);
  if (process.env.QM_COMMITS) console.log(`END ${end}`);
});
