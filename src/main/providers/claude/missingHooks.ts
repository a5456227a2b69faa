// The person's settings, or those of their organisation, can keep the program from calling its hooks, and change while it
// runs. Then the app reads in the conversation what the hooks would have reported: later, and without a chance to answer.
import { readFileSync } from "node:fs";
import { basename, dirname, join } from "node:path";
import { GrowingFile, type Line } from "../../base/growingFile";
import { isPlan } from "../planFile";
import { configFolderOf, OWN_MENUS } from "./hookEvents";
import { type Json, parseJson, recordOf, textOf, wordOf } from "./json";
import { blocksOf, textsOf } from "./transcript/parse";

const LOOK_MS = 300;
/** A program waits no longer for the answer to a hook. */
const LATE_MS = 5_000;
/** Only these lines are parsed: others may be long. */
const TELLING_LINE = /"type":"(?:assistant|user|api-request)"|"compact_boundary"/;
/** The reasons for which a message ends while its turn goes on. */
const TURN_GOES_ON: ReadonlySet<unknown> = new Set(["tool_use", "pause_turn"]);

interface Launched {
  token: string;
  conversation(): string;
  file: GrowingFile;
  since: number;
  /** The tool calls by their ids: the results don't repeat them. */
  calls: Map<string, Json>;
  /** The file of the agent's plan: the tool call that asks for approval doesn't repeat the plan. */
  plan?: string;
  /** The id of the message that ended the last turn. */
  end?: string;
  reading: boolean;
  /** What it last called a hook for; without one it calls none. */
  heard?: string;
  /** What no hook has told, and since when that can be read. */
  untold: { at: number; payload: Json }[];
  /** The status line tells which session the program is in. */
  namesSession?: boolean;
}

/** `tell` gets the payload that the hook would have had. */
export function createMissingHooks(
  isRunning: (agentId: string, token: string) => boolean,
  tell: (agentId: string, token: string, payload: Json) => Promise<void>,
) {
  const all = new Map<string, Launched>();

  async function look(agentId: string, launched: Launched) {
    const file = fileOf(launched);
    const lines: Line[] = [];
    await file.readOn(
      () => lines.splice(0),
      (more) => lines.push(...more.filter(({ text }) => TELLING_LINE.test(text))),
    );
    for (const { text } of lines) {
      const record = recordOf(parseJson(text));
      const at = Date.parse(textOf(record.timestamp) ?? "");
      // A fork begins with a copy of the other conversation.
      if (!(at >= launched.since)) continue;
      const about = { session_id: record.sessionId, transcript_path: file.path, cwd: record.cwd };
      for (const payload of hooksOf(record, about, launched))
        launched.untold.push({ at, payload: { ...about, ...payload } });
    }
    if (launched.heard && !launched.untold.some((one) => isMissed(one, launched))) return;
    launched.heard = undefined;
    // A hook that is called after all takes the rest away.
    while (launched.untold.length > 0 && all.get(agentId) === launched) {
      const { payload } = launched.untold.shift()!;
      await tell(agentId, launched.token, payload).catch((error) => console.error("hooks:", error));
    }
  }

  const timer = setInterval(() => {
    for (const [agentId, launched] of all) {
      if (launched.reading || !isRunning(agentId, launched.token)) continue;
      if (launched.heard && Date.now() - launched.since < LATE_MS) continue;
      launched.reading = true;
      look(agentId, launched)
        // The file may not be there yet, or not readable now.
        .catch(() => {})
        .finally(() => {
          launched.reading = false;
        });
    }
  }, LOOK_MS).unref();

  return {
    /** The agent's program is about to be started; `conversation` is the file that it writes. */
    programStarts(agentId: string, token: string, conversation: () => string) {
      const file = new GrowingFile(conversation());
      const launched = { token, conversation, file, since: 0, calls: new Map(), reading: false, untold: [] };
      // The lines until now are of the program before.
      skip(launched);
      all.set(agentId, launched);
    },
    /** The program reported by that hook or by its status line, which names its session. With a hook none is missing. */
    reported(agentId: string, hook: string | undefined) {
      const launched = all.get(agentId);
      if (!launched) return;
      launched.namesSession = hook === undefined;
      if (!hook) return;
      launched.heard = hook;
      skip(launched);
    },
    /** The program's new session after a clear, if only its telemetry names that. */
    unnamedSession(agentId: string, sessionId: string | undefined) {
      const launched = all.get(agentId);
      if (!launched || launched.heard || launched.namesSession || !sessionId) return undefined;
      const known = launched.conversation();
      const file = join(dirname(known), `${sessionId}.jsonl`);
      return file === known ? undefined : { session_id: sessionId, transcript_path: file };
    },
    close: () => clearInterval(timer),
  };
}

