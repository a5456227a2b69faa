/*
 * Checks which messages of a transcript reach a chat, in what order, and how the list changes
 * while the file grows, moves, is replaced or is read backwards. Tests write small JSON records as
 * lines, let a tail read them through poll() or start(), and compare short words with the list
 * that a model chat builds from what it is handed. The folder, the path and the tails to be
 * stopped are shared variables, made anew before each test. The fixture tests and the last one go
 * through wholeConversation instead, which gives back a reader that can be called again.
 */
import {
  appendFileSync,
  closeSync,
  mkdtempSync,
  openSync,
  renameSync,
  rmSync,
  statSync,
  writeFileSync,
  writeSync,
} from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { fileURLToPath } from "node:url";
import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import type { ChatItem } from "../../../../shared/chat";
import { type TailOptions, TranscriptTail } from "./tail";
import { wholeConversation } from "./whole";

let folder: string;
let file: string;
let tails: TranscriptTail[];
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "transcript-"));
  file = join(folder, "s.jsonl");
  tails = [];
});
afterEach(() => {
  // A started tail holds a timer and perhaps a file watcher. They must end before the folder goes,
  // or they would poll on into the next test.
  for (const tail of tails) tail.stop();
  rmSync(folder, { recursive: true, force: true });
});

/**
 * Records made here share one time, so the expected orders can't come from timestamps, only from
 * links and place in the file.
 */
const at = (n: number) => new Date(1_800_000_000_000 + n).toISOString();
/**
 * The text is the uuid unless given, so an expected list such as a, d names the records
 * themselves.
 */
const said = (uuid: string, parentUuid: string | null, text = uuid) => ({
  uuid,
  parentUuid,
  type: "user",
  timestamp: at(0),
  message: { role: "user", content: text },
});
/**
 * Records with the same reply id are parts of one reply, though each has its own uuid and parent.
 * That is how parallel calls are built.
 */
const replied = (uuid: string, parentUuid: string, reply: string, block: object) => ({
  uuid,
  parentUuid,
  type: "assistant",
  timestamp: at(0),
  message: { id: reply, role: "assistant", content: [block] },
});
const use = (id: string) => ({ type: "tool_use", id, name: "Bash", input: {} });
/**
 * One record can answer several calls. A result's content is the id of its call, so it shows up as
 * "1" or "2" in the lists.
 */
const answered = (uuid: string, parentUuid: string, ...ids: string[]) => ({
  uuid,
  parentUuid,
  type: "user",
  timestamp: at(0),
  message: { content: ids.map((id) => ({ type: "tool_result", tool_use_id: id, content: id })) },
});
/**
 * Without content the key is undefined, and JSON.stringify leaves it out of the line.
 */
const queued = (operation: string, content?: string) => ({
  type: "queue-operation",
  operation,
  content,
  timestamp: at(0),
});

/**
 * The newline after the last record matters too: a line without one counts as still being written.
 */
const textOf = (records: object[]) => records.map((record) => `${JSON.stringify(record)}\n`).join("");
const write = (...records: object[]) => writeFileSync(file, textOf(records));
const append = (...records: object[]) => appendFileSync(file, textOf(records));
/** A talk in which each message follows the one before. */
const talk = (from: number, to: number, name = "m", before: string | null = from ? `${name}${from - 1}` : null) =>
  Array.from({ length: to - from }, (_, i) => said(`${name}${from + i}`, i ? `${name}${from + i - 1}` : before));

/**
 * An item with empty or no text falls through to its kind, which is why a dequeue reads "queue" in
 * the expected lists.
 */
const words = (items: readonly ChatItem[]) =>
  items.map((item) => ("text" in item && item.text) || (item.kind === "tool" ? `use ${item.toolUseId}` : item.kind));

