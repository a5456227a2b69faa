// What each request to the model took, where the program's telemetry doesn't tell: an organisation may have it sent to a place
// of its own, and some models' requests have no names there. Then the conversations tell.
import { readdirSync } from "node:fs";
import { dirname, join } from "node:path";
import { GrowingFile } from "../../base/growingFile";
import type { RequestRecord } from "../provider";
import { numberOf, parseJson, recordOf, textOf } from "./json";
import { subagentFile } from "./transcript/subagents";

const LOOK_MS = 2_000;
/** All other lines may be long, and needn't be read. */
const ANSWER_LINE = /"type":"assistant"/;

interface Followed {
  token: string;
  conversation(): string;
  since: number;
  /** By their paths: also those that the program has left. */
  files: Map<string, GrowingFile>;
  hasRun: boolean;
  reading: boolean;
}

export interface RequestCounts {
  /** The agent's program is about to be started, and writes its conversation there. */
  programStarts(agentId: string, token: string, conversation: () => string): void;
  /** Its telemetry reaches the app. */
  telemetryArrived(agentId: string): void;
  close(): void;
}

/** A request may be told twice; its id is the one that telemetry gives it, too. */
export function createRequestCounts(
  isRunning: (agentId: string, token: string) => boolean,
  tell: (agentId: string, records: RequestRecord[]) => void,
): RequestCounts {
  const all = new Map<string, Followed>();

  async function look(agentId: string, { conversation, files, since }: Followed) {
    const main = conversation();
    for (const path of [main, ...subagentFiles(main)]) if (!files.has(path)) files.set(path, new GrowingFile(path));
    for (const file of files.values()) {
      const records: RequestRecord[] = [];
      await file
        .readOn(
          () => {},
          (lines) =>
            records.push(...lines.flatMap(({ text }) => (ANSWER_LINE.test(text) ? (requestIn(text) ?? []) : []))),
        )
        // It may not be readable now.
        .catch(() => {});
      // A conversation that goes on, or begins as another one's copy, was counted before.
      const own = records.filter(({ at }) => at >= since);
      if (own.length > 0) tell(agentId, own);
    }
  }

  const timer = setInterval(() => {
    for (const [agentId, followed] of all) {
      const runs = isRunning(agentId, followed.token);
      followed.hasRun ||= runs;
      if (followed.reading || !followed.hasRun) continue;
      // What it wrote last is read once more.
      if (!runs) all.delete(agentId);
      followed.reading = true;
      void look(agentId, followed).finally(() => {
        followed.reading = false;
      });
    }
  }, LOOK_MS).unref();

  return {
    programStarts(agentId, token, conversation) {
      // What its last program wrote at its end may not be read yet.
      const before = all.get(agentId);
      if (before?.hasRun) void look(agentId, before);
      const file = new GrowingFile(conversation());
      file.look();
      file.offset = file.size;
      const files = new Map([[file.path, file]]);
      all.set(agentId, { token, conversation, since: Date.now(), files, hasRun: false, reading: false });
    },
    telemetryArrived: (agentId) => void all.delete(agentId),
    close: () => clearInterval(timer),
  };
}

function subagentFiles(conversation: string): string[] {
  const folder = dirname(subagentFile(conversation, ""));
  try {
    return readdirSync(folder).flatMap((name) => (name.endsWith(".jsonl") ? [join(folder, name)] : []));
  } catch {
    return [];
  }
}

/** Each part of an answer stands in a record of its own, with what the whole request took. */
function requestIn(line: string): RequestRecord | undefined {
  const { type, timestamp, requestId, message, isApiErrorMessage } = recordOf(parseJson(line));
  const { id, model, usage, stop_reason: reason } = recordOf(message);
  const name = textOf(requestId) || textOf(id);
  const took = recordOf(usage);
  const [input, output] = [numberOf(took.input_tokens), numberOf(took.output_tokens)];
  if (type !== "assistant" || isApiErrorMessage === true || !reason || !name) return undefined;
  if (input === undefined || output === undefined) return undefined;
  return {
    ...{ id: name, at: Date.parse(textOf(timestamp) ?? ""), model: textOf(model) || "unknown", input, output },
    cacheRead: numberOf(took.cache_read_input_tokens),
    cacheWrite: numberOf(took.cache_creation_input_tokens),
  };
}
