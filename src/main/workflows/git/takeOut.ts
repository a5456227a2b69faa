// Git asks before it writes the files of a merge. Those of a rebase, a reset, a cherry-pick or a forced checkout it writes
// first, and those of a merge where the office was too busy to answer.
import { existsSync } from "node:fs";
import { readFile, rm } from "node:fs/promises";
import { join } from "node:path";
import { git, gitOk, lines } from "../../git/git";
import { differences, type Incoming, tryMerge } from "../../git/incoming";
import { gitDirOf, topOf } from "../../git/repository";
import { unstage } from "../../git/stage";
import { differing, forgetMerge, NO_SIDEWAYS, rewrite, stash } from "../../git/takeBack";
import { real } from "./checkout";
import type { Move } from "./moves";

/**
 * Takes what a held move has brought into the folder out again, as far as it stands on another branch: left staged
 * there, the person's next commit would take it along. What they have changed themselves stays.
 */
export async function takeOut(folder: string, gitDir: string, { ref, from, to }: Move, head: string): Promise<void> {
  const name = (...what: string[]) => git(folder, ...what).catch(() => "");
  const [called, branch, picked] = await Promise.all([
    gitDirOf(folder).then(real),
    name("symbolic-ref", "--quiet", "HEAD"),
    name("rev-parse", "--verify", "--quiet", "CHERRY_PICK_HEAD"),
  ]);
  if (!from || !to || called !== gitDir || branch !== ref) return;
  if (!(await gitOk(folder, "diff-index", "--cached", "--quiet", to, "--"))) return;
  const isMerge = !picked && (await isPlainMerge(folder, to));
  if (!isMerge && !(await stands(folder, picked || to))) return putAside(folder, gitDir, from, to, head);
  await git(folder, ...NO_SIDEWAYS, "read-tree", "-m", "-u", to, from);
  if (picked) await git(folder, "cherry-pick", "--quit");
  if (isMerge) {
    await putBack(folder, join(gitDir, "MERGE_AUTOSTASH"));
    await forgetMerge(folder);
  }
  await forgetRebase(folder, gitDir);
}

/**
 * The same for work that was brought without its commits, by a patch or file by file, and stands nowhere else as it is now:
 * git's stash keeps it. What the person has staged besides stays staged, and a file stays that they have edited since.
 */
async function putAside(folder: string, gitDir: string, from: string, to: string, head: string): Promise<void> {
  const top = await topOf(folder);
  const fork = await git(top, "merge-base", from, head);
  const [agents, brought, edited] = await Promise.all([
    differences(top, fork, head),
    differences(top, from, to),
    differing(top, "--ignore-submodules=all"),
  ]);
  // What the person staged in a file of that name is theirs.
  const becomes = ({ path, blobs, change }: Incoming) => `${change === "D" ? "" : blobs.at(-1)} ${path}`;
  const its = new Set(agents.map(becomes));
  const files = brought.filter((file) => its.has(becomes(file)));
  if (files.length === 0) return;
  const tree = await git(top, "rev-parse", `${to}^{tree}`);
  await stash(top, { staged: tree, there: tree }, "An agent's work that was held on its way into this branch");
  const paths = files.map(({ path }) => path);
  await unstage(top, paths);
  await rewrite(
    top,
    files.filter(({ path }) => !edited.includes(path)),
  );
  if (existsSync(join(gitDir, "rebase-apply/applying"))) await git(top, "am", "--quit");
}

/** Whether a branch has that commit. */
const stands = async (folder: string, commit: string): Promise<boolean> =>
  (await git(folder, "for-each-ref", "--count=1", `--contains=${commit}`, "refs/heads").catch(() => "")) !== "";

/** A merge of what stands on branches, in which nobody had to settle anything: git can make it again. */
async function isPlainMerge(folder: string, commit: string): Promise<boolean> {
  const [onto, merged, more] = lines(await git(folder, "rev-parse", `${commit}^@`));
  if (!onto || !merged || more || !(await stands(folder, merged))) return false;
  const { tree, conflicts } = await tryMerge(folder, merged, onto);
  return conflicts.length === 0 && tree === (await git(folder, "rev-parse", `${commit}^{tree}`));
}

/** The person's unsaved work, which git puts aside. What doesn't fit any more it adds to its list of stashes by itself. */
async function putBack(folder: string, file: string): Promise<void> {
  const aside = (await readFile(file, "utf8").catch(() => "")).trim();
  if (aside && (await gitOk(folder, "stash", "apply", "--index", aside))) await rm(file);
}

/** One that couldn't leave the branch hasn't begun, but git keeps it, with the person's unsaved work put aside in it. */
async function forgetRebase(folder: string, gitDir: string): Promise<void> {
  const begun = join(gitDir, "rebase-merge");
  if (!existsSync(join(begun, "head-name"))) return;
  await putBack(folder, join(begun, "autostash"));
  await git(folder, "rebase", "--quit");
}
