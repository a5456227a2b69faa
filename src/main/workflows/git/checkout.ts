// In which repository an agent's folder lies, and whether git was called for that one.
import { realpath } from "node:fs/promises";
import { dirname, join, resolve } from "node:path";
import { isInside } from "../../base/folders";
import { git, lines, raw } from "../../git/git";

/** A repository's files as one folder holds them; all paths are real ones. */
interface Checkout {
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

/** Where git was called. */
interface Place {
  /** Of the agent's folder; null when that lies in no repository. */
  checkout: Checkout | null;
  /** The git folder that git was called with. */
  gitDir: string;
  /** In the agent's own folder, not in another checkout of the same repository. */
  own: boolean;
}

/** Finds where a hook was called; undefined for a repository that isn't the agent's: a clone, a submodule, a test's. */
export function createPlaces() {
  const checkouts = new Map<string, Promise<Checkout | null>>();

  async function checkoutOf(folder: string): Promise<Checkout | null> {
    const known = checkouts.get(folder) ?? checkoutAt(folder);
    checkouts.set(folder, known);
    const found = await known;
    // One may still be made there.
    if (!found) checkouts.delete(folder);
    return found;
  }

  return async (folder: string, { cwd, repo }: Record<string, unknown>): Promise<Place | undefined> => {
    if (typeof cwd !== "string" || typeof repo !== "string") return undefined;
    const [checkout, ...paths] = await Promise.all([checkoutOf(folder), real(folder), real(cwd), real(repo)]);
    const [own, called, gitDir] = paths;
    const within = isInside(own, called);
    if (!checkout) return within ? { checkout, gitDir, own: true } : undefined;
    if (!sharesRepository(checkout, gitDir)) return undefined;
    return { checkout, gitDir, own: gitDir === checkout.gitDir || within };
  };
}

/** Whether that git folder is the repository's or one of its checkouts'. A submodule's lies deeper. */
const sharesRepository = ({ commonDir }: Checkout, gitDir: string): boolean =>
  gitDir === commonDir || dirname(gitDir) === join(commonDir, "worktrees");

export const real = (path: string): Promise<string> => realpath(path).catch(() => path);
