import { ask, type } from "../kinds";

// An agent's worktree: files, changes, history, landing.
export const code = {
  "code:changes": ask("code.changes", type<(id?: unknown) => unknown>),
  "code:branches": ask("code.branches", type<(id?: unknown) => unknown>),
  "code:set-base": ask("code.setBase", type<(id?: unknown, base?: unknown) => unknown>),
  "code:diff": ask("code.diff", type<(id?: unknown, path?: unknown) => unknown>),
  "code:files": ask("code.files", type<(id?: unknown) => unknown>),
  "code:mention-files": ask("code.mentionFiles", type<(id?: unknown) => unknown>),
  "code:read": ask("code.read", type<(id?: unknown, path?: unknown) => unknown>),
  "code:write": ask("code.write", type<(id?: unknown, path?: unknown, content?: unknown) => unknown>),
  "code:commit": ask("code.commit", type<(id?: unknown, message?: unknown, repo?: unknown) => unknown>),
  "code:discard": ask("code.discard", type<(id?: unknown, path?: unknown, repo?: unknown) => unknown>),
  "code:status": ask("code.status", type<(id?: unknown, repo?: unknown) => unknown>),
  "code:stage": ask("code.stage", type<(id?: unknown, paths?: unknown, repo?: unknown) => unknown>),
  "code:unstage": ask("code.unstage", type<(id?: unknown, paths?: unknown, repo?: unknown) => unknown>),
  "code:commit-staged": ask("code.commitStaged", type<(id?: unknown, message?: unknown, repo?: unknown) => unknown>),
  "code:dirty-diff": ask("code.dirtyDiff", type<(id?: unknown, path?: unknown, repo?: unknown) => unknown>),
  "code:place": ask("code.place", type<(id?: unknown) => unknown>),
  "code:repos": ask("code.repos", type<(id?: unknown) => unknown>),
  "code:log": ask("code.log", type<(id?: unknown, o?: unknown, repo?: unknown) => unknown>),
  "code:commit-detail": ask("code.commitDetail", type<(id?: unknown, hash?: unknown, repo?: unknown) => unknown>),
  "code:commit-diff": ask(
    "code.commitDiff",
    type<(id?: unknown, hash?: unknown, path?: unknown, repo?: unknown) => unknown>,
  ),
  "code:merge": ask("code.merge", type<(id?: unknown) => unknown>),
  "code:pr": ask("code.pr", type<(id?: unknown) => unknown>),
};
