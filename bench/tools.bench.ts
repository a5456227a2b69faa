/*
 * Measures what a report on tool use costs with 500,000 logged calls. Pruning and the first report
 * run under one stall watch. After them each round adds a call and times a new report, then times
 * a plain read and parse of the whole file as the yardstick. The first report has to come before
 * the rounds, or the cost of starting from nothing would fall into a round's time.
 */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { createToolLog } from "../src/main/mcp/toolLog";
import { type Figure, median, timed, watchStalls } from "./measure";

const CALLS = 500_000;
const ROUNDS = 9;
const TOOLS = ["Bash", "Read", "Edit", "Grep", "mcp__db__query", "mcp__db__write", "mcp__issues__get", "Write"];

/** What a busy month of calls costs whoever asks how the tools were used. */
export default async function measure(): Promise<Figure[]> {
  const folder = mkdtempSync(join(tmpdir(), "qm-bench-"));
  const file = join(folder, "calls.jsonl");
  try {
    const began = Date.now() - 29 * 86_400_000;
    // The calls are spread evenly over 29 days: 2,505,600,000 ms divided by 500,000 is a call
    // about every 5 seconds.
    const step = (Date.now() - began) / CALLS;
    const lines = Array.from({ length: CALLS }, (_, n) => {
      // As 40 is a multiple of the eight tools, each agent in these lines keeps to one tool: a1
      // has only Read.
      const [agent, tool] = [`a${n % 40}`, TOOLS[n % TOOLS.length]];
      return `${JSON.stringify({ t: Math.round(began + n * step), agent, project: `p${n % 6}`, provider: "claude", tool })}\n`;
    });
    writeFileSync(file, lines.join(""));

    const log = createToolLog(file);
    const usage = () => log.usage((id) => id);
    const stalls = watchStalls();
    await log.prune();
    await usage();
    const stall = stalls();

    const [after, whole]: [number[], number[]] = [[], []];
    for (let round = 0; round < ROUNDS; round++) {
      log.add({ agent: "a1", project: "p1", provider: "claude", tool: "Bash" });
      after.push(await timed(usage));
      const parse = async () =>
        readFileSync(file, "utf8")
          .trimEnd()
          .split("\n")
          .map((line) => JSON.parse(line));
      whole.push(await timed(parse));
    }
    const [ours, plain] = [median(after), median(whole)];
    return [
      {
        name: "how tools were used, after one more call / reading and parsing 500,000 calls",
        ratio: ours / plain,
        limit: 0.1,
        detail: `${ours.toFixed(1)} ms, whole ${plain.toFixed(0)} ms`,
      },
      {
        name: "the longest stall of the main process, the first reading included / 50 ms",
        ratio: stall / 50,
        limit: 1,
        detail: `${stall.toFixed(1)} ms`,
      },
    ];
  } finally {
    rmSync(folder, { recursive: true, force: true });
  }
}
