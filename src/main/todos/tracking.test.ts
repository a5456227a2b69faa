/*
 * Plays turns against the tracking of testTodos: requests come in, and turns end, are cut off or
 * are swept up later. The tests set what tracking learns of an agent: items are its messages, does
 * sets its activity and subagents, and office holds its work and whether its run has steps left.
 * turnEnded starts recording the work without waiting for it, so finished.settled comes before a
 * look at the files or commits. tasks sums up the board in a line such as "1 doing stale".
 */
import { setImmediate as nextTurn } from "node:timers/promises";
import { expect, test } from "vitest";
import type { ChatItem } from "../../shared/chat";
import { formatDelivery } from "../../shared/mail";
import { FOLDER, testTodos } from "./fixture";

/**
 * The title made of this leaves out "please".
 */
const ASKED = "please fix the login redirect";
const taskOf = async ({ boards }: ReturnType<typeof testTodos>, id = "1") =>
  (await boards.board(FOLDER)).todos.find((todo) => todo.id === id);

test("a request becomes one task that the agent is on, and points to the message", async () => {
  const todos = testTodos();
  // The spaces and the line break around the text mustn't keep the request from finding its
  // message.
  todos.items.push({ kind: "user", id: "m1", at: 5, text: ` ${ASKED}\n` } as ChatItem);
  expect(await todos.trackRequest("rue", "Ok, thanks!")).toBeUndefined();
  // The board has no list "misc", and the task lands in Inbox, where a list that isn't allowed
  // falls back to.
  const made = await todos.trackRequest("rue", ASKED, { list: "misc", label: "bug" });
  expect(made).toMatchObject({
    ...{ title: "fix the login redirect", list: "Inbox", labels: ["bug"], auto: true, status: "doing" },
    ...{ createdBy: { name: "you" }, claimedBy: { name: "rue" }, createdLink: { itemId: "m1", at: 5 } },
  });
  // While a task is unfinished, the same title from the same agent finds it instead of making a
  // second one.
  expect(await todos.trackRequest("rue", ASKED)).toEqual(made);
  // A delivered mail is a request as well: its sender made the task, while rue, who got it, holds
  // it.
  const mailed = await todos.trackRequest("rue", formatDelivery("fen", "mend the other door too", true));
  expect(mailed?.createdBy).toMatchObject({ kind: "agent", id: "fen", provider: "claude" });
  expect(todos.currentOf("rue")).toBe(mailed?.id);
  await expect(todos.trackRequest("nobody", ASKED)).rejects.toThrow("Only an agent in this office");
});

test("the end of a turn closes its request and keeps its work", async () => {
  const todos = testTodos();
  await todos.trackRequest("rue", ASKED);
  todos.items.push({ kind: "assistant", id: "a1", at: 9, text: "It redirects now." });
  // Set before the turn ends, as recording the work starts there.
  todos.office.work = { commits: [{ sha: "abc", subject: "Mend it" }], files: ["src/login.ts"] };
  await todos.turnEnded("rue", { interrupted: false });
  await todos.finished.settled();
  expect(await taskOf(todos)).toMatchObject({
    ...{ status: "done", closedAtTurnEnd: true, closedBy: "turn", doneNote: "Closed when its turn ended" },
    ...{ doneLink: { itemId: "a1", excerpt: "It redirects now." }, doneFiles: ["src/login.ts"] },
  });
  expect(todos.tidied).toEqual(["1"]);
  expect(todos.noted).toEqual([expect.stringContaining("Files: src/login.ts Commits: abc Mend it")]);
  // With nothing in hand any more, further ends of turns give back the same board, so it isn't
  // written and nobody is told.
  const told = todos.pushed.length;
  await todos.turnEnded("rue", { interrupted: false });
  await todos.turnEnded("rue", { interrupted: true });
  expect(todos.pushed).toHaveLength(told);
});

