/*
 * Drives a mailbox by hand and checks what gets typed to which agent, in which order, and what
 * senders hear. Delivery here is a promise that stays open until the test ends it with an outcome,
 * so program events can be put before, during or after a typing. Building a second mailbox over
 * the same kept letters plays a restart of the app. The clock is a plain number that moves only
 * when a test moves it.
 */
import { beforeEach, expect, test } from "vitest";
import type { KeptLetter, MailMessage } from "../../../shared/agents";
import { withoutSigns } from "../../../shared/pasted";
import { type Addressee, createMailbox, type Mailbox } from "./mailbox";
import { createPastes, type Pastes } from "./pastes";
import type { Delivery } from "./typing";

let agents: Addressee[];
/**
 * Filled when a typing begins, whatever comes of it: a text that has to be typed again stands here
 * twice.
 */
let typed: [id: string, text: string][];
let told: MailMessage[];
/** Whether the newest letter needn't be typed any more. */
let isOver: () => boolean;
let endings: ((how: Delivery) => void)[];
let time: number;
let mailbox: Mailbox;
let off: Set<string>;
/** What outlasts the app, by agent. */
let kept: Map<string, readonly KeptLetter[]>;

const agent = (id: string, repoPath = "/p", online = true): Addressee => ({
  id,
  name: id.toUpperCase(),
  online,
  repoPath,
});
const statuses = () => told.map(({ status }) => status);
/** Ends the oldest typing under way. */
const end = async (how: Delivery = "typed") => {
  // Throws when nothing is being typed, so each call also checks that a typing is under way.
  endings.shift()!(how);
  // Promise callbacks run before setImmediate does, so the mailbox has dealt with the outcome, and
  // perhaps begun the next typing, when the test goes on.
  await new Promise((settled) => setImmediate(settled));
};

beforeEach(() => {
  agents = ["ann", "bob", "cy"].map((id) => agent(id));
  typed = [];
  told = [];
  endings = [];
  time = 0;
  kept = new Map();
  off = new Set();
  pasted = undefined;
  mailbox = start();
});

/** What the person pasted since the app was started. */
let pasted: Pastes | undefined;
/**
 * A second call leaves the lists and the open typings of the earlier mailbox in place. After a
 * restart the oldest ending may therefore still belong to the mailbox before it.
 */
const start = () =>
  createMailbox({
    agents: () => agents,
    deliver: (id, text, over) => {
      typed.push([id, text]);
      isOver = over;
      return new Promise((ended) => endings.push(ended));
    },
    notify: (message) => told.push(message),
    calledOff: (run) => off.has(run),
    keptLetters: (id) => kept.get(id) ?? [],
    keepLetters: (id, owed) => void kept.set(id, owed),
    // Looks up the pastes at each call, so a test can exchange them between two mailboxes; without
    // any, only the signs are taken out.
    markTyped: (text) => pasted?.markTyped(text) ?? withoutSigns(text),
    now: () => time,
  });

test("mail waits for the input box, and then for the end of each turn", async () => {
  expect(mailbox.send("ann", " bob ", "one")).toBe("queued");
  expect(mailbox.send("ann", "BOB", "two", { expectsReply: false })).toBe("queued");
  expect(typed).toEqual([]);
  mailbox.started("bob");
  // The screen still rests while the first one is on its way.
  mailbox.looksIdle("bob");
  expect(typed).toHaveLength(1);
  // The letter being typed still counts as pending until its typing has ended, hence 2 here and 1
  // after it.
  expect(mailbox.pending("bob")).toBe(2);
  await end();
  expect(mailbox.pending("bob")).toBe(1);
  expect(typed).toHaveLength(1);
  // The sender's name is read when a letter is typed, not when it is sent: the first one says ANN,
  // the second, sent before the renaming, says Anna.
  agents[0]!.name = "Anna";
  mailbox.turnEnded("bob");
  expect(typed[0]![1]).toMatch(/^\[Quillmoor\] Message from ANN: one\n\nWhen you have an answer/);
  expect(typed[1]![1]).toBe(
    "[Quillmoor] Message from Anna: two\n\nThis is a reply to you. No reply is needed; carry on with your task.",
  );
  // The second typing was never ended, yet its letter is "delivered": that status is told when the
  // typing begins, and a failure is told afterwards.
  expect(statuses()).toEqual(["queued", "queued", "delivered", "delivered"]);
});

