// What a small model does for the todo board, asked through the real agent program.
import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import type { Todo } from "../../src/shared/todos/board";
import type { RunningApp } from "../support/app";
import type { Model } from "../support/model";
import { closeShop, openShop } from "./shop";

let home: string;
let model: Model;
let app: RunningApp;
let folder: string;
let id: string;
let cwd: string;

const SOON = { timeout: 60_000 };
/** What the small model was asked, and what it says to that. */
const asked: string[] = [];
/**
 * Each test puts its own function here. It is looked up when a question comes, so a change counts
 * from the next question on, also for an app that has long been running.
 */
let says: (question: string) => object | Promise<object> = () => ({});

/**
 * Unlike a plain read, this throws when the answer holds no board, so a test can't go on with an
 * empty one by mistake.
 */
const board = async () => {
  const answer = await app.ask((qm, folder) => qm.todos.get(folder), folder);
  if (!("board" in answer)) throw new Error("The whole board was asked for.");
  return answer.board;
};
/**
 * Undefined when there is no such task, which a test below waits for to see that one was removed.
 */
const task = async (id: string): Promise<Todo | undefined> => (await board()).todos.find((todo) => todo.id === id);
const tell = (text: string) => app.ask((qm, id, text) => qm.chatSend(id, text), id, text);
const shell = (command: string) => `call Bash ${JSON.stringify({ command, description: "Work" })}`;
const write = (path: string) => `call Write ${JSON.stringify({ file_path: join(cwd, path), content: "1\n" })}`;
/** The agent's turn lasts until the test lets it go on. */
const untilTold = (turn: string) => shell(`until [ -e ${join(home, turn)} ]; do sleep 0.1; done`);
/**
 * Makes the file that the shell loop of untilTold looks for. It isn't removed, so each turn needs
 * a name of its own; with a used one the loop would end at once.
 */
const goOn = (turn: string) => writeFileSync(join(home, turn), "");

beforeAll(async () => {
  const answer = async (question: string) => {
    if (!question.includes("todo board")) return undefined;
    // Noted before the answer is awaited, so a test can read the question while the small model is
    // still thinking.
    asked.push(question);
    // The JSON stands inside a sentence, so the app has to find it in the text rather than parse
    // the whole reply.
    return `Here it is: ${JSON.stringify(await says(question))}`;
  };
  // With both tools allowed, no turn waits for a permission that nobody here would give.
  const settings = { permissions: { allow: ["Bash", "Write"] } };
  ({ home, project: folder, model, app } = await openShop({ settings, answer }));
  await app.ask((qm) => qm.setPrefs({ todoTracking: "full" } as never));
  const agent = await app.ask((qm, folder) => qm.addAgent(folder, { permissionMode: "acceptEdits" }, "fox"), folder);
  ({ id, cwd } = agent);
});
afterAll(() => closeShop({ app, model, home }));

/** The small model thinks until then. */
const until = (what: () => boolean | Promise<boolean>) => expect.poll(what, SOON).toBe(true);

