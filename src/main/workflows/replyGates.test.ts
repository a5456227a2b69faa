/*
 * Plays a person who is away from the agent "fox" and answers by typed message, against an engine
 * from the fixture. `away` builds engine, held merges and gates around one open task, and `say`
 * types a reply with the code that is current at that moment. Each test moves the engine on, reads
 * from `labels` what waits, answers it, and checks both the sentence for the agent and the state
 * left behind. The steps within a test build on each other, so their order matters.
 */
import { expect, test } from "vitest";
import type { WorkflowStep } from "../../shared/workflows/definition";
import type { ReplyGate } from "../../shared/workflows/typedReply";
import type { PromptOrigin } from "../providers/provider";
import { flow, PLAN, testAnswers, testEngine } from "./fixture";
import { createHeldMerges } from "./heldMerges";
import { createReplyGates } from "./replyGates";

/**
 * The list takes the place of "none" under the last heading of `PLAN`. The first question has
 * numbered options and the second has none, which lets the tests tell an option number from plain
 * words.
 */
const QUESTIONS = `${PLAN.replace(/## Open questions\nnone/, "## Open questions")}- Which colour?
  - Red
  - Dark blue
- Which size?
`;

function away(steps: WorkflowStep[], { remote = true } = {}) {
  // The model gives the same two audit findings whatever it is asked.
  const { engine, clock } = testEngine({ workflow: flow(steps), ask: async () => ({ text: AUDIT }) });
  const held = createHeldMerges();
  const asked: string[] = [];
  const gates = createReplyGates({
    workflows: engine,
    held,
    answers: testAnswers(engine, { held, askForPr: async (id) => void asked.push(id) }),
    // Nothing is attached here: the tests add commits themselves with `engine.commits.commit`.
    attachCommits: async () => {},
    codes: new Map(),
    isRemote: () => remote,
  });
  const run = engine.tasks.begin("fox", "Door");
  /** Types that with the code of the first decision that takes the verb; gives what the agent is told of it. */
  const say = (words: string) => {
    // The verb alone finds the gate, so where two gates take the same verb, the first in the order
    // of `gatesFor` gets the reply. With no match the code becomes "000".
    const [verb] = words.split(" ");
    const gate = gates.gatesFor("fox").find(({ replies }) => replies.some((reply) => reply.verb === verb));
    const told = gates.reply("fox", words.replace("CODE", gate?.code ?? "000"));
    // Cuts off the echo of the person's words and keeps the first paragraph, which drops the hint
    // about what still waits. A refusal goes on with a comma after the echo, and so the first
    // expectation below starts with ", but".
    return told?.replace(/^The person replied `[\s\S]*?`(\. )?/, "").split("\n\n")[0];
  };
  const labels = () => gates.gatesFor("fox").map(({ label }) => label);
  return { engine, clock, held, gates, run, say, labels, asked };
}

/**
 * `away` names this constant further up, but reads it only when the model is asked, and by then it
 * is set.
 */
const AUDIT = JSON.stringify({
  findings: [
    { kind: "out-of-scope", text: "Paint" },
    { kind: "goal-unmet", text: "Broken" },
  ],
});

test("a plan is approved with the answers to its questions", () => {
  const { engine, run, say, gates } = away([{ id: "plan", kind: "plan" }]);
  engine.plans.submitPlan("fox", "plan.md", QUESTIONS);
  const [{ code }] = gates.gatesFor("fox") as [ReplyGate];
  expect(say("approve CODE")).toBe(
    ', but it was not applied: 2 questions are still open: "Which colour?", "Which size?". Tell them what is missing.',
  );
  // None of these refused replies decides anything: the same plan still waits when `changes` is
  // sent with its reason.
  expect(say("approve CODE 3=1")).toContain("There is no question 3.");
  expect(say("approve CODE now")).toContain("The answers must look like `1=2, 2=words`.");
  expect(say("changes CODE")).toContain("It needs what to change after the colon.");
  expect(say("changes CODE: two doors")).toMatch(/^The person asked for changes to your plan\.\ntwo doors/);
  // The plan is no longer "submitted", so it has no gate and its old code matches nothing.
  expect(gates.reply("fox", `approve ${code}`)).toBeUndefined();
  engine.plans.submitPlan("fox", "plan.md", QUESTIONS);
  // The code is made from the run and the time of the hand-in, so even the same text handed in
  // again gets a new one.
  expect(gates.gatesFor("fox")[0]?.code).not.toBe(code);
  // `1=2` picks the second option, "Dark blue". The second question has no options, so its `7` is
  // kept as the answer in words.
  expect(say("approve CODE 1=2, 2=7")).toMatch(
    /^Your plan was approved.*\n.*\n- Which colour\? Dark blue\n- Which size\? 7$/,
  );
  expect(engine.core.byId(run)?.rounds[0]?.plan?.state).toBe("approved");
});

