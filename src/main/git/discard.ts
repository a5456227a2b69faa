import { lstat, rm } from "node:fs/promises";
import { relative, sep } from "node:path";
import { Refusal } from "../../shared/refusal";
import { git, gitRun, pieces, raw } from "./git";
import { containedEntry, inside } from "./paths";

/** Takes a file back to the last commit, or deletes it when the last commit doesn't have it. */
export async function discardFile(cwd: string, path: string): Promise<void> {
  const name = relative(cwd, inside(cwd, path)).split(sep).join("/");
  const full = await containedEntry(cwd, name);
  const known = await committedKind(cwd, name);
  if (known !== "blob" && (await lstat(full).catch(() => null))?.isDirectory()) {
    throw new Refusal(`${path} is a folder of its own, not a file: its changes can only be discarded there.`);
  }
  // A failed checkout is a failure: only a file that git never had is deleted, and of a link only the link.
  if (known) await git(cwd, "--literal-pathspecs", "checkout", "HEAD", "--", name);
  else await rm(full, { force: true });
}

/** What the last commit has under this very name; a folder there is not the file that is asked about. */
async function committedKind(cwd: string, name: string): Promise<string | undefined> {
  const head = await gitRun(cwd, ["rev-parse", "--verify", "--quiet", "HEAD"], { okCodes: [0, 1] });
  if (head.code === 1) return undefined;
  const [entry = ""] = pieces(await raw(cwd, "--literal-pathspecs", "ls-tree", "-z", "HEAD", "--", name));
  const tab = entry.indexOf("\t");
  const kind = entry.slice(0, tab).split(" ")[1];
  return entry.slice(tab + 1) === name && kind !== "tree" ? kind : undefined;
}