test.each<[string, (todos: ReturnType<typeof testTodos>, toldAt: number) => Promise<unknown>]>([
  [
    "before the app knew of the task",
    async (todos, toldAt) => {
      // The time of the request goes along because the task is made only now, after the work.
      // Counted from its making, the task would miss that work.
      await todos.trackRequest("rue", ASKED, {}, toldAt);
      await todos.turnEnded("rue", { interrupted: false });
    },
  ],
  [
    "before its agent said that it is on it",
    async (todos, toldAt) => {
      await todos.trackRequest("rue", ASKED, {}, toldAt);
      // Claiming comes later than the work, too, and mustn't move the task's start past it.
      await todos.claimByAgent("rue", "1");
      await todos.turnEnded("rue", { interrupted: false });
    },
  ],
  [
    "before the app knew, when the turn was over by then",
    async (todos, toldAt) => {
      const made = await todos.trackRequest("rue", ASKED, {}, toldAt);
      todos.does("rue", "idle");
      // The turn's end has passed without this task, so closeLate closes it and has its work
      // recorded.
      await todos.closeLate("rue", made!.id, toldAt);
    },
  ],
])("work that was done %s belongs to it", async (_, go) => {
  const todos = testTodos();
  todos.office.work = { commits: [{ sha: "abc", subject: "Mend it" }], files: ["src/login.ts"] };
  todos.office.workedAt = Date.now() - 1_000;
  // The order is: told two seconds ago, worked one second ago, task made now.
  await go(todos, todos.office.workedAt - 1_000);
  await todos.finished.settled();
  expect(await taskOf(todos)).toMatchObject({
    status: "done",
    doneFiles: ["src/login.ts"],
    doneCommits: [{ sha: "abc" }],
  });
});

test("a request that came to need the person isn't finished by the end of the turn", async () => {
  const todos = testTodos();
  await todos.trackRequest("rue", ASKED);
  // A task that needs the person goes back to open where the turn's end would otherwise finish it.
  await todos.updateByAgent("rue", "1", { needsYou: true });
  await todos.turnEnded("rue", { interrupted: false });
  await todos.finished.settled();
  expect(await taskOf(todos)).toMatchObject({ status: "open", needsYou: true });
});

test("a task points to the turn's last reply, though that is read only after the turn's end", async () => {
  const todos = testTodos();
  await todos.trackRequest("rue", ASKED);
  todos.items.push({ kind: "assistant", id: "a1", at: 1, text: "I look." });
  todos.office.work = { commits: [], files: ["src/login.ts"] };
  todos.office.meanwhile = () => {
    todos.items.push({ kind: "assistant", id: "a2", at: 2, text: "It redirects now." });
    // Its time lies 99 ms ahead, after the end of this turn, so the link must pass over it and
    // point to a2.
    todos.items.push({ kind: "assistant", id: "a3", at: Date.now() + 99, text: "Of the next turn" });
  };
  await todos.turnEnded("rue", { interrupted: false });
  await todos.finished.settled();
  const task = await taskOf(todos);
  // The link stands in two places, on the task and in its last history entry, and both must name
  // the late reply.
  expect([task?.doneLink, task?.history.at(-1)?.link]).toEqual(
    Array(2).fill({ agentId: "rue", itemId: "a2", at: 2, excerpt: "It redirects now." }),
  );
});

test("an answered question leaves no task, but one that the person wrote in, or whose work is known, stays", async () => {
  const todos = testTodos();
  // The prompt is the same, but a known task is looked up by its title, so four titles make four
  // tasks.
  for (const title of ["answered", "named", "worked", "noted"]) await todos.trackRequest("rue", ASKED, { title });
  await todos.updateByPerson(FOLDER, "2", { title: "Mine" });
  await todos.updateByPerson(FOLDER, "4", { notes: "Ask Mary first" });
  // Task 3 is finished with an account of how, then reopened and claimed, so that it is in hand
  // again when the turn ends but something is known of its work.
  await todos.doneByAgent("rue", "3", "", { how: "By hand" });
  await todos.reopenByPerson(FOLDER, "3");
  await todos.claimByAgent("rue", "3");
  await todos.turnEnded("rue", { interrupted: false });
  await todos.finished.settled();
  // Task 1 is gone: nobody wrote in it and no work is known of it.
  expect(await todos.tasks()).toBe("2 done turn, 3 done turn, 4 done turn");
});

