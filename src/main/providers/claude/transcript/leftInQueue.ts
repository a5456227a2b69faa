import { closeSync, openSync } from "node:fs";
import { setImmediate as nextTurn } from "node:timers/promises";
import type { QueueItem } from "../../../../shared/chat";
import { unwrapPasted } from "../../../../shared/pasted";
import { changeQueue } from "../../../../shared/queue";
import { endOfLines, linesBefore } from "../../../base/growingFile";
import type { QueueStart } from "../../provider";
import { parseJson, recordOf, textOf } from "../json";
import { itemsOf } from "./parse";

const COUNTS = /"type":"(?:queue-operation|user)"/;

/** The changes of the queue since then, and "said" where something went into the conversation; newest first. */
async function changesSince(file: string, since: QueueStart): Promise<(QueueItem | "said")[]> {
  const changes: (QueueItem | "said")[] = [];
  const handle = openSync(file, "r");
  try {
    for (const lines of linesBefore(handle, endOfLines(handle))) {
      for (const { text, at } of lines.toReversed()) {
        if (since.bytes !== undefined && at < since.bytes) return changes;
        if (!COUNTS.test(text)) continue;
        const record = recordOf(parseJson(text));
        if (since.bytes === undefined && Date.parse(textOf(record.timestamp) ?? "") < since.at) return changes;
        if (record.type === "user") changes.push("said");
        else changes.push(...itemsOf(record).filter((item) => item.kind === "queue"));
      }
      await nextTurn();
    }
    return changes;
  } finally {
    closeSync(handle);
  }
}

/**
 * What the person said since then and nobody took up: the program forgets its queue when it ends. It keeps shell commands
 * without their mark; `shellLines` are those.
 */
export async function leftInQueue(
  file: string,
  since: QueueStart,
  shellLines: readonly string[] = [],
): Promise<string[]> {
  const queue: string[] = [];
  /** Out of the queue, and not in the conversation yet. */
  let taken: string[] = [];
  const changes = await changesSince(file, since).catch(() => []);
  for (const change of changes.reverse()) {
    if (change === "said") taken = [];
    else taken.push(...changeQueue(queue, change));
  }
  const asSaid = (queued: string) => {
    const text = unwrapPasted(queued).trim();
    return shellLines.includes(text) ? `!${text}` : text;
  };
  // A command leaves no word in the conversation before it is done: said again, it could be done twice.
  const cut = taken.map(asSaid).filter((text) => !/^[/!]/.test(text));
  return [...cut, ...queue.map(asSaid)].filter(Boolean);
}