/** What a chat shows that takes in what the tail hands out. */
function watch(options: TailOptions = {}, path: string | (() => string) = file) {
  let list: ChatItem[] = [];
  const replaces: boolean[] = [];
  const tail = new TranscriptTail(
    path,
    (items, replace) => {
      replaces.push(replace);
      // Mirrors the contract of the tail's callback: with replace the old list is void, otherwise
      // the items go behind it.
      list = replace ? items : [...list, ...items];
    },
    options,
  );
  tails.push(tail);
  const earlier = async () => {
    // Names the first item the chat still has, so that the tail can tell what the chat dropped
    // from what was never read.
    const { items, replace } = await tail.earlier(list[0]?.id);
    list = replace ? items : [...items, ...list];
    return items.length;
  };
  return { tail, replaces, earlier, shown: () => words(list), drop: (count: number) => (list = list.slice(count)) };
}
/**
 * The first read pauses between windows, so the list is filled only once ready has settled.
 */
const opened = async (options?: TailOptions) => {
  const chat = watch(options);
  chat.tail.start();
  await chat.tail.ready;
  return chat;
};

describe("what is shown", () => {
  // The last record decides the branch: with b and c behind a, and then d whose parent is a, only
  // a and d are left.
  const cases: [what: string, records: object[], shown: string[]][] = [
    ["lines without links, all of them", [{ ...said("a", ""), parentUuid: undefined }, said("b", null)], ["a", "b"]],
    ["the branch that was gone back to", [said("a", null), said("b", "a"), said("c", "b"), said("d", "a")], ["a", "d"]],
    [
      "parallel calls beside the chain, with words between them",
      [
        said("a", null),
        replied("x", "a", "r1", use("1")),
        replied("y", "x", "r1", { type: "text", text: "between" }),
        replied("z", "y", "r1", use("2")),
        answered("2r", "z", "2"),
        answered("1r", "x", "1"),
        replied("e", "1r", "r2", { type: "text", text: "end" }),
      ],
      ["a", "use 1", "between", "use 2", "2", "1", "end"],
    ],
    [
      "no result that answers a call of another branch too",
      [said("a", null), replied("x", "a", "r1", use("1")), answered("both", "a", "1", "9"), answered("1r", "x", "1")],
      ["a", "use 1", "1"],
    ],
    [
      "changes of the queue, in file order",
      [said("a", null), queued("enqueue", "later"), said("b", "a"), queued("dequeue"), queued("dequeue")],
      ["a", "later", "b", "queue", "queue"],
    ],
    ["no side chain", [said("a", null), { ...said("b", "a"), isSidechain: true }], ["a"]],
  ];
  test.each(cases)("%s", (_, records, shown) => {
    write(...records);
    const chat = watch();
    // Without start() there is no timer or watcher. A file this small is read within the call, so
    // the list can be checked at once.
    chat.tail.poll();
    expect(chat.shown()).toEqual(shown);
  });

  test("what stands before a line that broke off", () => {
    write(said("a", null), said("b", "a"));
    // The broken line has no newline, so d lands on the same line and is lost with it. The next
    // record, e, then names a parent that can't be found, and a and b must still stand before it.
    appendFileSync(file, `{"uuid":"lost","parentUuid":"b","type":"us${textOf([said("d", "lost")])}`);
    append(said("e", "d"));
    const chat = watch();
    chat.tail.poll();
    expect(chat.shown()).toEqual(["a", "b", "e"]);
  });

  test("no two items carry one id", () => {
    // The two dequeue records are identical and none of the three has a uuid, so ids can't be
    // taken from the content alone.
    write(queued("dequeue"), queued("dequeue"), queued("enqueue", "x"));
    const ids: string[] = [];
    new TranscriptTail(file, (items) => ids.push(...items.map(({ id }) => id))).poll();
    expect(new Set(ids).size).toBe(3);
  });
});

