/*
 * Drives createTalk against a fake `qm` and checks what a conversation holds and shows. Before
 * each test a new talk for "ann" is opened on a conversation that says only "hello". Tests send
 * through the talk itself and play the other side by hand: onItems pushes saved records, onReset
 * makes it read again, onUnsaid reports a message as withdrawn. Many expectations go through
 * toRows, and so test the rows to be drawn and not just the state.
 */
import { beforeEach, describe, expect, test, vi } from "vitest";
import type { ChatItem, ChatSnapshot } from "../../shared/chat";
import { toRows } from "./rows";
import { createTalk, shownItems, type Talk } from "./talk";

/**
 * Without a time the item is from now, like something just saved. Small numbers such as 1 or 2
 * make it older than anything that a test sends.
 */
const user = (id: string, text: string, at = Date.now()): ChatItem => ({ kind: "user", id, at, text });
const snapshot = (items: ChatItem[], more: Partial<ChatSnapshot> = {}): ChatSnapshot => ({
  sessionId: "s",
  items,
  loading: false,
  more: false,
  bytes: 0,
  ...more,
});

/**
 * What the next chatGet answers with. The fake reads the variable when it is called, so a test
 * changes the stored conversation by assigning to it before a reset.
 */
let items: ChatItem[];
/**
 * Each call succeeds with a harmless answer unless a test replaces the next one through a "Once"
 * variant.
 */
const qm = {
  chatGet: vi.fn(async () => snapshot(items)),
  chatEarlier: vi.fn(async () => ({ items: [] as ChatItem[], more: false })),
  chatSend: vi.fn(async () => {}),
  chatInterrupt: vi.fn(async () => {}),
  chatUnqueue: vi.fn(async (): Promise<string[]> => []),
  rewindTo: vi.fn(async () => {}),
  closeBtw: vi.fn(async () => {}),
};
let talk: Talk;
const rows = () => toRows(shownItems(talk.state.getState()), talk.state.getState().sent, talk.state.getState());
/**
 * The texts of the user rows only, with " …" behind those that still wait; notes, thoughts and
 * replies are left out.
 */
const said = () => rows().flatMap((row) => (row.kind === "user" ? `${row.text}${row.pending ? " …" : ""}` : []));
/**
 * A timer fires after the promise callbacks that are already lined up, so answers from the fakes
 * have been worked in by then.
 */
const settle = () => new Promise((resolve) => setTimeout(resolve));

beforeEach(async () => {
  vi.clearAllMocks();
  items = [user("1", "hello", 1)];
  talk = createTalk("ann", qm);
  // Opening is what starts the reading; the wait after it lets every test begin with "hello" in
  // place.
  talk.open();
  await settle();
});

test("asks for nothing before it is shown", async () => {
  const hidden = createTalk("bob", qm);
  // The talk from beforeEach has already asked once, and that call would count here too.
  qm.chatGet.mockClear();
  hidden.onItems("s", [user("9", "x")]);
  hidden.onReset();
  expect(qm.chatGet).not.toHaveBeenCalled();
  expect(hidden.state.getState().items).toEqual([]);
});

test("loses nothing that is pushed while a snapshot is on its way", async () => {
  talk.onReset();
  // Comes between the request and its answer, and the answer doesn't contain it. Putting the
  // snapshot in place of everything held would lose "newer".
  talk.onItems("s", [user("2", "newer")]);
  await settle();
  expect(said()).toEqual(["hello", "newer"]);
});

test("an agent that talks while its conversation is read is shown all the same", async () => {
  let answer = () => {};
  const busy = createTalk("bob", qm);
  qm.chatGet.mockClear();
  // The answer is held back until the test calls `answer`, which does nothing before chatGet has
  // run and put the resolver in.
  qm.chatGet.mockImplementationOnce(
    () => new Promise((resolve) => (answer = () => resolve(snapshot([user("1", "hello", 1), user("2", "a", 2)])))),
  );
  busy.open();
  // "2" is both pushed and part of the snapshot and must appear once; "3" and "4" are known from
  // the push alone. One read has to be enough, however much comes in meanwhile.
  for (const id of ["2", "3", "4"]) busy.onItems("s", [user(id, id)]);
  answer();
  await settle();
  expect(busy.state.getState().items.map(({ id }) => id)).toEqual(["1", "2", "3", "4"]);
  expect(qm.chatGet).toHaveBeenCalledTimes(1);
});

