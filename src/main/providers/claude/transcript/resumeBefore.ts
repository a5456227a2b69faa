// What the person took back, by a stop or a rewind, stays in the conversation's file. The program knows better only
// until it ends: resumed, it goes on from the newest line, and the model hears all of that again.
import { randomUUID } from "node:crypto";
import { closeSync, fstatSync, openSync } from "node:fs";
import { appendFile } from "node:fs/promises";
import { setImmediate as nextTurn } from "node:timers/promises";
import { endOfLines, linesBefore } from "../../../base/growingFile";
import { type Json, parseJson, recordOf, textOf } from "../json";

/** Marks the line from which a conversation goes on: none of the program's own has it. */
export const RESUMES_FROM = "goesOnFrom";

/** The line with that id, and whether a program that was killed left one behind it that it had only begun. */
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
 * Lets the conversation go on from before that message, while no program has it; false where that can't be done. Nothing
 * is taken out of the file: a line is added that follows the one before the message, and the program's own word for where
 * it goes on.
 */
export async function resumeBefore(path: string, id: string): Promise<boolean> {
  // One with a picture has several parts, whose places stand behind its own id.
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
