/*
 * Exercises the triage of messages and the naming of finished requests, with scripted answers in
 * place of the small model. Each test builds an in-memory office with `testTodos`, hands it to
 * `createTriage` or `createNaming`, and then checks both the board and the questions asked.
 * Answers are used up in order, so a question too many or too few shifts the later ones and fails
 * the expectations that follow.
 */
import { beforeEach, expect, test, vi } from "vitest";
import type { ChatItem } from "../../shared/chat";
import { FOLDER, testTodos } from "./fixture";
import { createNaming } from "./naming";
import { createTriage } from "./triage";

// What the model fails at is told there.
beforeEach(() => void vi.spyOn(console, "error").mockImplementation(() => {}));

type Office = ReturnType<typeof testTodos>;

/** What the small model was asked, and what it says to each question in turn. */
function model(...answers: (object | Error | (() => Promise<object>))[]) {
  const asked: string[] = [];
  return {
    asked,
    // Answers leave as JSON text, since the callers parse what a model says. An `Error` in the
    // list is thrown, and so is a new one once the list is empty. A function runs only when its
    // question comes, so a test can change the office while the model "thinks".
    async ask(_: string, prompt: string): Promise<string> {
      asked.push(prompt);
      const next = answers.shift();
      if (next instanceof Error || !next) throw next ?? new Error("Nothing more to say");
      return JSON.stringify(typeof next === "function" ? await next() : next);
    },
  };
}
/**
 * The office doubles as `tracking`, so tasks made by triage land on the same board that the test
 * reads. The run title is fixed and turns up in the prompt checked below.
 */
const triageOf = (office: Office, { ask }: ReturnType<typeof model>) =>
  createTriage({ ...office, tracking: office, ask, runOf: () => "Gift cards" }).triageRequest;
const part = (parent: string, title: string) => ({ action: "subtask", parent, title });

