/*
 * Runs the handlers behind the "workflows:" requests against a test engine, with the real notes,
 * held merges and summary around them. Each test builds an office with its own steps, calls
 * handlers as the window would, and reads what reached the agent from one list and whose pull
 * request was asked for from another. Notes about skipped steps are sent after a delay, so the
 * clock is turned by hand. A restart sets up new handlers over the same engine, which shows what
 * is recovered from its log.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { summaryAfter, type WorkflowChanges, type WorkflowSummary } from "../../shared/workflows/summary";
import { createSpending } from "../usage/spending";
import { createDecisionNotes } from "./decisionNotes";
import { flow, PLAN, testAnswers, testEngine } from "./fixture";
import { createHeldMerges } from "./heldMerges";
import { runRequests } from "./requests";
import { createSummary } from "./summary";

// The delay for skipped steps can then be passed in exact amounts. The two summary tests at the
// end switch back to real timers.
beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const window = { id: "w" };
/**
 * The name equals the id, so the messages expected below quote the ids.
 */
const work = (id: string, more = {}) => ({ id, kind: "work", name: id, ...more }) as const;

/**
 * Builds the whole setting for one test. What it returns shares its lists with the handlers, so a
 * test can read or fill them at any moment.
 */
function office(...steps: Parameters<typeof flow>[0]) {
  const { engine } = testEngine({ workflow: flow(steps) });
  const spending = createSpending();
  // Notes and receipts land in the same list in the order they come; the prefix "receipt: " tells
  // them apart.
  const told: string[] = [];
  const approved: string[] = [];
  /** Those that only git knows yet. */
  const commits: string[] = [];
  const held = createHeldMerges(undefined, engine.core.deps.now);
  // Pushes on other channels are ignored, so the tests can compare the complete list.
  const push = (channel: string, ...args: unknown[]) => {
    if (channel === "receipt") told.push(`${channel}: ${args[1]}`);
  };
  // An object rather than a bare function, so that a test can put a failing tell in its place.
  const mailbox = { tell: (_: string, note: string) => void told.push(note) };
  // Can be called more than once: each call makes new notes, a new summary and new handlers, while
  // the engine, the held merges and the lists stay.
  const start = () => {
    const hint = (id: string) => (engine.decisions.refusedFor(id) || held.of(id) ? " (or by phone)" : "");
    // Looks tell up at the moment of each call. Passing mailbox.tell itself would keep the first
    // function even after a test has swapped it.
    const tell: typeof mailbox.tell = (...of) => mailbox.tell(...of);
    return runRequests({
      workflows: engine,
      answers: testAnswers(engine, { held, push, askForPr: async (id) => void approved.push(id) }),
      notes: createDecisionNotes({ workflows: engine, push, tell, wake: () => {}, hint }),
      summary: createSummary({ core: engine.core, spending: async () => spending }),
      ...{ tell, hint },
      // Moves the waiting commits into the engine as ann's and empties the list, so each is
      // attached once.
      attachCommits: async () => {
        for (const sha of commits.splice(0)) engine.commits.commit("ann", sha, sha);
      },
    });
  };
  return {
    engine,
    ask: start(),
    /** The app is killed and started again. */
    async restart() {
      // Drops notes that are still waiting for their delay, as the end of a process would. The
      // handlers of the new start are not handed back: ask remains that of the first one.
      vi.clearAllTimers();
      start();
      await engine.core.ready;
    },
    mailbox,
    told,
    held,
    spending,
    approved,
    commits,
    id: engine.tasks.begin("ann", "Door"),
  };
}

