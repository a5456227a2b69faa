/*
 * Builds small conversations from loose items and checks the rows that `toRows` makes of them:
 * calls, turns, events, sends that aren't saved yet and hand-offs. The helpers fill in an id and
 * the shared time `T`, so a case names just the fields it is about, and times are told as
 * milliseconds before or after `T`. `rows` is the short way through `toRows`; a case that depends
 * on when the agent's program started, or on what was left over, calls `toRows` itself. The
 * hand-offs go through `mergeItems` first, and the last test hands finished rows to `toMarkdown`.
 */
import { describe, expect, test } from "vitest";
import type { ChatItem } from "../../shared/chat";
import { formatDelivery } from "../../shared/mail";
import { toMarkdown } from "./asMarkdown";
import type { ChatRow, PendingSend } from "./row";
import { mergeItems, toRows } from "./rows";

const T = 1_000_000;
/**
 * Counts on through all tests, so an id depends on what was built before it and no case can expect
 * a certain one.
 */
let ids = 0;
type Loose = { kind: string; at?: number } & Record<string, unknown>;
/**
 * The case's fields are spread last, so its own `at` replaces `T`. The cast switches off type
 * checking: a misspelt kind or field compiles and only shows in the rows.
 */
const item = (one: Loose): ChatItem => ({ id: `i${ids++}`, at: T, ...one }) as unknown as ChatItem;
const rows = (items: Loose[], sent: PendingSend[] = []) => toRows(items.map(item), sent);
const kinds = (all: ChatRow[]) => all.map((row) => row.kind);
const you = (text: string, at = T): Loose => ({ kind: "user", text, at });
const says = (text: string, at = T): Loose => ({ kind: "assistant", text, at });
/**
 * The id defaults to the tool's name, so `result("Bash")` answers `call("Bash")`. Two calls of one
 * tool in a case need ids of their own.
 */
const call = (name: string, input = {}, id = name): Loose => ({ kind: "tool", toolUseId: id, name, input });
const result = (id: string, text = "", more = {}): Loose => ({
  kind: "tool-result",
  toolUseId: id,
  text,
  isError: false,
  ...more,
});
const note = (text: string, event: string, more = {}): Loose => ({ kind: "note", text, event, ...more });
/**
 * The id is made of text and time, so two sends of the same words need different times to have
 * different ids.
 */
const send = (text: string, at = T, queued = false): PendingSend => ({ id: `${text}-${at}`, text, at, queued });

describe("calls", () => {
  test("a result stands under its call, wherever it comes, with its time and pictures", () => {
    const [row] = rows([
      call("Bash", { command: "ls" }),
      says("on it"),
      result("Bash", "a\nb", { at: T + 1600, images: ["", "data:x"] }),
    ]);
    // 1600 ms come out as 2 seconds, so the time isn't simply cut off. The empty picture entry
    // must stay: it stands for one too large to show.
    expect(row).toMatchObject({ run: { sec: 2, result: { text: "a\nb", isError: false }, images: ["", "data:x"] } });
  });

  test("a call that the person is asked about hasn't begun, also when the prompt doesn't name it", () => {
    // Read has its result, while Bash and Edit are open. These are the calls that the expectations
    // below are about.
    const items = [call("Read"), result("Read"), call("Bash"), call("Edit")].map(item);
    // `asked` holds the ids of calls, which equal the tool names here. `asks` says that the person
    // is being asked, without telling about which call.
    const waiting = (asked: string[], asks: boolean) =>
      toRows(items, [], undefined, new Set(asked), asks).map((row) => row.kind === "tool" && row.run.asks);
    const none = undefined;
    // Only Bash is named, yet Edit after it is marked too: an open call behind the one asked about
    // hasn't begun either.
    expect(waiting(["Bash"], false)).toEqual([none, true, true]);
    expect(waiting(["Bash"], true)).toEqual([none, true, true]);
    // With no call named, the last open one is taken for it, so Bash stays unmarked.
    expect(waiting([], true)).toEqual([none, none, true]);
    expect(waiting([], false)).toEqual([none, none, none]);
  });

  test("a call that its program's end cut off runs no more, and took no time that anybody knows", () => {
    const run = (items: Loose[], runsSince: number) => {
      const [row] = toRows(items.map(item), [], { idleAt: 0, undelivered: [], runsSince });
      return row?.kind === "tool" ? row.run : undefined;
    };
    expect(run([call("Bash")], T - 1)?.lost).toBeUndefined();
    // The program now running started 1 ms after the call, so the call belongs to an earlier one
    // and is lost. With `T - 1` the same program is still at it.
    expect(run([call("Bash")], T + 1)?.lost).toBe(true);
    // This result is stamped 9,000 seconds after the call. That tells when the cut was noted down,
    // not how long the command ran, so there must be no `sec`.
    const back = result("Bash", "", { at: T + 9e6, isError: true, cutOff: "ended" });
    expect(run([call("Bash"), back], T + 1)).not.toHaveProperty("sec");
  });

  // Neither the result nor the waiting call between the two starts may break the row. The second
  // start has no description or type, so its task serves, put on one line, and the type falls back
  // to "agent".
  test("subagents that are started one after another share a row; waiting for them makes none", () => {
    const all = rows([
      call("Agent", { description: "Look", subagent_type: "explorer" }, "1"),
      result("1"),
      call("mcp__quillmoor__await_subagents", {}, "2"),
      call("mcp__quillmoor__spawn_subagent", { task: "Fix  the\nbug" }, "3"),
    ]);
    expect(all).toMatchObject([
      {
        kind: "delegation",
        calls: [{ subagentType: "explorer" }, { description: "Fix the bug", subagentType: "agent" }],
      },
    ]);
  });
});

