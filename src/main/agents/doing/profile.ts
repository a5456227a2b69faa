/*
 * Gathers an agent's profile from its transcript, the age of its folder, its git commits, its work
 * clock and the roster. profileOf reads the transcript once for its items and hands them to the
 * two pure helpers, which count and date. An unreadable folder or a failing git call leaves a null
 * in the profile, while a failing transcript read rejects the whole of it.
 */
import { stat } from "node:fs/promises";
import type { AgentProfile, AgentRecord } from "../../../shared/agents";
import type { ChatItem } from "../../../shared/chat";
import { steadyNow } from "../../base/clock";
import { ownCommits } from "../../git/ownCommits";
import { revision, standingBase } from "../../git/repository";
import { editedFile } from "../../providers/editedFile";
import { isPlan } from "../../providers/planFile";
import type { Agent } from "../agent";
import type { Roster } from "../crew/roster";
import type { AgentsParts } from "../deps";
import { workedNow } from "./workClock";

const TOP_TOOLS = 3;

export function profileCounts(
  items: readonly ChatItem[],
  configFolder?: string,
): Pick<AgentProfile, "turns" | "files" | "tools"> {
  const tools = new Map<string, number>();
  const files = new Set<string>();
  let turns = 0;
  for (const item of items) {
    if (item.kind === "user") turns++;
    if (item.kind !== "tool") continue;
    tools.set(item.name, (tools.get(item.name) ?? 0) + 1);
    // Undefined for a tool call that yields no edited file; the set counts a file once however
    // often it was edited.
    const file = editedFile(item.name, item.input);
    if (file !== undefined && !isPlan(file, configFolder)) files.add(file);
  }
  // The sort is stable, so tools used equally often stay in the order of first use, which decides
  // who makes the cut.
  const top = [...tools].sort(([, a], [, b]) => b - a).slice(0, TOP_TOOLS);
  return { turns, files: files.size, tools: top };
}

/** Agents of early days don't know when they were hired; their folder, else their first words, tell about when. */
export function hiredAtOf(
  { hiredAt }: Pick<AgentRecord, "hiredAt">,
  folderMade: number | null,
  items: readonly ChatItem[],
) {
  if (hiredAt) return { hiredAt, hiredEstimated: false };
  // A null or 0 folder time falls through to the first item with a real time; if there is none
  // either, the date is null and still marked as estimated.
  const first = folderMade || items.find(({ at }) => at > 0)?.at;
  return { hiredAt: first ?? null, hiredEstimated: true };
}

export async function profileOf(
  { record, turn }: Agent,
  { providerOf }: Pick<AgentsParts, "providerOf">,
  roster: Roster,
): Promise<AgentProfile> {
  const { transcript, accounts } = providerOf(record);
  const items = await transcript.readAll(record);
  const { cwd, branch, base, repoPath } = record;
  // Rounding comes before the check, so a birth time of 0 turns into null instead of a date in
  // 1970.
  const made = branch
    ? await stat(cwd).then(
        ({ birthtimeMs }) => Math.round(birthtimeMs) || null,
        () => null,
      )
    : null;
  const count = async () => {
    const from = await revision(cwd, await standingBase(repoPath, base));
    return (await ownCommits(record, [`${from}..refs/heads/${branch}`])).length;
  };
  // Null says that the number isn't known, for want of a branch or base or because git failed; 0
  // says that there are no commits.
  const commits = branch && base ? await count().catch(() => null) : null;
  const own = roster.all().filter((other) => other.record.parent === record.id).length;
  return {
    ...hiredAtOf(record, made, items),
    workedMs: workedNow(turn.clock, steadyNow()),
    ...profileCounts(items, record.configDir ?? accounts.ownHome()),
    subagents: (await transcript.subagents(record)).length + own,
    commits,
  };
}