test("a reset while the old conversation is on its way shows only the new one", async () => {
  const shown: number[] = [];
  // Records each state on the way and not just the last, so five old items that show up only for a
  // moment fail the test as well.
  talk.state.subscribe(({ items }) => shown.push(items.length));
  items = Array.from({ length: 5 }, (_, i) => user(`${i}`, "old"));
  talk.onReset();
  items = [];
  talk.onReset();
  await settle();
  expect([shown.at(-1), shown.includes(5)]).toEqual([0, false]);
});

test("keeps what was fetched from before besides the newest 800", async () => {
  items = Array.from({ length: 900 }, (_, i) => user(`${i}`, `${i}`, i));
  talk.onReset();
  await settle();
  // 900 items are held, so the limit is those 900 and not 800: the new one pushes out just the
  // oldest, "0", and "1" comes first.
  talk.onItems("s", [user("new", "new")]);
  const held = talk.state.getState().items;
  expect([held.length, held[0]!.id, held.at(-1)!.id]).toEqual([900, "1", "new"]);
});

test("what somebody reads stays, however much is said meanwhile", async () => {
  items = Array.from({ length: 800 }, (_, i) => user(`${i}`, `${i}`, i));
  talk.onReset();
  await settle();
  const first = () => talk.state.getState().items[0]!.id;
  // While this reader says yes, nothing is cut from the front, and 801 items are held. After
  // `leave` the next push makes 802, which is cut to 800: "0" and "1" go, and "2" comes first.
  const leave = talk.readBy(() => true);
  talk.onItems("s", [user("new", "new")]);
  expect(first()).toBe("0");
  leave();
  talk.onItems("s", [user("newer", "newer")]);
  expect(first()).toBe("2");
});

