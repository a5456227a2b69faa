/*
 * Measures the listing of subagents whose twenty transcripts hold 50 MB together. The first
 * listing is timed alone, and the median of the repeated ones, made while the files stay as they
 * are, is set against it. After that every transcript grows by one turn before each round, and the
 * longest stall is taken while a listing and a tick run side by side. The first timed call has to
 * be the first use of the list, or there would be nothing left to compare the later ones with.
 */
import { appendFileSync, mkdtempSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { claudeTranscript } from "../src/main/providers/claude/transcript";
import { createSubagents } from "../src/main/subagents/subagents";
import type { AgentRecord } from "../src/shared/agents";
import { type Figure, median, timed, watchStalls } from "./measure";
import { writeTranscript } from "./talk";

const SUBAGENTS = 20;
const BYTES = 50 * 1024 * 1024;
const ROUNDS = 15;

/** What it costs that views ask for an agent's subagents every other second. */
export default async function measure(): Promise<Figure[]> {
  const folder = mkdtempSync(join(tmpdir(), "qm-bench-"));
  try {
    const records = Array.from({ length: SUBAGENTS }, (_, n): AgentRecord => {
      const id = `subagent-${n}`;
      const place = { repoPath: folder, cwd: folder, branch: null, base: null };
      return { id, name: id, sessionId: id, ...place, started: true, parent: "top", task: "Test it" };
    });
    const fileOf = ({ sessionId }: AgentRecord) => join(folder, `${sessionId}.jsonl`);
    for (const record of records) {
      // Each file gets its share of 2.5 MB, or slightly more, since turns are written whole.
      writeTranscript(fileOf(record), BYTES / SUBAGENTS);
      claudeTranscript.noteFile(record, record.sessionId, fileOf(record));
    }
    // Without a parent of its own this record is the root, and its id is the parent that the
    // twenty others name.
    const top: AgentRecord = { ...records[0]!, id: "top", name: "top", parent: undefined, task: undefined };
    const subagents = createSubagents({
      agents: () => [top, ...records],
      items: claudeTranscript.readAll,
      turnOf: () => ({ activity: "thinking", since: 0 }),
      ranUntil: () => undefined,
      limits: () => ({ maxDepth: 1, maxRunning: SUBAGENTS }),
      create: () => Promise.reject(),
      launch: () => Promise.reject(),
      deliver() {},
      stop() {},
      modelOf: () => undefined,
      announce() {},
      save() {},
    });
    const list = () => subagents.infos("top");

    const once = await timed(list);
    const again: number[] = [];
    for (let round = 0; round < ROUNDS; round++) again.push(await timed(list));

    // Asking for a single byte still gives one whole turn, which is then appended to each
    // transcript as new work.
    writeTranscript(join(folder, "turn"), 1);
    const turn = readFileSync(join(folder, "turn"));
    const stalls: number[] = [];
    for (let round = 0; round < ROUNDS; round++) {
      // The appending blocks this process, so it is done before the watch starts.
      for (const record of records) appendFileSync(fileOf(record), turn);
      const stall = watchStalls();
      await Promise.all([list(), subagents.tick()]);
      stalls.push(stall());
    }
    return [
      {
        name: "subagents:list asked again / reading their 50 MB once",
        ratio: median(again) / once,
        limit: 0.01,
        detail: `${median(again).toFixed(2)} ms, once ${once.toFixed(0)} ms`,
      },
      {
        name: "longest stall while twenty subagents work / 50 ms",
        ratio: median(stalls) / 50,
        limit: 1,
        detail: `${median(stalls).toFixed(1)} ms`,
      },
    ];
  } finally {
    rmSync(folder, { recursive: true, force: true });
  }
}
