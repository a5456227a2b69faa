import type {
  AgentBranches,
  AgentChanges,
  AgentPlace,
  ChildRepo,
  CommitDetail,
  DiffPair,
  HistoryPage,
  HistoryRequest,
  WorktreeStatus,
} from "../../shared/code";
import { ask, type } from "../kinds";

// An agent's worktree: files, changes, history, landing. `repo` names one repository inside an in-place agent's folder.
export const code = {
  "code:changes": ask("code.changes", type<(id: string) => AgentChanges>),
  "code:branches": ask("code.branches", type<(id: string) => AgentBranches>),
  "code:set-base": ask("code.setBase", type<(id: string, base: string) => void>),
  "code:diff": ask("code.diff", type<(id: string, path: string) => DiffPair>),
  "code:files": ask("code.files", type<(id: string) => string[]>),
  "code:mention-files": ask("code.mentionFiles", type<(id: string) => string[]>),
  "code:read": ask("code.read", type<(id: string, path: string) => string>),
  "code:write": ask("code.write", type<(id: string, path: string, content: string) => void>),
  "code:commit": ask("code.commit", type<(id: string, message: string, repo?: string) => void>),
  "code:discard": ask("code.discard", type<(id: string, path: string, repo?: string) => void>),
  "code:status": ask("code.status", type<(id: string, repo?: string) => WorktreeStatus>),
  "code:stage": ask("code.stage", type<(id: string, paths: string[], repo?: string) => void>),
  "code:unstage": ask("code.unstage", type<(id: string, paths: string[], repo?: string) => void>),
  "code:commit-staged": ask("code.commitStaged", type<(id: string, message: string, repo?: string) => void>),
  "code:dirty-diff": ask("code.dirtyDiff", type<(id: string, path: string, repo?: string) => DiffPair>),
  "code:place": ask("code.place", type<(id: string) => AgentPlace>),
  "code:repos": ask("code.repos", type<(id: string) => ChildRepo[]>),
  "code:log": ask("code.log", type<(id: string, options?: HistoryRequest, repo?: string) => HistoryPage>),
  "code:commit-detail": ask("code.commitDetail", type<(id: string, hash: string, repo?: string) => CommitDetail>),
  "code:commit-diff": ask("code.commitDiff", type<(id: string, hash: string, path: string, repo?: string) => DiffPair>),
  "code:merge": ask("code.merge", type<(id: string) => string>),
  "code:pr": ask("code.pr", type<(id: string) => string>),
};