describe("a message", () => {
  // The note names only the command, without "now" and perhaps with a suggestion behind it, so the
  // waiting message has to be found by its first word.
  test.each(["/deplyo", "/deplyo. Did you mean /deploy?"])(
    "waits no longer once it was an unknown %s",
    async (name) => {
      await talk.send("/deplyo now", true);
      talk.onItems("s", [
        { kind: "note", id: "2", at: Date.now(), text: `Unknown command: ${name}`, event: "command" },
      ]);
      expect(said()).toEqual(["hello"]);
    },
  );

  test("shows at once, and once when it is saved", async () => {
    const sending = talk.send("go on", false);
    expect(said()).toEqual(["hello", "go on …"]);
    // The record arrives before the send is awaited and under an id the talk can't know, so the
    // two are matched by their text.
    talk.onItems("s", [user("2", "go on")]);
    expect(said()).toEqual(["hello", "go on"]);
    await sending;
  });

  // A Mac's file names have an accent behind its letter; a cut text may end in the middle of an emoji.
  test.each([
    ["Gru\u0308\u00dfe", "Gr\u00fc\u00dfe"],
    ["cut \ud83d", "cut \ufffd"],
    ["a\u009bb", "a b"],
  ])("%j shows once, as its program keeps it", async (sent, kept) => {
    // The saved text differs from the sent one: an accent joined to its letter, half an emoji
    // replaced, a control character turned into a space. Comparing the raw strings would leave the
    // waiting copy beside the saved one.
    await talk.send(sent, false);
    talk.onItems("s", [user("2", kept)]);
    expect(said()).toEqual(["hello", kept]);
  });

  test("shows once also after the clock was set back", async () => {
    await talk.send("one", false);
    // One hour back, in milliseconds: "two" now carries an earlier time than "one", and its record
    // must still settle it.
    const clock = vi.spyOn(Date, "now").mockReturnValue(Date.now() - 3_600_000);
    await talk.send("two", false);
    talk.onItems("s", [user("3", "two")]);
    expect(said().filter((text) => text.startsWith("two"))).toEqual(["two"]);
    // Clearing the mocks before each test doesn't undo a spy, so the clock has to be given back
    // here.
    clock.mockRestore();
  });

  test("answered at once leaves nobody thinking, also when its conversation is new here", async () => {
    await talk.send("hi", false);
    items = [user("2", "hi"), { kind: "assistant", id: "3", at: Date.now(), text: "Hello." }];
    // The message and its answer come together in one snapshot and not as pushes; eagerAt must
    // still fall to 0, within three seconds.
    talk.onReset();
    await expect.poll(() => talk.state.getState().eagerAt, { timeout: 3_000 }).toBe(0);
  });

  test("that is refused leaves with the refusal's sentence", async () => {
    // Only the last sentence may reach the person; the wrapping that names the remote method is
    // cut off. The caller still gets the rejection.
    qm.chatSend.mockRejectedValueOnce(new Error("Error invoking remote method 'chat:send': Error: Wake it first."));
    await expect(talk.send("go on", false)).rejects.toThrow();
    expect(said()).toEqual(["hello"]);
    expect(talk.state.getState()).toMatchObject({ error: "Wake it first.", eagerAt: 0 });
  });

  test("that arrived although the answer was lost does not come back", async () => {
    // The message is stored and the call fails all the same. send must then resolve, leave no
    // error and show the text once.
    qm.chatSend.mockImplementationOnce(async () => {
      items = [...items, user("2", "go on")];
      throw new Error("The line broke.");
    });
    await talk.send("go on", false);
    expect([said(), talk.state.getState().error]).toEqual([["hello", "go on"], ""]);
  });

  test("that was said before the conversation was cleared doesn't wait again in the new one", async () => {
    await talk.send("one", false);
    talk.onItems("s", [user("2", "one")]);
    // Its record never comes. The change to another session is what ends its waiting, while
    // "three", sent after the clearing, has to outlast it.
    await talk.send("two, whose record comes too late", true);
    await talk.send("/clear", true);
    await talk.send("three", true);
    qm.chatGet.mockResolvedValueOnce(snapshot([], { sessionId: "new" }));
    talk.onReset();
    await settle();
    expect(said()).toEqual(["three …"]);
  });

  test.each([
    ["never came to the program", () => {}, ["hello"]],
    ["was said", () => (items = []), []],
  ])("that clears a resting agent's conversation takes that away only if it %s", async (_what, main, left) => {
    // `main` stands for what the program does with /clear: nothing, or emptying the stored items.
    // The view is empty as soon as the message is sent, and "hello" returns only if it is still
    // stored afterwards.
    qm.chatSend.mockImplementationOnce(async () => void main());
    const sending = talk.send("/clear", false);
    expect(said()).toEqual([]);
    await sending;
    await settle();
    expect(said()).toEqual(left);
  });

  test("to the side shows beside the conversation", async () => {
    // The command is stripped and the rest becomes the question; null stands for an answer that
    // hasn't come.
    await talk.send("/btw which branch?", true);
    expect(said()).toEqual(["hello"]);
    expect(talk.state.getState().btw).toEqual({ question: "which branch?", answer: null });
  });
});

test("a stopped message leaves the conversation, and the same words sent again stay", async () => {
  await talk.send("go on", false);
  talk.onItems("s", [user("2", "go on")]);
  talk.onUnsaid("go on", "stop");
  expect(said()).toEqual(["hello"]);
  // Date.now counts whole milliseconds; the pause makes the second send later than the stop, so
  // the same words aren't taken for the stopped message.
  await new Promise((resolve) => setTimeout(resolve, 3));
  await talk.send("go on", false);
  expect(said()).toEqual(["hello", "go on …"]);
  talk.onItems("s", [user("3", "go on")]);
  expect(said()).toEqual(["hello", "go on"]);
});

test("messages that went out together leave the conversation together", async () => {
  await talk.send("one", true);
  await talk.send("two", false, true);
  // One record holds both texts, joined by a line break, and settles both waiting messages. Taking
  // it back by the joined text must not make either of them wait again.
  talk.onItems("s", [user("2", "one\ntwo")]);
  expect(said()).toEqual(["hello", "one\ntwo"]);
  talk.onUnsaid("one\ntwo", "stop");
  expect(said()).toEqual(["hello"]);
});

test("a turn that a waiting message began is no longer being stopped", async () => {
  const isStopping = () => talk.state.getState().stopping;
  talk.onItems("s", [user("2", "first")]);
  talk.stop();
  talk.onItems("s", [{ kind: "note", id: "3", at: Date.now(), text: "Interrupted", event: "interrupted" }]);
  // The note about the interruption alone doesn't end the stopping; the next message of the
  // person's does, since it begins a new turn. A thought, as below, doesn't.
  expect(isStopping()).toBe(true);
  talk.onItems("s", [user("4", "second")]);
  expect(isStopping()).toBe(false);
  await new Promise((resolve) => setTimeout(resolve, 2));
  talk.stop();
  talk.onItems("s", [{ kind: "thinking", id: "5", at: Date.now() }]);
  expect(isStopping()).toBe(true);
});