describe("files of the real program", () => {
  const read = async (name: string) => {
    const path = fileURLToPath(new URL(`fixtures/${name}.jsonl`, import.meta.url));
    const items = await wholeConversation(path)();
    // Keeps the first line of each message and the label of a compaction note; the empty array
    // makes flatMap drop other items.
    return items.flatMap((item) => {
      if (item.kind === "user" || item.kind === "assistant") return item.text.split("\n")[0]!;
      return item.kind === "note" && item.event === "compact" ? item.text.split(" · ")[0]! : [];
    });
  };

  test("gone back, compacted, and on", async () => {
    expect((await read("talk")).slice(-8)).toEqual([
      "queued two",
      "Answer 23 from the stand-in model.",
      "say after rewind B1.",
      "after rewind B1.",
      "Conversation compacted",
      "Conversation summary",
      "say after compact B2.",
      "after compact B2.",
    ]);
  });

  test("a reply with words between parallel calls", async () => {
    expect((await read("parallel")).slice(0, 5)).toEqual(["say a1", "a1", "b1", "c1", "D1."]);
  });

  test("summarised from a message on, and up to another that stays", async () => {
    const shown = await read("summarized");
    // The answers to q3 and q4 must be absent, while those on both sides of the gap stay.
    expect(shown.filter((text) => text.startsWith("answer"))).toEqual(
      ["q1", "q2", "q5", "q6", "q7"].map((name) => `answer ${name}`),
    );
  });
});

describe("following", () => {
  test("hands on what is added, whole lines and characters only", async () => {
    write(said("a", null));
    const chat = await opened();
    const line = Buffer.from(textOf([said("é", "a")]));
    // In UTF-8 é takes two bytes, and the cut falls between them. The first poll sees half a
    // character in an unfinished line and must hand out nothing.
    const cut = line.indexOf("é") + 1;
    appendFileSync(file, line.subarray(0, cut));
    chat.tail.poll();
    appendFileSync(file, line.subarray(cut));
    chat.tail.poll();
    expect(chat.shown()).toEqual(["a", "é"]);
    // One replacing call from opening and one adding call for the finished line; a third would
    // mean that the half line was handed out.
    expect(chat.replaces).toEqual([true, false]);
  });

  test("finds a conversation that begins later, in a place told later, and follows where it moves", async () => {
    let place = join(folder, "nowhere.jsonl");
    const chat = watch({}, () => place);
    // The file is missing, so the first read fails quietly and ready still settles. The short
    // interval makes the timer look for the file every 20 ms.
    chat.tail.start(20);
    await chat.tail.ready;
    place = file;
    write(said("a", null));
    await vi.waitFor(() => expect(chat.shown()).toEqual(["a"]));
    append(said("b", "a"));
    await vi.waitFor(() => expect(chat.shown()).toEqual(["a", "b"]));
    place = join(folder, "moved.jsonl");
    renameSync(file, place);
    // Written to the new place directly, because append() would create the old file again.
    appendFileSync(place, textOf([said("c", "b")]));
    await vi.waitFor(() => expect(chat.shown()).toEqual(["a", "b", "c"]));
  });

  test("starts over when the file is another one, even a longer one", async () => {
    write(...talk(0, 5));
    const chat = await opened();
    const next = join(folder, "next");
    writeFileSync(next, textOf(talk(0, 30, "n")));
    // The path stays the same and the new file is longer, so neither path nor size gives the
    // change away.
    renameSync(next, file);
    chat.tail.poll();
    expect(chat.shown()).toHaveLength(30);
    writeFileSync(file, "");
    chat.tail.poll();
    expect(chat.shown()).toEqual([]);
  });
});

