/*
 * Fills two libraries on disk, one with 300 skills and 200,000 logged uses and one with 3 skills
 * and 200, and runs the real service, playbooks, log and tool over each. `open` returns the two
 * timed actions, `remind` and `readItem`, which take turns between the libraries; their medians
 * give the growth. Afterwards all twenty agents of the large one are prompted at once to find the
 * longest stall, first with three hard rules and then with 300.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { libraryTools } from "../src/main/library/agentTools";
import { createPlaybooks } from "../src/main/library/playbooks";
import { createLibraryService } from "../src/main/library/service";
import { createLibrary } from "../src/main/library/store";
import { createUseLog } from "../src/main/library/useLog";
import type { AgentRecord } from "../src/shared/agents";
import { type Figure, median, timed, watchStalls } from "./measure";

const ROUNDS = 41;
const AGENTS = 20;
const PROMPT = "Write the release notes of what changed in the library since the last version.";

/** What the library costs each prompt and each reading, with much in it and with little. */
export default async function measure(): Promise<Figure[]> {
  const folder = mkdtempSync(join(tmpdir(), "qm-bench-"));
  try {
    const large = open(join(folder, "large"), { skills: 300, files: 100, lines: 200_000 });
    const small = open(join(folder, "small"), { skills: 3, files: 100, lines: 200 });
    // Agents are prepared and the log is read once before any timing, so the first reading of
    // 200,000 lines is in neither figure.
    for (const { service, agents, log } of [large, small]) {
      for (const agent of agents) await service.prepare(agent, true);
      await log.read();
    }
    // Place 0 holds the reminders and place 1 the readings; `figure` picks them by the same
    // number.
    const times = { large: [[], []] as number[][], small: [[], []] as number[][] };
    // In turns, so that what else the machine does meets both.
    for (let round = 0; round < ROUNDS; round++) {
      for (const [name, { remind, readItem }] of Object.entries({ large, small })) {
        const [reminders, readings] = times[name as "large" | "small"];
        reminders!.push(await timed(remind));
        readings!.push(await timed(readItem));
      }
    }
    const stallOf = async () => {
      const stalls = watchStalls();
      await Promise.all(large.agents.map(({ id }) => large.service.remind(id, PROMPT)));
      // The watcher sees a stall only when its timer next fires. Without this pause, one that
      // lasts until the last reminder is done could be missed.
      await new Promise((done) => setTimeout(done, 50));
      return stalls();
    };
    const stall = await stallOf();
    // Now every skill of the large library is a hard rule. The agents are prepared again outside
    // the watched time, so the second stall is that of the prompts alone.
    large.choose(300);
    for (const agent of large.agents) await large.service.prepare(agent, true);
    const fullStall = await stallOf();

    const figure = (name: string, at: number): Figure => {
      // The ratio says how many times dearer the large library is: 3 ms against 2 ms gives 1.5,
      // below the limit of 2.
      const [many, few] = [median(times.large[at]!), median(times.small[at]!)];
      return { name, ratio: many / few, limit: 2, detail: `${many.toFixed(2)} ms, with few ${few.toFixed(2)} ms` };
    };
    return [
      figure("a prompt's reminder, 300 skills of 100 files each / 3", 0),
      figure("from an agent's reading of an item to what its chat shows of it, 200,000 lines in the log / 200", 1),
      {
        name: "the longest stall while twenty agents are prompted / 50 ms",
        ratio: stall / 50,
        limit: 1,
        detail: `${stall.toFixed(1)} ms`,
      },
      {
        name: "the same with 300 hard rules in the playbook / 50 ms",
        ratio: fullStall / 50,
        limit: 1,
        detail: `${fullStall.toFixed(1)} ms`,
      },
    ];
  } finally {
    rmSync(folder, { recursive: true, force: true });
  }
}

function open(root: string, { skills, files, lines }: { skills: number; files: number; lines: number }) {
  for (let n = 0; n < skills; n++) {
    const skill = join(root, "skills", `skill-${n}`);
    mkdirSync(skill, { recursive: true });
    writeFileSync(join(skill, "SKILL.md"), `---\nname: Skill ${n}\ndescription: What it is for\n---\n\nDo it so.\n`);
    for (let file = 0; file < files; file++) writeFileSync(join(skill, `${file}.md`), "A page of the skill.\n");
  }
  const agents = Array.from(
    { length: AGENTS },
    (_, n) => ({ id: `a${n}`, name: `a${n}`, repoPath: "/shop" }) as AgentRecord,
  );
  const use = { provider: "claude", workspace: "shop", id: "skill-1", how: "read", turn: 1, launch: 1 };
  const uses = Array.from({ length: lines }, (_, t) => ({ t, agent: `a${t % AGENTS}`, name: "a", ...use }));
  // The log must be on disk before `createUseLog` is given its path below.
  writeFileSync(join(root, "uses.jsonl"), uses.map((line) => `${JSON.stringify(line)}\n`).join(""));

  const library = createLibrary(root);
  const playbooks = createPlaybooks(root, () => "shop");
  const when = "you write the notes of a release";
  const choose = (count: number) => {
    const rules = Array.from({ length: count }, (_, n) => ({
      id: `skill-${n}`,
      mode: "on-demand",
      when,
      strength: "hard",
    }));
    playbooks.save(undefined, rules);
  };
  // Both libraries start with three rules, as many as the small one has skills, so the first two
  // figures don't differ by their rules.
  choose(3);
  const log = createUseLog(join(root, "uses.jsonl"));
  const byId = (id: string) => agents.find((agent) => agent.id === id);
  const service = createLibraryService({
    ...{ library, playbooks, log, byId, onUse: () => {} },
    runsOn: () => ({ provider: "claude", account: "" }),
    keyOf: () => "shop",
    grants: () => [],
    ownSkills: async () => new Set(),
  });
  const get = libraryTools({ library, byId, ...service }).library_get;
  // How many uses of `a1` were already counted. The first reading takes them all, later ones only
  // what was added.
  let held = 0;
  return {
    agents,
    service,
    log,
    /** Makes hard rules of that many skills. */
    choose,
    async remind() {
      // Every reminder is due, and holds the list of all items.
      service.refresh("a0");
      await service.remind("a0", PROMPT);
    },
    async readItem() {
      await get.run("a1", { id: "skill-2" });
      // `held` is read before the wait and written after it, so two readings of one library must
      // not overlap; the rounds await each in turn.
      held += (await log.read()).of("a1").slice(held).length;
    },
  };
}
