// Agents that work for others, with the real program: side by side, one below the other, each on its own branch.
import { existsSync } from "node:fs";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import type { PermissionCard } from "../../src/shared/events";
import { type RunningApp, startApp } from "../support/app";
import type { Model } from "../support/model";
import { closeShop, openShop } from "./shop";

let home: string;
let project: string;
let model: Model;
let env: Record<string, string>;
let app: RunningApp;
/**
 * Set by the first test and used by those after it, which also build on its subagents and on the
 * merged `one.txt`. The tests can't be run singly or in another order.
 */
let id: string;

/**
 * The cards are gathered in the window itself, so a restarted app begins without them and this has
 * to be called again.
 */
const collectCards = () => app.page.evaluate("window.cards = []; qm.onPermission((card) => window.cards.push(card));");
beforeAll(async () => {
  ({ home, project, model, env, app } = await openShop());
  await collectCards();
});
afterAll(() => closeShop({ app, model, home }));

const LONG = { timeout: 100_000 };
/**
 * `request` is spread last, so it can replace the provider.
 */
const spawn = (request: object) =>
  `call mcp__quillmoor__spawn_subagent ${JSON.stringify({ provider: "claude", ...request })}`;
const bash = (command: string) => `call Bash ${JSON.stringify({ command, description: "Do it" })}`;
/**
 * A task made with this can go inside a spawn: JSON writes its line breaks as `\n`, so the inner
 * “then” doesn't stand on a line of its own and doesn't split the outer message.
 */
const steps = (...all: string[]) => all.join("\nthen\n");
const subagents = () => app.ask((qm, id) => qm.subagents(id), id);

/** Says it, and allows what is asked until the turn is over; gives the cards. */
async function say(text: string): Promise<PermissionCard[]> {
  const cards = () => app.page.evaluate("window.cards") as Promise<PermissionCard[]>;
  // Cards stay in the array after they are answered, so this counts those that are dealt with.
  // With 2 from earlier turns, `from` is 2 and the first new card is the one at index 2.
  let allowed = (await cards()).length;
  const from = allowed;
  // Asking for the activity also answers the cards that came since the last look. A poll that
  // merely read it would wait in vain, as the turn stands still until somebody decides.
  const activity = async () => {
    for (const card of (await cards()).slice(allowed)) {
      // The slice was taken before the loop began, so counting up here doesn't skip a card.
      allowed++;
      await app.ask(async (qm, card) => qm.decide(card, "allow"), card.id);
    }
    return app.ask(async (qm) => (await qm.listAgents())[0]?.activity);
  };
  await app.ask((qm, id, text) => qm.chatSend(id, text), id, text);
  // The agent is idle before the message reaches it too. Without first seeing it at work, the next
  // line could take that for the end of the turn.
  await expect.poll(activity, LONG).toMatch(/thinking|permission/);
  await expect.poll(activity, LONG).toBe("idle");
  return (await cards()).slice(from);
}

