// How all tasks went: a busy month, one run opened, and nothing yet.
import { App } from "../../../src/renderer/shell/App";
import { open } from "../../../src/renderer/state/open";
import { STANDARD, toRunWorkflow } from "../../../src/shared/workflows/definition";
import { runOf, step, submitted, type Told } from "../../../src/shared/workflows/fixture";
import type { Run } from "../../../src/shared/workflows/run";
import { crew, FOLDER, makeAgents, waitsIn } from "../crew";
import type { Scene } from "../stage";

/**
 * Makes up a month of runs and shows them in the app's workflows view. What happens in a run
 * follows from its number through remainders, so the same number yields the same story, and only
 * the clock decides how much of it is seen: month turns the minutes from eventsOf into times and
 * drops those still to come. scene serves the runs as answers, and its play opens the view after a
 * pause.
 */
const MINUTE = 60_000;
const standard = toRunWorkflow(STANDARD);
/**
 * Taken by position: the order has to be that of STANDARD's steps, and the cast keeps the compiler
 * from noticing when it isn't.
 */
const [plan, build, review, pr] = standard.steps as [never, never, never, never];
const flows = [
  standard,
  standard,
  { ...standard, id: "small", name: "Small fix", steps: [build, pr] },
  { ...standard, id: "feature", name: "Feature with a design first", steps: [plan, build, review, pr] },
];
const TITLES = [
  "Gift cards at checkout",
  "Round once, at the end",
  "A search that forgives typing errors in long names",
  "Say why a card was declined",
  "Sharp product pictures on phones",
  "Send the invoice as a PDF",
  "Totals are off by a cent with a discount",
];
const SUBJECTS = ["feat(cart): take gift cards", "test: two cards in one order", "fix(total)!: round once", "Tidy up"];
const agents = makeAgents(6);

/** What happened in the run with that number, and after how many minutes. */
function eventsOf(at: number): [number, Told][] {
  // The flow has to be picked as month picks it, or a run would tell of steps its flow lacks.
  const has = (id: string) => flows[at % flows.length]!.steps.some((one) => one.id === id);
  const wait = (at * 7) % 23;
  // One to four commits, a minute apart. Only a second commit can be flagged: run 3 has four and
  // flags one, run 36 has the same remainder by 11 but a single commit, so none.
  const commits = SUBJECTS.slice(0, 1 + (at % 4)).map((subject, i): [number, Told] => [
    wait + 12 + i,
    { k: "commit", sha: `${at}${i}a7c3f90b`, subject, ...(at % 11 === 3 && i === 1 && { flagged: true }) },
  ]);
  // Approval at 10 + wait comes two minutes before the first commit, and after a second submission
  // at 9 even when wait is 0.
  const planned: [number, Told][] = [
    [4, submitted()],
    ...(at % 6 === 2
      ? ([
          [6, { k: "plan", state: "changes" }],
          [9, submitted()],
        ] as [number, Told][])
      : []),
    [10 + wait, { k: "plan", state: "approved" }],
  ];
  const skipped = at % 5 === 1;
  const failed: [number, Told] = [
    wait + 18,
    {
      k: "trouble",
      step: "build",
      label: "tests",
      command: "npm test -- cart --run",
      error: "\nFAIL cart/total.test.ts\nexpected 20.00 to be 19.99",
    },
  ];
  // Each entry comes later than the one above it, whichever of them are left out. A declined pr
  // step gets no merge.
  return [
    ...(has("plan") ? planned : []),
    ...commits,
    ...(at % 7 === 0 ? [failed] : []),
    [wait + 30, step("build")],
    ...(has("review")
      ? [[wait + 40, step("review", skipped ? "skipped" : "done", skipped ? { note: "Only words changed." } : {})]]
      : []),
    [wait + 50, { k: "start", step: "pr" }],
    ...(at % 13 === 5 ? [[wait + 51, step("pr", "declined")]] : []),
    [wait + 55, { k: "done", summary: "Gift cards pay for an order in full or in part." }],
    ...(at % 13 === 5
      ? []
      : [
          [
            wait + 56,
            { k: "merge", head: "a1", how: at % 17 === 4 ? "anyway" : "checked", held: ["The review has not run."] },
          ],
        ]),
  ] as [number, Told][];
}

function month(count: number, now = Date.now()): Run[] {
  return Array.from({ length: count }, (_, at) => {
    const { id: agent, name } = agents[at % agents.length]!;
    // Counts from the end: 1 for the last. The last four began 12 to 68 minutes ago, the others
    // are spread evenly over 30 days: of 120 runs, number 0 began 43,200 minutes ago and number
    // 115, with 5 left, 1,800.
    const left = count - at;
    // The newest ones are still under way; the plan of the very last waits for the person.
    const began = now - ([12, 34, 51, 68][left - 1] ?? (left / count) * 30 * 24 * 60) * MINUTE;
    const auto = at % 19 === 7;
    const told = auto
      ? [[0, { k: "commit", sha: "77aa31c0", subject: "Bump" }] as const, [0, { k: "done" }] as const]
      : eventsOf(at);
    const begun = { run: `r${at}`, agent, name, project: FOLDER, title: TITLES[at % TITLES.length], t: began };
    // Cuts the story off at now. Run 118 of 120 began 34 minutes ago and has a wait of 21, so its
    // commits at 33 and 34 are in, while the one at 35 and what follows are not.
    const events = told
      .map(([minute, event]) => ({ round: 1, t: began + minute * MINUTE, ...event }) as Told & { t: number })
      .filter(({ t }) => t <= now);
    const todos = at % 4 === 3 ? ["31", "32", "35", "36", "40", "41", "42"].slice(0, at % 8) : [];
    const links = todos.map((todo) => ({ k: "todo", todo, t: began }) as Told);
    return runOf(auto ? undefined : flows[at % flows.length], [...links, ...events], {
      ...begun,
      ...(auto && { auto }),
    });
  });
}

const pause = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));
const press = (selector: string) => document.querySelector<HTMLElement>(selector)?.click();

const scene = (runs: Run[], data: { run?: string } = {}, play?: () => void): Scene => ({
  answers: {
    ...crew({ count: 6 }),
    "prefs:get": async () => {
      // Only the one switch is changed, so the other preferences stay those of the crew.
      const prefs = await crew()["prefs:get"]!();
      return { ...prefs, workflows: { ...prefs.workflows, enabled: true } };
    },
    "workflows:stale": () => [],
    "agents:waits": () => waitsIn(runs),
    "workflows:end-run": async () => {
      throw new Error("This run is already ended.");
    },
    "workflows:summary": () => ({
      version: "1",
      runs,
      open: runs.filter(({ status }) => status === "open").length,
      spend: Object.fromEntries(
        runs.map(({ id, auto }, at) => [
          id,
          { usd: auto ? 0 : 0.4 + ((at * 37) % 300) / 100, tokens: 1000, known: !auto, rounds: [] },
        ]),
      ),
      unapproved: [],
      letOut: [],
    }),
  },
  memory: { "qm.officeHidden": "1" },
  view: () => <App />,
  async play() {
    await pause(700);
    open("workflows", data);
    await pause(700);
    play?.();
  },
});

export const scenes: Record<string, Scene> = {
  runs: scene(month(120)),
  run: scene(month(120), { run: "r118" }),
  "run-flow": scene(month(120), { run: "r118" }, () => press(".flow-switch")),
  insights: scene(month(120), {}, () => press('.workflows [role="tab"]:nth-child(2)')),
  none: scene([]),
  many: scene(month(5000)),
};
