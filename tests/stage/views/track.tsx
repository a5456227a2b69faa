// Where an agent's task stands, over its chat.
import { fillChats } from "../../../src/renderer/chat/parts";
import { Toasts } from "../../../src/renderer/ui/Toasts";
import { workflows } from "../../../src/renderer/workflows/entry";
import { type RunWorkflow, STANDARD, toRunWorkflow } from "../../../src/shared/workflows/definition";
import { flow, runOf, step, submitted, type Told } from "../../../src/shared/workflows/fixture";
import type { HeldMerge } from "../../../src/shared/workflows/landing";
import type { Run } from "../../../src/shared/workflows/run";
import { FOLDER } from "../crew";
import type { Answers, Scene } from "../stage";
import { talker } from "../talk";
import { chatScene } from "./chat";

const standard: RunWorkflow = { ...toRunWorkflow(STANDARD), name: "Feature" };
const approved: Told = { k: "plan", state: "approved" };
const plan: Told = {
  ...submitted({ goal: "Pay with one or two cards", assumptions: [], outOfScope: [], questions: [] }),
  path: "plans/gift-cards.md",
};
/**
 * Events add up: `planned` is a plan handed in and approved, and `built` adds the build step.
 * Scenes go on from one of these, and the order of events is the history of the run.
 */
const planned = [plan, approved];
const built = [...planned, step("build")];

/**
 * Plays the events through the workflow to get the run, always for `agent-0`, the agent whose chat
 * is shown.
 */
const task = (events: Told[], workflow = standard): Run =>
  runOf(workflow, events, { agent: "agent-0", name: "ann", project: FOLDER, title: "Gift cards at checkout" });

const TALK = talker()
  .you("Let people pay with a gift card.")
  .says("Splitting a card over two orders makes a second round; here is what I do next.");

const hold = (declined: boolean): HeldMerge => ({
  agentId: "agent-0",
  head: "h",
  held: ["One thing."],
  declined,
  since: 0,
});

/** Presses these one after the other, each once it could be read. */
async function press(...words: string[]): Promise<void> {
  // Each word waits 1.5 s before its button is looked up, since an earlier press may be what
  // brings it up: with "What" and "End run" the second press comes at about 3 s. The start of the
  // label or of the text is enough, and a word without a button is passed over.
  for (const word of words) {
    await new Promise((resolve) => setTimeout(resolve, 1500));
    const all = [...document.querySelectorAll<HTMLElement>(".chat-top button")];
    all.find((one) => one.ariaLabel?.startsWith(word) || one.textContent?.startsWith(word))?.click();
  }
}

/**
 * Puts one run over a fixed chat. `more` is spread last, so a scene can replace any answer, for
 * instance with one that fails.
 */
function bar(run: Run, clicks: string[] = [], holds: HeldMerge[] = [], more: Answers = {}): Scene {
  const chat = chatScene(TALK.items);
  const summary = { version: "1", runs: [run], open: 1, spend: {}, unapproved: [], letOut: [] };
  return {
    answers: {
      ...chat.answers,
      "workflows:summary": () => summary,
      "landing:holds": () => holds,
      ...more,
    },
    view() {
      // Has to come before `chat.view()`, so that the workflows' part is in place when the chat
      // renders.
      fillChats([workflows.chat!]);
      return (
        <>
          {chat.view()}
          <Toasts />
        </>
      );
    },
    async play() {
      // Started before the presses, which need the bar that it feeds.
      workflows.start!();
      await press(...clicks);
    },
  };
}

/**
 * A workflow in which nobody has to approve the plan and building is optional. Its scenes can
 * therefore begin with the build step, or with no events at all.
 */
