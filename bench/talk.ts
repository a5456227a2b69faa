/*
 * Writes an invented conversation, turn by turn, until the file has at least the wanted size. Ids
 * and times come from one counter, so the same size gives the same bytes each time. Messages form
 * a chain in which each names the one before it as its parent.
 */
import { closeSync, openSync, writeSync } from "node:fs";

/** Turns of a prompt, calls with results of some kilobytes, a reply, and the bookkeeping that stands between them. */
export function writeTranscript(file: string, size: number) {
  const handle = openSync(file, "w");
  let parentUuid: string | null = null;
  let next = 0;
  const line = (record: object) => {
    // The counter moves on here, so the first line has an id ending in 0 and a time 1 ms after the
    // base.
    const uuid = `00000000-0000-4000-8000-${String(next++).padStart(12, "0")}`;
    const timestamp = new Date(1_700_000_000_000 + next).toISOString();
    const text = JSON.stringify({ parentUuid, isSidechain: false, ...record, uuid, timestamp });
    parentUuid = uuid;
    return `${text}\n`;
  };
  const reply = (block: object) => line({ type: "assistant", message: { id: `msg_${next}`, content: [block] } });
  const call = (id: string) => {
    const output = `line of output ${id}\n`.repeat(200);
    const result = { type: "tool_result", tool_use_id: id, content: output };
    return (
      reply({ type: "tool_use", id, name: "Bash", input: { command: `run ${id}` } }) +
      line({ type: "user", message: { content: [result] }, toolUseResult: { stdout: output } })
    );
  };
  // This line bypasses the chain: it has no id, and the next prompt's parent is the reply before
  // it.
  const bookkeeping = `${JSON.stringify({ type: "api-request-shape", shape: "x".repeat(20_000) })}\n`;
  for (let written = 0; written < size; ) {
    let turn = line({ type: "user", message: { content: `prompt ${next}` } });
    for (let n = 0; n < 8; n++) turn += call(`toolu_${next}`);
    turn += reply({ type: "text", text: `That is done. ${"A sentence. ".repeat(40)}` }) + bookkeeping;
    written += writeSync(handle, turn);
  }
  closeSync(handle);
}
