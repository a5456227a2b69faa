import type {
  AgentBranches,
  AgentChanges,
  AgentPlace,
  ChildRepo,
  CommitDetail,
  DiffPair,
  HistoryPage,
  HistoryRequest,
  UnsavedEdit,
  WorktreeStatus,
} from "../../shared/code";
import { ask, tell, texts, type } from "../kinds";

// An agent's worktree: files, changes, history, landing. `repo` names one repository inside an in-place agent's folder.
export const code = {
  "code:changes": ask("code.changes", texts<(id: string) => AgentChanges>),
  "code:branches": ask("code.branches", texts<(id: string) => AgentBranches>),
  "code:set-base": ask("code.setBase", texts<(id: string, base: string) => void>),
  "code:diff": ask("code.diff", texts<(id: string, path: string) => DiffPair>),
  "code:files": ask("code.files", texts<(id: string) => string[]>),
  "code:mention-files": ask("code.mentionFiles", texts<(id: string) => string[]>),
  "code:read": ask("code.read", texts<(id: string, path: string) => string>),
  "code:unsaved": ask("code.unsaved", texts<(id: string, path: string) => UnsavedEdit | null>),
  "code:keep-unsaved": tell("code.keepUnsaved", type<(id: string, path: string, edit: UnsavedEdit | null) => void>),
  "code:write": ask("code.write", texts<(id: string, path: string, content: string) => void>, "code"),
  "code:commit": ask("code.commit", texts<(id: string, message: string, repo?: string) => void>, "code"),
  "code:discard": ask("code.discard", texts<(id: string, path: string, repo?: string) => void>, "code"),
  "code:status": ask("code.status", texts<(id: string, repo?: string) => WorktreeStatus>),
  "code:stage": ask("code.stage", type<(id: string, paths: string[], repo?: string) => void>, "code"),
  "code:unstage": ask("code.unstage", type<(id: string, paths: string[], repo?: string) => void>, "code"),
  "code:commit-staged": ask("code.commitStaged", texts<(id: string, message: string, repo?: string) => void>, "code"),
  "code:dirty-diff": ask("code.dirtyDiff", texts<(id: string, path: string, repo?: string) => DiffPair>),
  "code:place": ask("code.place", texts<(id: string) => AgentPlace>),
  "code:repos": ask("code.repos", texts<(id: string) => ChildRepo[]>),
  "code:log": ask("code.log", type<(id: string, options?: HistoryRequest, repo?: string) => HistoryPage>),
  "code:commit-detail": ask("code.commitDetail", texts<(id: string, hash: string, repo?: string) => CommitDetail>),
  "code:commit-diff": ask(
    "code.commitDiff",
    texts<(id: string, hash: string, path: string, repo?: string) => DiffPair>,
  ),
  "code:merge": ask("code.merge", texts<(id: string, head?: string) => string>, "code"),
  "code:pr": ask("code.pr", texts<(id: string, head?: string) => string>),
};