const manual = flow(
  { id: "plan", kind: "plan", gate: "auto" },
  { id: "build", kind: "work", name: "Build", optional: true, brief: "Ask for approval when it looks right." },
  { id: "tests", kind: "check", name: "Tests", run: "npm test" },
  { id: "land", kind: "merge" },
);
const result = (ok: boolean): Told => ({ k: "check", step: "tests", ok, head: "h" });
const push: Told = { k: "trouble", step: "build", label: "hook", command: "git commit -m x", error: "no" };
/**
 * Takes over the kind of event from `push` and replaces the rest: another step, another label, and
 * an error from the push itself.
 */
const unpushed: Told = {
  ...{ ...push, step: "pr", label: "other", command: "git push origin qm/ann" },
  error: "fatal: 'origin' does not appear to be a git repository",
};

/** A workflow of that many steps with long names, at one of them. */
const LONG = [
  "Plan",
  "Write the tests first",
  "Build the smallest thing",
  "Security review",
  "Measure it",
  "Try it out",
];
/**
 * Steps are named s0, s1 and so on, with names that repeat after six, so a flow of twelve shows
 * each name twice. `as const` keeps `kind`, `by` and `gate` as literal types, which a plain object
 * would widen to strings.
 */
const long = (count: number) =>
  flow(
    ...Array.from(
      { length: count },
      (_, at) => ({ id: `s${at}`, kind: "work", name: LONG[at % 6]!, by: "person", gate: "approve" }) as const,
    ),
  );
/**
 * Takes the run to step `at`: each step before it is handed in and approved, and the last is only
 * handed in. `upTo(3)` gives seven events, two each for s0 to s2 and one for s3. The flow must
 * have more than `at` steps.
 */
const upTo = (at: number): Told[] =>
  Array.from({ length: at }, (_, n) => [step(`s${n}`), step(`s${n}`, "approved")])
    .flat()
    .concat(step(`s${at}`));

export const scenes: Record<string, Scene> = {
  six: bar(task(upTo(3), long(6))),
  twelve: bar(task(upTo(8), long(12))),
  "refused-long": bar(task([...upTo(3), step("s3", "declined", { note: "later" })], long(6))),
  plan: bar(task([plan])),
  working: bar(task(planned)),
  added: bar(task([...built, step("review"), { k: "item", title: "Refunds onto a card" }]), ["What"]),
  notices: bar({
    ...task([...built, step("review")], {
      ...standard,
      missing: { id: "release", why: 'Step 3 ("build"): "kind" must be one of plan, work, pr, merge.' },
    }),
    stands: "base",
  }),
  round: bar(task([...built, { k: "done" }, { k: "round", round: 2 }, { k: "item", title: "Refunds" }])),
  trouble: bar(task([plan, { k: "plan", state: "changes" }, ...planned, push])),
  refused: bar(task([...built, step("review", "declined", { note: "later" })])),
  /** Another agent's work goes along. */
  held: bar(task([...built, step("review")]), [], [{ ...hold(false), also: ["i"] }], {
    "landing:decline": async () => {
      // Thrown in an async function, so the caller gets a rejected promise, as when the agent has
      // moved on since the hold was shown.
      throw new Error("The agent has committed more since.");
    },
  }),
  unpushed: bar(task([...built, step("review"), step("pr", "approved"), unpushed])),
  "card-unpushed": bar(task([...built, step("review"), step("pr", "approved"), unpushed]), ["What"]),
  notyet: bar(task(built), [], [hold(true)]),
  land: bar(task([step("build"), result(false), result(true)], manual)),
  card: bar(task([], manual), ["What"]),
  "card-app": bar(task([step("build"), result(false)], manual), ["What"]),
  "card-back": bar(task([...built, step("review"), step("pr", "changes")]), ["What"]),
  "card-end": bar(task([], manual), ["What", "End run"]),
  "card-land": bar(task([step("build"), result(true)], manual), ["What"]),
  "card-wrong": bar(task([], manual), ["What", "Mark done"], [], {
    "workflows:close-step": async () => {
      // Reached by the second press, "Mark done", so the card is already open when the refusal
      // comes back.
      throw new Error("This run has ended.");
    },
  }),
};
