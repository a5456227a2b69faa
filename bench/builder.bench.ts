/*
 * Measures two waits around the workflow builder and gives each as a ratio with a limit. The first
 * part sets up two builders straight from the main process's modules, one over a library of 500
 * skills and one over 5, and times the same edits in both. The second starts the whole app, has
 * the agents report steps beside an open draft, and reads the main process's longest stall from
 * then on. Both clean up in a finally block.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout as pause } from "node:timers/promises";
import type { Page } from "playwright-core";
import { createPlaybooks } from "../src/main/library/playbooks";
import { createLibrary } from "../src/main/library/store";
import { createApprovals } from "../src/main/workflows/approvals";
import { createBuilder } from "../src/main/workflows/builder/builder";
import { createDrafts } from "../src/main/workflows/builder/drafts";
import { createHistory } from "../src/main/workflows/builder/history";
import { skillStates } from "../src/main/workflows/skillStates";
import { createStore } from "../src/main/workflows/store";
import { namedSkills, STEPS_MAX, type WorkflowDef } from "../src/shared/workflows/definition";
import { begunRun, openApp } from "./app";
import { type Figure, median, timed } from "./measure";
import { AGENTS, finishedRuns } from "./runs";

const ROUNDS = 61;
/**
 * With twenty agents that makes 12 × 20 = 240 reports, which at 25 ms apart take about six
 * seconds.
 */
const REPORTS = 12;
/** Far more than twenty agents really report. */
const BETWEEN_MS = 25;

/** What the person waits for after each change of a step, and who waits while all agents are at work. */
export default async function measure(): Promise<Figure[]> {
  // The entries are awaited in order, so the app starts once the library part is over and neither
  // disturbs the other's times.
  return [await changedSteps(), await busyOffice()];
}

async function changedSteps(): Promise<Figure> {
  const folder = mkdtempSync(join(tmpdir(), "qm-bench-"));
  try {
    const [many, few] = [await open(join(folder, "many"), 500), await open(join(folder, "few"), 5)];
    const times = { many: [] as number[], few: [] as number[] };
    // In turns, so that what else the machine does meets both.
    for (let round = 0; round < ROUNDS; round++) {
      times.many.push(await timed(() => many(round)));
      times.few.push(await timed(() => few(round)));
    }
    const [large, small] = [median(times.many), median(times.few)];
    return {
      name: "the answer to a changed step, 500 skills in the library / 5",
      ratio: large / small,
      limit: 2,
      detail: `${large.toFixed(2)} ms against ${small.toFixed(2)} ms`,
    };
  } finally {
    rmSync(folder, { recursive: true, force: true });
  }
}

/** Twenty agents report steps while the person looks at a draft: each report has the window ask for it again. */
async function busyOffice(): Promise<Figure> {
  // Each agent's log begins a task of REPORTS + 1 = 13 steps, one more than it reports, so that
  // there is still a step open after the last report.
  const app = await openApp(
    [...AGENTS.map((id) => ({ id })), { id: "builder", builder: true }],
    (project) => finishedRuns(500, AGENTS, project) + AGENTS.map((id) => begunRun(id, REPORTS + 1, project)).join(""),
    { "qm.selected": AGENTS[0]! },
  );
  try {
    // Passing wake unbound works because it keeps its state in a closure and takes just the id
    // from what map hands it.
    const clients = await Promise.all(AGENTS.map(app.wake));
    const window = await openWorkflows(app.page);
    await window.getByRole("button", { name: "Edit with the builder" }).click();
    await window.getByRole("group", { name: "Review of the workflow" }).waitFor();
    // Taken once the agents are awake and the draft is open, so that stalls of starting up don't
    // count.
    const began = Date.now();
    const answers: Promise<unknown>[] = [];
    for (let round = 0; round < REPORTS; round++) {
      for (const client of clients) {
        // Not awaited here, so that the reports keep their pace even when the office answers
        // slowly.
        answers.push(client.callTool({ name: "step_done", arguments: {} }));
        await pause(BETWEEN_MS);
      }
    }
    await Promise.all(answers);
    const stall = app.stallSince(began);
    return {
      name: "the longest stall of the main process while twenty agents report steps beside an open draft / 50 ms",
      ratio: stall / 50,
      limit: 1,
      detail: `${stall.toFixed(1)} ms, a step each ${BETWEEN_MS} ms`,
    };
  } finally {
    await app.close();
  }
}

async function openWorkflows(page: Page) {
  await page.getByRole("button", { name: /^Workflows/ }).click();
  const window = page.getByRole("dialog", { name: "Workflows" });
  await window.getByRole("tab", { name: "Workflows" }).click();
  return window;
}

/** Gives what changes a step of a draft there. */
async function open(home: string, skills: number): Promise<(round: number) => Promise<unknown>> {
  const root = join(home, "library");
  for (let n = 0; n < skills; n++) {
    const skill = join(root, "skills", `skill-${n}`);
    mkdirSync(skill, { recursive: true });
    writeFileSync(join(skill, "SKILL.md"), `---\nname: Skill ${n}\ndescription: What it is for\n---\n\nDo it so.\n`);
  }
  const library = createLibrary(root);
  const playbooks = createPlaybooks(root, () => "shop");
  const builder = createBuilder({
    store: createStore(join(home, "workflows")),
    approvals: createApprovals(join(home, "approvals.json")),
    drafts: createDrafts(join(home, "drafts.json")),
    history: createHistory(join(home, "history")),
    skills: {
      items: library.list,
      playbook: playbooks.chosenIn,
      // Looks up the skills that the workflow names, not the whole library: here that is skill-1,
      // whatever the library's size.
      statesOf: (workflow) => skillStates(workflow, library.skillsNow(namedSkills(workflow)), playbooks.chosenIn()),
    },
  });
  // The small library holds skill-0 to skill-4, so skill-1 exists in both and the two drafts are
  // alike.
  const draft = (brief: string): WorkflowDef => ({
    version: 1,
    id: "long",
    name: "Long",
    steps: Array.from({ length: STEPS_MAX }, (_, n) => ({ id: `s${n}`, kind: "work", brief, skills: ["skill-1"] })),
  });
  await builder.propose("b", undefined, JSON.stringify(draft("Do it.")));
  // Edits the draft proposed above under the same key. The round is part of each brief, so that an
  // edit differs from the one before: round 3 says "Do it 3 times."
  return (round) => builder.edit("b", undefined, draft(`Do it ${round} times.`), Number.MAX_SAFE_INTEGER);
}
