// What the agents' tasks ask in their chats.
import { fillChats } from "../../../src/renderer/chat/parts";
import { App } from "../../../src/renderer/shell/App";
import { useTeam } from "../../../src/renderer/state/agents";
import { workflows } from "../../../src/renderer/workflows/entry";
import { RestartBanner } from "../../../src/renderer/workflows/RestartBanner";
import { OFFICE_MARK } from "../../../src/shared/mail";
import { type RunWorkflow, STANDARD, toRunWorkflow, type WorkflowStep } from "../../../src/shared/workflows/definition";
import type { PlanReadback } from "../../../src/shared/workflows/events";
import { flow, runOf, step, submitted, type Told } from "../../../src/shared/workflows/fixture";
import type { Run } from "../../../src/shared/workflows/run";
import * as texts from "../../../src/shared/workflows/texts";
import { crew, FOLDER, makeAgents } from "../crew";
import type { Answers, Scene } from "../stage";
import { talker } from "../talk";
import { chatScene } from "./chat";

const standard = toRunWorkflow(STANDARD);
/**
 * Six copies of a sentence with markdown emphasis in it, to be cut to length with slice or used
 * whole as a brief.
 */
const LONG =
  "Read your own branch against the plan and report what you found, with the *reason* for every file that changed. ".repeat(
    6,
  );

/**
 * Exported for the grid's waiting tasks too. The questions cover different shapes: two options,
 * none at all, and one that has check as its source.
 */
export const plan: PlanReadback = {
  goal: "A gift card pays for an order in full or in part.",
  assumptions: [
    { kind: "given", text: "Codes have 16 characters and come from the `accounting` export." },
    { kind: "guessed", text: "The rest stays on the card for three years, like other credit." },
  ],
  outOfScope: ["Selling gift cards.", "Refunds onto a card."],
  questions: [
    { text: "Is it taken off before or after tax?", options: ["Before tax", "After tax"] },
    { text: "May two cards pay for one order?", options: ["Yes", "Only one"] },
    { text: "How long is the rest kept?", options: [] },
    { text: "Should guests be able to use one?", options: ["Yes", "With an account"], source: "check" },
  ],
};
/**
 * The plan blown up: the goal is cut at 240 characters, the two assumptions appear three times
 * each with up to 160 characters of filler, and a question with long options comes before the four
 * usual ones, which makes six assumptions and five questions.
 */
const long: PlanReadback = {
  goal: `${plan.goal} ${LONG}`.slice(0, 240),
  assumptions: [...plan.assumptions, ...plan.assumptions, ...plan.assumptions].map(({ kind, text }) => ({
    kind,
    text: `${text} ${LONG.slice(0, 160)}`,
  })),
  outOfScope: plan.outOfScope,
  questions: [
    {
      text: `Which of the ways to round is right here? ${LONG.slice(0, 140)}`,
      options: [
        "Round every line, as the old shop did, and live with a cent of difference",
        "Round once at the end",
        "Ask the accountants first",
      ],
    },
    ...plan.questions,
  ],
};

/**
 * The fields in begun are spread last and win over the defaults. Scenes with several tasks use
 * this to give each its own run id, as in { run: "r2" }, or another agent.
 */
const task = (workflow: RunWorkflow | undefined, events: Told[], begun: object = {}): Run =>
  runOf(workflow, events, {
    agent: "agent-0",
    name: "ann",
    project: FOLDER,
    title: "Gift cards at checkout",
    ...begun,
  });

const TALK = talker().you("Let people pay with a gift card.").says("Gift cards touch the totals, so I plan first.");

const scene = (runs: Run[], more?: Answers, play?: () => void, talk = TALK): Scene => {
  const chat = chatScene(talk.items);
  // Built once per scene, so each request gets the same object and nothing moves unless a scene
  // replaces the answer. A run of a project's workflow puts its id in unapproved; the others
  // contribute an empty list, which flatMap drops.
  const summary = {
    version: "1",
    runs,
    open: runs.length,
    spend: {},
    unapproved: runs.flatMap(({ id, workflow }) => (workflow?.scope === "project" ? id : [])),
    letOut: [],
  };
  // The extra answers come last, so a scene can replace any of the defaults, the summary included.
  return {
    answers: { ...chat.answers, "workflows:summary": () => summary, "landing:holds": () => [], ...more },
    view() {
      // The workflow cards are registered before the chat renders, as otherwise it would have no
      // part to draw them with.
      fillChats([workflows.chat!]);
      return chat.view();
    },
    async play() {
      workflows.start!();
      // Nothing is pressed before it could be read.
      await new Promise((resolve) => setTimeout(resolve, 1500));
      play?.();
    },
  };
};
/** Held by the tests: what an agent's task comes to while its chat is open, and how answers end. */
export interface LiveGates {
  /**
   * Switches the task to one of the prepared states and signals the change, so the summary is
   * asked for again.
   */
  tell(what: keyof typeof STATES): void;
  /**
   * Makes the following answers fail with this sentence; an empty one lets them succeed again.
   */
  refuse(sentence: string): void;
}

