/*
 * Plays a conversation to `chatFollower` by hand and checks what it keeps, what a window gets and
 * what is pushed. In most tests `setup` hands out fake tails, collected in the order they were
 * asked for: `give` plays items coming in, `readDone` ends a first read, and `settle` must follow
 * so that the code waiting for that has run. One test puts a real `TranscriptTail` on a growing
 * file instead, to check that fetching older messages and new ones coming in don't disturb each
 * other.
 */
import { appendFileSync, mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test, vi } from "vitest";
import type { Push } from "../../bridge/table";
import type { AgentRecord } from "../../shared/agents";
import type { ChatItem } from "../../shared/chat";
import { TranscriptTail } from "../providers/claude/transcript/tail";
import type { OnItems, TranscriptFollower } from "../providers/provider";
import { chatFollower } from "./follower";

/**
 * The end isn't included: `items(0, 2)` is m0 and m1. Their time is 0, so a clone hired at 5
 * counts them as said before it.
 */
const items = (from: number, to: number): ChatItem[] =>
  Array.from({ length: to - from }, (_, i) => ({ kind: "user", id: `m${from + i}`, at: 0, text: `m${from + i}` }));
const ids = (list: readonly ChatItem[]) => list.map(({ id }) => id);

interface Tail extends TranscriptFollower {
  give: OnItems;
  running: boolean;
  readDone(): void;
}

/**
 * `byId` gives the same record for every id but "nobody", so a test changes the session by setting
 * `agent.sessionId`.
 */
function setup() {
  const agent = { id: "a", sessionId: "s1" } as AgentRecord;
  const tails: Tail[] = [];
  const pushes: string[] = [];
  const answers: { items: ChatItem[]; replace: boolean }[] = [];
  // Leaves out the agent's id and writes the number of items instead of the items: one new item in
  // s1 reads "chat-items s1 1".
  const push: Push = (channel, ...args) => {
    const [, session, added] = args as unknown as [string, string, ChatItem[]?];
    pushes.push([channel, session, ...(added ? [added.length] : [])].join(" "));
  };
  const chats = chatFollower({
    push,
    byId: (id) => (id === "nobody" ? undefined : agent),
    follow: (_, give) => {
      const tail: Tail = {
        give,
        running: false,
        // Does nothing until `start` puts the resolver of a new promise here.
        readDone: () => {},
        ready: Promise.resolve(),
        hasEarlier: false,
        bytes: 0,
        holdsBefore: () => false,
        // The new `ready` has to be there when `start` returns: the follower takes it right then,
        // and later compares it to see whether the same read is still meant.
        start() {
          this.running = true;
          Object.assign(this, { ready: new Promise<void>((done) => (this.readDone = done)) });
        },
        stop() {
          this.running = false;
        },
        // Takes its answer when it is called, not when it is awaited, so a test has to push the
        // answer first.
        earlier: async () => answers.shift() ?? { items: [], replace: false },
      };
      tails.push(tail);
      return tail;
    },
  });
  // An immediate runs after the promise callbacks that are already waiting, among them the one
  // that ends `loading`.
  const settle = () => new Promise((done) => setImmediate(done));
  return { agent, chats, tails, pushes, answers, settle };
}

test("reads when a window looks, and says once that the first read is over", async () => {
  const { agent, chats, tails, pushes, settle } = setup();
  expect(chats.visit("nobody")).toEqual({ sessionId: "", items: [], loading: false, more: false, bytes: 0 });
  chats.follow(agent, false);
  expect(tails[0]!.running).toBe(false);
  expect(chats.visit("a")).toMatchObject({ sessionId: "s1", items: [], loading: true });
  // Items of the first read are kept but not pushed: the one reset at its end stands for them.
  tails[0]!.give(items(0, 2), true);
  expect(pushes).toEqual([]);
  tails[0]!.readDone();
  await settle();
  expect(chats.visit("a")).toMatchObject({ items: items(0, 2), loading: false });
  tails[0]!.give(items(2, 3), false);
  expect(pushes).toEqual(["chat-reset s1", "chat-items s1 1"]);
});

// Of the 900 items given, the 800 newest stay, from m200 on. The 100 older ones then raise the cap
// to 900, so one more message pushes out only m100.
test("keeps the newest, and more once older ones were asked for", async () => {
  const { agent, chats, tails, answers, settle } = setup();
  chats.follow(agent);
  tails[0]!.readDone();
  await settle();
  tails[0]!.give(items(100, 1_000), true);
  expect(ids(chats.itemsOf("a"))).toEqual(ids(items(200, 1_000)));
  answers.push({ items: items(100, 200), replace: false });
  expect(ids((await chats.earlier("a")).items)).toEqual(ids(items(100, 200)));
  tails[0]!.give(items(1_000, 1_001), false);
  expect(ids(chats.itemsOf("a"))).toEqual(ids(items(101, 1_001)));
});

// The answer for s1 is under way when s2 takes its place. It would push a reset of its own if it
// still counted, so the single "chat-reset s2" shows that it was dropped, as were the old tail's
// items and the end of its read.
test("a new session replaces the old one, whose late answers count no more", async () => {
  const { agent, chats, tails, pushes, answers, settle } = setup();
  chats.follow(agent);
  answers.push({ items: items(0, 5), replace: true });
  const late = chats.earlier("a");
  agent.sessionId = "s2";
  chats.follow(agent);
  tails[0]!.readDone();
  tails[0]!.give(items(0, 1), true);
  expect(await late).toEqual({ items: [], more: false });
  await settle();
  expect(tails.map(({ running }) => running)).toEqual([false, true]);
  expect(chats.visit("a")).toMatchObject({ sessionId: "s2", items: [], loading: true });
  expect(pushes).toEqual(["chat-reset s2"]);
});