test("steps skipped in a row are told in one note, also by the next start; when they were the last, the task is over", async () => {
  const { engine, ask, told, restart, id } = office(
    work("build"),
    work("test", { optional: true }),
    work("push", { start: "run" }),
    work("end", { optional: true }),
  );
  // The handlers are set up by now; the engine's log has to be ready before the steps are
  // reported.
  await engine.core.ready;
  const skip = (step: string, note?: string) => ask["workflows:skip-step"]?.(window, id, step, note);
  engine.reports.stepDone("ann");
  skip("test", "No need");
  vi.advanceTimersByTime(1_500);
  // Refusing what may be left out is skipping it, too.
  ask["workflows:decline-step"]?.(window, id, "end", "Really");
  // 3,000 ms after the first skip but only 1,500 after the second, and still nothing is told: the
  // second one started the wait anew.
  vi.advanceTimersByTime(1_500);
  expect(told).toEqual([]);
  // Now 2,000 ms have passed since the second skip, which completes the delay. Both steps and both
  // reasons come in one note.
  vi.advanceTimersByTime(500);
  expect(told.splice(0)).toEqual([
    'Your steps "test" and "end" were skipped by the person. "push" starts when the person presses Run: change nothing until you are told. They said: No need · Really',
  ]);
  // The last step that is left. Its note is still waiting for the delay when the app restarts
  // below.
  skip("push");
  // Another task of the agent must not be ended in its place.
  const next = engine.tasks.begin("ann", "Window");
  // Puts the first task back to open while the second is open too, so ending it has to go by the
  // run and not by whichever task the agent has.
  engine.core.append({ k: "reopen", t: engine.core.deps.now(), run: id });
  // The app ends before another one could follow.
  await restart();
  // The timer of the first start was cleared, so this note can only come from what the new start
  // found in the log.
  vi.advanceTimersByTime(2_000);
  expect(told).toEqual(['receipt: [Quillmoor] Your step "push" was skipped by the person. Go on with the next step.']);
  expect([engine.core.byId(id)?.status, engine.core.byId(next)?.status]).toEqual(["done", "open"]);
});

test("what was skipped of a task that left no trace isn't told in the next one", () => {
  const { engine, ask, told, id } = office(
    work("one", { optional: true }),
    work("two", { optional: true }),
    work("end"),
  );
  ask["workflows:skip-step"]?.(window, id, "one");
  // The task ends with nothing changed and nothing asked, while the note about its skipped step is
  // still due.
  engine.tasks.endByAgent("ann", "Not needed", { changed: false, asked: false });
  // No time has passed between the two skips. If the first were kept, both steps would be named in
  // one note.
  ask["workflows:skip-step"]?.(window, engine.tasks.begin("ann", "Window"), "two");
  vi.advanceTimersByTime(2_000);
  expect(told).toEqual([expect.stringMatching(/^Your step "two" was skipped/)]);
});

test("what an app that was killed didn't tell of a decision, the next one does, and once", async () => {
  const { engine, ask, told, mailbox, restart, id } = office(work("build", { start: "run" }), work("test"));
  await engine.core.ready;
  // A second agent's task, to see what a failed note does to a dropped task.
  const question = engine.tasks.begin("bob", "Question");
  const { tell } = mailbox;
  // Throwing here stops the handler at the point where the agent would have been told, after the
  // decision was made.
  mailbox.tell = () => {
    throw new Error("killed");
  };
  // The press on Run is already in the log when the note fails, which is what the restart below
  // relies on.
  expect(() => ask["workflows:start-step"]!(window, id, "build", "Now")).toThrow("killed");
  // Who would never hear that its task was dropped still has it.
  expect(() => ask["workflows:drop-run"]!(window, question)).toThrow("killed");
  expect(engine.core.byId(question)?.status).toBe("open");
  mailbox.tell = tell;
  await restart();
  // The whole list is compared: the press on Run is told late, and nothing is said of the question
  // that is still open.
  expect(told).toEqual(['The person pressed Run: start your step "build" now. They said: Now']);
  // A note that got through must be remembered as told, otherwise each start would repeat it.
  await restart();
  expect(told).toHaveLength(1);
});