test("a request becomes a task, and is named for what was done; a follow-up goes under it", async () => {
  // Holds the small model's answer back until the model has had a third request, so the task is
  // made for a turn that is well under way.
  const isCommitted = () => model.requests.length > 2;
  says = async (question) => {
    // Two kinds of question arrive: one when work is finished, which gives the final title, and
    // one about the message, which makes the task. The first kind must not wait.
    if (question.includes("You file finished work")) return { title: "Built the gift card page", list: "Pages" };
    await until(isCommitted);
    return { action: "new", title: "Build a gift card page", list: "Pages", label: "feature" };
  };
  const commit = shell("git add cart; git commit -qm 'Gift cards have a page'");
  // The third step blocks on `first`, so the turn stays open and the task can be seen as “doing”
  // before it is closed.
  await tell(
    [
      `please build a page for gift cards\n${write("cart/gifts.ts")}`,
      commit,
      untilTold("first"),
      "say There it is.",
    ].join("\nthen\n"),
  );
  await expect
    .poll(() => task("1"), SOON)
    .toMatchObject({
      ...{ title: "Build a gift card page", list: "Pages", labels: ["feature"], status: "doing", auto: true },
      ...{
        claimedBy: { name: "fox" },
        createdLink: { excerpt: expect.stringMatching(/^please build a page/) },
      },
    });
  expect(asked[0]).toContain("Message: please build a page for gift cards");

  goOn("first");
  // The title is the small model's, but the list isn't: it answered “Pages” both times, and the
  // task ends up in “Cart”, with its file in `cart/`.
  await expect
    .poll(() => task("1"), SOON)
    .toMatchObject({
      ...{ title: "Built the gift card page", list: "Cart", named: true, status: "done", closedBy: "turn" },
      ...{ doneLink: { excerpt: "There it is." }, doneFiles: ["cart/gifts.ts"] },
      doneCommits: [{ subject: "Gift cards have a page" }],
    });

  // No list is given here, so the “Cart” expected below comes from the parent.
  says = () => ({ action: "subtask", parent: "1", title: "Use a darker blue" });
  await tell(`now give it a darker blue\n${untilTold("second")}\nthen\nsay Darker.`);
  await expect.poll(() => task("2"), SOON).toMatchObject({ parent: "1", list: "Cart", title: "Use a darker blue" });
  // An unfinished task below it opens a finished one again. Once the follow-up is gone, the parent
  // is done again.
  expect((await task("1"))?.status).toBe("open");
  expect(asked.at(-1)).toContain('Its recent tasks: todo#1 "Built the gift card page" (done).');
  goOn("second");
  // Nothing came of it.
  await expect.poll(() => task("2"), SOON).toBeUndefined();
  expect((await task("1"))?.status).toBe("done");
});

test("a request that was done before the small model had read it keeps its work", async () => {
  const isIdle = () => app.ask(async (qm) => (await qm.listAgents())[0]?.activity === "idle");
  says = async (question) => {
    if (question.includes("You file finished work")) return { title: "Hung a door" };
    // The agent is at rest before the answer comes, so the task is made for a turn that is already
    // over. It still gets that turn's file and commit, and is closed as “stopped” instead of
    // “turn”.
    await until(isIdle);
    return { action: "new", title: "Hang a door" };
  };
  const commit = shell("git add door2.ts; git commit -qm 'There is a door'");
  await tell([`please hang another door\n${write("door2.ts")}`, commit, "say It hangs."].join("\nthen\n"));
  // The number 2 belonged to the task that was removed and isn't given again, so this one is 3.
  await expect
    .poll(() => task("3"), SOON)
    .toMatchObject({
      ...{ title: "Hung a door", status: "done", closedBy: "stopped" },
      ...{ doneFiles: ["door2.ts"], doneCommits: [{ subject: "There is a door" }] },
    });
});

test("a board is read, tidied and put back", async () => {
  for (const title of ["Sort by price", "Sort by price again"]) {
    await app.ask((qm, folder, title) => qm.todos.add(folder, { title }), folder, title);
  }
  // Taken after the two tasks were added, as undoing the tidying must lead back to exactly this.
  const before = await board();
  // Tasks that have a label already are not to be in the plan, so the ids are compared with those
  // that lack one.
  const wanted = before.todos.filter(({ labels }) => !labels).map(({ id }) => id);
  // The kind is answered with a capital letter, while the board is expected to hold “feature” in
  // small ones.
  says = () => wanted.map((id) => ({ id, kind: "Feature" }));
  const plan = await app.ask((qm, folder) => qm.todos.tidyPlan(folder), folder);
  expect(plan.label.map(({ id }) => id)).toEqual(wanted);
  const { labelled } = await app.ask((qm, folder, plan) => qm.todos.tidyApply(folder, plan), folder, plan);
  expect([labelled, (await board()).todos.every(({ labels }) => labels?.[0] === "feature")]).toEqual([
    wanted.length,
    true,
  ]);
  await app.ask((qm, folder) => qm.todos.tidyUndo(folder), folder);
  expect(await board()).toEqual(before);
});
