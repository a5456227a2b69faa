/*
 * Answers a window's requests about git and the files in an agent's folder. Each handler looks the
 * agent up by its id, which also refuses what doesn't fit the request, and then hands the folder
 * to the function that does the work. Nothing is kept between requests, so a changed base counts
 * from the next one on. Commits and merges are reported back through the dependencies once they
 * are made.
 */
import type { Handlers } from "../../bridge/table";
import type { AgentRecord } from "../../shared/agents";
import { staysBehind } from "../../shared/code";
import { Refusal } from "../../shared/refusal";
import { isInside } from "../base/folders";
import { assertBranch, assertSeen, branches, placeOf, repoInfo, reposIn } from "./branches";
import { changes, listFiles, staleHint } from "./changes";
import { commitAll, commitStaged } from "./commit";
import { discardFile } from "./discard";
import { gitInfo } from "./git";
import { clampPage, commitDetail, history, inPlaceHistory } from "./history";
import { createLookup, isPlainFolder } from "./lookup";
import { mergeInto, NothingToMerge } from "./merge";
import { readWorktreeFile, writeWorktreeFile } from "./paths";
import { checkedOutBranch, standingBase, standingBranch } from "./repository";
import { inSentences } from "./sentences";
import { branchFileDiff, commitDiff, dirtyDiff } from "./sides";
import { stage, unstage } from "./stage";
import { worktreeStatus } from "./status";

export interface GitRequestsDeps {
  agent: (id: string) => AgentRecord | undefined;
  /** Stores the agent's new base and saves the agents. */
  setBase: (id: string, base: string) => void;
  /** That commit of the agent's branch was merged. */
  merged: (agent: AgentRecord, head: string) => Promise<void>;
  /** The person made that commit of what lay in the agent's folder. */
  committed: (agent: AgentRecord, made: string) => Promise<void>;
  /** Under whom commits are made in that folder of a project. */
  identityFor: (folder: string) => Promise<Record<string, string>>;
  /** The files of a folder that isn't a repository. */
  listFolderFiles: (folder: string) => Promise<string[]>;
}

/**
 * The whole table goes through `inSentences`, so a handler may simply throw.
 */