test("messages of one agent are triaged in turn, so that the second may belong to the task of the first", async () => {
  const office = testTodos();
  office.does("rue", "thinking");
  // Does nothing until `slow` is called and puts the real resolver here.
  let answer = (_: object) => {};
  const slow = () => new Promise<object>((resolve) => (answer = resolve));
  const small = model(slow, part("1", "Use a darker blue"), { action: "none" }, part("2", "Round the corners"));
  const triage = triageOf(office, small);
  const first = triage("rue", "please build the new gift card page");
  const second = triage("rue", "now make it a darker blue");
  // This must return at once. Were it queued behind the first message, which is still unanswered,
  // the test would hang.
  expect(await triage("rue", "thanks!")).toBeUndefined();
  // The prompt is noted and `slow` called without a pause between, so one entry means that
  // `answer` is now the real resolver. It also shows the second message still waiting.
  await expect.poll(() => small.asked.length).toBe(1);
  answer({ action: "new", title: "Build the gift card page", list: "Cart", label: "feature" });
  expect(await first).toMatchObject({ id: "1", list: "Cart", labels: ["feature"], status: "doing" });
  expect(await second).toMatchObject({ id: "2", parent: "1", list: "Cart", title: "Use a darker blue" });
  // A dot matches no line break, so the run has to stand on the line right after the current task.
  expect(small.asked[1]).toMatch(/The agent is on todo#1 "Build.*\n.*workflow run is open: Gift cards\./);
  expect(await triage("rue", "why is the sky blue today?")).toBeUndefined();
  // With `isOwn` true the model isn't asked. The fourth answer is therefore still there for the
  // next message.
  expect(await triage("rue", "look whether the deploy is done", async () => true)).toBeUndefined();
  // A part of a part goes under the same umbrella.
  expect(await triage("rue", "and give it round corners please")).toMatchObject({ id: "3", parent: "1" });
});

test("a task whose turn ended while the model thought is closed, but not one that was cut off", async () => {
  const office = testTodos();
  const said = (title: string) => ({ action: "new", title });
  // The interruption is pushed after the message was told but before its answer returns, so it
  // falls within the time that triage looks back on.
  const interrupt = async () => {
    office.items.push({ kind: "note", id: "n", at: Date.now(), text: "Interrupted", event: "interrupted" } as ChatItem);
    return said("Second");
  };
  const triage = triageOf(office, model(said("First"), interrupt, new Error("Too slow")));
  office.does("rue", "idle");
  await triage("rue", "please build the first page");
  await triage("rue", "please build the second page");
  // The error is caught and logged inside triage. The caller gets undefined and no third task
  // appears on the board.
  expect(await triage("rue", "please build the third page")).toBeUndefined();
  expect(await office.tasks()).toBe("1 done stopped, 2 doing stale");
});

test("a finished request gets its name and the list of its area", async () => {
  const office = testTodos();
  const { trackRequest, doneByAgent, updateByPerson, moveByPerson, boards } = office;
  // The person renames the task while its question is open. Their title has to win, and `tidyOne`
  // then gives false.
  const rename = async () => {
    await updateByPerson(FOLDER, "2", { title: "Mine" });
    return { title: "Not mine" };
  };
  const small = model(
    { title: "Mend the redirect", list: "Search" },
    rename,
    { title: "Sort by price", list: "Requests" },
    { title: "Keep the list", list: "Search" },
  );
  const { tidyOne, nameAll } = createNaming({ boards, ask: small.ask, maxLists: () => office.office.maxLists });
  for (const id of ["1", "2", "3", "4", "5"]) await trackRequest("rue", `please mend the page number ${id}`);
  await doneByAgent("rue", "1", "It redirects now.", { files: ["src/login/redirect.ts"] });
  await office.addList(FOLDER, "Prices");
  await moveByPerson(FOLDER, "4", "Prices", 0);

  // The model says Search, yet the task ends up in Login, the area its files point to.
  expect(await tidyOne(FOLDER, "1")).toBe(true);
  expect(small.asked[0]).toMatch(/Its files point to Login.*\nRequest: please mend.*\nAgent said: It redirects now\.$/);
  // Only the second call uses up an answer. Had the repeated "1" or the unknown "99" asked too,
  // the titles of tasks 3 and 4 below would be off.
  expect([await tidyOne(FOLDER, "1"), await tidyOne(FOLDER, "2"), await tidyOne(FOLDER, "99")]).toEqual([
    false,
    false,
    false,
  ]);
  // The model has nothing to say of the fifth.
  expect(await nameAll(FOLDER)).toBe(2);
  expect((await boards.board(FOLDER)).todos.map(({ title, list }) => `${title}: ${list}`)).toEqual([
    "Mend the redirect: Login",
    "Mine: Inbox",
    "Sort by price: Inbox",
    "Keep the list: Prices",
    "mend the page number 5: Inbox",
  ]);
});

test("an area makes no list past the limit", async () => {
  const office = testTodos();
  await office.addList(FOLDER, "Cart");
  // Cart already fills the limit of one, so neither the files of the first task nor the model's
  // Search may add a list. Both tasks are still named and stay in Inbox.
  office.office.maxLists = 1;
  const answers = [1, 2].map((at) => ({ title: `Done ${at}`, list: "Search" }));
  const { nameAll } = createNaming({ boards: office.boards, ask: model(...answers).ask, maxLists: () => 1 });
  for (const id of ["1", "2"]) await office.trackRequest("rue", `please mend the page number ${id}`);
  await office.doneByAgent("rue", "1", "", { files: ["src/login/redirect.ts"] });
  expect(await nameAll(FOLDER)).toBe(2);
  const { lists, todos } = await office.boards.board(FOLDER);
  expect([lists, todos.map(({ title, list }) => title + list)]).toEqual([
    ["Cart", "Inbox"],
    ["Done 1Inbox", "Done 2Inbox"],
  ]);
});