test("the person goes first, then the office, then mail; none can press a key", async () => {
  mailbox.send("ann", "bob", "mail");
  mailbox.fromOffice("bob", "a\x1b[201~\x03note");
  // ESC [201~ ends a bracketed paste in a terminal. Taking the inner one out joins the halves
  // around it to a new one, so the escape character that is left must go too: it becomes a space,
  // and "[201~two" remains as harmless words.
  mailbox.fromPerson("bob", "line one\n\x1b[20\x1b[201~1~two");
  for (let n = 0; n < 3; n++) {
    mailbox.turnEnded("bob");
    await end();
  }
  expect(typed.map(([, text]) => text.slice(0, 24))).toEqual([
    "line one\n [201~two",
    "[Quillmoor] a note",
    "[Quillmoor] Message from",
  ]);
});

test("what a menu kept out is the first to be typed when the agent is free", async () => {
  mailbox.started("bob");
  mailbox.fromOffice("bob", "one");
  mailbox.send("ann", "bob", "mail");
  mailbox.fromOffice("bob", "two");
  mailbox.turnEnded("bob");
  expect(typed).toHaveLength(1);
  // "busy" gives the text back to the front of the queue. It isn't tried again at once, but when
  // the screen rests, and then ahead of "two" and the mail.
  await end("busy");
  expect(typed).toHaveLength(1);
  mailbox.looksIdle("bob");
  expect(typed[1]).toEqual(typed[0]);
});

test("mail on its way is queued again for a new program and dropped with one that is gone", async () => {
  mailbox.started("bob");
  mailbox.send("ann", "bob", "one");
  mailbox.programRestarts("bob");
  mailbox.started("bob");
  // The new program is up, but the old typing hasn't settled. Typing the letter now could bring it
  // twice, so it waits for the outcome "restarted".
  expect(typed).toHaveLength(1);
  await end("restarted");
  expect(typed).toHaveLength(2);
  mailbox.send("ann", "bob", "two");
  agents[0]!.online = false;
  mailbox.programEnded("bob");
  await end("gone");
  // The letter that still waited is dropped ahead of the one being typed, whose fate is told last,
  // after its typing has ended.
  expect(told.map(({ text, status }) => `${text} ${status}`)).toEqual([
    "one queued",
    "one delivered",
    "one queued",
    "one delivered",
    "two queued",
    "two dropped",
    "one dropped",
  ]);
  // Who waits for the answers hears of it, once.
  const unread =
    "[Quillmoor] Your message to BOB was not read: its program ended before that. Do not wait for an answer.";
  expect(kept.get("ann")).toEqual([{ from: "office", text: unread }]);
  expect([mailbox.pending("bob"), mailbox.isStarting("bob")]).toEqual([0, true]);
});

test("what the office and the person have to say waits for the agent's next start", async () => {
  mailbox.started("bob");
  mailbox.fromOffice("bob", "Approved");
  mailbox.fromPerson("bob", "Go");
  mailbox.programEnded("bob");
  // "Approved" goes back to the queue, where the person's "Go" ranks above it. So "Go" is typed
  // first at the next start, and "Approved" a second time after that turn.
  await end("gone");
  mailbox.started("bob");
  await end("typed");
  mailbox.turnEnded("bob");
  expect(typed.map(([, text]) => text)).toEqual(["[Quillmoor] Approved", "Go", "[Quillmoor] Approved"]);
});

test("a name means the one in the sender's project, else the only one there is", () => {
  agents = [
    agent("ann"),
    agent("x1", "/p"),
    agent("x2", "/q"),
    agent("y1", "/q"),
    agent("y2", "/r"),
    agent("z", "/q", false),
  ];
  for (const each of agents) each.name = each.name.replace(/\d/, "");
  mailbox.send("ann", "x", "hi");
  expect(told[0]!.toId).toBe("x1");
  // Takes x1 out. Nobody in the sender's project has that name now, and x2 is the only one
  // elsewhere, so the name is clear again. There are two agents named y outside the project, which
  // is refused.
  agents.splice(1, 1);
  mailbox.send("ann", "x", "hi");
  expect(told[1]!.toId).toBe("x2");
  const refused = {
    y: "There is more than one agent named y in the office. Use list_agents and ask the user which one is meant.",
    nobody: "No agent named nobody. Use list_agents to see who is in the office.",
    ann: "You cannot send a message to yourself.",
    z: "Z is not running right now; ask the user to wake it, or try later.",
  };
  for (const [name, sentence] of Object.entries(refused))
    expect(() => mailbox.send("ann", name, "hi")).toThrow(sentence);
});