describe("turns", () => {
  test.each<[string, Loose[], boolean]>([
    ["an unanswered message", [says("hi"), you("go")], true],
    ["a call under way", [you("go"), says("on it"), call("Bash")], true],
    ["an answer", [you("go"), says("done")], false],
    ["a stopped turn", [you("go"), note("Interrupted", "interrupted")], false],
  ])("%s that an earlier program left", (_, items, isCut) => {
    // The row that tells of a cut-off turn is known by the end of its id.
    const tells = (runsSince: number) =>
      toRows(items.map(item), [], { idleAt: 0, undelivered: [], runsSince }).some(({ id }) => id.endsWith("-cut"));
    // Items at `T` are from an earlier program when the present one started at `T + 1`, but not
    // when it started at `T` itself: equal times count as the same program.
    expect([tells(T + 1), tells(T)]).toEqual([isCut, false]);
  });

  // The limit is compared in milliseconds before rounding: 8000 gives nothing, while 8001 passes
  // and reads as 8.
  test.each([
    ["8 seconds are not worth a word", 8000, undefined],
    ["more are", 8001, 8],
  ])("%s", (_, ms, took) => {
    const [, reply] = rows([you("go"), says("done", T + ms)]);
    expect(reply?.kind === "assistant" && reply.took).toBe(took);
  });

  test("a command long after a reply adds nothing to its time, and what answers it has its own", () => {
    const all = rows([
      you("go"),
      says("done", T + 1000),
      { kind: "command", name: "/review", args: "", at: T + 900_000 },
      says("reviewed", T + 910_000),
      { kind: "note", text: "Unknown command: /x", at: T + 1_900_000 },
    ]);
    // The first reply took 1 second, too short to tell. The second counts from the command,
    // 910,000 - 900,000 ms, so 10. The late note lengthens neither.
    expect(all.flatMap((row) => (row.kind === "assistant" ? [row.took] : []))).toEqual([undefined, 10]);
  });

  test.each<[string, Loose]>([
    ["its schedule", note("", "monitor", { ended: true })],
    ["a subagent's report", { kind: "subagent-report", agentId: "a", body: "All built." }],
  ])("an agent that %s woke hasn't worked since the last message", (_, news) => {
    const all = rows([
      you("look every hour"),
      { ...note("The build is slow", "monitor"), at: T + 1000 },
      says("I will", T + 9000),
      { ...news, at: T + 3_600_000 },
      says("all is well", T + 3_620_000),
    ]);
    // The first reply counts from the message: from the monitor's note at `T + 1000` it would be
    // 8000 ms and show nothing. The second counts from the news, 20 seconds, not the 3,620 since
    // the message.
    expect(all.flatMap((row) => (row.kind === "assistant" ? [row.took] : []))).toEqual([9, 20]);
  });

  test("thoughts with only results between them are one, and a night's pause is no thought", () => {
    const all = rows([
      you("go"),
      { kind: "thinking", at: T + 3000 },
      result("x", "", { at: T + 4000 }),
      { kind: "thinking", at: T + 6000 },
      says("ok", T + 6000),
      { kind: "thinking", at: T + 2_000_000 },
    ]);
    // The 5 seconds are 3 from the message to the first thought and 2 from the result to the
    // second; the second between them is left out. The last thought comes 1,994 seconds after the
    // reply, too long to be told as thinking.
    expect(all.filter((row) => row.kind === "thinking")).toEqual([
      expect.objectContaining({ took: 5 }),
      expect.not.objectContaining({ took: expect.anything() }),
    ]);
  });
});

