// How an agent's subagents stand in a list, and the words by which the person acts on one.
import type { SubagentInfo } from "../../shared/chat";
import type { OfficeToolName } from "../../shared/mcp/office";
import { isOffices, subagentState } from "../../shared/subagents";

export interface CrewRow {
  info: SubagentInfo;
  /** 0 at the top; one that another started stands a level deeper. */
  level: number;
}

/** All of them, each under the one that started it, in the order in which they began. */
export function crewRows(infos: readonly SubagentInfo[]): CrewRow[] {
  const inOrder = infos.toSorted((a, b) => a.startedAt - b.startedAt);
  const parents = new Map<SubagentInfo, SubagentInfo>();
  for (const parent of inOrder) {
    for (const call of parent.spawns) {
      for (const info of inOrder) {
        if (info.toolUseId === call && info !== parent && !parents.has(info)) parents.set(info, parent);
      }
    }
  }
  const rows: CrewRow[] = [];
  const placed = new Set<SubagentInfo>();
  const place = (info: SubagentInfo, level: number) => {
    if (placed.has(info)) return;
    placed.add(info);
    rows.push({ info, level });
    for (const below of inOrder) if (parents.get(below) === info) place(below, level + 1);
  };
  for (const info of inOrder) if (!parents.has(info)) place(info, 0);
  // Two that name each other as parents.
  for (const info of inOrder) place(info, 0);
  return rows;
}

const isOver = ({ info }: CrewRow, now: number) => subagentState(info, now) !== "working";

/** One stays with those at work while any below it works. */
export function splitCrew(rows: readonly CrewRow[], now: number): { active: CrewRow[]; finished: CrewRow[] } {
  const finished: CrewRow[] = [];
  const active = rows.filter((row, i) => {
    const end = rows.findIndex(({ level }, at) => at > i && level <= row.level);
    const over = rows.slice(i, end < 0 ? undefined : end).every((one) => isOver(one, now));
    if (over) finished.push(row);
    return !over;
  });
  return { active, finished: finished.sort((a, b) => b.info.startedAt - a.info.startedAt) };
}

export function crewCounts(infos: readonly SubagentInfo[], now: number) {
  const states = infos.map((info) => subagentState(info, now));
  const count = (state: string) => states.filter((one) => one === state).length;
  return { working: count("working"), done: count("done"), stopped: count("stopped") };
}

const named = ({ type, description, agentId }: SubagentInfo) => `${type} “${description}” (agent id ${agentId})`;

/** Its own program stops one of its subagents, the office one that it started. */
export const stopTool = (info: SubagentInfo) =>
  isOffices(info) ? ("stop_subagent" satisfies OfficeToolName) : "TaskStop";

export const stopRequestText = (info: SubagentInfo): string =>
  `Please stop the subagent ${named(info)} with the ${stopTool(info)} tool, and leave the others running.`;

export const followUpText = (info: SubagentInfo): string => `Subagent ${named(info)}`;
