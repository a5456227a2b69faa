// The person's settings, or those of their organisation, can keep the program from calling its hooks. Then the app
// reads in the conversation what the hooks would have reported: a moment later, and without a chance to answer.
import { readFileSync } from "node:fs";
import { basename, dirname, join } from "node:path";
import { GrowingFile, type Line } from "../../base/growingFile";
import { isPlan } from "../planFile";
import { configFolderOf } from "./hookEvents";
import { type Json, parseJson, recordOf, textOf, wordOf } from "./json";
import { blocksOf, textsOf } from "./transcript/parse";

const LOOK_MS = 300;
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
  /** The status line tells which session the program is in. */
  namesSession?: true;
}

/** `tell` gets the payload that the hook would have had. */
export function createMissingHooks(
  isRunning: (agentId: string, token: string) => boolean,
  tell: (agentId: string, token: string, payload: Json) => Promise<void>,
) {
  const all = new Map<string, Launched>();

  async function look(agentId: string, launched: Launched) {
    const path = launched.conversation();
    const { file } = launched;
    // The same conversation may get another path, once the program has named it.
    if (file.path !== path && (!file.size || basename(file.path) !== basename(path)))
      launched.file = new GrowingFile(path);
    const lines: Line[] = [];
    await launched.file.readOn(
      () => lines.splice(0),
      (more) => lines.push(...more.filter(({ text }) => TELLING_LINE.test(text))),
    );
    for (const { text } of lines) {
      const record = recordOf(parseJson(text));
      // A fork begins with a copy of the other conversation.
      if (!(Date.parse(textOf(record.timestamp) ?? "") >= launched.since)) continue;
      const about = { session_id: record.sessionId, transcript_path: path, cwd: record.cwd };
      for (const payload of hooksOf(record, about, launched)) {
        // The program does call its hooks after all.
        if (all.get(agentId) !== launched) return;
        await tell(agentId, launched.token, { ...about, ...payload }).catch((error) => console.error("hooks:", error));
      }
    }
  }

  const timer = setInterval(() => {
    for (const [agentId, launched] of all) {
      if (launched.reading || !isRunning(agentId, launched.token)) continue;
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
      const since = Date.now();
      // The lines until now are of the program before.
      file.look();
      file.offset = file.size;
      all.set(agentId, { token, conversation, file, since, calls: new Map(), reading: false });
    },
    /** The program reported by a hook or by its status line, which names its session. With a hook none is missing. */
    reported(agentId: string, isHook: boolean) {
      const launched = all.get(agentId);
      if (isHook) all.delete(agentId);
      else if (launched) launched.namesSession = true;
    },
    /** The program's new session after a clear, if only its telemetry names that. */
    unnamedSession(agentId: string, sessionId: string | undefined) {
      const launched = all.get(agentId);
      if (!launched || launched.namesSession || !sessionId) return undefined;
      const known = launched.conversation();
      const file = join(dirname(known), `${sessionId}.jsonl`);
      return file === known ? undefined : { session_id: sessionId, transcript_path: file };
    },
    close: () => clearInterval(timer),
  };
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
      return [...calls, { hook_event_name: "Stop" }];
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
