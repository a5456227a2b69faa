// What became of the messages in Claude Code's queue, as the file of its conversation tells.
import { closeSync, openSync } from "node:fs";
import { setImmediate as nextTurn } from "node:timers/promises";
import type { AgentRecord } from "../../../../shared/agents";
import type { QueueItem } from "../../../../shared/chat";
import { messageIn, withoutSigns } from "../../../../shared/pasted";
import { asHappened, changeQueue, isCommand, isCompaction } from "../../../../shared/queue";
import { unspaced } from "../../../../shared/words";
import { isOffices } from "../../../../shared/workflows/workflowMessage";
import { endOfLines, linesBefore } from "../../../base/growingFile";
import type { ConversationPoint } from "../../provider";
import { parseJson, recordOf, textOf } from "../json";
import { itemsOf } from "./parse";

/** A shell command that was stopped stands in an attachment. */
const RELEVANT_LINE = /"type":"(?:queue-operation|user)"|"prompt":"<bash-input>/;

/** A command may be stamped that much earlier than its Enter. */
const STAMPED_MS = 1_000;

/** Stands for a notice of the program's own, which is nobody's message. */
const NOTICE = "\0";

/** A change of the queue, or something that went into the conversation: from the queue, or past it. */
export type Change =
  | QueueItem
  | {
      kind: "inConversation";
      at: number;
      shell?: string;
      prompt?: string;
      compacts: boolean;
      wasQueued: boolean;
      /** The program took it up as soon as the person had typed it. */
      atOnce?: boolean;
    };

export type FilePoint = ConversationPoint & { file: string };
interface Commands extends Pick<AgentRecord, "shellTyped"> {
  shellLines?: string[];
  /** The last one that the program got; an empty text stands for none. */
  compaction?: { text: string; at: number };
}

/** All changes since that point, in the file's order; `end` is where to read on. A file that can't be read has none. */
export async function changesSince({
  file,
  at: since,
  bytes,
}: FilePoint): Promise<{ changes: Change[]; end?: number }> {
  const changes: Change[] = [];
  let handle: number | undefined;
  try {
    handle = openSync(file, "r");
    const end = endOfLines(handle);
    for (const lines of linesBefore(handle, end)) {
      for (const { text, at } of lines.toReversed()) {
        if (bytes !== undefined && at < bytes) return { changes: changes.reverse(), end };
        if (!RELEVANT_LINE.test(text)) continue;
        const record = recordOf(parseJson(text));
        const when = Date.parse(textOf(record.timestamp) ?? "");
        if (bytes === undefined && when < since) return { changes: changes.reverse(), end };
        if (record.type !== "queue-operation") {
          // A stop makes room for queued messages, and writes its own lines before those.
          if (text.includes('"tool_result"')) continue;
          const items = itemsOf(record);
          if (items.some((item) => item.kind === "note" && item.event === "interrupted")) continue;
          const shell = items.find((item) => item.kind === "shell")?.command;
          const prompt = items.find((item) => item.kind === "user")?.text;
          const compacts = items.some((item) => item.kind === "command" && isCompaction(item.name));
          // Only of what had to wait the program notes when it was sent.
          const wasQueued = record.sentAtMs !== undefined;
          const atOnce = !wasQueued && prompt !== undefined && record.promptSource === "typed";
          changes.push({ kind: "inConversation", at: when, shell, prompt, compacts, wasQueued, atOnce });
        } else {
          const wordless = record.content === undefined ? "" : NOTICE;
          const text = messageIn((textOf(record.content) ?? "").trim());
          for (const item of itemsOf(record))
            if (item.kind === "queue") changes.push({ ...item, text: item.text ? text : wordless });
        }
      }
      await nextTurn();
    }
    return { changes: changes.reverse(), end };
  } catch {
    return { changes: [], end: bytes };
  } finally {
    if (handle !== undefined) closeSync(handle);
  }
}

/**
 * The queue after these changes, and the messages that have left it and aren't in the conversation yet. Where one "/clear"
 * follows another, the program doesn't tell of each that it left: then the conversation does.
 */
