// In which repository an agent's folder lies, and whether git was called for that one.
import { realpath } from "node:fs/promises";
import { dirname, join, resolve } from "node:path";
import { git, lines, raw } from "../../git/git";

/** A repository's files as one folder holds them; all paths are real ones. */
export interface Checkout {
  top: string;
  /** The repository's own git folder, or the one that it keeps for this checkout. */
  gitDir: string;
  /** The repository's. */
  commonDir: string;
}

/** The checkout that the folder lies in, or null. */
export async function checkoutAt(folder: string): Promise<Checkout | null> {
  const asked = ["--show-toplevel", "--absolute-git-dir", "--git-common-dir"];
  const [top, gitDir, commonDir] = lines(await raw(folder, "rev-parse", ...asked).catch(() => ""));
  if (!top || !gitDir || !commonDir) return null;
  return { top, gitDir: await real(gitDir), commonDir: await real(resolve(folder, commonDir)) };
}

/** The repository's own hooks: where its settings say, else in its git folder. */
export async function originalHooks({ top }: Pick<Checkout, "top">): Promise<string> {
  const hooks = await git(top, "rev-parse", "--git-path", "hooks").catch(() => "");
  return hooks && resolve(top, hooks);
}

/** Whether that git folder is the repository's or one of its checkouts'. A submodule's lies deeper. */
export const sharesRepository = ({ commonDir }: Checkout, gitDir: string): boolean =>
  gitDir === commonDir || dirname(gitDir) === join(commonDir, "worktrees");

export const real = (path: string): Promise<string> => realpath(path).catch(() => path);
