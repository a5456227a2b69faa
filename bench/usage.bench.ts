/*
 * Checks two things on made-up data in a temporary folder: how quickly usage figures come from a
 * ledger of a million entries, and how long the event loop stalls while that ledger is asked and
 * while half a million files are measured. The two parts run one after the other, so neither adds
 * to the other's stall. Each writes its data to disk before it creates what is measured, and the
 * folder is removed at the end, also after a failure.
 */
import { closeSync, mkdirSync, mkdtempSync, openSync, readFileSync, rmSync, writeFileSync, writeSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout as pause } from "node:timers/promises";
import type { LedgerEvent } from "../src/main/agents/doing/ledger";
import { ledgerRequests } from "../src/main/usage/requests";
import { createMeasure } from "../src/main/usage/storage/measure";
import { createStorage } from "../src/main/usage/storage/storage";
import { createUsage } from "../src/main/usage/usage";
import { type Figure, median, timed, watchStalls } from "./measure";

/**
 * The figures' names spell out this count and the next as fixed text and have to change with them.
 * This one must also stay a multiple of 10,000, the size of a written batch.
 */
const ENTRIES = 1_000_000;
const FILES = 500_000;
const YEAR = 365 * 86_400_000;

/** A year of twenty agents. */
function entryAt(n: number, now: number): LedgerEvent {
  // Entries lie about 31.5 seconds apart: number 0 is a year old, number 500,000 half a year.
  const t = now - YEAR + Math.floor((n / ENTRIES) * YEAR);
  const agent = n % 20;
  const who = {
    agent: `3f2a9c1e-${agent}`,
    project: ["shop", "notes", "infrastructure"][agent % 3]!,
    provider: "claude",
    name: `agent-${agent}`,
    ...(agent % 4 === 0 && { account: "studio" }),
  };
  const model = n % 5 === 0 ? "claude-haiku-4-5" : "claude-opus-4-8";
  // The order of these checks matters: 9 is divisible by 3 too, but becomes work. Of 30 entries in
  // a row, 3 are work, 9 are costs and 18 are requests.
  if (n % 10 === 9) return { k: "work", t, ...who, ms: 90_000 };
  if (n % 3 === 0) return { k: "cost", t, ...who, model: "Opus 4.8", usd: 0.04 };
  return { k: "req", t, ...who, model, input: 12, cacheRead: 48_211, cacheWrite: 902, output: 431 };
}

async function manyEntries(home: string): Promise<Figure[]> {
  const now = Date.now();
  const path = join(home, "ledger.jsonl");
  const file = openSync(path, "w");
  for (let n = 0; n < ENTRIES; ) {
    let lines = "";
    // This loop moves the outer loop's counter on, which is why that one has no step of its own.
    for (const end = n + 10_000; n < end; n++) lines += `${JSON.stringify(entryAt(n, now))}\n`;
    writeSync(file, lines);
  }
  closeSync(file);

  const usage = createUsage(home);
  const requests = ledgerRequests(usage);
  const page = { id: "window" };
  /** What the Usage window shows first. */
  const figures = () =>
    Promise.all([
      requests["ledger:overview"]!(page, 30),
      requests["ledger:usage"]!(page, 30),
      requests["ledger:tokenMix"]!(page, 30),
    ]);
  const longest = watchStalls();
  const first = await timed(figures);
  const times: number[] = [];
  for (let round = 0; round < 20; round++) {
    usage.record(entryAt(ENTRIES - round, now));
    times.push(await timed(figures));
    await pause(5);
  }
  // Asked with 365 instead of 30, this counts towards the longest stall but not towards the median
  // time.
  await requests["ledger:usage"]!(page, 365);
  await pause(5);
  // Read before the yardstick below, which reads and parses synchronously and would block the
  // event loop itself.
  const stall = longest();
  const whole = await timed(async () => {
    for (const line of readFileSync(path, "utf8").split("\n")) if (line) JSON.parse(line);
  });
  const again = median(times);
  return [
    {
      name: "the Usage window's figures after one more entry, with 1,000,000 in the ledger / reading and parsing that file",
      ratio: again / whole,
      limit: 0.1,
      detail: `${again.toFixed(1)} ms against ${whole.toFixed(0)} ms; the first time ${first.toFixed(0)} ms`,
    },
    {
      name: "longest stall while a ledger of 1,000,000 entries is read and asked / 50 ms",
      ratio: stall / 50,
      limit: 1,
      detail: `${stall.toFixed(1)} ms`,
    },
  ];
}

async function manyFiles(home: string): Promise<Figure> {
  const project = join(home, "shop");
  for (let folder = 0; folder < FILES / 100; folder++) {
    // Folder 137 becomes part-37/node_modules/package-137, so 50 parts hold 100 packages each.
    const path = join(project, `part-${folder % 50}`, "node_modules", `package-${folder}`);
    mkdirSync(path, { recursive: true });
    for (let n = 0; n < 100; n++) writeFileSync(join(path, `${n}.js`), "");
  }
  const storage = createStorage({
    home: join(home, "app"),
    worktreesOf: () => join(home, "none"),
    projects: () => [project],
    agents: () => [],
    measure: createMeasure(),
    onChange() {},
  });
  const longest = watchStalls();
  const took = await timed(storage.measure);
  const stall = longest();
  return {
    name: "longest stall while 500,000 files are measured / 50 ms",
    ratio: stall / 50,
    limit: 1,
    detail: `${stall.toFixed(1)} ms in ${(took / 1000).toFixed(1)} s`,
  };
}

export default async function measure(): Promise<Figure[]> {
  const home = mkdtempSync(join(tmpdir(), "qm-bench-"));
  try {
    return [...(await manyEntries(home)), await manyFiles(home)];
  } finally {
    rmSync(home, { recursive: true, force: true });
  }
}