test("after a start it waits until the runs have been read: a long log takes its time", async () => {
  let known = () => {};
  const todos = testTodos(
    undefined,
    new Promise((resolve) => {
      // Keeps the resolver, so that the test decides when the runs count as read.
      known = resolve;
    }),
  );
  await todos.trackRequest("rue", ASKED);
  todos.office.hasSteps = true;
  // Both start while hasSteps still gives the outdated answer. If they didn't wait, cutOff would
  // take the task for one that waits for the person and leave it as "doing".
  const cut = Promise.all([todos.cutOff("rue"), todos.sweep(FOLDER)]);
  // Gives both the chance to run ahead, which would show if they didn't wait for ready.
  await nextTurn();
  todos.office.hasSteps = false;
  known();
  await cut;
  expect(await todos.tasks()).toBe("1 doing stale");
});

test("a request whose plan waits for the person stays in hand until its run has no steps left", async () => {
  const todos = testTodos();
  todos.office.hasSteps = true;
  const made = await todos.trackRequest("rue", ASKED);
  todos.does("rue", "idle");
  // While steps are left, none of these closes the task: turnEnded finds nothing ended, closeLate
  // returns early and the sweep doesn't count the turn as over.
  await todos.turnEnded("rue", { interrupted: false });
  await todos.closeLate("rue", made!.id, Date.now());
  await todos.sweep(FOLDER);
  // It sleeps meanwhile.
  todos.does("rue");
  // Without a turn a task would become stale here, but steps that are left keep it from that in
  // cutOff and in the sweep.
  await todos.cutOff("rue");
  await todos.sweep(FOLDER);
  expect(await todos.tasks()).toBe("1 doing");
  todos.does("rue", "idle");
  // With no steps left, the next end of a turn closes the task as usual.
  todos.office.hasSteps = false;
  todos.office.work = { commits: [], files: ["src/login.ts"] };
  await todos.turnEnded("rue", { interrupted: false });
  await todos.finished.settled();
  expect(await todos.tasks()).toBe("1 done turn");
});

test("work that was cut off is neither done nor closed later", async () => {
  const todos = testTodos();
  await todos.trackRequest("rue", ASKED);
  await todos.turnEnded("rue", { interrupted: true });
  expect(await todos.tasks()).toBe("1 doing stale");
  todos.does("rue", "idle");
  // A stale task is no longer in hand, so neither a later turn that ends well nor the sweep may
  // close it.
  await todos.turnEnded("rue", { interrupted: false });
  expect(await todos.sweep(FOLDER)).toBe(0);
  expect(await todos.tasks()).toBe("1 doing stale");

  // The same request again takes it up.
  await todos.trackRequest("rue", ASKED);
  // Stopped and told something new at once, before anybody saw the turn end.
  todos.items.push({ kind: "note", id: "n", at: Date.now(), text: "Interrupted", event: "interrupted" });
  // The end itself says that nothing was interrupted. The note, which came after the task was
  // taken, is what shows the cut.
  await todos.turnEnded("rue", { interrupted: false });
  expect(await todos.tasks()).toBe("1 doing stale");
});

test("an agent's subagents go on after its turn, and so does its task", async () => {
  const todos = testTodos();
  await todos.trackRequest("rue", ASKED);
  // The agent itself is idle, but two subagents still work. turnEnded then returns early, as their
  // end begins another turn, and the sweep passes the agent over.
  todos.does("rue", "idle", "a1", "a2");
  await todos.turnEnded("rue", { interrupted: false });
  expect(await todos.sweep(FOLDER)).toBe(0);
  expect(await todos.tasks()).toBe("1 doing");
});

