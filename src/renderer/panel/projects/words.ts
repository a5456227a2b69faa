// Projects in words.
import type { WorkspaceItem } from "../../../shared/projects";

/** What the project's folder is to git, in a word. */
export function gitTag({ git, repos }: Pick<WorkspaceItem, "git" | "repos">): string {
  if (git) return "git";
  return repos ? `${repos} ${repos === 1 ? "repo" : "repos"}` : "no git";
}

export function agentCount(count: number): string {
  return count === 0 ? "no agents" : count === 1 ? "1 agent" : `${count} agents`;
}

/** The folders just above a project. */
export function parentOf(path: string): string {
  const parts = path.split(/[\\/]/).filter(Boolean);
  return `${parts.length > 3 ? "…/" : "/"}${parts.slice(-3, -1).join("/")}`;
}

/** Those that have the text in their name or path. */
export function filterWorkspaces(items: readonly WorkspaceItem[], text: string): WorkspaceItem[] {
  const wanted = text.trim().toLowerCase();
  return items.filter(({ name, path }) => `${name}\n${path}`.toLowerCase().includes(wanted));
}

export const pathTip = ({ path, exists }: WorkspaceItem) => (exists ? path : `${path} (missing)`);
