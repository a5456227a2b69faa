// Subagents as the windows show them, and the office's figures kept in step with them.
import type { SubagentInfo } from "./chat";
import { recordIn } from "./clean";
import { isCallOf } from "./mcp/office";
import type { ProviderId } from "./providers";
import { oneLine } from "./words";

const LABEL_LENGTH = 80;
/** One that hasn't written for so long doesn't work any more, though nothing said so. */
const QUIET_MS = 600_000;
/** What one still writes this soon after its figure was sent away belongs to its end. */
const RETURN_MS = 2_000;

/** How a subagent's task reads in a list; also what ties a call to the subagent that it started. */
export const spawnLabel = (task: string): string => oneLine(task).slice(0, LABEL_LENGTH);

/** What an agent asks of a subagent. */
export interface SpawnRequest {
  provider: ProviderId;
  task: string;
  /** A branch and folder of its own, unless this is false. */
  worktree?: boolean;
  /** A name for its branch. */
  branch?: string;
  model?: string;
  /** The answer isn't waited for. */
  background?: boolean;
}

/** What an agent is told of a subagent that it started. */
export interface SubagentResult {
  id: string;
  name: string;
  status: "done" | "stopped" | "working";
  /** Null when it shares its parent's folder. */
  branch: string | null;
  report?: string;
  /** What to do next when it still works. */
  note?: string;
}

const ASKED = " asked you to do this as a subagent:\n\n";
const OWN_BRANCH = "You work on your own branch, ";
const SHARED = "You share the folder with the agent that asked,";

/** What a subagent is told first. */
export function subagentPrompt(parent: string, task: string, branch: string | null): string {
  const place = branch
    ? `${OWN_BRANCH}${branch}, in a folder of your own: commit your work there.`
    : `${SHARED} so only read: do not edit files or change anything.`;
  const answer = `When you are finished, your final message is your answer to ${parent}: say what you did, what you found, and anything left undone. Keep it short and concrete.`;
  return `${parent}${ASKED}${task}\n\n${place}\n${answer}`;
}

/** The task in what a subagent was told first, or undefined for other words. */
export function parseSubagentPrompt(text: string): string | undefined {
  const from = text.indexOf(ASKED);
  const to = Math.max(text.lastIndexOf(`\n\n${OWN_BRANCH}`), text.lastIndexOf(`\n\n${SHARED}`));
  return from > 0 && to > from && !text.slice(0, from).includes("\n") ? text.slice(from + ASKED.length, to) : undefined;
}

/** What a call that started or awaited a subagent was answered, or undefined for another text. */
export function parseSubagentResult(text: string): SubagentResult | undefined {
  const answer = recordIn(text) as Partial<SubagentResult>;
  return typeof answer.id === "string" && typeof answer.status === "string" ? (answer as SubagentResult) : undefined;
}

/** The call starts a subagent of the office. */
export const isSpawnCall = (name: string): boolean => isCallOf("spawn_subagent", name);
/** The call waits for subagents of the office. */
export const isAwaitCall = (name: string): boolean => isCallOf("await_subagents", name);

const OFFICE_CALL = "spawn:";
/** The call under which a subagent of the office's is known. */
export const officeCall = (id: string): string => OFFICE_CALL + id;
/** The office started it, in a program of its own; any other works inside its agent's program, and ends with that. */
export const isOffices = ({ toolUseId }: Pick<SubagentInfo, "toolUseId">): boolean => toolUseId.startsWith(OFFICE_CALL);

export type SubagentState = "waiting" | "working" | "done" | "stopped";

/** Without a record the program has not written anything of it yet. */
export function subagentState(info: SubagentInfo | undefined | null, now: number): SubagentState {
  if (!info) return "waiting";
  if (info.done) return "done";
  return info.stopped || now - info.updatedAt > QUIET_MS ? "stopped" : "working";
}

/** How long it has worked, or worked until it ended; undefined where nothing tells when that was. */
export function workedFor(info: SubagentInfo, now: number): number | undefined {
  const end = subagentState(info, now) === "working" ? now : info.endedAt;
  return end === undefined ? undefined : end - info.startedAt;
}

/** The figures whose subagents are over: a stopped one sends no event that would take its figure away. */
export function staleInterns(shown: Iterable<string>, infos: readonly SubagentInfo[], now: number): string[] {
  const over = new Set<string>();
  for (const info of infos) {
    const state = subagentState(info, now);
    if (state === "done" || state === "stopped") over.add(info.agentId);
  }
  return [...shown].filter((id) => over.has(id));
}

/** Subagents whose figures were sent away and that work again: a message can wake one without an event. */
export function resumedUnseen(
  infos: readonly SubagentInfo[],
  shown: Iterable<string>,
  stoppedAt: ReadonlyMap<string, number>,
  now: number,
): SubagentInfo[] {
  const there = new Set(shown);
  return infos.filter((info) => {
    const sentAway = stoppedAt.get(info.agentId);
    if (sentAway === undefined || there.has(info.agentId)) return false;
    return subagentState(info, now) === "working" && info.updatedAt - sentAway > RETURN_MS;
  });
}
