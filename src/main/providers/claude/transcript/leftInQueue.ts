import { closeSync, openSync } from "node:fs";
import { setImmediate as nextTurn } from "node:timers/promises";
import type { AgentRecord } from "../../../../shared/agents";
import type { QueueItem } from "../../../../shared/chat";
import { messageIn, withoutSigns } from "../../../../shared/pasted";
import { asHappened, changeQueue, isCommand } from "../../../../shared/queue";
import { unspaced } from "../../../../shared/words";
import { isOffices } from "../../../../shared/workflows/workflowMessage";
import { endOfLines, linesBefore } from "../../../base/growingFile";
import type { ConversationPoint } from "../../provider";
import { parseJson, recordOf, textOf } from "../json";
import { itemsOf } from "./parse";

const COUNTS = /"type":"(?:queue-operation|user)"/;

/** The program's own, which is nobody's message. */
const NOTICE = "\0";

type Change = QueueItem | { kind: "said"; at: number; shell?: string; prompt?: string };
/** A conversation, and from where on it counts. */
type Talk = ConversationPoint & { file: string };
interface ShellCommands extends Pick<AgentRecord, "shellTyped"> {
  shellLines?: string[];
}

/** The changes of the queue since then, and where something went into the conversation; newest first. */
async function changesSince({ file, ...since }: Talk): Promise<Change[]> {
  const changes: Change[] = [];
  const handle = openSync(file, "r");
  try {
    for (const lines of linesBefore(handle, endOfLines(handle))) {
      for (const { text, at } of lines.toReversed()) {
        if (since.bytes !== undefined && at < since.bytes) return changes;
        if (!COUNTS.test(text)) continue;
        const record = recordOf(parseJson(text));
        const when = Date.parse(textOf(record.timestamp) ?? "");
        if (since.bytes === undefined && when < since.at) return changes;
        if (record.type === "user") {
          // A stop makes room for what waits, and writes its own lines before that.
          if (text.includes('"tool_result"')) continue;
          const said = itemsOf(record);
          if (said.some((item) => item.kind === "note" && item.event === "interrupted")) continue;
          const shell = said.find((item) => item.kind === "shell")?.command;
          const prompt = said.find((item) => item.kind === "user")?.text;
          changes.push({ kind: "said", at: when, shell, prompt });
        } else {
          const wordless = record.content === undefined ? "" : NOTICE;
          const text = messageIn((textOf(record.content) ?? "").trim());
          for (const item of itemsOf(record))
            if (item.kind === "queue") changes.push({ ...item, text: item.text ? text : wordless });
        }
      }
      await nextTurn();
    }
    return changes;
  } finally {
    closeSync(handle);
  }
}

/** All that are known to be in the queue without their mark. One from the terminal may have run at once. */
function shellCommandsIn(changes: readonly Change[], { shellLines = [], shellTyped = [] }: ShellCommands): string[] {
  const wentOn = ({ begins, at }: { begins: string; at: number }) =>
    changes.find((change) => {
      const text = change.kind === "said" ? change.shell : change.op === "enqueue" ? change.text : undefined;
      return change.at >= at && text !== undefined && unspaced(text).startsWith(begins);
    });
  const queued = shellTyped
    .map(wentOn)
    .flatMap((change) => (change?.kind === "queue" ? withoutSigns(change.text) : []));
  return [...shellLines, ...queued];
}

const withMark = (shellLines: readonly string[]) => (queued: string) => {
  const text = withoutSigns(queued);
  if (shellLines.includes(text)) return `!${text}`;
  return isOffices(text) ? text : queued;
};

/** What was taken out of the queue since then, back into the program's input box; an empty text as below. */
export async function takenBack(
  file: string,
  since: ConversationPoint,
  commands: ShellCommands = {},
): Promise<string[]> {
  const changes = (await changesSince({ file, ...since }).catch(() => [])).reverse();
  const taken = changes.flatMap((change) => (change.kind === "queue" && change.op === "popAll" ? change.text : []));
  return taken.map(withMark(shellCommandsIn(changes, commands))).filter((text) => text !== NOTICE);
}

/** What the program was told since then, whether it begins a turn or waits; an empty text as below. */
export async function toldSince(file: string, since: ConversationPoint): Promise<string[]> {
  const changes = (await changesSince({ file, ...since }).catch(() => [])).reverse();
  const texts = changes.flatMap((change) =>
    change.kind === "said" ? (change.prompt ?? []) : change.op === "enqueue" ? change.text : [],
  );
  return texts.filter((text) => text !== NOTICE);
}

/**
 * What the person said since then and nobody took up: the program forgets its queue when it ends. It keeps shell commands
 * without their mark; `commands` are those. What it was told while its first turn began stands there without its words:
 * an empty text. A new conversation takes the queue along, and tells only what leaves it there.
 */
export async function leftInQueue(talks: readonly Talk[], commands: ShellCommands = {}): Promise<string[]> {
  const queue: string[] = [];
  /** Out of the queue, and not in the conversation yet. */
  let taken: string[] = [];
  const each = await Promise.all(talks.map((talk) => changesSince(talk).catch(() => [])));
  const changes = asHappened(each.flatMap((newestFirst) => newestFirst.reverse()));
  const shellLines = shellCommandsIn(changes, commands);
  for (const change of changes) {
    if (change.kind === "said") taken = [];
    else taken.push(...changeQueue(queue, change));
  }
  const asSaid = withMark(shellLines);
  // A command leaves no word in the conversation before it is done: said again, it could be done twice.
  const cut = taken.map(asSaid).filter((text) => !isCommand(text));
  return [...cut, ...queue.map(asSaid)].filter((text) => text !== NOTICE);
}
