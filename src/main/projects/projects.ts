// The projects a person works in: those remembered, newest first, and the one each window shows.
import { basename } from "node:path";
import type { AgentRecord } from "../../shared/agents";
import { isRecord } from "../../shared/clean";
import { isHidden } from "../../shared/crew";
import type { WorkspaceItem } from "../../shared/projects";
import { Refusal } from "../../shared/refusal";
import { isFolder, readClean, writeJson } from "../base/files";

/** As kept in workspaces.json. */
interface Workspaces {
  /** Opened or hired into last, in any window. */
  active: string | null;
  /** Where agents were hired, newest first. */
  recent: string[];
}

const MAX_RECENT = 12;

export function cleanRemembered(raw: unknown): Workspaces {
  const given = isRecord(raw) ? raw : {};
  return {
    active: typeof given.active === "string" ? given.active : null,
    recent: Array.isArray(given.recent) ? given.recent.filter((path) => typeof path === "string") : [],
  };
}

export function remember({ recent }: Workspaces, path: string): Workspaces {
  return { active: path, recent: [path, ...recent.filter((other) => other !== path)].slice(0, MAX_RECENT) };
}

export function forget({ active, recent }: Workspaces, path: string): Workspaces {
  const left = recent.filter((other) => other !== path);
  return { active: active === path ? (left[0] ?? null) : active, recent: left };
}

interface ProjectsDeps {
  file: string;
  agents(): readonly AgentRecord[];
  isGitRepo(folder: string): Promise<boolean>;
  /** The repositories directly inside a folder; fails when it can't be read. */
  reposIn(folder: string): Promise<readonly unknown[]>;
}

export type Projects = ReturnType<typeof createProjects>;

export function createProjects(deps: ProjectsDeps) {
  let known = readClean(deps.file, cleanRemembered);
  const shown = new Map<string, string>();

  const set = (next: Workspaces) => {
    writeJson(deps.file, next);
    known = next;
  };
  const unique = (paths: readonly (string | null | undefined)[]) => [
    ...new Set(paths.filter((path): path is string => !!path)),
  ];
  /** What `list` shows to a window, without the facts; without a window only what all of them share. */
  const paths = (window?: string) =>
    unique([
      ...known.recent,
      window === undefined ? null : shown.get(window),
      ...deps
        .agents()
        .filter(({ parent }) => !parent)
        .map(({ repoPath }) => repoPath),
    ]);

  async function item(path: string): Promise<WorkspaceItem> {
    const exists = isFolder(path);
    const git = exists && (await deps.isGitRepo(path));
    // A folder that may not be read is still one the person can see and forget.
    const repos = exists && !git ? (await deps.reposIn(path).catch(() => [])).length : 0;
    const agents = deps.agents().filter((one) => one.repoPath === path && !isHidden(one)).length;
    return { path, name: basename(path), exists, git, repos, agents, saved: known.recent.includes(path) };
  }

  function forgetProject(path: string) {
    set(forget(known, path));
    for (const [window, project] of shown) if (project === path) shown.delete(window);
  }

  return {
    /** The project a window shows, or null while it still chooses. */
    of: (window: string) => shown.get(window) ?? null,
    async list(window: string) {
      const items = await Promise.all(paths(window).map(item));
      // Read last: the window may have turned to another project while the facts were looked up.
      return { active: shown.get(window) ?? null, items };
    },
    activate(window: string, path: string) {
      if (!isFolder(path)) throw new Refusal("That folder is not there any more.");
      set({ ...known, active: path });
      shown.set(window, path);
    },
    /** An agent was hired there. */
    remember: (path: string) => set(remember(known, path)),
    forget: forgetProject,
    /** Forgets a project whose folder is gone, with its agents and all their work. */
    async removeMissing(path: string, discardAgent: (id: string) => Promise<unknown>) {
      if (isFolder(path)) throw new Refusal("That folder is there; forget it instead.");
      const theirs = deps.agents().filter((agent) => agent.repoPath === path && !agent.parent);
      for (const { id } of theirs) await discardAgent(id);
      forgetProject(path);
    },
    /** The window closed. */
    drop: (window: string) => void shown.delete(window),
    paths,
    /** Every project the app knows that is a folder now. */
    all: () =>
      unique([known.active, ...known.recent, ...deps.agents().map(({ repoPath }) => repoPath)]).filter(isFolder),
  };
}