describe("events", () => {
  const hook = (findings: unknown[] = []) => ({ hook: { event: "Stop", title: "Found", findings } });

  test("a compaction and its summary are one row, below the command that asked for it", () => {
    // The note and its summary may be saved in either order, and the chip must carry the summary's
    // detail both times.
    for (const order of [0, 1]) {
      const both = [
        note("Conversation compacted · 9k", "compact"),
        note("Conversation summary", "compact", { detail: "all" }),
      ];
      const all = rows([...(order ? both.reverse() : both), { kind: "command", name: "/compact", args: "" }]);
      expect(all).toMatchObject([{ kind: "command" }, { kind: "events", chips: [{ detail: "all" }] }]);
    }
  });

  // The columns are the hook's findings, what stands between it and the reply, and the kinds of
  // rows expected. Where "events" is missing, the chip has moved onto the reply. Findings carry it
  // past the agent's work, but not past a message of the person's.
  test.each([
    ["goes onto the reply it came before", [], [], ["assistant"]],
    ["stays a chip when the agent worked first", [], [call("Bash")], ["events", "tool", "assistant"]],
    ["with findings goes onto the reply all the same", [{ ref: "a" }], [call("Bash")], ["tool", "assistant"]],
    ["stays when the person spoke first", [{ ref: "a" }], [you("wait")], ["events", "user", "assistant"]],
  ])("what a hook said %s", (_, findings, between, expected) => {
    expect(kinds(rows([note("lint", "hook", hook(findings)), ...between, says("ok")]))).toEqual(expected);
  });

  test("what a watched command prints joins its call, or without one the first chip", () => {
    const fires = (key: string, detail: string) => note("build", "monitor", { key, detail });
    // The task's name, ab1, appears only in the text of the call's result, so that text is what
    // ties the lines to the call. No call names zz9: its first line makes a chip, and its second
    // joins that one although a reply stands between.
    const all = rows([
      call("Monitor", { command: "make" }),
      result("Monitor", "Started task ab1, expires in 5m"),
      fires("ab1", "one"),
      fires("zz9", "two"),
      says("hm"),
      fires("zz9", "three"),
      note("", "monitor", { key: "ab1", ended: true, at: T + 9 }),
    ]);
    expect(all).toMatchObject([
      { kind: "tool", run: { firings: [{ text: "one" }], ended: T + 9 } },
      { kind: "events", chips: [{ lines: [{ text: "two" }, { text: "three" }] }] },
      { kind: "assistant" },
    ]);
  });

  describe("what became of a wake-up", () => {
    const done = (name: string, input: object, id: string, text = "ok", more = {}) => [
      call(name, input, id),
      result(id, text, more),
    ];
    // The result names no id for a delay, so only its prompt can tell which one came. The
    // timetable's result below does name one.
    const delay = (id: string, prompt = id) =>
      done("Schedule", { inSeconds: 60, prompt }, id, "Next wakeup scheduled for 17:54:00 (in 112s).");
    const daily = done(
      "Schedule",
      { cron: "0 9 * * *", repeat: true },
      "d",
      "Scheduled recurring job 5923e667 (Daily).",
    );
    const comes = (key: string, detail: string) => note("", "monitor", { key, detail, ended: true, at: T + 5 });
    // Gives one word for each wake-up, in the order of the calls. Of several fates the first in
    // the list wins, and with `runsSince` 0 nothing is lost, as all items are later.
    const fates = (items: Loose[], runsSince = 0) =>
      toRows(items.map(item), [], { idleAt: 0, undelivered: [], runsSince }).flatMap((row) =>
        row.kind === "tool" && row.run.name !== "Unschedule"
          ? ((["cancelled", "lost", "ended"] as const).find((fate) => row.run[fate]) ?? "waits")
          : [],
      );

    // Taking back without an id ends the delays set so far, but neither a timetable nor a later
    // delay. A new delay also replaces one that still waits, though not one that has come.
    test.each<[string, Loose[], string[]]>([
      [
        "all delays",
        [...delay("1"), ...daily, ...done("Unschedule", {}, "u"), ...delay("2")],
        ["cancelled", "waits", "waits"],
      ],
      [
        "one by its id",
        [...delay("1"), ...daily, ...done("Unschedule", { id: "5923e667" }, "u")],
        ["waits", "cancelled"],
      ],
      ["none when refused", [...delay("1"), ...done("Unschedule", {}, "u", "No", { isError: true })], ["waits"]],
      ["the one before it", [...delay("1"), ...delay("2")], ["cancelled", "waits"]],
      ["none that has come", [...delay("1"), comes("x1", "1"), ...delay("2")], ["ended", "waits"]],
    ])("taken back: %s", (_, items, expected) => expect(fates(items)).toEqual(expected));

    test("it comes by its words, a repeated one by the program's, a timetable by its id", () => {
      expect(fates([...delay("1", "<<loop>>"), comes("x1", "/loop")])).toEqual(["ended"]);
      // The words "1" are also the delay's prompt, but the key is the timetable's id, and the id
      // decides.
      expect(fates([...delay("1"), ...daily, comes("5923e667", "1")])).toEqual(["waits", "ended"]);
      expect(fates([...delay("1"), comes("x1", "other")])).toEqual(["waits"]);
    });

    test("it goes with its program", () => expect(fates(delay("1"), T + 1)).toEqual(["lost"]));
  });

  test("a watch ends when its task is stopped, and its own last word is no line", () => {
    const watch = [call("Monitor"), result("Monitor", "Monitor started (task ab1, expires in 5m)")];
    const word = note("build", "monitor", {
      key: "ab1",
      detail: "[Monitor expired after 5m with no events delivered.]",
    });
    // The end is the time of the stop's result, `T + 4000`. The monitor's own word at `T` neither
    // sets it nor counts as something printed.
    const stop = [call("TaskStop", { task_id: "ab1" }), result("TaskStop", "{}", { at: T + 4000 })];
    const [row] = rows([...watch, word, ...stop]);
    expect(row).toMatchObject({ run: { ended: T + 4000 } });
    expect(row).not.toHaveProperty("run.firings");
  });
});

