/*
 * Checks what can be read back from the queue lines of a conversation's file: what still waited at
 * the end, what was taken back, and what was said since some point. Tests write JSON lines with
 * made-up times into one temporary folder, call a reader from `./queue` and compare the texts in
 * order. The table spells each history in short signs and reads it twice, by time and by place in
 * the file. In the expected texts an empty one is a message without its words, and a leading "!"
 * marks a shell command.
 */
import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, expect, test } from "vitest";
import { leftInQueue, messagesSince, takenOutOfQueue } from "./queue";

const folder = mkdtempSync(join(tmpdir(), "qm-queue-"));
afterAll(() => rmSync(folder, { recursive: true, force: true }));

const paste = '<pasted_content id="bd76">\nlong\ntext\n</pasted_content id="bd76">';
/**
 * Its content is there, so it is read as a notice and dropped from the results; a line with no
 * content at all would give an empty text instead.
 */
const notice = "<task-notification>\n<task-id>b1</task-id>\n<status>completed</status>\n</task-notification>";

// "+" queues, "-" takes the oldest, "x" takes one into the running turn, "^" takes all back, ">" begins a turn with one that
// was queued, "=" with another, "t" with one that was typed just then, "!" is a stop.
test.each([
  ["what nobody took up", ["+a", `+${paste}`, "+/compact", `+${notice}`], ["a", "long\ntext", "/compact"]],
  ["not what became a turn", ["+a", "+b", "-", ">a"], ["b"]],
  ["not what went into the running turn", ["+a", "+b", "xb"], ["a"]],
  ["not what was taken back, each with a line of its own", ["+a", "+b", "^a", "^b", "+c"], ["c"]],
  ["a shell command that stayed when the messages were taken back", ["+a", "+ls", "+b", "^a", "^b"], ["!ls"]],
  ["what was taken out and cut off before its turn began", ["+/a/b is", "+/exit", "+b", "-", "-"], ["/a/b is", "b"]],
  ["what a stop made room for, when the program ended right then", ["+a", "+b", "-", "-", "!"], ["a", "b"]],
  ["a shell command with its mark, but none that had begun", ["+ls", "+a", "+ls", "-"], ["a", "!ls"]],
  ["without words what was queued so", ["+?", "+b", "+c", "xb"], ["", "c"]],
  ["nothing that went into the running turn without its words", ["+?", "xa", "+b", "-", ">b"], []],
  ["not what began a turn untold", ["+/clear", "+/clear", "+a", "-", "-", ">a", "+b", "-", ">b"], []],
  ["what was said once more", ["+a", "+b", "+a", "-", "-", ">a", ">b"], ["a"]],
  ["what was said once more, first without its words", ["+?", "+a", "-", ">a"], ["a"]],
  ["what the person said again at once, past the queue", ["+b", "+a", "=a"], ["b", "a"]],
  ["nothing from an earlier run", ["+old", "|", "+new"], ["new"]],
  [
    "also what waited before the person went on in a terminal",
    ["+a", "+b", "tc", "+d", "-", ">d", "+e"],
    ["a", "b", "e"],
  ],
  ["not what waited while hooks held up the first one", ["+b", "+?", "ta", "-", ">b", "xc", "+d"], ["d"]],
  ["what came behind that and waits still", ["+b", "ta", "+c", "-", ">b"], ["c"]],
])("%s", async (_what, changes, left) => {
  const kinds: Record<string, string> = { "+": "enqueue", "-": "dequeue", x: "remove", "^": "popAll" };
  let since = 0;
  // The first character is the sign, the rest the words. Each change takes one second by its
  // index, also "|", which writes no line: in "+old", "|", "+new" the times are 1, 2 and 3
  // seconds, and `since` becomes 2,000.
  const lines = changes.flatMap(([kind = "", ...rest], n) => {
    const timestamp = new Date(1_000 * (n + 1)).toISOString();
    // `JSON.stringify` leaves out an undefined field, so "?" yields a line without content.
    const content = rest.join("") === "?" ? undefined : rest.join("");
    if (kind === "|") since = 1_000 * (n + 1);
    const stopped = "[Request interrupted by user]";
    // The reader skips this line. Were it taken for something said, it would clear what had just
    // left the queue, and "a" and "b" would be lost.
    if (kind === "!") return { type: "user", timestamp, uuid: String(n), message: { role: "user", content: stopped } };
    const message = { type: "user", timestamp, uuid: String(n), message: { role: "user", content } };
    if (kind === "=") return message;
    // Typed and without `sentAtMs`, this counts as taken up at once, so whatever waits is put down
    // to an earlier program.
    if (kind === "t") return { ...message, promptSource: "typed" };
    // Only the presence of `sentAtMs` counts: it tells that the message had waited in the queue.
    if (kind === ">") return { ...message, sentAtMs: 1_000 };
    return kinds[kind] ? { type: "queue-operation", operation: kinds[kind], timestamp, content } : [];
  });
  const file = join(folder, "talk.jsonl");
  // The last line breaks off in the middle, as if the writer had ended there; it must not count as
  // a change.
  writeFileSync(file, `${lines.map((line) => JSON.stringify(line)).join("\n")}\n{"type":"queue-oper`);
  expect(await leftInQueue([{ file, at: since }], { shellLines: ["ls"] })).toEqual(left);
  // A clock that was set back tells nothing; the place in the file does.
  const bytes = lines.findIndex(({ timestamp }) => Date.parse(timestamp) > since);
  // `bytes` is the index of the first line after `since`, and the length of the lines before it
  // becomes the offset. With `since` at 0 that is 0, so the whole file is read.
  const before = lines.slice(0, bytes).map((line) => `${JSON.stringify(line)}\n`);
  // The time lies far beyond every stamp, so a reader that still went by it would find nothing.
  expect(
    await leftInQueue([{ file, at: 1e15, bytes: Buffer.byteLength(before.join("")) }], { shellLines: ["ls"] }),
  ).toEqual(left);
});

