// Where Claude Code keeps its conversations: a folder for each project, in it a file for each session, and beside the
// file a folder for what its subagents wrote.
import { existsSync, readdirSync } from "node:fs";
import { homedir } from "node:os";
import { basename, dirname, join } from "node:path";
import type { AgentRecord } from "../../../../shared/agents";
import { steadyNow } from "../../../base/clock";
import { realFolder } from "../../../base/folders";

type ConversationOwner = Pick<AgentRecord, "cwd" | "sessionId" | "configDir">;

/** All folders are searched again only after this long. */
const MISSED_MS = 30_000;

/** The config folder of the person's own login. */
export const ownHome = (): string => process.env.CLAUDE_CONFIG_DIR || join(homedir(), ".claude");

export const projectsDir = (configDir?: string): string =>
  process.env.QM_CLAUDE_PROJECTS || join(configDir || ownHome(), "projects");

/** Paths that differ only in other characters share a folder. */
export const projectSlug = (folder: string): string => folder.replace(/[^A-Za-z0-9]/g, "-");

const transcriptPath = (projects: string, folder: string, sessionId: string): string =>
  join(projects, projectSlug(folder), `${sessionId}.jsonl`);

export function listNames(folder: string, onUnreadable?: (error: unknown) => void): string[] {
  try {
    return readdirSync(folder);
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== "ENOENT") onUnreadable?.(error);
    return [];
  }
}

/**
 * A session stays in the file where it began, wherever its program is started later. The program's report tells where
 * that is, else all projects' folders are searched.
 */
export function createPlaces(now: () => number = steadyNow) {
  const noted = new Map<string, string>();
  const missed = new Map<string, number>();

  const expected = ({ cwd, sessionId, configDir }: ConversationOwner) =>
    transcriptPath(projectsDir(configDir), realFolder(cwd), sessionId);

  function search({ sessionId, configDir }: ConversationOwner, anew: boolean): string | undefined {
    const last = missed.get(sessionId);
    if (!anew && last !== undefined && now() - last < MISSED_MS) return undefined;
    const projects = projectsDir(configDir);
    const file = listNames(projects)
      .map((folder) => join(projects, folder, `${sessionId}.jsonl`))
      .find((path) => existsSync(path));
    if (file) missed.delete(sessionId);
    else missed.set(sessionId, now());
    return file;
  }

  /** The session's file, or where it is expected to begin; `anew` searches again though nothing was found just now. */
  function fileOf(agent: ConversationOwner, anew = false): string {
    const known = noted.get(agent.sessionId);
    if (known && existsSync(known)) return known;
    const file = expected(agent);
    if (existsSync(file)) return file;
    const found = search(agent, anew);
    if (found) noted.set(agent.sessionId, found);
    return found ?? known ?? file;
  }

  return {
    /** The program reported where it writes a session. */
    note(sessionId: string, file: string) {
      // Whatever reports it, only a session's own file is ever read or written for it.
      if (sessionId && basename(file) === `${sessionId}.jsonl`) noted.set(sessionId, file);
    },
    fileOf,
    /** The folders where a session that the agent's program starts now can lie. */
    foldersOf: (agent: ConversationOwner) => [...new Set([dirname(fileOf(agent)), dirname(expected(agent))])],
  };
}