describe("what was sent and isn't saved yet", () => {
  const pending = (items: Loose[], sent: PendingSend[]) =>
    rows(items, sent).flatMap((row) => (row.kind === "user" && row.pending ? row.text : []));

  // A saved message may be stamped up to 2000 ms before its send, so one at `T - 1500` counts and
  // one at `T - 3000` is an older message. Words are compared on one line and without file
  // mentions; a send of nothing but files is matched by its whole text or by a saved picture.
  test.each<[string, Loose[], PendingSend[], string[]]>([
    ["shows", [], [send("hi")], ["hi"]],
    ["goes once it is saved, also by a clock that is behind", [you("hi  there", T - 1500)], [send("hi\nthere")], []],
    ["shows when the same words are older", [you("hi", T - 3000)], [send("hi")], ["hi"]],
    ["is matched without its files", [you("fix it")], [send('@"/a b.txt"\nfix it')], []],
    ["of only a picture is matched with the picture", [{ kind: "image", src: "" }], [send('@"/a.png"')], []],
    ["of only a file is matched with its mention", [you('@"/a.txt"')], [send('@"/a.txt"')], []],
    [
      "as a command is matched with the command",
      [{ kind: "command", name: "/review", args: "all" }],
      [send("/review all")],
      [],
    ],
    ["for the shell is matched with its line", [{ kind: "shell", command: "ls" }], [send("! ls")], []],
    [
      "twice: one saved message stands for one of them",
      [you("go on")],
      [send("go on"), send("go on", T + 5)],
      ["go on"],
    ],
    [
      "twice and joined by the program: both are there",
      [you("go on\ngo on")],
      [send("go on"), send("go on", T + 5)],
      [],
    ],
    ["is not taken for a part of another word", [you("look")], [send("ok")], ["ok"]],
    [
      "is not taken for words of the message before it",
      [you("is it ok")],
      [send("is it ok"), send("ok", T + 5)],
      ["ok"],
    ],
    ["is not taken for a part of the next one", [you("is it ok")], [send("ok"), send("is it ok", T + 5)], ["ok"]],
    ["is not found in another agent's mail", [you(formatDelivery("Ann", "all ok now", false))], [send("ok")], ["ok"]],
  ])("a message %s", (_, items, sent, left) => {
    // Whole messages are matched before parts. "is it ok" uses up the saved message, so "ok" finds
    // nothing left in it and still shows. "go on go on" equals neither send, so each takes one "go
    // on" out of it. Mail from another agent is skipped before any words are compared.
    expect(pending(items, sent)).toEqual(left);
  });

  test("the program's queue shows what no window knows of, and only the last can be taken back", () => {
    const queue = (op: string, text = ""): Loose => ({ kind: "queue", op, text });
    const queued = (all: readonly ChatRow[]) =>
      all.flatMap((row) => (row.kind === "user" && row.queued ? row.text : []));
    const all = rows(
      [...["old", "mine", "ls", "from another window"].map((text) => queue("enqueue", text)), queue("dequeue")],
      [send("mine", T, true), send("! ls", T, true)],
    );
    // The dequeue took "old". The queue tells "ls" without its mark, and it must still find the
    // page's own "! ls" instead of adding a second row.
    expect(queued(all)).toEqual(["mine", "! ls", "from another window"]);
    expect(all.map((row) => row.kind === "user" && row.takeback)).toEqual([undefined, undefined, true]);
    const left = toRows([], [send("! ls", T, true)], { idleAt: 0, undelivered: ["!ls"], runsSince: 0 });
    expect(queued(left)).toEqual(["! ls"]);
    // The next program gets what was left over one by one.
    const sentAs = (...texts: string[]) => texts.map((text, n) => send(text, T + n, true));
    const sent = sentAs("b", "c", "new");
    const some = toRows([item(queue("enqueue", "b"))], sent, { idleAt: 0, undelivered: ["c", "d"], runsSince: 0 });
    // "b" is in the new program's queue already, so it was said before what is still left over.
    // "d" is known only from the leftovers and stands behind "c", ahead of the newer send.
    expect(queued(some)).toEqual(["b", "c", "d", "new"]);
    // The first of them is already its prompt, but not yet saved.
    for (const undelivered of [["b", "c"], ["c"]]) {
      // A text is either still left over or already in the queue, so "b" moves from one to the
      // other. "a" is in neither, and must keep its place at the front both times.
      const waits = undelivered.includes("b") ? [] : [item(queue("enqueue", "b"))];
      const said = toRows(waits, sentAs("a", "b", "c", "new"), { idleAt: 0, undelivered, runsSince: 0 });
      expect(queued(said)).toEqual(["a", "b", "c", "new"]);
    }
  });
});