test("a decision reaches the agent; a push is told once the branch may go", async () => {
  const { engine, ask, told, held, approved, id } = office({ id: "plan", kind: "plan" }, work("build"), {
    id: "pr",
    kind: "pr",
    name: "PR",
    start: "run",
  });
  engine.plans.submitPlan("ann", "p", PLAN);
  // The time of submission tells one plan from another, so a decision can name the plan it was
  // made on.
  const { submittedAt } = engine.core.byId(id)!.rounds[0]!.plan!;
  const decide = ask["workflows:decide"]!;
  // The cast gets a wrong value past the types, because the handler has to check what a page sends
  // at run time.
  expect(() => decide(window, id, "maybe" as "approved")).toThrow("Choose approved, changes or released.");
  // One millisecond less stands for a plan submitted earlier. Neither refused decision may tell
  // the agent anything.
  expect(() => decide(window, id, "approved", { submittedAt: submittedAt - 1 })).toThrow("another plan");
  expect(told).toEqual([]);
  // The spaces around the note are gone in the expected text, and each answer becomes a line of
  // its own.
  decide(window, id, "approved", { note: " Soon ", answers: [{ question: "Which?", answer: "Red" }], submittedAt });
  expect(told.splice(0)).toEqual([
    "Your plan was approved. Go ahead and build it.\nTheir note: Soon\nTheir answers:\n- Which? Red",
  ]);
  engine.reports.stepDone("ann");
  // Gives git something to hold for ann, so that sending the step back has a held merge to let go.
  held.hold("ann", "a1", ["It waits."]);
  ask["workflows:approve-step"]?.(window, id, "pr", "changes", "Not needed");
  // What git held of it waits no longer.
  expect(told.splice(0)).toEqual([
    expect.stringMatching(/^Your step "PR" was sent back: Not needed\. If that means .* until they approve\.$/),
  ]);
  // It is the agent's until it had its turn on it.
  await expect(ask["workflows:approve-step"]?.(window, id, "pr", "changes", "Not")).rejects.toThrow(
    "Nothing is waiting",
  );
  expect(engine.tasks.currentStep("ann")).toMatchObject({ id: "pr", waits: true });
  // The turn passes only when the callback says yes. With false the step still doesn't wait for
  // the person.
  engine.decisions.turnOver("ann", () => false);
  expect(engine.decisions.waitingStep("ann")).toBeUndefined();
  engine.decisions.turnOver("ann", () => true);
  ask["workflows:approve-step"]?.(window, id, "pr", "approved");
  // An approved push tells the agent nothing at this point; it asks for the pull request instead,
  // once.
  expect([told, approved]).toEqual([[], ["ann"]]);
  ask["workflows:decline-step"]?.(window, id, "pr", "No");
  // Here the hint does end the note, because the refused step still waits for the person's choice.
  expect(told.splice(0)).toEqual([expect.stringMatching(/until then\. They said: No \(or by phone\)$/)]);
  expect(() => ask["workflows:refused-answer"]?.(window, id, "pr", "x" as "stop")).toThrow(
    "Choose skip, later or stop.",
  );
  ask["workflows:refused-answer"]?.(window, id, "pr", "stop", "Enough");
  expect(told).toEqual([
    expect.stringMatching(/^receipt: \[Quillmoor\] The person ended your task "Door": .* They said: Enough$/),
  ]);
  expect(engine.core.byId(id)?.status).toBe("stopped");
});

test("who refuses a push has answered what git held of it, but not for others' work that goes along", () => {
  const { engine, ask, held, id } = office(work("build"), { id: "pr", kind: "pr", start: "run" });
  engine.reports.stepDone("ann");
  const refuse = () => ask["workflows:decline-step"]!(window, id, "pr", "");
  // The last argument names another's commit that would go along. Refusing ann's step is no answer
  // to that, so the entry stays and isn't marked as declined.
  held.hold("ann", "a1", ["It waits."], "pr", ["b1"]);
  refuse();
  expect(held.of("ann")?.declined).toBe(false);
  // The step has to be asked for again before it can be refused a second time. Now nothing of
  // others goes along, and the held entry disappears.
  engine.decisions.askAgain(id, "pr");
  held.hold("ann", "a1", ["It waits."]);
  refuse();
  expect(held.list()).toEqual([]);
});

test("what comes of a refused push is said of what git held since, too", () => {
  const { engine, ask, held, id } = office(work("build"), { id: "pr", kind: "pr", start: "run" });
  engine.reports.stepDone("ann");
  ask["workflows:decline-step"]!(window, id, "pr", "");
  // Holds a merge after the refusal, gives the person's choice, has the held merges looked through
  // again and returns what is left.
  const after = (choice: "later" | "skip") => {
    // The agent tries all the same.
    held.hold("ann", "a1", ["It waits."]);
    ask["workflows:refused-answer"]!(window, id, "pr", choice);
    held.review(engine);
    return held.list();
  };
  // The calls run from left to right, so "later" is answered first and "skip" afterwards on the
  // same refused step.
  expect([after("later"), after("skip")]).toEqual([[], []]);
});

