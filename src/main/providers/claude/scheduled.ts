// Prompts that an agent scheduled for itself: when the program sends one, it looks like a message of the person's.
import { open } from "node:fs/promises";
import { setTimeout as pause } from "node:timers/promises";
import { LATE_MS } from "./followingTurn";
import { parseJson, recordOf, textOf } from "./json";

/** Time for a busy machine to write the note. A scheduled prompt that passed for the person's could approve work. */
const LATEST_MS = 6 * LATE_MS;

/** The program notes a scheduled prompt right before it: at most the rest of a running turn stands behind the note. */
const END_BYTES = 1024 * 1024;

/** Whether the conversation tells of a scheduled prompt with these words; `transcript` is its file. */
export async function wasScheduled(transcript: string, prompt: string): Promise<boolean> {
  const words = prompt.trim();
  for (let waited = 0; waited < LATEST_MS; waited += LATE_MS) {
    await pause(LATE_MS);
    if (hasScheduled(words, await endOf(transcript))) return true;
  }
  return false;
}

const hasScheduled = (words: string, conversation: string): boolean =>
  conversation.split("\n").some((line) => {
    if (!line.includes('"scheduled_task_fire"')) return false;
    const { subtype, prompt: scheduled } = recordOf(parseJson(line));
    return subtype === "scheduled_task_fire" && textOf(scheduled)?.trim() === words;
  });

/** The last part of the file; empty where there is none yet. */
async function endOf(path: string): Promise<string> {
  const file = await open(path).catch(() => undefined);
  if (!file) return "";
  try {
    const { size } = await file.stat();
    const length = Math.min(size, END_BYTES);
    const { buffer, bytesRead } = await file.read(Buffer.alloc(length), 0, length, size - length);
    return buffer.toString("utf8", 0, bytesRead);
  } finally {
    await file.close();
  }
}
