// Reads what the program's own subagents did: each has a file of its own.
import { readFileSync, statSync } from "node:fs";
import { basename, join } from "node:path";
import type { SubagentInfo } from "../../../../shared/chat";
import { modelLabel } from "../../../../shared/models";
import { GrowingFile } from "../../../base/growingFile";
import { singleFlight } from "../../../base/once";
import { type Json, numberOf, parseJson, recordOf, textOf } from "../json";
import { blocksOf, textsOf } from "./parse";
import { listNames } from "./places";

const DETAIL_LENGTH = 60;
/**
 * The order is the ranking: the first field with a text describes the call, so a command wins over
 * its description.
 */
const DETAIL_FIELDS = ["file_path", "path", "command", "pattern", "query", "url", "description", "prompt"];
const META = ".meta.json";

/** Describes a tool call in a few words. */
export function callDetail(input: Json): string {
  const field = DETAIL_FIELDS.find((name) => textOf(input[name]));
  if (!field) return "";
  const value = input[field] as string;
  // Both "file_path" and "path" match, and "/a/b/c.ts" becomes "c.ts". Other values are put on one
  // line: "ls \n  -l" becomes "ls -l".
  const detail = /path$/.test(field) ? basename(value) : value.replace(/\s+/g, " ");
  return detail.slice(0, DETAIL_LENGTH);
}

/**
 * The fields left out come from the meta file or its name; these come from the records.
 */
type Progress = Omit<SubagentInfo, "agentId" | "toolUseId" | "type" | "description" | "depth" | "background">;

/** Follows a subagent's progress by its records, one after the other. */
class SubagentProgress {
  private readonly state: Progress = {
    startedAt: 0,
    updatedAt: 0,
    done: false,
    calls: [],
    result: "",
    spawns: [],
    stopped: false,
  };
  /**
   * Once set, later replies change neither the calls nor the result.
   */
  private handedBack = false;
  /**
   * Holds only until the next assistant record, which shows that the subagent went on.
   */
  private interrupted = false;

  /** With copies of the lists: the caller's must not grow with the next read. */
  get now(): Progress {
    const { state } = this;
    // Being done wins: an interruption after the end doesn't make it stopped.
    const stopped = this.interrupted && !state.done;
    // Spreading false adds nothing, so endedAt is missing while the subagent runs.
    const ended = (state.done || stopped) && { endedAt: state.updatedAt };
    return { ...state, calls: [...state.calls], spawns: [...state.spawns], stopped, ...ended };
  }

  take(record: Json): void {
    const { state } = this;
    // A missing or unreadable time becomes 0. Then startedAt waits for the first real time, and
    // the maximum leaves updatedAt as it is.
    const at = Date.parse(textOf(record.timestamp) ?? "") || 0;
    state.startedAt ||= at;
    state.updatedAt = Math.max(state.updatedAt, at);
    const message = recordOf(record.message);
    if (record.type === "user") {
      // Content may be a text or a list of blocks; as JSON both can be searched alike. The
      // fallback is needed because stringify gives undefined for undefined.
      if (JSON.stringify(message.content ?? "").includes("[Request interrupted by user")) this.interrupted = true;
      return;
    }
    if (record.type !== "assistant") return;
    this.interrupted = false;
    const model = textOf(message.model);
    // The first real model name stays; names that begin with "<" are passed over.
    if (model && !model.startsWith("<")) state.model ??= modelLabel(model);
    if (Array.isArray(message.content) && !this.handedBack) this.reply(at, message);
  }

  private reply(at: number, message: Json) {
    const { state } = this;
    for (const block of blocksOf(message.content)) {
      if (block.type !== "tool_use") continue;
      const name = textOf(block.name) ?? "";
      const input = recordOf(block.input);
      if (name === "SubagentHandback") {
        this.handedBack = true;
        state.done = true;
        state.result = textOf(input.message)?.trim() ?? "";
        // Must leave before the lines below the loop: they judge by stop_reason and would
        // overwrite the result just handed back.
        return;
      }
      if (!name) continue;
      state.calls.push({ at, name, detail: callDetail(input) });
      if ((name === "Agent" || name === "Task") && textOf(block.id)) state.spawns.push(textOf(block.id)!);
    }
    // Each reply decides anew. After an "end_turn", a further reply that calls a tool makes the
    // subagent running again and clears its result.
    state.done = message.stop_reason === "end_turn";
    state.result = state.done ? textsOf(message.content).join("\n").trim() : "";
  }
}

/** The subagents' folder of a session's file. */
const subagentsDir = (transcript: string): string => join(transcript.replace(/\.jsonl$/, ""), "subagents");

/**
 * For "/p/s.jsonl" and the id "x" this gives "/p/s/subagents/agent-x.jsonl".
 */
export const subagentFile = (transcript: string, id: string): string =>
  join(subagentsDir(transcript), `agent-${id}.jsonl`);

/** Reads one subagent by its description; asked again, only what was added. It fails while there is nothing to read. */
export function subagentReader(metaFile: string): () => Promise<SubagentInfo> {
  // The records lie beside the description: "agent-x.meta.json" belongs to "agent-x.jsonl".
  const base = metaFile.slice(0, -META.length);
  const file = new GrowingFile(`${base}.jsonl`);
  let progress = new SubagentProgress();
  // The time -1 differs from a usual file time, so the first call reads the description; later
  // ones do so only when its time has changed.
  let meta = { at: -1, value: {} as Json };
  return singleFlight(async () => {
    const at = statSync(metaFile).mtimeMs;
    if (at !== meta.at) meta = { at, value: recordOf(JSON.parse(readFileSync(metaFile, "utf8"))) };
    // Lines that come from the start again need an empty progress, or their calls would be listed
    // twice.
    const restart = () => {
      progress = new SubagentProgress();
    };
    await file.readOn(restart, (lines) => {
      for (const { text } of lines) progress.take(recordOf(parseJson(text)));
    });
    // Throws when the file isn't there, and listSubagents then leaves this subagent out.
    if (file.size === 0) statSync(file.path);
    const { toolUseId, agentType, description, spawnDepth, requestShape } = meta.value;
    return {
      agentId: basename(base).replace(/^agent-/, ""),
      toolUseId: textOf(toolUseId) ?? "",
      type: textOf(agentType) || "agent",
      description: textOf(description) ?? "",
      depth: numberOf(spawnDepth) ?? 1,
      background: requestShape === "background",
      ...progress.now,
    };
  });
}

/** The subagents of a session, the first started first; one that can't be read is left out. */
export async function listSubagents(
  transcript: string,
  read: (metaFile: string) => Promise<SubagentInfo>,
): Promise<SubagentInfo[]> {
  const folder = subagentsDir(transcript);
  const found: SubagentInfo[] = [];
  for (const name of listNames(folder).filter((entry) => entry.endsWith(META))) {
    // Caught for each one, so that a description without records doesn't cost the others their
    // place.
    const info = await read(join(folder, name)).catch(() => undefined);
    if (info) found.push(info);
  }
  // A subagent whose records have no time yet has startedAt 0 and comes first.
  return found.sort((a, b) => a.startedAt - b.startedAt);
}