export function createGitRequests(deps: GitRequestsDeps): Handlers {
  const { agent, setBase, merged, committed, identityFor, listFolderFiles } = deps;
  const { agentOf, worktreeOf, folderOf } = createLookup(agent);
  const filesOf = async (found: AgentRecord) =>
    (await isPlainFolder(found)) ? listFolderFiles(found.cwd) : listFiles(found.cwd);

  /** A worktree, which subagents may share, lies outside of its project. */
  const commit = async (make: typeof commitAll, id: string, message: string, repo?: string | null) => {
    const found = await folderOf(id, repo);
    const { repoPath, cwd } = found;
    // An agent at work in `/p/app` of the project `/p` commits under the identity for `/p/app`;
    // one in a worktree elsewhere under that for `/p`.
    const made = await make(cwd, message, await identityFor(isInside(repoPath, cwd) ? cwd : repoPath));
    // With a repository named, the commit went into one inside the agent's folder and not into the
    // agent's own, so it isn't reported. Neither is a commit that wasn't made.
    if (made && typeof repo !== "string") await committed(found, made);
  };

  return inSentences({
    "git:info": () => gitInfo(),
    "repo:branches": (_, folder) => repoInfo(folder),

    "code:place": async (_, id) => {
      const { cwd, branch, base } = agentOf(id);
      // An agent without a branch works in place: its empty branch is passed on as it is, since
      // there is no name to look up.
      return placeOf(cwd, branch && (await standingBranch({ cwd, branch, base })));
    },
    "code:repos": (_, id) => {
      const { branch, cwd } = agentOf(id);
      return branch ? [] : reposIn(cwd);
    },
    "code:changes": async (_, id) => {
      const { repoPath, cwd, base, branch } = await worktreeOf(id);
      const files = await changes(cwd, base);
      return { base, branch, files, hint: await staleHint(repoPath, cwd, base, files.length) };
    },
    "code:branches": async (_, id) => {
      const { repoPath, base } = await worktreeOf(id);
      return { current: base, branches: await branches(repoPath) };
    },
    "code:set-base": async (_, id, base) => {
      const { repoPath } = await worktreeOf(id);
      // Has to be through before the base is stored, else a name that is refused would stay with
      // the agent.
      await assertBranch(repoPath, base);
      setBase(id, base);
    },

    "code:files": (_, id) => filesOf(agentOf(id)),
    "code:mention-files": async (_, id) => {
      // Asks `agent` and not `agentOf`, which throws for an unknown id: here that gives an empty
      // list, and so does a listing that fails.
      const found = agent(id);
      return found ? filesOf(found).catch(() => []) : [];
    },
    "code:read": (_, id, path) => readWorktreeFile(agentOf(id).cwd, path),
    "code:write": (_, id, path, content) => {
      // Opening the file empties it, so what is no text must not get that far.
      if (typeof content !== "string") throw new Refusal(`There is no text to write into ${path}.`);
      return writeWorktreeFile(agentOf(id).cwd, path, content);
    },

    "code:diff": async (_, id, path) => {
      const { cwd, base } = await worktreeOf(id);
      return branchFileDiff(cwd, base, path);
    },
    "code:status": async (_, id, repo) => worktreeStatus((await folderOf(id, repo)).cwd),
    "code:dirty-diff": async (_, id, path, repo) => dirtyDiff((await folderOf(id, repo)).cwd, path),
    "code:stage": async (_, id, paths, repo) => stage((await folderOf(id, repo)).cwd, paths),
    "code:unstage": async (_, id, paths, repo) => unstage((await folderOf(id, repo)).cwd, paths),
    "code:discard": async (_, id, path, repo) => discardFile((await folderOf(id, repo)).cwd, path),
    "code:commit": (_, id, message, repo) => commit(commitAll, id, message, repo),
    "code:commit-staged": (_, id, message, repo) => commit(commitStaged, id, message, repo),

    "code:log": async (_, id, options, repo) => {
      const { cwd, branch, base, repoPath, hiredAt } = await folderOf(id, repo);
      const { scope, search } = options ?? {};
      // The options come from the window, so none is taken as it is: a scope other than "all"
      // becomes "branch", a search of 250 characters is cut to 200, and one that is no string is
      // dropped.
      const page = {
        ...clampPage(options ?? {}),
        scope: scope === "all" ? scope : ("branch" as const),
        search: typeof search === "string" ? search.slice(0, 200) : undefined,
      };
      if (!branch) return inPlaceHistory(cwd, page, hiredAt);
      // The stored base may have been renamed or deleted since, so the history is compared with
      // the one that stands in for it.
      return history(cwd, await standingBase(repoPath, base), page);
    },
    "code:commit-detail": async (_, id, hash, repo) => commitDetail((await folderOf(id, repo)).cwd, hash),
    "code:commit-diff": async (_, id, hash, path, repo) => commitDiff((await folderOf(id, repo)).cwd, hash, path),

    "code:merge": async (_, id, head) => {
      const found = await worktreeOf(id);
      const { repoPath, cwd, branch, base } = found;
      // The merge gets the commit that this returns, not just the branch's name, which may have
      // moved on by then.
      const seen = await assertSeen(cwd, branch, head);
      try {
        // `merged` is called only when `mergeInto` has succeeded. What either of them throws lands
        // below, and all but `NothingToMerge` goes on unchanged.
        await merged(found, await mergeInto(repoPath, branch, base, { head: seen, env: await identityFor(repoPath) }));
      } catch (error) {
        if (!(error instanceof NothingToMerge)) throw error;
        // Without a hint the empty text is filtered out, so that no space trails the message.
        throw new Refusal([error.message, await leftIn(cwd, branch)].filter(Boolean).join(" "));
      }
      return base;
    },
  });
}

/** What the person may have expected a merge to bring along. */
async function leftIn(cwd: string, branch: string): Promise<string> {
  const [{ staged, changed, untracked }, standsOn] = await Promise.all([worktreeStatus(cwd), checkedOutBranch(cwd)]);
  // A file that was staged and then changed again is in two lists but counts once: `a` staged, `a`
  // and `b` changed and `c` untracked make 3.
  const paths = new Set([...staged, ...changed, ...untracked].map(({ path }) => path));
  return staysBehind({ uncommitted: paths.size, branch, standsOn });
}