test("a stopped message takes neither its twin in the queue along nor what was said in the same words before", async () => {
  talk.onItems("s", [user("2", "go on", 2), user("3", "wait", 3)]);
  await talk.send("go on", false);
  await talk.send("go on", true);
  // Three messages read "go on": one saved long ago, one sent to a resting agent and one queued.
  // Only the second may go.
  talk.onUnsaid("go on", "stop");
  expect(said()).toEqual(["hello", "go on", "wait", "go on …"]);
});

test("a message that was sent since the stop still shows the agent at work when the stopped one comes back", async () => {
  await talk.send("one", false);
  talk.stop();
  await talk.send("two", false);
  talk.onUnsaid("one", "stop");
  // "two" was sent after the stop and is still owed an answer, so eagerAt returns to 0 only when
  // that one is withdrawn as well.
  expect(talk.state.getState().eagerAt).toBeGreaterThan(0);
  talk.onUnsaid("two", "stop");
  expect(talk.state.getState().eagerAt).toBe(0);
});

test("a message that is thought to wait shows the agent at work, too, until that says so or the message is taken back", async () => {
  const isEager = () => talk.state.getState().eagerAt > 0;
  // A shell command in the queue doesn't count as work for the agent, while the ordinary message
  // after it does.
  await talk.send("!ls", true);
  expect(isEager()).toBe(false);
  await talk.send("one", true);
  expect(isEager()).toBe(true);
  talk.heardWorking();
  talk.onItems("s", [user("2", "first")]);
  talk.stop();
  // The stopped one makes room for it.
  talk.onUnsaid("first", "stop");
  // The stopped turn is gone, but "one" is next in line, so the agent still counts as at work
  // until the queue is taken back.
  expect(isEager()).toBe(true);
  qm.chatUnqueue.mockResolvedValueOnce(["one"]);
  await talk.takeBack();
  expect(isEager()).toBe(false);
});

test("a message that was thought to wait leaves with the stop that followed it; one sent since stays", async () => {
  await talk.send("go on", true);
  talk.stop();
  await new Promise((resolve) => setTimeout(resolve, 3));
  await talk.send("go on", true);
  talk.onUnsaid("go on", "stop");
  expect(said()).toEqual(["hello", "go on …"]);
  // Nothing from before the stop is left, so a second report with the same words must not reach
  // for the message that was sent after it.
  talk.onUnsaid("go on", "stop");
  expect(said()).toEqual(["hello", "go on …"]);
});

test("taking the queue back waits for what is still being typed", async () => {
  const asked: string[] = [];
  // Notes "typed" only after a pause. Were the queue taken back without waiting for this send,
  // "taken" would come first in `asked`.
  qm.chatSend.mockImplementationOnce(async () => {
    await settle();
    asked.push("typed");
  });
  qm.chatUnqueue.mockImplementationOnce(async () => {
    asked.push("taken");
    return ["one"];
  });
  void talk.send("one", true);
  qm.chatSend.mockImplementationOnce(async () => {
    throw new Error("Answer it first.");
  });
  // The catch keeps the expected refusal from surfacing as an unhandled rejection. takeBack has to
  // get past it and still ask for the queue.
  const refused = talk.send("two", true).catch(() => {});
  await talk.takeBack();
  expect(asked).toEqual(["typed", "taken"]);
  await refused;
});

test("what a program left in its queue shows until it is said again, and can be taken back", async () => {
  const enqueued: ChatItem = { kind: "queue", id: "q", at: 2, op: "enqueue", text: "one" };
  // "one" is known here only from the stored queue entry, "two" also from this window's own send.
  // Each must show once and be marked undelivered.
  qm.chatGet.mockResolvedValueOnce(snapshot([...items, enqueued], { undelivered: ["one", "two"], queueSince: 3 }));
  await talk.send("two", true);
  talk.onReset();
  await settle();
  const left = rows().filter((row) => row.kind === "user" && row.pending === true);
  expect(left.map((row) => row.kind === "user" && [row.text, row.undelivered])).toEqual([
    ["one", true],
    ["two", true],
  ]);
  qm.chatUnqueue.mockResolvedValueOnce(["one", "two"]);
  await talk.takeBack();
  expect(said()).toEqual(["hello"]);
});