test("what was taken back, with its marks", async () => {
  const file = join(folder, "taken.jsonl");
  const line = (second: number, operation: string, content?: string) =>
    `${JSON.stringify({ type: "queue-operation", operation, timestamp: new Date(1_000 * second).toISOString(), content })}\n`;
  const before = [line(1, "enqueue", "a"), line(2, "popAll", "a"), line(3, "enqueue")].join("");
  const since = { at: 1e15, bytes: Buffer.byteLength(before) };
  // Only these three lines lie behind the point, so the "a" taken back earlier must not come. Each
  // "popAll" line gives one text, even the one without words.
  writeFileSync(file, before + line(4, "enqueue", "ls") + line(5, "popAll") + line(6, "popAll", "ls"));
  expect(await takenOutOfQueue(file, since, { shellLines: ["ls"] })).toEqual(["", "!ls"]);
});

test("what it was told since then, not what its tools answer", async () => {
  const file = join(folder, "told.jsonl");
  const line = (second: number, record: object) =>
    `${JSON.stringify({ timestamp: new Date(1_000 * second).toISOString(), uuid: String(second), ...record })}\n`;
  const enqueued = (content?: string) => ({ type: "queue-operation", operation: "enqueue", content });
  const joined = { type: "queue-operation", operation: "remove", content: "a" };
  const user = (content: unknown) => ({ type: "user", message: { role: "user", content } });
  const before = line(1, user("old"));
  // A tool's answer is also a record of type "user"; it is told apart by its "tool_result" block.
  const result = user([{ type: "tool_result", tool_use_id: "1", content: "done" }]);
  const since = { at: 1e15, bytes: Buffer.byteLength(before) };
  // Its type is neither "user" nor "queue-operation", so it is found by its prompt alone. It has
  // no origin, and then only shell commands are kept.
  const stopped = { type: "attachment", attachment: { type: "queued_command", prompt: "<bash-input>ls</bash-input>" } };
  const after = [enqueued(), enqueued(paste), joined, result, user("b"), user("<bash-input>pwd</bash-input>"), stopped];
  writeFileSync(file, before + after.map((one, n) => line(n + 2, one)).join(""));
  expect(await messagesSince(file, since)).toEqual(["", "long\ntext", "a", "b", "!pwd", "!ls"]);
});

