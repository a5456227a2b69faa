// Messages that the person took back by a stop or a rewind stay in the conversation's file. The program leaves them out
// only until it ends: the next one would go on from the newest line, and the model would get them again.
import { randomUUID } from "node:crypto";
import { closeSync, fstatSync, openSync } from "node:fs";
import { appendFile } from "node:fs/promises";
import { setImmediate as nextTurn } from "node:timers/promises";
import { endOfLines, linesBefore } from "../../../base/growingFile";
import { type Json, parseJson, recordOf, textOf } from "../json";

/** A field that marks the app's own line, from which the conversation is resumed. */
export const RESUMES_FROM = "goesOnFrom";

/** The line with that id, and whether the file ends with half a line, as of a program that was killed. */
async function find(path: string, uuid: string): Promise<{ message: Json; isCut: boolean } | undefined> {
  const handle = openSync(path, "r");
  try {
    const end = endOfLines(handle);
    const isCut = end < fstatSync(handle).size;
    for (const lines of linesBefore(handle, end)) {
      const near = lines.filter(({ text }) => text.includes(uuid)).map(({ text }) => recordOf(parseJson(text)));
      const message = near.find((record) => record.uuid === uuid);
      if (message) return { message, isCut };
      await nextTurn();
    }
    return undefined;
  } finally {
    closeSync(handle);
  }
}

/**
 * Has the conversation resumed from before that message; false where that can't be done. No program may run in it.
 * Nothing is taken out of the file: a new line follows the one before the message, and a record of the program's own
 * kind names it as the end.
 */
export async function resumeBefore(path: string, id: string): Promise<boolean> {
  // A message with a picture has several parts, whose numbers follow its id.
  const [uuid = ""] = id.split(":");
  const found = await find(path, uuid).catch(() => undefined);
  const parentUuid = textOf(found?.message.parentUuid);
  if (!found || !parentUuid) return false;
  const { cwd, sessionId, version, gitBranch } = found.message;
  const end = {
    parentUuid,
    isSidechain: false,
    type: "system",
    subtype: "turn_duration",
    durationMs: 0,
    [RESUMES_FROM]: parentUuid,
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
  await appendFile(path, `${found.isCut ? "\n" : ""}${JSON.stringify(end)}\n${JSON.stringify(leaf)}\n`);
  return true;
}