test("steps are started, judged, refused and skipped", () => {
  const { engine, say, labels, asked } = away([
    { id: "a", kind: "work", name: "Draw", start: "run" },
    { id: "b", kind: "work", name: "Build", gate: "approve" },
    { id: "c", kind: "work", name: "Ship", start: "run" },
  ]);
  expect(labels()).toEqual(['the step "Draw", which waits for your Run']);
  // "Draw" waits for Run and is not optional, so `changes` refuses it instead of skipping it. For
  // a step that waits for approval, like "Build" below, the same verb sends the work back.
  expect(say("changes CODE: not today")).toMatch(/^The person refused your step "Draw".* They said: not today$/);
  expect(labels()).toEqual(['the refused step "Draw"']);
  expect(say("skip CODE")).toBe(
    'The person skipped your step "Draw" and wants the task to go on. Go on with the next step, "Build".',
  );
  engine.reports.stepDone("fox", "b");
  expect(say("changes CODE: higher")).toMatch(/^Your step "Build" was sent back: higher/);
  engine.reports.stepDone("fox", "b");
  // `asked` holds one entry: sending the work back did not ask for a pull request, only the
  // approval did. The id is pushed during the call itself, so nothing has to be awaited first.
  expect([say("approve CODE"), asked]).toEqual([
    'Your step "Build" was approved. "Ship" starts when the person presses Run: change nothing until you are told.',
    ["fox"],
  ]);
  expect(say("approve CODE")).toBe('The person pressed Run: start your step "Ship" now.');
  // "Ship" has been started by now, and the agent can still ask to leave it out. After `keep` it
  // may ask the same again.
  engine.reports.askSkip("fox", ["c"], "Nothing to ship");
  expect(say("keep CODE")).toMatch(/^The person wants Ship kept/);
  engine.reports.askSkip("fox", ["c"], "Nothing to ship");
  expect(say("skip CODE")).toMatch(/^The person approved skipping Ship: Nothing to ship\./);
  expect(labels()).toEqual([]);
});

test("a pull request is let out before the agent has tried to push it, as far as the person was told of it", () => {
  const { engine, run, say, gates, labels, held, asked } = away([
    { id: "build", kind: "work", name: "Build" },
    { id: "pr", kind: "pr", name: "Pull request", start: "run" },
  ]);
  // The pull request step is not asked about until the work before it is reported.
  expect(labels()).toEqual([]);
  engine.reports.stepDone("fox", "build");
  expect(labels()).toEqual(['the step "Pull request", waiting for approval']);
  const [{ code }] = gates.gatesFor("fox") as [ReplyGate];
  engine.commits.commit("fox", "a1", "Door");
  // The code of a landing step covers the commits that the person was told of. Commit "a1" came
  // after the question, so the earlier code no longer approves anything.
  expect(gates.reply("fox", `approve ${code}`)).toBeUndefined();
  held.hold("fox", "a1", ['"Pull request" has not been approved.']);
  expect(say("changes CODE: higher")).toContain("the audit runs again and the person is asked again. Do not push");
  // The verdict also has the held merges reviewed, which takes the held push off the list: nobody
  // is asked about it a second time.
  expect([labels(), held.list()]).toEqual([[], []]);
  // After the work was sent back nothing waited; once this call is made, the step can be approved
  // again.
  engine.decisions.turnOver("fox", () => true);
  expect([say("approve CODE"), asked]).toEqual(['Your step "Pull request" was approved.', ["fox"]]);
  expect([labels(), held.list(), engine.landing.landingHold("fox", "a1")]).toEqual([[], [], null]);
  expect(engine.core.states(engine.core.byId(run)!).at(-1)).toMatchObject({ approved: true });
  engine.commits.commit("fox", "a2", "Hinge");
  engine.tasks.done("fox");
  engine.tasks.begin("fox", "Window");
  // The new commit "a2" needs a new approval although "a1" had one. "Window" is now the agent's
  // first task, so the label of the older one adds its title.
  expect(labels()).toEqual(['the step "Pull request" of "Door", waiting for approval']);
});