test("what was taken back in another window doesn't wait here any more", async () => {
  for (const text of ["one", "two", "one"]) await talk.send(text, true);
  // Nine milliseconds ahead, so that the entry counts as later than messages sent within the same
  // millisecond.
  const queue = (id: string, op: "popAll" | "dequeue", text: string) =>
    talk.onItems("s", [{ kind: "queue", id, op, text, at: Date.now() + 9 }]);
  queue("2", "dequeue", "");
  talk.onItems("s", [user("3", "one")]);
  // With one "one" already said, taking out "two" leaves the other "one" waiting. The next popAll
  // removes that and must not touch the saved message of the same words.
  queue("4", "popAll", "two");
  expect(said()).toEqual(["hello", "one", "one …"]);
  queue("5", "popAll", "one");
  expect(said()).toEqual(["hello", "one"]);
});

test("taking the queue back leaves out what the agent took up meanwhile", async () => {
  await talk.send("one", true);
  await talk.send("two", true);
  qm.chatUnqueue.mockImplementationOnce(async () => {
    // "one" is said while the queue is being taken back, and the answer lists only "two". What was
    // said stays in the conversation.
    talk.onItems("s", [user("2", "one")]);
    return ["two"];
  });
  await talk.takeBack();
  expect(said()).toEqual(["hello", "one"]);
});

test("what the program queued comes back, too, though its agent seemed at rest when it was sent", async () => {
  // Sent as if the agent were at rest, yet the program queues it. The queue's records decide, so
  // it can be taken back like "two".
  await talk.send("one", false);
  await talk.send("two", true);
  const queue = (id: string, op: "enqueue" | "popAll", text: string): ChatItem => ({
    ...{ kind: "queue", id, op, text },
    at: Date.now() + 9,
  });
  talk.onItems("s", [queue("2", "enqueue", "one"), queue("3", "enqueue", "two")]);
  qm.chatUnqueue.mockImplementationOnce(async () => {
    // The removals arrive twice, as pushed records and in the answer, and the second telling must
    // do no harm.
    talk.onItems("s", [queue("4", "popAll", "one"), queue("5", "popAll", "two")]);
    return ["one", "two"];
  });
  await talk.takeBack();
  expect(said()).toEqual(["hello"]);
});

test("of messages with the same words the one goes that was asked for, and only this window's box takes it", async () => {
  talk.onItems("s", [user("2", "go on", 2), user("3", "say why", 3), user("4", "go on", 4)]);
  await talk.rewind({ kind: "user", id: "2", text: "go on", at: 2 });
  expect(qm.rewindTo).toHaveBeenLastCalledWith("ann", "go on", "2");
  // This report carries only the text, which fits "2" and "4" alike. The id given to rewind
  // decides, and everything from "2" on goes.
  talk.onUnsaid("go on", "rewind");
  expect([talk.rewound(), said()]).toEqual([true, ["hello"]]);
  // The answer is used up by the first asking, so the text is put into the box only once.
  expect(talk.rewound()).toBe(false);
});

test("a message that a summary replaced doesn't wait again; one that is said again does", async () => {
  await talk.send("and then", true);
  await talk.send("cut off", true);
  talk.onItems("s", [user("2", "and then"), user("3", "cut off")]);
  await talk.send("next", true);
  // Both messages are missing from the snapshot, but only "cut off" is named as undelivered and
  // waits again. In the second round nobody names it, and it still waits.
  for (const undelivered of [["cut off"], []]) {
    qm.chatGet.mockResolvedValueOnce(snapshot([user("1", "hello", 1)], { undelivered }));
    talk.onReset();
    await settle();
    expect(said()).toEqual(["hello", "cut off …", "next …"]);
  }
});

test("a rewind takes out what followed, and nothing that comes later", async () => {
  talk.onItems("s", [user("2", "wrong way", 2), user("3", "more of it", 3)]);
  // Unlike a stop, a rewind also takes out what came after the message. The cut applies to what is
  // held now: "4", pushed later, stays.
  talk.onUnsaid("wrong way", "rewind");
  expect(said()).toEqual(["hello"]);
  talk.onItems("s", [user("4", "right way", 4)]);
  expect(said()).toEqual(["hello", "right way"]);
});
