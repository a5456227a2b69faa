// Merges of random work into random checkouts, with hooks that meddle and programs that die. QM_MERGES says how many.
import { chmodSync, existsSync, mkdirSync, readdirSync, rmSync, utimesSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { afterAll, afterEach, expect, test } from "vitest";
import { newRepo, removeTempFolders, repoAt, type TestRepo, tempFolder } from "./fixture";
import { at, type Dice, dice, FOLDERS, PATHS, put, state, text, work } from "./fixtures/randomWork";
import { useGit as runGit } from "./git";
import { differences, tryMerge } from "./incoming";
import { mergeInto, settleIn } from "./merge";
import { writeNames } from "./names";

afterAll(removeTempFolders);
// The git that `runGit` sets outlives a test, so a round that stopped halfway would leave its
// script to the next one.
afterEach(() => runGit(null));

const MERGES = Number(process.env.QM_MERGES ?? 12);
const FIRST = Number(process.env.QM_FIRST ?? 1);

/** What a hook does to files that the merge writes. */
function meddle({ pick, chance, below }: Dice, paths: string[]): string[] {
  // None to two steps. The first kind skips a link, since `>>` would write to the file it leads
  // to. About half of the steps also stage what they did.
  return Array.from({ length: below(3) }, () => {
    const path = `'${pick(paths)}'`;
    const edit = pick([
      `[ -L ${path} ] || echo formatted >> ${path}`,
      `rm -rf ${path}`,
      `rm -rf ${path}; echo new > ${path}`,
      `rm -rf ${path}; mkdir ${path}; echo new > ${path}/in`,
    ]);
    return `{ ${edit}; } 2>/dev/null${chance(0.5) ? `; git add -A ${path} 2>/dev/null` : ""}`;
  });
}

async function round(seed: number): Promise<string> {
  const luck = dice(seed);
  const { pick, chance, below } = luck;
  const repo = newRepo();
  const had = PATHS.slice(4).filter((path) => path !== ".gitmodules" && chance(0.6));
  for (const path of had) put(repo.dir, path, (full) => writeFileSync(full, text(below(5)).join("")));
  repo.write(".gitignore", "*.log\n");
  repo.write(".quillmoor/workflows/mine.json", "1\n");
  repo.commit("base");
  const module = chance(0.4);
  // Enters lib as a submodule at the checkout's own HEAD, with no repository behind it. The
  // agent's HEAD is one commit later than the one recorded first, so a second call there moves the
  // submodule on.
  const stand = ({ git }: TestRepo) =>
    git("update-index", "--add", "--cacheinfo", `160000,${git("rev-parse", "HEAD").trim()},lib`);
  if (module) {
    // Where nobody fetched it, it is an empty folder.
    repo.write(".gitmodules", '[submodule "lib"]\n\tpath = lib\n\turl = ../lib\n');
    stand(repo);
    mkdirSync(join(repo.dir, "lib"));
    repo.commit("a repository inside");
  }
  const worktree = join(tempFolder(), "fox");
  repo.git("worktree", "add", "-q", "-b", "qm/fox", worktree);
  const agent = repoAt(worktree);
  if (module && chance(0.5)) {
    stand(agent);
    agent.commit("moves it on");
  }
  work(worktree, luck, 1 + below(4));
  agent.commit("agent's");
  if (chance(0.7)) {
    work(repo.dir, luck, 1 + below(3));
    repo.commit("person's");
  }
  // Unsaved work that no merge minds, and some that each does.
  if (chance(0.5)) repo.write(".quillmoor/plan.md", "plan\n");
  if (chance(0.5)) repo.write(".quillmoor/workflows/mine.json", "2\n");
  if (chance(0.3)) put(repo.dir, `${pick(FOLDERS)}/own.log`, (full) => writeFileSync(full, "mine\n"));
  if (chance(0.1)) work(repo.dir, luck, 1);

  const squash = chance(0.4);
  const { tree } = await tryMerge(repo.dir, "qm/fox", "main");
  // What lies inside a submodule no merge touches, nor takes back.
  const files = tree ? (await differences(repo.dir, "HEAD", tree)).filter(({ repository }) => !repository) : [];
  const merged = files.map(({ path }) => path);
  const hook = merged.length > 0 && chance(0.6) ? meddle(luck, merged) : null;
  const refuses = hook !== null && chance(0.7);
  if (hook) {
    const name = pick(squash ? ["pre-commit", "commit-msg"] : ["pre-merge-commit", "commit-msg", "prepare-commit-msg"]);
    // The pauses give the kill below time to strike while the hook runs, before or after its
    // edits.
    const slow = chance(0.5) ? ["sleep 0.1"] : [];
    const lines = ["#!/bin/sh", ...slow, ...hook, ...slow, refuses ? "echo no way >&2; exit 1" : "exit 0"];
    repo.write(`.git/hooks/${name}`, writeNames(lines.join("\n")));
    chmodSync(join(repo.dir, ".git/hooks", name), 0o755);
  }
  const before = state(repo);
  const death = chance(0.5) ? pick(["both", "app", "app between two commands"]) : "";
  const isOld = chance(0.2);
  const dead = join(tempFolder(), "dead");
  if (death || isOld) {
    const bin = join(dirname(dead), "git");
    const wait = (below(30) / 100).toFixed(2);
    // Once the `dead` file exists, later calls fail, as if no app were there to make them. For a
    // death between commands the calls are counted: with a limit of 5, four run and the fifth
    // leaves the mark and exits with 137. Otherwise the script lets the merge or commit run for up
    // to 0.29 seconds and then strikes. `setsid` gives git a process group of its own, so that
    // `kill -- -$git` takes its hooks along. With "app", git finishes but its result is lost.
    const script = [
      "#!/bin/bash",
      isOld ? '[ "$1" = merge-tree ] && exit 129' : "",
      death ? `[ -e '${dead}' ] && exit 1` : 'exec git "$@"',
      ...(death.endsWith("commands")
        ? [`echo >> '${dead}.calls'; [ $(wc -l < '${dead}.calls') -lt ${5 + below(45)} ] && exec git "$@"`]
        : [
            `case " $* " in *" merge --"*|*" commit -m"*) ;; *) exec git "$@";; esac`,
            `setsid git "$@" & git=$!`,
            `sleep ${wait}; kill -0 $git 2>/dev/null || { wait $git; exit; }`,
            `touch '${dead}'`,
            death === "both" ? "kill -9 -- -$git; wait $git" : "wait $git",
          ]),
      `touch '${dead}'; exit 137`,
    ];
    writeFileSync(bin, script.join("\n"), { mode: 0o755 });
    // The script's folder is not put on the path, so the `git` it calls is the real one rather
    // than itself.
    runGit({ source: "system", bin, env: {}, pathDirs: [] });
  }
  const error = await mergeInto(repo.dir, "qm/fox", "main", { squash }).then(
    () => null,
    (failure: Error) => failure.message,
  );
  // Back to the real git first, since the script would go on failing the calls that `settleIn`
  // makes.
  runGit(null);
  const died = existsSync(dead);
  if (died) {
    // As after a start of the computer.
    const locks = readdirSync(join(repo.dir, ".git"), { recursive: true, encoding: "utf8" });
    // Dates the locks that were left to 1970, so that they look long abandoned to `settleIn`.
    for (const lock of locks.filter((name) => name.endsWith(".lock"))) utimesSync(join(repo.dir, ".git", lock), 0, 0);
    await settleIn(repo.dir);
  }

  // A hook that writes through a link meets files that the merge leaves alone. They stay, and the refusal names them.
  for (const name of error?.match(/stands as it is: (.+)\./)?.[1]?.split(", ") ?? []) {
    const path = name.replace(/^"|"$/g, "");
    expect(merged, `seed ${seed}: ${error}`).not.toContain(path);
    // Put back before `state` looks: an untracked file is deleted, a tracked one checked out
    // again. Otherwise the hook's own edit would count as a change by the merge.
    rmSync(at(repo.dir, path), { recursive: true, force: true });
    if (repo.git("ls-files", "--", path)) repo.git("checkout", "--", path);
  }

  const after = state(repo);
  const story = `seed ${seed}: ${squash ? "squash " : ""}${died ? `${death} died ` : ""}${hook ? `hook ${JSON.stringify(hook)} ${refuses} ` : ""}${error}`;
  // Either HEAD stayed, and the whole state with it, or the merge went through. Where hook steps
  // may have altered the result, the contents aren't compared.
  if (after.head === before.head) expect(after, story).toEqual(before);
  else {
    expect(after.merging, story).toBe(false);
    if (!hook?.length) {
      expect(after.changes, story).toEqual(before.changes);
      expect(repo.git("rev-parse", "HEAD^{tree}").trim(), story).toBe(tree);
    }
  }
  // Nothing of the merge may stay in .git: no lock, no file of the app's and no message such as
  // MERGE_MSG. Git itself keeps COMMIT_EDITMSG after an ordinary commit.
  const own = readdirSync(join(repo.dir, ".git")).filter(
    (name) => /lock|quillmoor|_MSG$/.test(name) && name !== "COMMIT_EDITMSG",
  );
  expect(own, story).toEqual([]);
  rmSync(repo.dir, { recursive: true });
  rmSync(worktree, { recursive: true });
  // Cuts from the first space to the first colon or semicolon, so that refusals over different
  // files read alike: "Merge conflict in a, b; the merge was aborted" becomes "Merge the merge was
  // aborted".
  return died ? `${death} died` : error === null ? "merged" : error.replace(/ .*?[:;]/, "").slice(0, 40);
}

test.each(Array.from({ length: MERGES }, (_, n) => FIRST + n))("merge %i", { timeout: 240_000 }, async (seed) => {
  const end = await round(seed);
  if (process.env.QM_MERGES) console.log(`END ${end}`);
});
