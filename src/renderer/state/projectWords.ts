// Projects in words.
import type { WorkspaceItem } from "../../shared/projects";
import { counted } from "../../shared/words";

/** What the project's folder is to git, in a word. */
export function gitTag({ git, repos }: Pick<WorkspaceItem, "git" | "repos">): string {
  if (git) return "git";
  return repos ? counted(repos, "repo") : "no git";
}

export function agentCount(count: number): string {
  return count === 0 ? "no agents" : counted(count, "agent");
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