export function queueAfter(changes: readonly Change[]): { queue: string[]; leaving: string[] } {
  const queue: string[] = [];
  /** What waited when an earlier program ended: the person may have gone on in a terminal of their own. */
  const earlier: string[] = [];
  /** What has left the queue, until the conversation names it. */
  const left: string[] = [];
  let leaving: string[] = [];
  for (const change of changes) {
    if (change.kind === "queue") {
      const { op, text } = change;
      const isNamedThere = op !== "dequeue" && earlier.includes(text) && !queue.includes(text);
      const isEarlier = op !== "enqueue" && (!queue.length || isNamedThere);
      const out = changeQueue(isEarlier ? earlier : queue, change);
      left.push(...out);
      leaving.push(...out);
      continue;
    }
    const hasJustLeft = leaving.length > 0;
    leaving = [];
    // A program takes nothing up at once while something waits.
    if (change.atOnce) earlier.push(...queue.splice(0));
    const words = unspaced(withoutSigns(change.shell ?? change.prompt ?? ""));
    if (!words || !change.wasQueued) continue;
    const isNamed = (text: string) => unspaced(withoutSigns(text)) === words;
    // The message may have been queued without its words.
    if (takeOut(left, isNamed) || takeOut(left, (text) => !text) || takeOut(queue, isNamed)) continue;
    // No other program came between: this one has left the queue, and what was taken for it waits still.
    if (takeOut(earlier, isNamed) && hasJustLeft) queue.unshift(left.pop()!);
  }
  return { queue: [...earlier, ...queue], leaving };
}

/** Takes out the first such text; false when there is none. */
function takeOut(texts: string[], isMeant: (text: string) => boolean): boolean {
  const at = texts.findIndex(isMeant);
  return at >= 0 && texts.splice(at, 1).length > 0;
}

/** The shell commands that the queue holds without "!". One from the terminal may have run at once instead. */
function shellCommandsIn(changes: readonly Change[], { shellLines = [], shellTyped = [] }: Commands): string[] {
  const changeOf = ({ begins, at }: { begins: string; at: number }) =>
    changes.find((change) => {
      const text = change.kind === "inConversation" ? change.shell : change.op === "enqueue" ? change.text : undefined;
      return change.at >= at && text !== undefined && unspaced(text).startsWith(begins);
    });
  const queued = shellTyped
    .map(changeOf)
    .flatMap((change) => (change?.kind === "queue" ? withoutSigns(change.text) : []));
  return [...shellLines, ...queued];
}

/** The compaction that the program was at when it ended: only once it is over the conversation names it. */
function cutOffCompaction(changes: readonly Change[], { compaction }: Commands): string[] {
  if (!compaction?.text) return [];
  const since = compaction.at - STAMPED_MS;
  const isOver = changes.some((change) => change.kind === "inConversation" && change.compacts && change.at >= since);
  return isOver ? [] : [compaction.text];
}

const withMark = (shellLines: readonly string[]) => (queued: string) => {
  const text = withoutSigns(queued);
  if (shellLines.includes(text)) return `!${text}`;
  return isOffices(text) ? text : queued;
};

/** The messages that went from the queue back into the program's input box; an empty text is one without its words. */
export async function takenOutOfQueue(
  file: string,
  since: ConversationPoint,
  commands: Commands = {},
): Promise<string[]> {
  const { changes } = await changesSince({ file, ...since });
  const texts = changes.flatMap((change) => (change.kind === "queue" && change.op === "popAll" ? change.text : []));
  return texts.map(withMark(shellCommandsIn(changes, commands))).filter((text) => text !== NOTICE);
}

/** What was queued, began a turn or joined one, and the shell commands that ran; an empty text is one without words. */
export async function messagesSince(file: string, since: ConversationPoint): Promise<string[]> {
  const { changes } = await changesSince({ file, ...since });
  const texts = changes.flatMap((change) => {
    if (change.kind === "queue") return change.op === "enqueue" || change.op === "remove" ? change.text : [];
    return change.shell === undefined ? (change.prompt ?? []) : `!${change.shell}`;
  });
  return texts.filter((text) => text !== NOTICE);
}

/**
 * The messages that the program forgot with its queue when it ended; `commands` are those that it is known to have got. A
 * message that was queued while the first turn began has no words there: an empty text. A new conversation takes the queue
 * along, and tells only what leaves it there.
 */
export async function leftInQueue(conversations: readonly FilePoint[], commands: Commands = {}): Promise<string[]> {
  const each = await Promise.all(conversations.map(changesSince));
  const changes = asHappened(each.flatMap((one) => one.changes));
  const { queue, leaving } = queueAfter(changes);
  const asSaid = withMark(shellCommandsIn(changes, commands));
  // A command leaves no word in the conversation before it is done: said again, it could be done twice.
  const cutOff = leaving.map(asSaid).filter((text) => !isCommand(text));
  const waits = queue.map(asSaid);
  const waitsStill = (text: string) => waits.some((one) => unspaced(one) === unspaced(text));
  const compaction = cutOffCompaction(changes, commands).filter((text) => !waitsStill(text));
  return [...cutOff, ...compaction, ...waits].filter((text) => text !== NOTICE);
}