test("a hand-off stands where it was sent, and tells what became of it", () => {
  // The times don't rise: the reply at 0 follows a message at 10. The last item no later than the
  // hand-off's 5 is that reply, so the hand-off belongs right behind it and not before the
  // message.
  const items = [you("go", 10), says("no time", 0), says("later", 30)].map(item);
  const handoff = (status: "queued" | "delivered") => ({
    kind: "handoff-out" as const,
    id: "handoff:1",
    at: 5,
    to: "bob",
    status,
    text: "Hand-off (review) from ann: branch qm/ann, based on main.\nRead it with: git diff main...qm/ann",
  });
  for (const status of ["queued", "delivered"] as const) {
    const all = toRows(mergeItems(items, [handoff(status)]), []);
    // The empty object fits any row, so the first place only checks that there is one.
    expect(all).toMatchObject([{}, { text: "no time" }, { kind: "handoff-out", status }, { text: "later" }]);
  }
});

test("a conversation as Markdown", () => {
  const all = rows([
    you("go"),
    { kind: "thinking" },
    call("Read", { file_path: "a.ts" }),
    { kind: "shell", command: "ls" },
    { kind: "shell-out", stdout: "a", stderr: "b" },
    note("Interrupted", "interrupted"),
    says("**done**"),
  ]);
  // The thought leaves no trace, the shell's output and errors share the block of their command,
  // and the reply's own Markdown is kept as it is.
  expect(toMarkdown(all, "ann")).toBe(
    "**You:** go\n\nRead `a.ts`\n\n```sh\n$ ls\na\nb\n```\n\n_Interrupted_\n\n**ann:** **done**",
  );
});
