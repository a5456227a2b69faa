// What the person took back, by a stop or a rewind, stays in the conversation's file. The program knows better only
// until it ends: resumed, it goes on from the newest line, and the model hears all of that again.
import { randomUUID } from "node:crypto";
import { closeSync, openSync } from "node:fs";
import { appendFile } from "node:fs/promises";
import { setImmediate as nextTurn } from "node:timers/promises";
import { endOfLines, linesBefore } from "../../../base/growingFile";
import { type Json, parseJson, recordOf, textOf } from "../json";

/** Marks the line from which a conversation goes on: none of the program's own has it. */
export const GOES_ON = "goesOnFrom";

async function find(path: string, uuid: string): Promise<Json | undefined> {
  const handle = openSync(path, "r");
  try {
    for (const lines of linesBefore(handle, endOfLines(handle))) {
      const near = lines.filter(({ text }) => text.includes(uuid)).map(({ text }) => recordOf(parseJson(text)));
      const found = near.find((record) => record.uuid === uuid);
      if (found) return found;
      await nextTurn();
    }
    return undefined;
  } finally {
    closeSync(handle);
  }
}

/**
 * Lets the conversation go on from before that message, while no program has it; false where that can't be done. Nothing
 * is taken out of the file: a line is added that follows the one before the message, and the program's own word for where
 * it goes on.
 */
export async function goBackBefore(path: string, uuid: string): Promise<boolean> {
  const message = await find(path, uuid).catch(() => undefined);
  const parentUuid = textOf(message?.parentUuid);
  if (!message || !parentUuid) return false;
  const { cwd, sessionId, version, gitBranch } = message;
  const end = {
    parentUuid,
    isSidechain: false,
    type: "system",
    subtype: "turn_duration",
    durationMs: 0,
    [GOES_ON]: parentUuid,
    timestamp: new Date().toISOString(),
    uuid: randomUUID(),
    isMeta: false,
    userType: "external",
    cwd,
    sessionId,
    version,
    gitBranch,
  };
  const leaf = { type: "last-prompt", lastPrompt: "", leafUuid: end.uuid, sessionId };
  await appendFile(path, `${JSON.stringify(end)}\n${JSON.stringify(leaf)}\n`);
  return true;
}
