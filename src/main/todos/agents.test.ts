import { expect, test } from "vitest";
import type { TodoCallKind } from "../../shared/mcp/office";
import { agent as actorOf, boardOf, todo } from "../../shared/todos/fixture";
import { todoTools } from "./agentTools";
import { FOLDER, testTodos } from "./fixture";

function tools() {
  const todos = testTodos();
  const all = todoTools(todos);
  /** Calls a tool with input that fits it, as an agent's program does. */
  const call = async (caller: string, name: TodoCallKind, args: object = {}) => {
    // Parsing happens inside the async function, so input that doesn't fit shows up as a rejected
    // promise, just like a refusal from the board.
    const tool = all[`todo_${name}`];
    return tool.run(caller, tool.input.parse(args));
  };
  return { ...todos, call };
}

test("agents add, find, take and finish tasks by their tools", async () => {
  const { call, office, finished, boards } = tools();
  expect(await call("rue", "list")).toBe("No open todos.");
  await expect(call("rue", "add", { title: "Sort the shelf" })).rejects.toThrow(
    /^A task needs a label for the kind of work: feature, .*release\. A label the board does not have is made/,
  );
  const first = { title: "Sort the library shelf", list: "Library", labels: ["chore"] };
  expect(await call("rue", "add", first)).toBe("Added todo#1 to Library.");
  expect(await call("fen", "add", { title: "Library shelf is unsorted", labels: ["bug"] })).toBe(
    "Added todo#2 to Inbox. Name it and sort it into a list by area with todo_update (title, list). Open tasks that look " +
      'alike: todo#1 "Sort the library shelf". If this is part of one, put it under it with todo_update (parent) instead ' +
      "of leaving it a task of its own.",
  );
  await call("fen", "update", { id: "todo#2", parent: "#1" });
  expect(await call("fen", "claim", { id: "2" })).toBe("You are on todo#2: Library shelf is unsorted.");
  await expect(call("rue", "claim", { id: "2" })).rejects.toThrow("fen is already doing todo 2.");
  expect(await call("rue", "list")).toBe(
    "Lists: Library\n" +
      "todo#1 [Library] Sort the library shelf — open, labels: chore; created by rue (claude) just now, updated just now\n" +
      "todo#2 [Library] Library shelf is unsorted — doing, fen is on it, part of todo#1, labels: bug; created by fen " +
      "(claude) just now, updated just now",
  );
  // Has to be set before the task is marked done, because the commits and files shown further down
  // are taken from it.
  office.work = { commits: [{ sha: "abc", subject: "Sort" }], files: ["shelf.ts"] };
  await call("fen", "done", { id: "2", note: "Sorted", how: "By height", title: "Sort by height" });
  // Marking a task done starts the recording of its work without waiting for it, so the commits
  // can be looked for only once that has settled.
  await finished.settled();
  expect(await call("rue", "search", { query: "height" })).toMatch(/^todo#2 .*; done by fen\n {2}matches title, how: /);
  expect(await call("rue", "get", { id: "2" })).toMatch(
    /\nDone by fen \(claude\) just now: Sorted\nHow: By height\nFiles: shelf.ts\nCommits: abc Sort\nHistory:\n- created by/,
  );
  expect(await call("rue", "search", { query: "nowhere" })).toBe("No todos match “nowhere”.");
  expect((await boards.board(FOLDER)).todos.map(({ status }) => status)).toEqual(["done", "done"]);
});

test("a task points to what its agent said with the call, though that is read only after the call came", async () => {
  const { items, addByAgent, doneByAgent } = testTodos();
  const says = (id: string, callId: string) => {
    items.push({ kind: "assistant", id, at: 1, text: `Said ${id}` });
    items.push({ kind: "tool", id: callId, toolUseId: callId, at: 1, name: "todo", input: {} });
  };
  says("before", "c0");
  // Left without await on purpose: the call is under way before its message is in the chat, so the
  // lookup has to wait for it. It must then settle on "adds", the message right before tool call
  // c1, and not on "before" or "later".
  const adding = addByAgent("rue", { title: "Door" }, "c1");
  says("adds", "c1");
  says("later", "c2");
  expect((await adding).createdLink).toMatchObject({ itemId: "adds", excerpt: "Said adds" });
  const ending = doneByAgent("rue", "1", "", {}, "c3");
  says("ends", "c3");
  expect((await ending).doneLink?.itemId).toBe("ends");
});

test("agents' lists are areas, and as many as the person wants", async () => {
  const { call, office, addList } = tools();
  for (const list of ["Chat", "Library", "Settings"]) await addList(FOLDER, list);
  office.maxLists = 3;
  const add = (list: string) => call("rue", "add", { title: "One", list, labels: ["bug"] });
  expect(await add("the chats")).toBe("Added todo#1 to Chat.");
  await expect(add("misc")).rejects.toThrow(
    "“misc” says nothing about the area. Put it in a list for the part of the project it belongs to, or name a new area. " +
      "The lists are: Chat, Library, Settings.",
  );
  // Only a new list meets the limit. "the chats" went through above, with three lists of three in
  // use, because it matched Chat.
  await expect(add("Billing")).rejects.toThrow("The board already has 3 lists and the limit is 3;");
  office.maxLists = 0;
  expect(await add("Billing")).toBe("Added todo#2 to Billing.");
});

test("what an agent held that is gone for good, others may take", async () => {
  const { call, records, addByPerson, askAgent } = tools();
  for (const title of ["one", "two"]) await addByPerson(FOLDER, { title });
  for (const id of ["1", "2"]) await call("fen", "claim", { id });
  // Takes away the last agent record, fen's, while both tasks are still claimed by fen. Claiming
  // and asking an agent each have to drop such a claim by themselves.
  records.pop();
  expect(await call("rue", "claim", { id: "1" })).toBe("You are on todo#1: one.");
  expect(await askAgent(FOLDER, "2", "rue", "work", "")).toContain("I've put you on this task");
});

test("a part that an agent finishes under finished work reopens nothing", async () => {
  const todos = tools();
  await todos.addByPerson(FOLDER, { title: "Whole" });
  await todos.doneByPerson(FOLDER, "1", "mine");
  await todos.call("rue", "add", { title: "Push it", labels: ["chore"] });
  // The part is put under the finished task and closed in one call. The whole must stay done and
  // keep the person's own note.
  await todos.call("rue", "done", { id: "2", parent: "1" });
  expect(await todos.tasks()).toBe("1 done, 2 done");
  expect((await todos.boards.board(FOLDER)).todos[0]?.doneNote).toBe("mine");
});

test("the end of a run finishes what its agent is still on", async () => {
  const todos = tools();
  for (const title of ["one", "two", "three"]) await todos.addByPerson(FOLDER, { title });
  await todos.claimByAgent("rue", "1");
  await todos.claimByAgent("fen", "2");
  // The landing ended the run; what was done, the agent says after it.
  for (const summary of [undefined, "Built", "Again"]) {
    await todos.finishLinked("rue", ["1", "2", "3", "9"], summary);
    expect(await todos.tasks()).toBe("1 done, 2 doing, 3 open");
  }
  expect((await todos.boards.board(FOLDER)).todos[0]?.doneNote).toBe("Finished with its run: Built");
  // One that was called off leaves them to whoever takes them next.
  await todos.letGoLinked("fen", ["1", "2"]);
  expect(await todos.tasks()).toBe("1 done, 2 open stale, 3 open");
});

test("an agent is pointed to work like its own, and not with each message", async () => {
  const todos = tools();
  const done = { status: "done", doneNote: "Cached the readings", doneBy: actorOf("fen") } as const;
  // Both titles match the prompt equally well, but only the first task tells what was done and by
  // whom, so only that one is pointed to.
  const board = boardOf([
    todo("1", { title: "Cache the allowance readings", ...done }),
    todo("2", { title: "Cache the allowance readings", status: "done" }),
  ]);
  await todos.boards.change(FOLDER, () => ({ board }));
  const ask = () => todos.similarDone("rue", "the allowance readings should be cached");
  expect(await ask()).toEqual([{ id: "1", title: "Cache the allowance readings", by: "fen" }]);
  // The first ask was prompt 1. Prompts 2 to 10 are at most 9 later, under the gap of 10; the next
  // ask is prompt 11, and 11 - 1 = 10 lets the task through again.
  for (let prompt = 2; prompt <= 10; prompt++) expect(await ask()).toEqual([]);
  expect(await ask()).toHaveLength(1);
  // Prompts are counted for each agent apart, so what rue has heard doesn't silence it for fen.
  expect(await todos.similarDone("fen", "cache the readings of allowance")).toHaveLength(1);
});
