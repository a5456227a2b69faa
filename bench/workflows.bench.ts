import { mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { createWorkflows } from "../src/main/workflows";
import { STANDARD, toRunWorkflow } from "../src/shared/workflows/definition";
import { type Figure, median, timed } from "./measure";

const EVENTS = 100_000;
const AGENTS = 20;
const ROUNDS = 15;
const REPORTS = 20;

/** What a reported step costs after years of tasks. */
export default async function measure(): Promise<Figure[]> {
  const folder = mkdtempSync(join(tmpdir(), "qm-bench-"));
  try {
    const file = join(folder, "runs.jsonl");
    writeLog(file);
    const workflows = createWorkflows(file, {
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
      who: (id) => ({ name: id, project: folder }),
      changed: () => {},
    });
    await workflows.ready;
    const run = workflows.begin("agent-1", "Door");
    workflows.decide(run, "released");

    const times = { ours: [] as number[], theirs: [] as number[] };
    for (let round = 0; round < ROUNDS; round++) {
      times.theirs.push(await timed(async () => readAndParse(file)));
      const reports = await timed(async () => {
        for (let n = 0; n < REPORTS; n++) {
          workflows.stepDone("agent-1", "build");
          workflows.currentStep("agent-1");
          workflows.reopenStep("agent-1", "build", "More work");
          workflows.commitBlock("agent-1", folder, []);
          workflows.landingHold("agent-1", "head");
        }
      });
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

/** Finished tasks of twenty events each, the agents taking turns. */
function writeLog(file: string) {
  const workflow = toRunWorkflow(STANDARD);
  const lines = Array.from({ length: EVENTS }, (_, t) => {
    const task = Math.floor(t / 20);
    const at = { t, run: `run${task}`, round: 1 };
    const agent = `agent-${task % AGENTS}`;
    if (t % 20 === 0) return { k: "begin", ...at, agent, name: agent, project: "/project", title: "A task", workflow };
    if (t % 20 === 19) return { k: "done", ...at, summary: "It is done." };
    if (t % 2 === 0) return { k: "commit", ...at, sha: `${t}`.padStart(40, "0"), subject: "A commit" };
    return { k: "step", ...at, step: "build", state: "done" };
  });
  writeFileSync(file, lines.map((line) => `${JSON.stringify(line)}\n`).join(""));
}

const readAndParse = (file: string) =>
  readFileSync(file, "utf8")
    .split("\n")
    .filter(Boolean)
    .map((line) => JSON.parse(line));