/**
 * Replaces the whole team with a single agent whose hooks are off. As a play step it runs after
 * the pause, so the card has been drawn with the hooks on before.
 */
const switchHooksOff = () => useTeam.setState({ all: makeAgents(1).map((agent) => ({ ...agent, hooksOff: true })) });

/**
 * A selector that finds nothing is passed over without an error. After a label or class is
 * renamed, the scene would simply show the card unpressed.
 */
const press = (selector: string) => document.querySelector<HTMLElement>(selector)?.click();

/**
 * The events up to a finished build: plan handed in, plan approved, build closed. Scenes append to
 * these, so adding step("review") brings the task to the pull request.
 */
const built = [submitted(), { k: "plan", state: "approved" } as const, step("build")];
/**
 * A workflow with one step, whose id try is what the events below refer to. The fields in more are
 * spread last and can replace the brief, as the run scene does with LONG.
 */
const work = (more: Partial<WorkflowStep>) =>
  flow({ id: "try", kind: "work", name: "Try it out", brief: "Open the shop and pay with **two cards**.", ...more });
const verdict = work({ by: "person", gate: "approve", confirm: "It works", reject: "Something is off" });
/**
 * The project scope is what makes scene list its run as unapproved. The second step has no name,
 * so a card has only its command to go by. The hash is the same one that the commands scene gives
 * in its approval answer.
 */
const tested: RunWorkflow = {
  ...flow(
    { id: "a", kind: "check", name: "Tests", run: "npm test -- --run cart" },
    { id: "b", kind: "check", run: "npx playwright test" },
  ),
  scope: "project",
  hash: "0123456789",
};
const committed = { k: "commit", sha: "a1", subject: "Round" } as const;
const refused = [...built, step("review", "skipped"), step("pr", "declined")];
/**
 * The steps named here belong to the standard workflow. With another workflow the list has to be
 * replaced, as STATES does with try.
 */
const skip: Told = {
  k: "skipask",
  steps: ["build", "review", "pr"],
  why: "The totals were right all along; nothing changes.",
};

/**
 * Each reply is added as a message from the person, with the office's mark in front to tell it
 * from typed text. Taking the texts from the shared functions keeps the receipts in step with
 * their real wording.
 */
const RECEIPTS = [
  texts.stepReply("Review", "changes", "The second card is charged twice when the first one covers everything."),
  texts.planReply("approved", { note: "Keep it small." }),
  texts.stepStarted("Build"),
  texts.stepClosed("Build", { id: "pr", name: "Pull request", optional: false, start: true }),
  texts.skippedByPerson(["Review"], { id: "pr", name: "Pull request", optional: false, start: true }),
  texts.stepDeclined("Pull request"),
].reduce((talk, text) => talk.you(OFFICE_MARK + text), talker());

const asked = step("try");
/**
 * The keys are the names that tell accepts. In another, one run has its plan handed in twice;
 * skips adds a request to skip the step, kept goes on to decline that request, and over leaves no
 * run at all.
 */
const STATES = {
  plan: [task(standard, [submitted(plan)])],
  another: [task(standard, [submitted(plan), submitted(plan)])],
  verdict: [task(verdict, [asked])],
  skips: [task(verdict, [asked, { ...skip, steps: ["try"] }])],
  kept: [task(verdict, [asked, { ...skip, steps: ["try"] }, { k: "skipans", state: "declined" }])],
  over: [],
};

/**
 * The two variables live in this closure: the answers read them at the time of each call, and the
 * functions put on window change them.
 */
const live = (): Scene => {
  let now: keyof typeof STATES = "plan";
  let refusal = "";
  const answer = async () => {
    if (refusal) throw new Error(refusal);
  };
  // Here version is the name of the state, so it differs after every switch to another state.
  return {
    ...scene([], {
      "workflows:summary": () => ({ version: now, runs: STATES[now], open: 1, spend: {}, unapproved: [], letOut: [] }),
      "workflows:decide": answer,
      "workflows:approve-step": answer,
      "workflows:skip-answer": answer,
    }),
    // Takes the place of the play that scene made, so there is no pause: the tests get hold of
    // gates as soon as the workflows have started.
    play(stage) {
      workflows.start!();
      const gates: LiveGates = {
        tell(what) {
          now = what;
          // Set the state first, then push: a summary fetched because of the push must already see
          // the new value.
          stage.push("workflows");
        },
        refuse: (sentence) => {
          refusal = sentence;
        },
      };
      Object.assign(window, { gates });
    },
  };
};