describe("a long conversation", () => {
  // A record takes about 130 bytes, so a window holds some seven and the budget about thirty. With
  // keep at 50, the tail cuts its list once it exceeds 75 items.
  const small: TailOptions = { chunk: 1_000, want: 20, budget: 4_000, keep: 50 };
  const all = (to: number, name = "m") => Array.from({ length: to }, (_, i) => `${name}${i}`);

  test("opens at its newest messages, and gives the older ones without a gap", async () => {
    write(...talk(0, 300));
    const chat = await opened(small);
    expect(chat.shown().at(-1)).toBe("m299");
    expect(chat.shown().length).toBeLessThan(40);
    // The expectation also guards the loop: a look that gave nothing while hasEarlier stayed true
    // would repeat for good.
    while (chat.tail.hasEarlier) expect(await chat.earlier()).toBeGreaterThan(0);
    expect(chat.shown()).toEqual(all(300));
  });

  test("goes on behind a line that is longer than all that one look reads", async () => {
    // The long line is five times the budget. A look that stopped on the budget alone would end
    // where it began, so readBack goes on until it has passed at least one line. In all 60 + 1 + 3
    // = 64 messages must show.
    write(...talk(0, 60), said("long", "m59", "x".repeat(20_000)), ...talk(0, 3, "n", "long"));
    const chat = await opened(small);
    while (chat.tail.hasEarlier) await chat.earlier();
    expect(chat.shown()).toHaveLength(64);
  });

  test("reaches the messages before a branch that was left, however long that is", async () => {
    // Both branches hang on m29 and the last record chooses the short one, so the 400 lines
    // between fill several budgets without showing anything.
    write(...talk(0, 30), ...talk(0, 400, "left", "m29"), said("back", "m29"));
    const chat = await opened(small);
    // Five looks must do: one look drops the lines of the left branch and reads on, instead of
    // returning empty after each budget.
    for (let looks = 0; chat.tail.hasEarlier && looks < 5; looks++) await chat.earlier();
    expect(chat.shown()).toEqual([...all(30), "back"]);
    // And back on the branch that was left, which wasn't held.
    append(said("again", "left399"));
    chat.tail.poll();
    // The poll finds too few items to show and starts a new read from the file's end, which
    // finishes later.
    await vi.waitFor(() => expect(chat.shown().slice(-2)).toEqual(["left399", "again"]));
    expect(chat.shown().length).toBeGreaterThan(15);
  });

  test("holds a part of what it followed, and finds the rest again", async () => {
    write(said("m0", null));
    const chat = await opened(small);
    // Added one by one, so that the list grows through polls and is cut on the way, while the chat
    // keeps all 400.
    for (let n = 1; n < 400; n++) {
      append(said(`m${n}`, `m${n - 1}`));
      chat.tail.poll();
    }
    expect(chat.shown()).toEqual(all(400));
    expect(chat.tail.hasEarlier).toBe(true);
    // The chat keeps less than the tail holds.
    chat.drop(370);
    // The loop asks for m0, not hasEarlier, which speaks only of lines the tail doesn't hold. The
    // first look takes up to 20 held items in front of m370 without reading; later ones go back to
    // the file.
    while (chat.shown()[0] !== "m0") expect(await chat.earlier()).toBeGreaterThan(0);
    expect(chat.shown()).toEqual(all(400));
  });

  test("answers nothing to a look that was overtaken", async () => {
    write(...talk(0, 300));
    const chat = await opened(small);
    const first = chat.tail.earlier();
    // The first look is paused between windows, so this one is turned away at once.
    expect(await chat.tail.earlier()).toEqual({ items: [], replace: false });
    chat.tail.stop();
    // Stopping raises the read number. The waiting look finds itself outdated, but its promise
    // must still settle.
    expect(await first).toEqual({ items: [], replace: false });
    chat.tail.start();
    chat.tail.stop();
    const before = chat.replaces.length;
    await chat.tail.ready;
    // The same holds for a first read: ready settles, yet nothing is handed out after stop().
    expect(chat.replaces).toHaveLength(before);
  });

  test("read whole, is read on from where it ended", async () => {
    write(...talk(0, 100));
    const read = wholeConversation(file);
    expect(await read()).toHaveLength(100);
    const { size } = statSync(file);
    // What was read is not looked at again: spoiling it changes nothing.
    const spoilt = Buffer.alloc(size, " ");
    // Size and final newline stay as they were, so the record added next starts on a line of its
    // own.
    spoilt[size - 1] = 0x0a;
    const handle = openSync(file, "r+");
    writeSync(handle, spoilt, 0, size, 0);
    closeSync(handle);
    append(said("new", "m99"));
    // The bytes of m99 are blanks by now, so it can only come from what the first call kept.
    expect(words(await read()).slice(-2)).toEqual(["m99", "new"]);
  });
});