test("three subagents of one reply work side by side, and their branches are merged", async () => {
  const agent = await app.ask((qm, folder) => qm.addAgent(folder, { permissionMode: "manual" }), project);
  ({ id } = agent);
  // However long a busy machine takes to start them: none goes on before all three are there.
  const meet = (name: string) => `mkdir -p ~/met/${name} && until [ $(ls ~/met | wc -l) = 3 ]; do sleep 0.1; done`;
  // The commit comes before the meeting, so the work is on its branch before any of the three goes
  // on.
  const write = (name: string) =>
    bash(`echo ${name} > ${name}.txt && git add . && git commit -qm ${name} && ${meet(name)}`);
  // The three spawns are joined by plain line breaks and so belong to one reply; “then” would put
  // them one after the other. The merge is a later step, as it needs the commits of both branches.
  // The third subagent starts one of its own without a worktree and passes on what that one
  // answers.
  const cards = await say(
    steps(
      [
        spawn({ branch: "one", task: steps(write("one"), "say one is written") }),
        spawn({ branch: "two", task: steps(write("two"), "say two is written") }),
        spawn({
          task: steps(bash(meet("three")), spawn({ worktree: false, task: "say from below" }), "say it says RESULT"),
        }),
      ].join("\n"),
      bash("git merge -q --no-edit qm/one && git merge -q --no-edit qm/two"),
      "say merged",
    ),
  );
  // Each file was written on a branch of its own, so both are in the agent's folder only if both
  // merges went through.
  expect(["one.txt", "two.txt"].map((file) => existsSync(join(agent.cwd, file)))).toEqual([true, true]);
  // The person knows only the agent at the top.
  expect(new Set(cards.map(({ agentId }) => agentId))).toEqual(new Set([id]));
  // As the card carries the id of the agent at the top, its text has to say which subagent asks.
  expect(cards.map(({ detail }) => detail)).toContainEqual(expect.stringMatching(/^one \(subagent\) wants: echo one/));

  // On a busy machine the third may still be at it when its parent is told to ask again.
  await expect.poll(async () => (await subagents()).map(({ done }) => done), LONG).toEqual([true, true, true, true]);
  // The one below stands under the one that started it.
  const [below, ...infos] = (await subagents()).toReversed();
  // The one from below is last in the list, so after reversing it comes first and the other three
  // are left in `infos`. Their `spawns` together hold just its id, so none of them started
  // anything else.
  expect([below?.result, infos.flatMap(({ spawns }) => spawns)]).toEqual(["from below", [below?.toolUseId]]);
  const results = infos.map(({ result }) => result);
  expect(results).toEqual(
    expect.arrayContaining(["one is written", "two is written", expect.stringContaining("from below")]),
  );
  // The last start must lie before the earliest final update. Starts at 1, 2, 3 and updates at 5,
  // 6, 7 pass, since 3 is less than 5. One after the other, with starts at 1, 4, 7 and updates at
  // 3, 6, 9, would fail, since 7 is not less than 3.
  const lastStart = Math.max(...infos.map(({ startedAt }) => startedAt));
  expect(lastStart).toBeLessThan(Math.min(...infos.map(({ updatedAt }) => updatedAt)));
  // Nobody would see what it asks in its own terminal.
  const { body } = model.requests.find(({ prompt }) => prompt.includes("as a subagent"))!;
  const tools = (JSON.parse(body).tools as { name: string }[]).map(({ name }) => name);
  expect(tools).toContain("mcp__quillmoor__spawn_subagent");
  expect(tools).not.toContain("AskUserQuestion");
});

test("a restarted app knows who answered, who failed, and who was still at work", async () => {
  const background = (task: string) => spawn({ task, background: true });
  // Both run in the background, so the turn ends while the second still waits. The one that fails
  // counts as stopped, which is the 1 awaited before the app quits.
  await say(`${background("fail 400 no such model")}\n${background("wait 200000")}`);
  await expect.poll(async () => (await subagents()).filter(({ stopped }) => stopped).length, LONG).toBe(1);
  await app.quit();
  app = await startApp(home, env);
  await collectCards();
  const infos = await subagents();
  // The two new ones stand at positions 3 and 4, behind the three of the first test and before the
  // one from below.
  expect(infos.map(({ done, stopped }) => (done ? "done" : stopped && "stopped"))).toEqual([
    "done",
    "done",
    "done",
    "stopped",
    "stopped",
    "done",
  ]);
  const last = infos.slice(3, 5).map(({ result }) => result);
  // Sorted, so it doesn't matter which of the two is listed first. The failed one keeps its
  // reason, while the one cut off by the quit has no result.
  expect(last.sort()).toEqual(["", expect.stringContaining("no such model")]);
});

test("one of the program's own, which works on while the agent rests, is stopped with all others", async () => {
  const task = { subagent_type: "general-purpose", description: "Count the doors", prompt: "wait 90000\nsay Late" };
  await say(steps(`call Agent ${JSON.stringify(task)}`, "say It counts."));
  // Looked up by its description, as the subagents of the earlier tests are still in the list.
  const counting = async () => (await subagents()).find(({ description }) => description === task.description);
  // `say` has returned, so the agent is idle already, while this one has a wait of 90 seconds
  // before it.
  await expect.poll(counting, LONG).toMatchObject({ done: false, stopped: false });
  await app.ask(async (qm, id) => Promise.all([qm.chatInterrupt(id), qm.stopSubagents(id)]), id);
  // Being stopped doesn't make it done: `done` stays false, which keeps a cut-off subagent apart
  // from one that answered.
  await expect.poll(counting, { timeout: 20_000 }).toMatchObject({ done: false, stopped: true });
});

test("a branch is handed to an agent that is hired for it", async () => {
  const hired = await app.ask((qm, id) => qm.sendHandoff(id, { hire: "claude" }, "continue", "Mind the tax"), id);
  // Gives undefined until the hired agent's first prompt has reached the model, and the poll goes
  // on asking until then.
  const told = () =>
    model.requests.map(({ prompt }) => prompt).find((prompt) => prompt.includes("Hand-off (continue)"));
  await expect.poll(told, LONG).toContain("Note from bob: Mind the tax");
  // It carries on where the author stopped.
  expect(existsSync(join(hired!.cwd, "one.txt"))).toBe(true);
});