/** What is in the conversation by now needs no telling. */
function skip(launched: Launched): void {
  const file = fileOf(launched);
  file.look();
  file.offset = file.size;
  launched.since = Date.now();
  launched.untold.length = 0;
}

/** The same conversation may get another path, once the program has named it. */
function fileOf(launched: Launched): GrowingFile {
  const path = launched.conversation();
  const { file } = launched;
  if (file.path !== path && (!file.size || basename(file.path) !== basename(path)))
    launched.file = new GrowingFile(path);
  return launched.file;
}

/** The program should have called a hook for that, whatever else it does. */
function isMissed({ at, payload }: Launched["untold"][number], { heard, calls }: Launched): boolean {
  const { hook_event_name: hook, stop_reason: reason, tool_name: tool, tool_use_id: id } = payload;
  if (Date.now() - at < LATE_MS) return false;
  // While another tool runs, a question waits for its turn.
  const asks = hook === "PreToolUse" && String(tool) in OWN_MENUS && calls.has(String(id)) && heard !== hook;
  return asks || reason === "end_turn";
}

/** The payloads of the hooks that one record of the conversation stands for. */
function hooksOf(record: Json, about: Json, launched: Launched): Json[] {
  if (record.isSidechain === true) return [];
  const message = recordOf(record.message);
  switch (record.type) {
    case "api-request":
      return record.querySource === "repl_main_thread" ? [{ hook_event_name: "UserPromptSubmit" }] : [];
    case "system":
      return [{ hook_event_name: "PostCompact", trigger: recordOf(record.compactMetadata).trigger }];
    case "user":
      return blocksOf(message.content).flatMap((block): Json[] => {
        const call = launched.calls.get(String(block.tool_use_id));
        if (!call) return [];
        launched.calls.delete(String(block.tool_use_id));
        if (block.is_error !== true)
          return [{ ...call, hook_event_name: "PostToolUse", tool_response: record.toolUseResult }];
        return [{ ...call, hook_event_name: "PostToolUseFailure", error: textsOf(block.content).join("\n") }];
      });
    case "assistant": {
      if (record.isApiErrorMessage === true) return [{ hook_event_name: "StopFailure", error: record.error }];
      const calls = blocksOf(message.content).flatMap((block): Json[] =>
        block.type === "tool_use" ? [callOf(block, about, launched)] : [],
      );
      // Each part of a message stands in a record of its own.
      const [reason, id] = [wordOf(message.stop_reason), textOf(message.id)];
      if (!reason || TURN_GOES_ON.has(reason) || launched.end === id) return calls;
      launched.end = id;
      return [...calls, { hook_event_name: "Stop", stop_reason: reason }];
    }
    default:
      return [];
  }
}

function callOf({ id, name, input }: Json, about: Json, launched: Launched): Json {
  const file = textOf(recordOf(input).file_path);
  if (file && isPlan(file, configFolderOf(about))) launched.plan = file;
  const plan = name === "ExitPlanMode" && launched.plan && { plan: readText(launched.plan) };
  const call = { tool_name: name, tool_input: { ...recordOf(input), ...plan }, tool_use_id: id };
  launched.calls.set(String(id), call);
  return { ...call, hook_event_name: "PreToolUse" };
}

function readText(file: string): string {
  try {
    return readFileSync(file, "utf8");
  } catch {
    return "";
  }
}