test("two agents can write to each other six times in ten minutes, whoever writes", () => {
  for (let n = 0; n < 6; n++) mailbox.send(...((n % 2 ? ["ann", "bob"] : ["bob", "ann"]) as [string, string]), "hi");
  // All six were sent at 0, and at exactly 600000 ms they still count. One millisecond more,
  // further down, frees the pair again.
  time = 600_000;
  expect(() => mailbox.send("bob", "ann", "hi")).toThrow(
    "Message limit reached between you and ANN (6 in 10 minutes). Stop and ask the user how to proceed.",
  );
  // The person's own request isn't one of theirs.
  expect(mailbox.send("bob", "ann", "Review this.", { byPerson: true })).toBe("queued");
  const done: Addressee = { ...agent("done"), taskEnd: { how: "answered", text: "", at: 0 } };
  agents.push(agent("dee", "/p", false), agent("far", "/q"), { ...agent("maker"), builder: true }, done);
  expect(() => mailbox.send("ann", "done", "hi")).toThrow("No agent named done.");
  // Agents of another project, the builder and the one whose task has ended get no row at all.
  // Those in the project who can't be reached get a row with the reason, and the broadcast goes on
  // to the others.
  const { id, rows } = mailbox.broadcast("ann", "all");
  expect(rows).toEqual([
    { id: "bob", name: "BOB", status: "limit", reason: "6 messages in 10 minutes with you" },
    { id: "cy", name: "CY", status: "queued" },
    { id: "dee", name: "DEE", status: "asleep", reason: "only the person can wake it" },
  ]);
  expect(told.slice(-3).map((message) => [message.broadcast, message.status])).toEqual([
    [id, "limit"],
    [id, "queued"],
    [id, "asleep"],
  ]);
  time++;
  mailbox.send("bob", "ann", "hi");
  expect(() => mailbox.broadcast("far", "hi")).toThrow("There is no other agent in this project to tell.");
});

test("what is on its way isn't said again, and not at all when it isn't true by then", async () => {
  let free = true;
  mailbox.started("bob");
  // The second "Push." equals the one being typed and adds nothing, or it would show up again
  // before "Next." below.
  for (let times = 0; times < 2; times++) mailbox.fromPerson("bob", "Push.", () => free);
  expect(isOver()).toBe(false);
  free = false;
  expect(isOver()).toBe(true);
  await end("over");
  mailbox.fromOffice("bob", "Next.");
  mailbox.looksIdle("bob");
  expect(typed.map(([, text]) => text)).toEqual(["Push.", "[Quillmoor] Next."]);
});

test("what isn't true any more when its turn comes is not said, and not kept", async () => {
  let free = true;
  mailbox.fromPerson("bob", "Push.", () => free);
  mailbox.fromPerson("bob", "Go on.");
  // A text that comes with a check is left out of what is kept; only the plain one would survive a
  // restart.
  expect(kept.get("bob")).toEqual([{ from: "person", text: "Go on." }]);
  free = false;
  mailbox.started("bob");
  expect(typed.map(([, text]) => text)).toEqual(["Go on."]);

  for (const run of ["door", "window"]) mailbox.fromOffice("cy", `Deploy the ${run}.`, run);
  mailbox = start();
  // The new mailbox knows the letters only from what was kept, so the run must be kept with each
  // of them. It is asked about when the letter's turn comes.
  off.add("door");
  mailbox.started("cy");
  expect(typed.at(-1)).toEqual(["cy", "[Quillmoor] Deploy the window."]);
});

