import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { createPlaybooks } from "../src/main/library/playbooks";
import { createLibrary } from "../src/main/library/store";
import { createApprovals } from "../src/main/workflows/approvals";
import { createBuilder } from "../src/main/workflows/builder/builder";
import { createDrafts } from "../src/main/workflows/builder/drafts";
import { createHistory } from "../src/main/workflows/builder/history";
import { createStore } from "../src/main/workflows/store";
import { namedSkills, STEPS_MAX, type WorkflowDef } from "../src/shared/workflows/definition";
import { skillStates } from "../src/shared/workflows/skills";
import { type Figure, median, timed } from "./measure";

const ROUNDS = 61;

/** What the person waits for after each change of a step, with much in the library and with little. */
export default async function measure(): Promise<Figure[]> {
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
    return [
      {
        name: "the answer to a changed step, 500 skills in the library / 5",
        ratio: large / small,
        limit: 2,
        detail: `${large.toFixed(2)} ms against ${small.toFixed(2)} ms`,
      },
    ];
  } finally {
    rmSync(folder, { recursive: true, force: true });
  }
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
      statesOf: (workflow) => skillStates(workflow, library.skillsNow(namedSkills(workflow)), playbooks.chosenIn()),
    },
  });
  const draft = (brief: string): WorkflowDef => ({
    version: 1,
    id: "long",
    name: "Long",
    steps: Array.from({ length: STEPS_MAX }, (_, n) => ({ id: `s${n}`, kind: "work", brief, skills: ["skill-1"] })),
  });
  await builder.propose("b", undefined, JSON.stringify(draft("Do it.")));
  return (round) => builder.edit("b", undefined, draft(`Do it ${round} times.`), Number.MAX_SAFE_INTEGER);
}
