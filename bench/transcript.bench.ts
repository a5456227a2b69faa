/*
 * Measures opening a 300 MB transcript against a bare read and parse of its last megabyte. The two
 * alternate in each round, and a stall watch covers only the opening. Afterwards it measures the
 * memory that an open tail holds, for the large file and for one of 30 MB to show whether it grows
 * with the length.
 */
import { closeSync, fstatSync, mkdtempSync, openSync, readSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setFlagsFromString } from "node:v8";
import { runInNewContext } from "node:vm";
import { TranscriptTail } from "../src/main/providers/claude/transcript/tail";
import { type Figure, median, timed } from "./measure";
import { writeTranscript } from "./talk";

const MB = 1024 * 1024;
const ROUNDS = 15;

/** How long an agent's conversation takes to open, however much was said before. */
export default async function measure(): Promise<Figure[]> {
  const folder = mkdtempSync(join(tmpdir(), "qm-bench-"));
  try {
    const [large, small] = [join(folder, "large.jsonl"), join(folder, "small.jsonl")];
    writeTranscript(large, 300 * MB);
    writeTranscript(small, 30 * MB);

    const times = { ours: [] as number[], theirs: [] as number[], stalls: [] as number[] };
    let shown = 0;
    for (let round = 0; round < ROUNDS; round++) {
      times.theirs.push(await timed(() => readLastMegabyte(large)));
      // Starts after the yardstick, whose blocking read would otherwise count as a stall.
      const stall = watchStalls();
      times.ours.push(
        await timed(async () => {
          const { tail, count } = await opened(large);
          tail.stop();
          shown = count();
        }),
      );
      times.stalls.push(stall());
    }
    const [ours, theirs, stalls] = [median(times.ours), median(times.theirs), median(times.stalls)];
    // The result is dropped: this run takes what is loaded only once, so that it isn't charged to
    // the large file.
    await heldBy(small);
    const [heldLarge, heldSmall] = [await heldBy(large), await heldBy(small)];
    const ms = (time: number) => `${time.toFixed(1)} ms`;
    return [
      {
        name: "opening a 300 MB transcript / reading and parsing its last megabyte",
        ratio: ours / theirs,
        limit: 5,
        detail: `${shown} items: ${ms(ours)}, the megabyte ${ms(theirs)}`,
      },
      {
        name: "longest stall meanwhile / reading and parsing that megabyte",
        ratio: stalls / theirs,
        limit: 3,
        detail: ms(stalls),
      },
      {
        name: "memory that it holds then / that megabyte",
        ratio: heldLarge / MB,
        limit: 5,
        detail: `${(heldLarge / MB).toFixed(1)} MB; ${(heldSmall / MB).toFixed(1)} MB for one of 30 MB`,
      },
    ];
  } finally {
    rmSync(folder, { recursive: true, force: true });
  }
}

async function opened(file: string) {
  let count = 0;
  const tail = new TranscriptTail(file, (items, replace) => {
    // A replacing batch starts the count afresh, others add to it: 200 items that replace and then
    // 3 more make 203.
    count = replace ? items.length : count + items.length;
  });
  tail.start();
  await tail.ready;
  return { tail, count: () => count };
}

async function readLastMegabyte(file: string) {
  const handle = openSync(file, "r");
  const bytes = Buffer.alloc(MB);
  // Reads from one megabyte before the end, so the file must be at least that long.
  readSync(handle, bytes, 0, MB, fstatSync(handle).size - MB);
  closeSync(handle);
  // The cut usually falls within a line, and after the last newline comes an empty piece. Neither
  // would parse, so both ends are dropped.
  return bytes
    .toString("utf8")
    .split("\n")
    .slice(1, -1)
    .map((line) => JSON.parse(line));
}

/** Gives the longest time that nothing else could run. */
function watchStalls(): () => number {
  let longest = 0;
  let last = performance.now();
  let watching = true;
  const look = () => {
    const now = performance.now();
    // Measures the gap between two turns of the event loop: work that blocks for 40 ms makes the
    // next gap at least 40 ms long.
    longest = Math.max(longest, now - last);
    last = now;
    if (watching) setImmediate(look);
  };
  setImmediate(look);
  return () => {
    watching = false;
    return longest;
  };
}

async function heldBy(file: string): Promise<number> {
  setFlagsFromString("--expose-gc");
  // Setting the flag while running adds the function only to contexts made afterwards, so it is
  // fetched from a new one.
  const collect = runInNewContext("gc") as () => void;
  const held = async () => {
    // What the first collection lets go of, such as read buffers, is given back after it.
    for (let round = 0; round < 3; round++) {
      collect();
      await new Promise((done) => setTimeout(done, 20));
    }
    // Buffers keep their bytes outside the JavaScript heap, so both parts are added.
    const { heapUsed, external } = process.memoryUsage();
    return heapUsed + external;
  };
  const before = await held();
  const { tail } = await opened(file);
  const after = await held();
  // Stopped only after the second measurement, so that the tail is still in use while its memory
  // is counted.
  tail.stop();
  return after - before;
}