test("what the person and the office have to say outlasts the app until it was typed", async () => {
  mailbox.fromOffice("bob", "Your plan was approved.");
  mailbox.fromPerson("bob", "Go on.");
  mailbox = start();
  mailbox.fromPerson("bob", "Go on.");
  mailbox.started("bob");
  await end();
  mailbox.turnEnded("bob");
  // It is on its way: nobody knows yet whether it arrives.
  mailbox = start();
  mailbox.started("bob");
  // The first ending belongs to the typing of the closed mailbox, the second to the repeated one
  // in the new mailbox.
  await end();
  await end();
  mailbox.turnEnded("bob");
  expect(typed.map(([, text]) => text)).toEqual(["Go on.", ...Array(2).fill("[Quillmoor] Your plan was approved.")]);
  expect(kept.get("bob")).toEqual([]);
});

test("mail that waits when the app ends is for the agent's next program; where none begins, its sender hears that", async () => {
  mailbox.started("bob");
  for (const text of ["one", "two"]) mailbox.send("ann", "bob", text);
  mailbox.send("ann", "cy", "three");
  // Once closed, the mailbox no longer takes a program's end as a reason to drop mail: "one" and
  // "two" stay kept, and "one" is typed again after the restart.
  mailbox.close();
  mailbox.programEnded("bob");
  await end("gone");
  mailbox = start();
  mailbox.programEnded("cy");
  mailbox.started("bob");
  await end();
  mailbox.turnEnded("bob");
  await end();
  const words = typed.map(([id, text]) => `${id} ${/: (.*)/.exec(text)![1]}`);
  expect(words).toEqual(["bob one", "bob one", "bob two"]);
  expect([kept.get("bob"), kept.get("cy")]).toEqual([[], []]);
  expect(kept.get("ann")).toMatchObject([{ text: expect.stringContaining("Your message to CY was not read") }]);
});

test("what the office says again after a start is heard once, though nobody knows any more what was pasted there", async () => {
  const log = ["Error: no such door", "  at open", "  at knock"].join("\n");
  // The first round knows the log as pasted, the second has fresh pastes that don't. The repeated
  // text must match the kept one all the same.
  for (const isPasted of [true, false]) {
    pasted = createPastes();
    if (isPasted) pasted.add(log);
    mailbox = start();
    mailbox.fromOffice("bob", `Sent back:\nplease mend this\n${log}`);
  }
  expect(kept.get("bob")).toHaveLength(1);
});

test("a turn that is over before its text is known to be typed was that text's", async () => {
  mailbox.started("bob");
  mailbox.fromOffice("bob", "Sent back.", "door");
  mailbox.fromOffice("bob", "Approved.");
  // The turn before this one may still tell something.
  mailbox.promptReported("bob", "Hello");
  expect(kept.get("bob")).toHaveLength(2);
  mailbox.promptReported("bob", "[Quillmoor]  Sent back.\n");
  expect(kept.get("bob")).toEqual([{ from: "office", text: "[Quillmoor] Approved." }]);
  mailbox.busy("bob");
  // The turn ends while the typing is still open, so nothing new may be typed yet. The mailbox has
  // to remember that end: "Approved." follows as soon as the typing settles, without another turn.
  mailbox.turnEnded("bob");
  expect(typed).toHaveLength(1);
  await end();
  expect(typed.at(-1)).toEqual(["bob", "[Quillmoor] Approved."]);
});

test("work that the person handed over waits for the agent's next start, also when the app has ended meanwhile", async () => {
  mailbox.send("ann", "bob", "Review this.", { byPerson: true });
  mailbox.send("ann", "bob", "hi");
  mailbox.programEnded("bob");
  // Only "hi" is dropped with the program; the letter sent on the person's behalf stays.
  expect(statuses()).toEqual(["queued", "queued", "dropped"]);
  mailbox = start();
  mailbox.started("bob");
  await end();
  expect(typed).toEqual([["bob", expect.stringContaining("Message from ANN: Review this.")]]);
  expect(kept.get("bob")).toEqual([]);

  mailbox.send("ann", "cy", "Review this.", { byPerson: true });
  mailbox.programEnded("cy");
  // Removing the agent ends the wait, as no next start can come: now even the person's letter is
  // dropped.
  mailbox.agentRemoved("cy");
  expect(statuses().at(-1)).toBe("dropped");
});