// `over` holds what would run a minute after the clear. With a new session it finds another chat
// in place and leaves the old tail stopped; without one it starts that tail again.
test.each([true, false])("after a clear the chat is empty, and back when no new session came (%s)", async (came) => {
  const { agent, chats, tails, settle } = setup();
  let over = () => {};
  chats.follow(agent);
  tails[0]!.readDone();
  await settle();
  tails[0]!.give(items(0, 3), true);
  chats.clearNow("a", (act, ms) => {
    expect(ms).toBe(60_000);
    over = act;
  });
  // The visit itself must not start the tail again while the clear is on.
  expect(chats.visit("a")).toMatchObject({ items: [], loading: false });
  expect(tails[0]!.running).toBe(false);
  if (came) {
    agent.sessionId = "s2";
    chats.follow(agent);
  }
  over();
  expect(tails.map(({ running }) => running)).toEqual(came ? [false, true] : [true]);
});

// The thirteenth picture, counted from the newest, keeps its place in the list and loses only its
// `src`.
test("only the twelve newest pictures stay", () => {
  const { agent, chats, tails } = setup();
  chats.follow(agent);
  const pictures = items(0, 13).map(({ id }): ChatItem => ({ kind: "image", id, at: 0, mediaType: "", src: "data:x" }));
  tails[0]!.give(pictures, true);
  const kept = chats.itemsOf("a").map((item) => item.kind === "image" && item.src !== "");
  expect(kept).toEqual([false, ...Array.from({ length: 12 }, () => true)]);
});

// Each round adds nine messages before older ones are asked for and three more while the answer is
// awaited, so both ends of the list change at once.
test("older messages that are fetched while the conversation grows leave no gap, and none comes twice", async () => {
  const folder = mkdtempSync(join(tmpdir(), "chat-"));
  const file = join(folder, "s.jsonl");
  let said = 0;
  const add = (count: number) => {
    for (let end = said + count; said < end; said++) {
      // Each record names the one before it as its parent, which makes the file one unbroken
      // conversation.
      const record = { uuid: `m${said}`, parentUuid: said ? `m${said - 1}` : null, type: "user" };
      appendFileSync(file, `${JSON.stringify({ ...record, message: { content: `m${said}` } })}\n`);
    }
  };
  add(200);
  const agent = { id: "a", sessionId: "s" } as AgentRecord;
  // Sizes far below what 200 messages take, so that the first read can't hold the whole file and
  // `earlier` has work to do.
  const small = { chunk: 1_000, want: 20, budget: 4_000, keep: 50 };
  const tails: TranscriptTail[] = [];
  const chats = chatFollower({
    push: () => {},
    byId: () => agent,
    max: 40,
    follow: (_, give) => (tails[0] = new TranscriptTail(file, give, small)),
  });
  const shown = () => ids(chats.itemsOf("a"));
  // As many ids as are shown, counted back from the last message: with 40 shown of 212 these are
  // m172 to m211. A gap or a repeated message would break the match.
  const newest = () => ids(items(said - shown().length, said));
  try {
    chats.follow(agent);
    await tails[0]!.ready;
    for (let round = 0; round < 12; round++) {
      add(9);
      tails[0]!.poll();
      const older = chats.earlier("a");
      add(3);
      await older;
      // The three late messages come when the tail next reads, which may be after `earlier` has
      // answered.
      await vi.waitFor(() => expect(shown().at(-1)).toBe(`m${said - 1}`));
      expect(shown()).toEqual(newest());
    }
    while (chats.visit("a").more) await chats.earlier("a");
    expect(shown()).toEqual(ids(items(0, said)));
  } finally {
    // Stops the tail before its file is deleted.
    chats.forget("a");
    rmSync(folder, { recursive: true });
  }
});

// Nothing was started, so visiting the clone has to start its source's tail, too. The clone's own
// read never ends here: the reset for s2 can only come from the end of the source's read.
test("a clone shows what it knows from its source until it has said something itself", async () => {
  const { agent, chats, tails, pushes, settle } = setup();
  const clone = { id: "b", sessionId: "s2", forkOf: "s1", cloneOf: "a", hiredAt: 5 } as AgentRecord;
  chats.follow(agent, false);
  chats.follow(clone, false);
  expect(chats.visit("b")).toMatchObject({ items: [], loading: true });
  tails[0]!.give([...items(0, 2), { ...items(2, 3)[0]!, at: 9 } as ChatItem], true);
  tails[0]!.readDone();
  await settle();
  expect(pushes).toContain("chat-reset s2");
  // What the source said later is its own.
  expect(chats.visit("b")).toMatchObject({ loading: false, items: items(0, 2) });
  // One item of its own is enough: the source's m0 and m1 are no longer shown, and the m0 seen now
  // is the clone's.
  tails[1]!.give(items(0, 1), true);
  expect(ids(chats.visit("b").items)).toEqual(["m0"]);
  // A clear also cuts the tie to the source; otherwise the empty chat would show the copied items
  // again.
  chats.clearNow("b", () => {});
  expect(chats.visit("b").items).toEqual([]);
});