test("a look at the board closes what was left open, and only then tells of it", async () => {
  const todos = testTodos(["rue", "fen", "kit", "gone"]);
  // Each agent gets its own task, numbered in this order.
  for (const { id } of todos.records) await todos.trackRequest(id, ASKED);
  todos.does("rue", "idle");
  todos.does("fen", "running");
  const told = todos.pushed.length;
  // Only rue's task is closed and counted. Fen is still at work, and the tasks of kit and gone,
  // who have no turn, become stale without being counted.
  expect(await todos.sweep(FOLDER)).toBe(1);
  expect(await todos.tasks()).toBe("1 done stopped, 2 doing, 3 doing stale, 4 doing stale");
  expect(await todos.sweep(FOLDER)).toBe(0);
  // Closing one task and marking two is a single change of the board, and the second look changes
  // nothing, so one push is added in all.
  expect(todos.pushed).toHaveLength(told + 1);
});

test("what the person gave an agent waits until it was told", async () => {
  const todos = testTodos();
  await todos.trackRequest("rue", ASKED);
  await todos.reopenByPerson(FOLDER, "1");
  // This assigns the task instead of claiming it. An assigned task counts as begun only once the
  // agent was told something at or after that time, and until then no end of a turn may touch it.
  await todos.askAgent(FOLDER, "1", "rue", "work", "");
  todos.does("rue", "idle");
  await todos.turnEnded("rue", { interrupted: false });
  await todos.cutOff("rue");
  expect(await todos.sweep(FOLDER)).toBe(0);
  expect(await todos.tasks()).toBe("1 doing");
  todos.told("rue");
  // Sets the idle turn anew, since the sweep closes only what was taken before the turn's since.
  todos.does("rue", "idle");
  expect(await todos.sweep(FOLDER)).toBe(1);
});

test("a request with unfinished parts keeps its work and goes back to open", async () => {
  const todos = testTodos();
  await todos.trackRequest("rue", ASKED);
  // Finishing the request would finish this part of the person's as well, so the request goes back
  // to open instead.
  await todos.addByPerson(FOLDER, { title: "Mine", parent: "1" });
  todos.office.work = { commits: [], files: ["a.ts"] };
  await todos.turnEnded("rue", { interrupted: false });
  await todos.finished.settled();
  expect(await todos.tasks()).toBe("1 open, 2 open");
  // Its id is still among the ended ones handed to recordWork, so the files are kept though the
  // task isn't done.
  expect(await taskOf(todos)).toMatchObject({ doneFiles: ["a.ts"] });
});

test("what a removed agent held is free for others", async () => {
  const todos = testTodos();
  for (const title of ["Door", "Window"]) await todos.addByPerson(FOLDER, { title });
  await todos.claimByAgent("rue", "1");
  await todos.claimByAgent("fen", "2");
  await todos.gone("rue", FOLDER);
  // Only what rue held is let go: it is open and marked stale, while fen's task stays as it was.
  expect(await todos.tasks()).toBe("1 open stale, 2 doing");
  await todos.claimByAgent("fen", "1");
  // Claiming takes the stale mark away, and fen may hold two tasks at once.
  expect(await todos.tasks()).toBe("1 doing, 2 doing");
});

test("the person takes a task from an agent that isn't at work", async () => {
  const todos = testTodos();
  await todos.addByPerson(FOLDER, { title: "Door" });
  await todos.claimByAgent("rue", "1");
  todos.does("rue", "thinking");
  // The refusal depends on the holder's activity, not on the claim alone: the same call goes
  // through once rue is idle.
  await expect(todos.askAgent(FOLDER, "1", "fen", "work", "")).rejects.toThrow("rue is already doing todo 1.");
  todos.does("rue", "idle");
  await todos.askAgent(FOLDER, "1", "fen", "work", "");
  expect((await taskOf(todos))?.claimedBy?.name).toBe("fen");
});