/**
 * Most entries differ only in their events, since those decide which card the task has reached.
 * The folded ones press a button after the pause. In push-along the finished task has its own run
 * id and title, so it stands beside the waiting one in the same chat, and in refused the last two
 * events are swapped for a declined review.
 */
export const scenes: Record<string, Scene> = {
  plan: scene([
    task(standard, [
      { ...submitted(plan), path: "plans/gift-cards.md", check: { added: 1, model: "haiku", cost: 0.0002 } },
    ]),
  ]),
  "plan-long": scene([
    task(standard, [
      { ...submitted(long), path: "docs/plans/2027-01/gift-cards-at-checkout-and-in-the-mobile-app.md" },
    ]),
  ]),
  "plan-folded": scene([task(standard, [submitted(plan)])], {}, () => press("[aria-label='Collapse the plan']")),
  "plan-changes": scene([task(standard, [submitted({ ...plan, questions: [] })])], {}, () =>
    press(".gate .answers > .btn:not(.primary)"),
  ),
  push: scene([task(standard, [...built, step("review")])]),
  "push-along": scene([
    task(standard, [...built, committed, step("review"), step("pr", "declined", { note: "later" }), { k: "done" }], {
      run: "before",
      title: "Round every line of the cart",
    }),
    task(standard, [...built, step("review")]),
  ]),
  "push-away": scene([{ ...task(standard, [...built, committed, step("review")]), stands: "away" }]),
  "push-folded": scene([task(standard, [...built, step("review")])], {}, () =>
    press("[aria-label='Fold the card to one line']"),
  ),
  verdict: scene([task(verdict, [step("try")])]),
  run: scene([task(work({ start: "run", brief: LONG }), [])]),
  "plan-hooks-off": scene([task(standard, [submitted({ ...plan, questions: [] })])], {}, switchHooksOff),
  "run-hooks-off": scene([task(work({ start: "run" }), [])], {}, switchHooksOff),
  skip: scene([task(standard, [...built, { ...skip, steps: ["review", "pr"] }])]),
  "skip-all": scene([task(standard, [skip])]),
  refused: scene([task(standard, refused.slice(0, -2).concat(step("review", "declined")))]),
  commands: scene([task(tested, [])], {
    "workflows:check-approval": () => ({
      workflow: "Shop",
      file: `${FOLDER}/.quillmoor/workflows/shop.json`,
      hash: "0123456789",
      commands: ["npm test -- --run cart", "npx playwright test"],
      before: {
        hash: "abcdef0123",
        at: 0,
        diff: [
          { change: "added", text: "npx playwright test" },
          { change: "removed", text: "npm run e2e" },
          { change: "same", text: "npm test -- --run cart" },
        ],
      },
    }),
  }),
  "check-failed": scene([
    task(flow({ id: "a", kind: "check", name: "Tests", run: "npm test", retries: 0 }), [
      {
        k: "check",
        step: "a",
        ok: false,
        head: "h",
        tail: " FAIL  cart/total.test.ts\n  expected 12.40, got 12.41\n\n1 failed, 212 passed",
      },
    ]),
  ]),
  window: {
    answers: {
      ...crew({ resting: true }),
      "workflows:summary": () => ({
        version: "1",
        runs: [
          task(standard, [submitted(plan)], { run: "r1", agent: "agent-1", name: "bob" }),
          task(standard, [...built, step("review")], { run: "r2", agent: "agent-2", name: "cleo" }),
        ],
        open: 2,
        spend: {},
        unapproved: [],
        letOut: [],
      }),
    },
    memory: { "qm.selected": "agent-0" },
    // The whole app instead of one chat. The two tasks belong to agent-1 and agent-2 while agent-0
    // is selected, so both wait outside the chat that is open.
    view: () => <App />,
  },
  live: live(),
  restart: {
    answers: { "workflows:stale": () => ["ann", "bob"].map((name) => ({ id: name, name })) },
    view: () => (
      <div style={{ width: 480, padding: 12 }}>
        <RestartBanner folder={FOLDER} />
      </div>
    ),
  },
  receipts: scene([], {}, () => press(".receipt summary"), RECEIPTS),
  several: scene([
    task(standard, [submitted(plan)]),
    task(work({ start: "run" }), [], { run: "r2" }),
    task(verdict, [step("try")], { run: "r3" }),
  ]),
};