test("an answer to what has changed since decides nothing, and the agent asks again", async () => {
  const { engine, gates } = away([
    { id: "build", kind: "work", name: "Build" },
    { id: "pr", kind: "pr", name: "Pull request", start: "run" },
  ]);
  engine.reports.stepDone("fox", "build");
  // Reading the hint has an effect: it notes the code as one that the person was asked by. Without
  // that, the late answer below would pass as an ordinary message instead of being told that
  // things have changed.
  const asked = () => /`approve (\w{3})`/.exec(gates.hint("fox"))?.[1];
  const before = asked();
  engine.commits.commit("fox", "a1", "One more");
  const decided = (prompt: string) => gates.decided("fox", prompt, { fromProgram: async () => true } as PromptOrigin);
  // The capital letter does no harm: the verb is understood in either case.
  const told = await decided(`Approve ${before}`);
  expect(told).toMatch(/^The person's message answers something that has changed since it was asked, so nothing was/);
  expect(told).toContain(`approve ${asked()}`);
  // It starts like an answer but holds no code that was ever given out, so it is left alone as a
  // normal message.
  expect(await decided("approve the plan of last week")).toBeUndefined();
  expect(await decided(`approve ${asked()}`)).toContain('Your step "Pull request" was approved.');
});

test("a held push, and the findings of a review", async () => {
  const { engine, held, say, labels } = away([
    { id: "plan", kind: "plan" },
    { id: "audit", kind: "audit" },
    { id: "merge", kind: "merge" },
  ]);
  engine.plans.submitPlan("fox", "plan.md", PLAN);
  expect(say("release CODE")).toContain("lifted the hold on your edits");
  await engine.audits.runAudit("fox", "a1", "");
  held.hold("fox", "a1", ["2 audit findings have not been seen."]);
  expect(labels()).toEqual(["the audit findings", "the held push"]);
  // The audit has two findings, so 3 is out of range and the whole reply is refused, 1 included.
  expect(say("seen CODE 1,3")).toContain("The numbers must be findings of the audit, like `1,3`.");
  // Without numbers the verb takes all unseen findings, and the second is "goal-unmet", which
  // can't be added to the plan. Naming 1 takes only "Paint".
  expect(say("plan CODE")).toContain("Only out-of-scope work can be added to the plan.");
  expect(say("plan CODE 1")).toBe("The person added those findings to the plan.");
  expect(say("allow CODE")).toBe("The person allowed the push although it was held: push again.");
  expect(engine.landing.landingHold("fox", "a1")).toBeNull();
  expect(say("seen CODE")).toBe("The person marked the audit findings as seen.");
  held.hold("fox", "a2", ["No."]);
  // A declined entry has no gate any more. Holding "a2" once more, this time for a merge, brings
  // the question back.
  expect(say("decline CODE")).toBe("The person said not yet: do not push.");
  held.hold("fox", "a2", ["No."], "merge");
  expect(labels()).toEqual(["the held merge"]);
  expect(say("allow CODE")).toBe("The person allowed the merge although it was held: merge again.");
  // The person's word lets the merge through without making up for the audit: that ran on "a1", so
  // for "a2" it still counts as not run.
  expect([
    engine.landing.landingHold("fox", "a2", { by: "merge" }),
    engine.landing.mergeCheck("fox", "a2")?.audit.state,
  ]).toEqual([null, "not-run"]);
  expect(labels()).toEqual([]);
});

test("with the end of a task, what git held of it is over, too", () => {
  const { engine, clock, run, say, held, labels } = away([{ id: "pr", kind: "pr", name: "Pull request" }]);
  clock.now = Date.now() + 1_000;
  engine.decisions.declineStep(run, "pr");
  held.hold("fox", "a1", ['"Pull request" has not been approved.']);
  // Two questions wait at once, each with its own verbs: `stop` belongs to the refused step, and
  // ending the run also clears the held push.
  expect(labels()).toEqual(["the held push", 'the refused step "Pull request"']);
  expect(say("stop CODE")).toMatch(/^The person ended your task/);
  expect(labels()).toEqual([]);
});

test("nothing is asked or taken by message where the person sits in front of the agent", () => {
  const { engine, gates } = away([{ id: "plan", kind: "plan" }], { remote: false });
  engine.plans.submitPlan("fox", "plan.md", PLAN);
  const [{ code }] = gates.gatesFor("fox") as [ReplyGate];
  // The gate and its code exist all the same; only the way by message is closed, so a right code
  // decides nothing here.
  expect([gates.hint("fox"), gates.touches("fox", `approve ${code}`), gates.reply("fox", `approve ${code}`)]).toEqual([
    "",
    false,
    undefined,
  ]);
});
