// Counts the tokens of each request in the conversations, where the program's telemetry doesn't reach the app or lacks
// the requests' ids: an organisation may have telemetry sent elsewhere, and some models have no ids there.
import { readdirSync } from "node:fs";
import { dirname, join } from "node:path";
import { GrowingFile } from "../../base/growingFile";
import type { RequestRecord } from "../provider";
import { numberOf, parseJson, recordOf, textOf } from "./json";
import { subagentFile } from "./transcript/subagents";

const LOOK_MS = 2_000;
/** By then a program runs, or has ended: a short life can lie between two looks. */
const STARTS_MS = 60_000;
/** Only these lines are parsed: others may be long. */
const ANSWER_LINE = /"type":"assistant"/;

interface Followed {
  token: string;
  conversation(): string;
  since: number;
  /** The conversations' files by their paths, also those that the program has left. */
  files: Map<string, GrowingFile>;
  reading: boolean;
}

/** `tell` may get a request twice, by the same id as in telemetry. */
export function createRequestCounts(
  isRunning: (agentId: string, token: string) => boolean,
  tell: (agentId: string, records: RequestRecord[]) => void,
) {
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
        // The file may not be readable now.
        .catch(() => {});
      // Requests of a resumed or copied conversation were counted before.
      const own = records.filter(({ at }) => at >= since);
      if (own.length > 0) tell(agentId, own);
    }
  }

  const timer = setInterval(() => {
    for (const [agentId, followed] of all) {
      if (followed.reading) continue;
      // The last lines are read once more after the program's end.
      if (!isRunning(agentId, followed.token) && Date.now() - followed.since > STARTS_MS) all.delete(agentId);
      followed.reading = true;
      void look(agentId, followed).finally(() => {
        followed.reading = false;
      });
    }
  }, LOOK_MS).unref();

  return {
    /** The agent's program is about to be started; `conversation` is the file that it writes. */
    programStarts(agentId: string, token: string, conversation: () => string) {
      // The last lines of the program before may not be read yet.
      const before = all.get(agentId);
      if (before) void look(agentId, before);
      const file = new GrowingFile(conversation());
      file.look();
      file.offset = file.size;
      const files = new Map([[file.path, file]]);
      all.set(agentId, { token, conversation, since: Date.now(), files, reading: false });
    },
    /** The program's telemetry reaches the app: its conversations needn't be read. */
    telemetryArrived: (agentId: string) => void all.delete(agentId),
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

/** Each part of an answer has a record of its own, with the tokens of the whole request. */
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
