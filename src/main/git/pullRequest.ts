// Pushes a branch to `origin` and proposes it there with `gh`, GitHub's own program.
import { Refusal } from "../../shared/refusal";
import { RunFailure, run } from "../base/run";
import { because, GitError, git, gitRun, lines } from "./git";
import { branchHead } from "./repository";

/** Pushes the branch under its own name up to that commit: the agent may have gone on since. */
export async function pushBranch(
  cwd: string,
  branch: string,
  head: string,
  env: Record<string, string>,
): Promise<void> {
  const ref = `refs/heads/${branch}`;
  // Nobody sits at the terminal that the app was started from.
  const push = ["push", "origin", `${head}:${ref}`];
  await gitRun(cwd, push, { env: { ...env, GIT_TERMINAL_PROMPT: "0" }, outlives: true }).catch((error) => {
    throw (error instanceof GitError && refusedBy(branch, error.stderr)) || error;
  });
  // It follows that one from now on. Git's own "-u" does so only for a whole branch, and fails no push by it, either.
  const follow = (key: string, to: string) => git(cwd, "config", "--replace-all", `branch.${branch}.${key}`, to);
  await follow("remote", "origin")
    .then(() => follow("merge", ref))
    .catch((error) => console.error("the upstream of a branch:", error));
}

/** What `origin` has against a push, where it was asked at all. */
function refusedBy(branch: string, stderr: string): Refusal | undefined {
  if (/^ ! \[rejected\]/m.test(stderr)) {
    return new Refusal(
      `Not pushed: ${branch} has commits on origin that are missing here. Have them merged into the branch, then push again.`,
    );
  }
  if (!/^ ! \[remote rejected\]/m.test(stderr)) return undefined;
  const said = lines(stderr).flatMap((row) => /^remote: *(\S.*)/.exec(row)?.[1]?.trim() ?? []);
  const why = said.join("\n") || /^ ! \[remote rejected\].*\((.+)\)$/m.exec(stderr)?.[1] || "it gave no reason.";
  return new Refusal(because(`Not pushed: origin refuses ${branch}`, why));
}

/** Gives the pull request's address, as far as `gh` prints one. The branch is pushed already. */
export async function createPr(cwd: string, branch: string, base: string, env: NodeJS.ProcessEnv): Promise<string> {
  const args = ["pr", "create", "--head", branch, "--base", await nameOnRemote(cwd, base), "--fill"];
  try {
    const { stdout } = await run("gh", args, { cwd, env });
    return lines(stdout.trim()).at(-1)?.trim() ?? "";
  } catch (error) {
    if (!(error instanceof RunFailure)) throw error;
    const missing = "gh, GitHub's program, is not installed.";
    const said = error.reason === "start" ? missing : lines(error.message).slice(0, 2).join(" ").trim();
    throw new Refusal(`${branch} is pushed to origin, but no pull request was opened: ${said}`);
  }
}

/** GitHub knows `origin/main` as `main`. */
async function nameOnRemote(cwd: string, base: string): Promise<string> {
  if (await branchHead(cwd, base)) return base;
  const remote = lines(await git(cwd, "remote")).find((name) => base.startsWith(`${name}/`));
  return remote ? base.slice(remote.length + 1) : base;
}