test("an approval takes no commit along that the person hasn't seen", async () => {
  const { engine, ask, commits, approved, id } = office(work("build"), { id: "pr", kind: "pr", start: "run" });
  // The last argument is the commit that the page showed to the person when they approved.
  const approve = (commit: string) => ask["workflows:approve-step"]!(window, id, "pr", "approved", "", commit);
  engine.reports.stepDone("ann");
  // Known only to git at first. The approval itself attaches it, and then finds that the person
  // saw an older state.
  commits.push("a");
  await expect(approve("")).rejects.toThrow("The agent has committed more since. Look at that first.");
  expect(approved).toEqual([]);
  // The same approval goes through once it names the newest commit; the refused one before it left
  // nothing behind.
  await approve("a");
  expect(approved).toEqual(["ann"]);
});

test("a page that asks for changes has the same summary as one that asks for all", async () => {
  // Nothing here turns the clock by hand, so a timer that an awaited request may use has to run by
  // itself.
  vi.useRealTimers();
  const { engine, ask, spending, id } = office(work("build"));
  const all = async (since?: string) => (await ask["workflows:summary"]!(window, since)) as WorkflowSummary | null;
  // The third argument asks for the differences since a version in place of the whole summary.
  const changes = async (since: string) => (await ask["workflows:summary"]!(window, since, true)) as WorkflowChanges;
  const dropped = engine.tasks.begin("bob", "Question");
  const spent = { t: engine.core.deps.now(), agent: "ann", project: "/p", name: "ann", model: "m" };
  let held = (await all())!;
  // Two open tasks, ann's and bob's. Asking again with the version just received gives null, as
  // nothing has changed.
  expect([held.open, held.runs.length, await all(held.version)]).toEqual([2, 2, null]);

  engine.tasks.endByAgent("bob", "Only a question", { changed: false, asked: false });
  engine.tasks.begin("cyd", "Roof");
  let answer = await changes(held.version);
  // Only what differs is sent: cyd's new task in full and bob's ended one by its id. Ann's task is
  // not repeated.
  expect([answer.runs.map(({ agent }) => agent), answer.dropped]).toEqual([["cyd"], [dropped]]);
  held = summaryAfter(held, answer);
  // What an open task spends changes although nothing else does.
  spending.add({ k: "cost", ...spent, usd: 0.5 });
  spending.add({ k: "tokens", ...spent, input: 3, output: 4 });
  answer = await changes(held.version);
  // No run is sent again, only the spending: 3 tokens in and 4 out make 7.
  expect([answer.runs, answer.spend[id]]).toEqual([
    [],
    { usd: 0.5, tokens: 7, known: true, rounds: [{ usd: 0.5, tokens: 7 }] },
  ]);
  held = summaryAfter(held, answer);
  const { spend, ...rest } = (await all())!;
  // The copy kept up by two sets of changes must match a summary that was asked for whole.
  expect(held).toMatchObject({ ...rest, spend });
});

test("years of tasks come in parts, which add up to the same", async () => {
  vi.useRealTimers();
  const { engine, ask } = office(work("build"));
  // Thirty tasks, r0 to r29, each begun one tick after the one before.
  const runs = Array.from({ length: 30 }, (_, at) => ({ t: at, run: `r${at}` }));
  const who = { agent: "bob", name: "bob", project: "/project", title: "A task" };
  // They go on side by side.
  engine.core.append(
    ...runs.map((run) => ({ k: "begin" as const, ...run, ...who })),
    ...Array.from({ length: 3_000 }, (_, n) => ({ k: "item" as const, ...runs[n % 30]!, title: `${n}` })),
    ...runs.slice(2).map((run) => ({ k: "done" as const, ...run })),
    { k: "drop", ...runs[1]! },
  );
  const next = async (since?: string) => (await ask["workflows:summary"]!(window, since, true)) as WorkflowSummary;
  let held = await next();
  expect(held.more).toBe(true);
  // Each part carries the version to ask from next, so the loop ends only if the parts make
  // headway.
  while (held.more) held = summaryAfter(held, await next(held.version));
  expect(held).toEqual(await ask["workflows:summary"]!(window));
  // After the last part the version is up to date, and a further request has nothing to add.
  expect(await next(held.version)).toBeNull();
  // A log that was put in the place of another may be shorter.
  expect(await next("99999|0|")).toEqual(await next());
});