test("lines that a starting program wrote in another order", async () => {
  const file = join(folder, "start.jsonl");
  const line = (second: number, operation: string, content?: string) =>
    `${JSON.stringify({ type: "queue-operation", operation, timestamp: new Date(1_000 * second).toISOString(), content })}\n`;
  const said = `${JSON.stringify({ type: "user", timestamp: new Date(3_500).toISOString() })}\n`;
  // By time, the wordless message is queued at 2 s, leaves at 3 s and begins its turn at 3.5 s,
  // and "b" comes at 4 s. In the file's order the "dequeue" would meet an empty queue, and the
  // wordless message would seem to wait still.
  writeFileSync(file, [line(3, "dequeue"), line(4, "enqueue", "b"), line(2, "enqueue"), said].join(""));
  expect(await leftInQueue([{ file, at: 0, bytes: 0 }])).toEqual(["b"]);
});

test("what waits while a new conversation begins goes along into it", async () => {
  const line = (second: number, operation: string, content?: string) =>
    `${JSON.stringify({ type: "queue-operation", operation, timestamp: new Date(1_000 * second).toISOString(), content })}\n`;
  const talks = ["old", "new"].map((name) => ({ file: join(folder, `${name}.jsonl`), at: 0 }));
  const queued = ["/clear", "a", "b"].map((text, n) => line(n + 1, "enqueue", text));
  writeFileSync(talks[0]!.file, [...queued, line(4, "dequeue")].join(""));
  const said = JSON.stringify({ type: "user", timestamp: new Date(6_000) });
  // This "dequeue" takes "a", which was queued in the other file: both files must be merged into
  // one queue. The line at 6 s then shows that the turn began, so "a" isn't given as cut off.
  writeFileSync(talks[1]!.file, `${line(5, "dequeue")}${said}\n`);
  expect(await leftInQueue(talks)).toEqual(["b"]);
});

test("a compaction that the program was at comes before what waited; one that is over or waits itself doesn't come", async () => {
  const file = join(folder, "compaction.jsonl");
  const line = (second: number, record: object) =>
    `${JSON.stringify({ timestamp: new Date(1_000 * second).toISOString(), uuid: String(second), ...record })}\n`;
  const enqueued = (content: string) => ({ type: "queue-operation", operation: "enqueue", content });
  const named = "<command-name>/compact</command-name>\n<command-args>the plan</command-args>";
  const over = line(2, { type: "user", message: { role: "user", content: named } });
  // Each call overwrites the same file, so the calls must be awaited one after another.
  const left = async (text: string, told: string) => {
    writeFileSync(file, text);
    return leftInQueue([{ file, at: 0 }], { compaction: { text: told, at: 2_500 } });
  };
  const waits = line(5, enqueued("b"));
  // The compaction is noted at 2,500 and may be stamped up to 1,000 earlier, so from 1,500 on.
  // Moved to 1,000, the finished one is an older one; left at 2,000, as in the next check, it is
  // this one.
  expect(await left(over.replace(":02.", ":01.") + waits, "/compact all")).toEqual(["/compact all", "b"]);
  expect(await left(over + waits, "/compact the plan")).toEqual(["b"]);
  // The queue already holds this compaction, so it is given once and not twice.
  expect(await left(line(3, enqueued("/compact")) + waits, "/compact")).toEqual(["/compact", "b"]);
});

test("a shell command from the terminal has its mark, also when it was queued late; one that ran leaves none", async () => {
  const file = join(folder, "typed.jsonl");
  const line = (second: number, record: object) =>
    `${JSON.stringify({ timestamp: new Date(1_000 * second).toISOString(), ...record })}\n`;
  const enqueued = (content: string) => ({ type: "queue-operation", operation: "enqueue", content });
  const ran = { type: "user", uuid: "1", message: { role: "user", content: "<bash-input>ls</bash-input>" } };
  const queue = [enqueued("ls is a command"), enqueued("touch a long name.txt")];
  writeFileSync(file, [ran, ...queue].map((record, at) => line(10 * at + 2, record)).join(""));
  // Beginnings are compared without spaces, with the first change since they were typed. "ls"
  // meets the command that ran at 2 s, so "ls is a command" stays unmarked; "touchalong" meets the
  // message queued at 22 s.
  const shellTyped = ["ls", "touchalong"].map((begins) => ({ begins, at: 1_000 }));
  expect(await leftInQueue([{ file, at: 0 }], { shellTyped })).toEqual(["ls is a command", "!touch a long name.txt"]);
});
