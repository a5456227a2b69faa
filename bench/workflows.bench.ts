/*
 * Times a cycle of workflow calls for one agent, on an engine that was started with a log of 5,000
 * finished runs, against reading and parsing that log from disk. The log is written first, then
 * the engine is created on it and awaited, and one run is begun and released for the calls to work
 * on. Each round takes the yardstick and then the calls, and the medians of both give the ratio.
 */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { createWorkflows } from "../src/main/workflows/engine";
import { STANDARD, toRunWorkflow } from "../src/shared/workflows/definition";
import { type Figure, median, timed } from "./measure";
import { AGENTS, finishedRuns } from "./runs";

const RUNS = 5_000;
const ROUNDS = 15;
const REPORTS = 20;

/** What a reported step costs after years of tasks. */
export default async function measure(): Promise<Figure[]> {
  const folder = mkdtempSync(join(tmpdir(), "qm-bench-"));
  try {
    const file = join(folder, "runs.jsonl");
    writeFileSync(file, finishedRuns(RUNS, AGENTS, folder));
    const workflows = createWorkflows(file, {
      // Fixed answers stand in for the rest of the app: no command is started and nobody is asked,
      // so the times hold the engine's own work.
      approved: () => true,
      cwd: () => folder,
      pick: () => toRunWorkflow(STANDARD),
      enabled: () => true,
      noWorkflow: () => false,
      since: () => 0,
      dial: () => "balanced",
      run: async () => ({ exit: 0, timedOut: false, tail: "", ms: 0 }),
      canAsk: async () => false,
      ask: () => Promise.reject(new Error("Nobody is asked.")),
      now: Date.now,
      newId: () => "new",
      todoOf: () => undefined,
      letGo: () => {},
      who: (id) => ({ name: id, project: folder }),
      letLand: new Map(),
      changed: () => {},
    });
    // Awaited before the first call, so that getting ready isn't part of the measured times.
    await workflows.core.ready;
    const run = workflows.tasks.begin("agent-1", "Door");
    workflows.plans.decide(run, "released");

    const times = { ours: [] as number[], theirs: [] as number[] };
    for (let round = 0; round < ROUNDS; round++) {
      times.theirs.push(await timed(async () => readAndParse(file)));
      const reports = await timed(async () => {
        for (let n = 0; n < REPORTS; n++) {
          workflows.reports.stepDone("agent-1", "build");
          workflows.tasks.currentStep("agent-1");
          // Puts the step back, so that the next pass can report the same one again.
          workflows.reports.reopenStep("agent-1", "build", "More work");
          workflows.gates.commitBlock("agent-1", folder, []);
          workflows.landing.landingHold("agent-1", "head");
        }
      });
      // One cycle is short, so 20 are timed together: 30 ms for all of them would count as 1.5 ms.
      times.ours.push(reports / REPORTS);
    }
    const [ours, theirs] = [median(times.ours), median(times.theirs)];
    return [
      {
        name: "a step reported and put back and the next hold, with 100,000 events in the log / reading and parsing that log",
        ratio: ours / theirs,
        limit: 0.1,
        detail: `${ours.toFixed(2)} ms, the log ${theirs.toFixed(0)} ms`,
      },
    ];
  } finally {
    rmSync(folder, { recursive: true, force: true });
  }
}

const readAndParse = (file: string) =>
  readFileSync(file, "utf8")
    .split("\n")
    .filter(Boolean)
    .map((line) => JSON.parse(line));
