// A task's whole way with the real agent program and a real remote: what is held, what the person decides, what is pushed.
import { appendFileSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import { gitIn } from "../../src/main/git/fixture";
import type { ChatSnapshot } from "../../src/shared/chat";
import { latestRound, type Run } from "../../src/shared/workflows/run";
import { stepStates } from "../../src/shared/workflows/steps";
import { codeOf } from "../../src/shared/workflows/typedReply";
import { exitOf, type RunningApp, startApp } from "../support/app";
import type { Model } from "../support/model";
import { closeShop, openShop } from "./shop";

/**
 * Plays one agent, fox, through a chain of tasks by sending it scripts of tool calls, while the
 * test takes the part of the person by deciding on plans and steps. The helpers build the lines of
 * a script, does runs it and collects what the tools answered, and decides and isAsked cover the
 * notes that follow a decision. The tests share the agent, its worktree, the bare remote and the
 * runs on record, so they need their order: one adds to the task that the one before left open,
 * and a renamed branch has to be renamed back.
 */
let home: string;
let model: Model;
let app: RunningApp;
let env: Record<string, string>;
let origin: string;
let id: string;
let cwd: string;

const SOON = { timeout: 60_000 };
/**
 * One line of a script, such as call mcp__quillmoor__step_done {} when nothing is handed in.
 */
const office = (tool: string, args: object = {}) => `call mcp__quillmoor__${tool} ${JSON.stringify(args)}`;
const shell = (command: string) => `call Bash ${JSON.stringify({ command, description: "Work" })}`;
/**
 * Needs cwd, which beforeAll fills in, so it can be called from inside the tests but not while the
 * file loads.
 */
const write = (path: string, content: string) =>
  `call Write ${JSON.stringify({ file_path: join(cwd, path), content })}`;
const plan = (goal: string) =>
  write(
    ".quillmoor/plan.md",
    `## Goal\n${goal}\n## Assumptions\nnone\n## Out of scope\nnone\n## Open questions\nnone\n`,
  );

const atRest = () => expect.poll(() => app.ask(async (qm) => (await qm.listAgents())[0]?.activity), SOON).toBe("idle");
const run = async (): Promise<Run> => (await app.ask((qm) => qm.workflows.summary()))!.runs.at(-1)!;
/** All that the agent's tools answered since the last look. */
let read = 0;
const answers = () => {
  const said = model.requests.slice(read).map(({ results }) => results);
  read = model.requests.length;
  return said.join("\n");
};

let scripts = 0;
/** Has the agent do that, one step after the other, as soon as `say` has told it; gives what its tools answered. */
async function does(steps: string[], say: (script: string) => Promise<unknown> = tell): Promise<string> {
  // The number makes each script's last words unlike the earlier ones, which still stand in the
  // chat. Two steps as the third script become the first step, then, the second, then, say That
  // was script 3.
  scripts += 1;
  const last = `That was script ${scripts}.`;
  await say([...steps, `say ${last}`].join("\nthen\n"));
  const isSaid = ({ items }: ChatSnapshot) => items.some((item) => item.kind === "assistant" && item.text === last);
  await expect.poll(async () => isSaid(await app.ask((qm, id) => qm.chatGet(id), id)), SOON).toBe(true);
  // The words can show before the turn is over, and the results are read after it.
  await atRest();
  return answers();
}
/**
 * does names it as a default before this line; that works because a default is looked up when the
 * function is called.
 */
const tell = (text: string) => app.ask((qm, id, text) => qm.chatSend(id, text), id, text);
/** The agent reads the note of the person's decision on its plan, and does what stands there. */
const decides = (state: "approved" | "changes", steps: string[]) =>
  does(steps, async (script) => {
    // The line break sets the script apart from the words before it, so that it begins on a line
    // of its own.
    const note = `so:\n${script}`;
    await app.ask((qm, run, state, note) => qm.workflows.decide(run, state, { note }), (await run()).id, state, note);
  });
const isAsked = async (prompt: RegExp | string) => {
  await expect.poll(() => model.requests.at(-1)!.prompt, SOON).toMatch(prompt);
  await atRest();
};

beforeAll(async () => {
  const shop = await openShop({ settings: { permissions: { allow: ["Bash", "Write", "Edit"] } } });
  ({ home, model, env, app } = shop);
  origin = join(home, "origin.git");
  // Cloned before fox has a branch, so the remote starts with main alone and whatever turns up
  // later was pushed.
  gitIn(home, "clone", "-q", "--bare", shop.project, origin);
  shop.repo.git("remote", "add", "origin", origin);
  await app.ask((qm) => qm.setPrefs({ workflows: { enabled: true } } as never));
  const agent = await app.ask(
    (qm, folder) => qm.addAgent(folder, { permissionMode: "acceptEdits" }, "fox"),
    shop.project,
  );
  ({ id, cwd } = agent);
});
afterAll(() => closeShop({ app, model, home }));

test("a task goes through Standard, and nothing leaves before the person lets it", async () => {
  // Tries to work before there is a plan: both the write and the commit are held, and the checkout
  // puts the file back to what the branch has.
  const begun = await does([
    office("task_begin", { title: "Mend the door" }),
    write("door.ts", "2\n"),
    shell("echo 2 > door.ts; git commit -qam Early; git checkout -q door.ts"),
  ]);
  expect(begun).toMatch(/Task begun: Mend the door\n\nWorkflow: Standard\./);
  // From its start, and with the message.
  const { body } = model.requests[0]!;
  expect(body).toContain("This office records tasks. When you start a task");
  expect(body).toContain("Before acting: if this request changes code or takes several steps");
  expect(begun.match(/Not yet: this office wants your plan approved first/g)).toHaveLength(2);
  expect(await does([plan("Mend the door."), office("plan_submit")])).toContain("Plan handed in");
  await decides("changes", [plan("Mend the whole door."), office("plan_submit")]);
  const push = shell("git push -q origin HEAD");
  // The two reports finish Build and Review. The push belongs to the third step, on which the
  // person hasn't decided yet, so it is held.
  const built = await decides("approved", [
    write("door.ts", "3\n"),
    shell("git commit -qam 'Mend the door'"),
    office("step_done"),
    office("step_done"),
    push,
  ]);
  expect(built).toContain('Step "review" reported done. Next step: "Pull request"');
  // Behind what a failed command printed the program says something of its own.
  expect(model.requests.at(-1)!.body).toContain(
    "Quillmoor: this push is held. Not yet: 'Pull request' has not been approved.",
  );
  // The remote still has its one branch and the task is open: the push was stopped before git sent
  // anything.
  expect([gitIn(origin, "branch").trim(), (await run()).status]).toEqual(["* main", "open"]);
  expect(await app.ask((qm) => qm.landingHolds())).toHaveLength(1);

  // Sent back, the push is the agent's until it had its turn on it.
  const landing = async () => stepStates(await run(), { auditOn: true, approved: true }).at(-1)?.state;
  await app.ask((qm, run) => qm.workflows.approveStep(run, "pr", "changes", "Oil it."), (await run()).id);
  expect([await landing(), await app.ask((qm) => qm.landingHolds())]).toEqual(["running", []]);
  await isAsked(/Your step "Pull request" was sent back: Oil it\./);
  await expect.poll(landing, SOON).toBe("waiting");

  await app.ask((qm, run) => qm.workflows.approveStep(run, "pr", "approved"), (await run()).id);
  await isAsked(/^The person approved the push of qm\/fox/);
  // Nothing is left to ask about it.
  expect(await app.ask((qm) => qm.landingHolds())).toEqual([]);
  await does([push]);
  // Early is not among them, since that commit was held; first is what the shop began with.
  expect(gitIn(origin, "log", "--format=%s", "qm/fox")).toBe("Mend the door\nfirst\n");
  expect(await run()).toMatchObject({
    status: "done",
    landed: { how: "checked" },
    rounds: [{ plan: { sentBack: 1 } }],
  });
});

test("an app that is killed finds the task where it was, and a message from a phone decides", async () => {
  await does([office("task_begin", { title: "Paint the door" }), plan("Paint the door."), office("plan_submit")]);
  const task = await run();
  app.process.kill("SIGKILL");
  await exitOf(app.process);
  // From now on the person follows the agent from elsewhere.
  const records = join(home, "agents.json");
  const agents = JSON.parse(readFileSync(records, "utf8"));
  agents[0].options.remote = true;
  // Written while no app runs, so that the next one reads it at its start and nothing overwrites
  // it.
  writeFileSync(records, JSON.stringify(agents));
  app = await startApp(home, env);
  expect(await run()).toEqual(task);

  const { submittedAt } = latestRound(task).plan!;
  // Works out the code as the app does, from the run and the moment the plan was handed in, so a
  // plan handed in again would need another code.
  const typed = `approve ${codeOf(`plan:${task.id}:${submittedAt}`)}`;
  await tell(typed);
  await isAsked(typed);
  expect(model.requests.at(-1)!.body).toContain(`The person replied \`${typed}\`. Your plan was approved.`);
  expect(latestRound(await run()).plan?.state).toBe("approved");
});

test("work is added to an open task, and a step that the person refused is skipped", async () => {
  const added = await does([
    office("task_begin", { title: "Paint the window" }),
    plan("Paint both."),
    office("plan_submit"),
  ]);
  expect(added).toContain('This is item 2 of "Paint the door"');
  // Makes four reports: build for the first item, build for item 2, then review for both in the
  // same order.
  const both = ["build", "review"].flatMap((step) => [{ step }, { step, item: 2 }]);
  await decides(
    "approved",
    both.map((report) => office("step_done", report)),
  );
  const { id: task } = await run();
  // Refusing doesn't settle what becomes of the step; the second call answers that with skip, and
  // the task can end.
  await app.ask((qm, run) => qm.workflows.declineStep(run, "pr"), task);
  await app.ask((qm, run) => qm.workflows.refusedAnswer(run, "pr", "skip"), task);
  await expect.poll(async () => (await run()).status, SOON).toBe("done");
});

test("two items go from the plan to the pull request with the person on the phone", async () => {
  /** Types the words that the agent was given for that decision; gives what it then reads. */
  const answer = async (told: string, gate: string) => {
    // gate goes into the pattern as it is, so a caller has to escape what it needs to. Without a
    // match words is empty, and the next line fails showing the text that was searched.
    const [, words = ""] = new RegExp(`For ${gate}: reply \`(approve \\w{3})`).exec(told) ?? [];
    expect(words, told).not.toBe("");
    await tell(words);
    await isAsked(words);
    return model.requests.at(-1)!.body;
  };
  const remote = (on: boolean) => app.ask((qm, id, on) => qm.setRemote(id, on), id, on);
  // An earlier test left the agent followed from elsewhere; switched off here so that the plan is
  // handed in before the person goes on from the phone.
  await remote(false);
  await does([office("task_begin", { title: "Mend the gate" }), plan("Mend the gate."), office("plan_submit")]);
  // What waits by now can be answered from there, too.
  await remote(true);
  await isAsked(/The person goes on with you from their phone/);
  const approved = await answer(model.requests.at(-1)!.prompt, "the plan");
  expect(approved).toContain("Your plan was approved.");
  // The body holds the whole conversation as JSON: hence the cut at the latest approval and the
  // escaped quotes.
  expect(approved.slice(approved.lastIndexOf("Your plan was approved."))).toContain('You are on the step \\"Build\\"');

  const added = await does([
    shell("echo gate > gate.txt && git add gate.txt && git commit -qm Gate"),
    office("task_begin", { title: "Mend the fence" }),
    plan("Mend both."),
    office("plan_submit"),
  ]);
  await answer(added, "the plan");
  const reports = [{}, { item: 2 }].flatMap((item) =>
    ["build", "review"].map((step) => office("step_done", { step, ...item })),
  );
  const built = await does([shell("echo fence > fence.txt && git add fence.txt && git commit -qm Fence"), ...reports]);
  // The same words may have come up earlier, so the search starts at the last offer. The pattern
  // allows a backslash before each quote, as the text may be quoted inside JSON.
  await answer(
    built.slice(built.lastIndexOf("For the step")),
    'the step \\\\?"Pull request\\\\?", waiting for approval',
  );
  await isAsked(/^The person approved the push of qm\/fox/);
  await does([shell("git push -q origin HEAD")]);
  expect(gitIn(origin, "log", "-2", "--format=%s", "qm/fox")).toBe("Fence\nGate\n");
  expect(await run()).toMatchObject({
    status: "done",
    items: [{ title: "Mend the fence" }],
    landed: { how: "checked" },
  });
});

test("refused work goes out with the next task's on a Run that covers both, from a branch that was renamed", async () => {
  const build = async (title: string) => {
    await does([office("task_begin", { title }), plan(title), office("plan_submit")]);
    // Named by the title's last word: Hang the lamp makes lamp.txt, so the tasks touch different
    // files.
    const file = `${title.split(" ").at(-1)}.txt`;
    const commit = shell(`echo ${title} > ${file} && git add ${file} && git commit -qm "${title}"`);
    await decides("approved", [commit, office("step_done"), office("step_done")]);
    return (await run()).id;
  };
  const lamp = await build("Hang the lamp");
  await app.ask((qm, run) => qm.workflows.declineStep(run, "pr"), lamp);
  await isAsked(/The person refused your step "Pull request"/);
  // The refused commit stays on the branch, and the app has to follow the new name when it holds
  // and approves pushes.
  await does([office("task_done"), shell("git branch -m lamp")]);

  const bulb = await build("Change the bulb");
  // A tag would carry the same commits out as the branch, so it is held as well.
  await does([shell("git tag bulb; git push -q origin bulb")]);
  expect(model.requests.at(-1)!.body).toContain("'Hang the lamp' goes along: 'Pull request' was refused.");
  expect(gitIn(origin, "tag").trim()).toBe("");
  await app.ask((qm, run) => qm.workflows.approveStep(run, "pr", "approved"), bulb);
  await isAsked(/^The person approved the push of lamp/);
  await does([shell("git push -q origin HEAD")]);
  expect(gitIn(origin, "log", "-2", "--format=%s", "lamp")).toBe("Change the bulb\nHang the lamp\n");
  const { runs } = (await app.ask((qm) => qm.workflows.summary()))!;
  expect(runs.filter(({ id }) => [lamp, bulb].includes(id)).map(({ landed }) => landed?.how)).toEqual([
    "checked",
    "checked",
  ]);
  // The last test merges the branch by this name.
  await does([shell("git branch -m qm/fox")]);
});

test("what an agent commits in another worktree waits for the person there, too", async () => {
  await does([office("task_begin", { title: "Paint the shed" }), plan("Paint the shed."), office("plan_submit")]);
  const shed = join(home, "shed");
  const commit = `git worktree add -q -b shed ${shed} && cd ${shed} && echo red > shed.txt && git add . && git commit -qm Shed`;
  const push = shell(`cd ${shed} && git push -q origin shed`);
  await decides("approved", [shell(commit), office("step_done"), office("step_done"), push]);
  expect(model.requests.at(-1)!.body).toContain("'Paint the shed' goes along: 'Pull request' has not been approved.");
  expect(gitIn(origin, "branch", "--list", "shed")).toBe("");
  const left = await app.ask((qm, id) => qm.unmergedWork(id), id);
  expect(left?.others).toEqual([{ branch: "shed", subjects: ["Shed"] }]);

  const { id: task } = await run();
  await app.ask((qm, run) => qm.workflows.approveStep(run, "pr", "approved"), task);
  await isAsked(/^The person approved the push of shed/);
  expect(await app.ask((qm) => qm.landingHolds())).toEqual([]);
  await does([push]);
  expect(gitIn(origin, "log", "-1", "--format=%s", "shed")).toBe("Shed\n");
  expect(await run()).toMatchObject({ status: "done", landed: { how: "checked" } });
});

test("a task of an older workflow is checked by the app and reviewed, and its agent merges it once the person lets it", async () => {
  const at = { t: Date.now(), run: "older" };
  // The check fails until tested.txt is there: it prints its folder and ends with 4.
  const steps = [
    { id: "build", kind: "work", name: "Build" },
    { id: "test", kind: "check", name: "Tests", run: "test -f tested.txt || (pwd; exit 4)", gate: "pass" },
    { id: "audit", kind: "audit", name: "Review" },
    { id: "merge", kind: "merge", name: "Land" },
  ];
  const workflow = { id: "older", name: "Older", scope: "project", hash: "0123456789abcdef", steps };
  const readback = { goal: "Test the door.", assumptions: [], outOfScope: [], questions: [] };
  // Begun, handed in and approved on record, the run stands at Build, with the steps of its own
  // workflow instead of Standard's.
  const events = [
    { k: "begin", ...at, agent: id, name: "fox", project: join(home, "shop"), title: "Test the door", workflow },
    { k: "plan", ...at, round: 1, state: "submitted", path: "plan.md", readback },
    { k: "plan", ...at, round: 1, state: "approved" },
  ];
  appendFileSync(join(home, "runs.jsonl"), events.map((event) => `${JSON.stringify(event)}\n`).join(""));

  await does([office("step_done")]);
  await isAsked(/The check "Tests" waits for the person to approve its commands/);
  const { commands, hash } = await app.ask((qm) => qm.workflows.checkApproval("older"));
  expect(commands).toEqual([steps[1]!.run]);
  // The approval names the hash that came with the commands just read.
  await app.ask((qm, hash) => qm.workflows.approveChecks("older", hash), hash);
  // The printed folder ends in fox, so the check ran in the agent's worktree.
  await isAsked(/The check "Tests" failed \(try 1 of 3\): .* exited with 4\. What it printed last:\n\/.*\/fox\n/);
  await does([shell("touch tested.txt && git add tested.txt && git commit -qm Test"), office("step_done")]);
  const reviewed = { state: "failed", reason: "The reply was not a list of findings." };
  await expect.poll(async () => (await run()).audit, SOON).toMatchObject(reviewed);
  expect(latestRound(await run()).checks.map(({ ok }) => ok)).toEqual([false, true]);

  const project = join(home, "shop");
  const merge = shell(`git -C ${project} merge -q qm/fox`);
  const before = gitIn(project, "log", "-1", "--format=%H");
  await does([merge]);
  expect(model.requests.at(-1)!.body).toContain("is held. Not yet: 'Land' has not been approved.");
  // Same commit and a clean folder: the held merge changed nothing in the person's project.
  expect([gitIn(project, "log", "-1", "--format=%H"), gitIn(project, "status", "--porcelain")]).toEqual([before, ""]);
  const [hold] = await app.ask((qm) => qm.landingHolds());
  await app.ask((qm, id, head) => qm.landingAllow(id, head), id, hold!.head);
  await isAsked(/The person allowed the merge although it was held: merge again\./);
  await does([merge]);
  // A fast-forward: the project now stands on the held commit itself, with no merge commit on top.
  expect(gitIn(project, "log", "-1", "--format=%H").trim()).toBe(hold!.head);
  expect(await run()).toMatchObject({ status: "done", landed: { how: "checked", head: hold!.head } });
});
