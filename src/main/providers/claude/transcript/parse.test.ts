/*
 * Checks which chat items come out of what the program writes into a conversation's file. Most
 * tests give a bare record to a helper, which fills in the common fields, writes it as JSON and
 * sends it through parsing and itemsOf, as a real line would go. The texts of a user go straight
 * to userText instead, and the last test builds a translator from a table of its own. The tests
 * share only constants and pure helpers, so their order doesn't matter.
 */
import { describe, expect, test } from "vitest";
import type { ChatItem } from "../../../../shared/chat";
import { fileNote } from "../../../../shared/mentions";
import { reminderLine } from "../../../../shared/todos/requests";
import { similarLine } from "../../../../shared/todos/search";
import { workflowRemind } from "../../../workflows/brief";
import { type CallMapper, call, tableTranslator } from "../../shared/calls";
import { parseJson, recordOf } from "../json";
import { itemsOf } from "./parse";
import { userText } from "./userText";

/**
 * The same moment stands as text in each line that the helper makes, so the two must be changed
 * together.
 */
const AT = Date.parse("2026-01-02T03:04:05.678Z");
/**
 * The record is spread last, so a test can replace any of the defaults. The empty message lets
 * records without one, such as those of the system, be written without it.
 */
const line = (record: object) =>
  JSON.stringify({ uuid: "u1", timestamp: "2026-01-02T03:04:05.678Z", message: {}, ...record });
/**
 * Takes raw text, so that broken JSON can be tested too; parse is the way in for proper records.
 */
const parseLine = (raw: string, subagent = false) => itemsOf(recordOf(parseJson(raw)), { subagent });
const parse = (record: object, subagent = false) => parseLine(line(record), subagent);
/**
 * The id and the time are dropped, as they'd be the same in each case; the expected items
 * therefore name neither.
 */
const said = (text: string) => userText("u1", AT, text).map(({ id: _, at: __, ...item }) => item);
const task = (fields: string) => `<task-notification>\n${fields}\n</task-notification>`;

describe("a text of the user", () => {
  // An empty list means that the text shows nothing in the chat. Markup counts by where it stands:
  // a text that begins with a command's tag becomes a command, while a question that mentions the
  // same tag further on stays the person's words, unchanged. A task can give two items: the watch
  // that is over first tells its last line and then its end, both under the key b1, by which they
  // belong together.
  const cases: [what: string, text: string, items: Partial<ChatItem>[]][] = [
    ["typed", "  do it \n", [{ kind: "user", text: "do it" }]],
    [
      "pasted",
      '\n\n<pasted_content id="3b1f">\nfirst\n  second\n</pasted_content id="3b1f">\n',
      [{ kind: "user", text: "first\n  second" }],
    ],
    ["blank", " \n ", []],
    [
      "stopped, whatever follows",
      "[Request interrupted by user for tool use]",
      [{ kind: "note", text: "Interrupted", event: "interrupted" }],
    ],
    ["a command", "<command-name>/compact</command-name>", [{ kind: "command", name: "/compact", args: "" }]],
    [
      "a command with arguments, told before its name",
      "<command-message>m</command-message>\n<command-name>/model</command-name>\n<command-args> opus </command-args>",
      [{ kind: "command", name: "/model", args: "opus" }],
    ],
    ["a command without a name", "<command-message>m</command-message><command-name> </command-name>", []],
    [
      "words about the program's markup",
      "Why is <command-name>/x</command-name> hidden, and <bash-input>ls</bash-input>?",
      [{ kind: "user", text: "Why is <command-name>/x</command-name> hidden, and <bash-input>ls</bash-input>?" }],
    ],
    ["a shell command", "<bash-input>ls -l</bash-input>", [{ kind: "shell", command: "ls -l" }]],
    [
      "a shell command with such markup",
      "<bash-input>echo '</bash-input>'</bash-input>",
      [{ kind: "shell", command: "echo '</bash-input>'" }],
    ],
    ["an empty shell command", "<bash-input></bash-input>", []],
    ["errors alone", "<bash-stderr>no</bash-stderr>", [{ kind: "shell-out", stdout: "", stderr: "no" }]],
    [
      "a command's coloured output",
      "<local-command-stdout>\x1b[1mContext\x1b[22m\n[2m40%[22m used</local-command-stdout>",
      [{ kind: "note", text: "Context", event: "command", detail: "40% used" }],
    ],
    ["a compaction's output", "<local-command-stdout>\x1b[2mCompacted (see)\x1b[22m</local-command-stdout>", []],
    [
      "why a command came to nothing",
      "<local-command-stderr>Error: No messages to compact</local-command-stderr>",
      [{ kind: "note", text: "Error: No messages to compact", event: "command" }],
    ],
    [
      "hooks of a compaction",
      "<local-command-stdout>PreCompact [x] completed successfully\n PostCompact [x] completed successfully: y</local-command-stdout>",
      [],
    ],
    [
      "a task that is over",
      task("<task-id>b1</task-id><status>completed</status><summary>Done</summary>"),
      [{ kind: "note", text: "", event: "monitor", key: "b1", ended: true }],
    ],
    [
      "a watch that is over, with what came last",
      task(
        '<task-id>b1</task-id><status>completed</status><summary>Monitor "ticks" stream ended</summary><event>tick</event>',
      ),
      [
        { kind: "note", text: "ticks", event: "monitor", key: "b1", detail: "tick" },
        { kind: "note", text: "", event: "monitor", key: "b1", ended: true },
      ],
    ],
    [
      "a watched line",
      task('<task-id>b1</task-id><summary>Monitor event: "ticks"</summary><event>tick</event>'),
      [{ kind: "note", text: "ticks", event: "monitor", key: "b1", detail: "tick" }],
    ],
    [
      "a task that failed",
      task("<task-id>b1</task-id><status>failed</status><summary>It broke</summary>"),
      [
        { kind: "note", text: "", event: "monitor", key: "b1", ended: true },
        { kind: "note", text: "It broke", event: "failed", tone: "bad" },
      ],
    ],
    ["the program's own reminder", "<system-reminder>x</system-reminder>", []],
  ];
  // The first column only names the test, so it's left unused in the function.
  test.each(cases)("%s", (_, text, items) => expect(said(text)).toEqual(items));
});

describe("a line", () => {
  // The same record is parsed twice, and only the flag differs. In the main conversation it must
  // vanish, or a subagent's words would stand among the agent's own.
  test("of a side chain speaks only in the subagent's own file", () => {
    const record = { type: "assistant", isSidechain: true, message: { content: [{ type: "text", text: " hi" }] } };
    expect(parse(record)).toEqual([]);
    // The id is the line's uuid with the block's place, here 0. The blank before "hi" stays,
    // unlike in a text of the user, which is trimmed.
    expect(parse(record, true)).toEqual([{ kind: "assistant", id: "u1:0", at: AT, text: " hi" }]);
  });

  test.each([
    "<system-reminder>be kind</system-reminder>",
    "<task-notification>done",
    "[Request interrupted by user]",
    "<bash-input>ls</bash-input>",
    "<command-name>/x</command-name> why",
  ])("is the person's where its program says so, though it begins with %s", (text) => {
    // This hides the helper of the same name within the test, but parse still uses the outer one.
    // The content is a plain string and not a list of blocks, so the id is "u1" without a place.
    const line = { type: "user", message: { content: text } };
    // A human origin outweighs the markup: the text comes out whole, tags included.
    expect(parse({ ...line, origin: { kind: "human" } })).toEqual([{ kind: "user", id: "u1", at: AT, text }]);
    // Without the origin, the same text may become a shell command, a note or nothing. The test
    // asks only that no item claims to be the person's.
    expect(parse(line).filter(({ kind }) => kind === "user")).toEqual([]);
  });

  test("gives an item for each block, named by its place", () => {
    const source = { type: "base64", media_type: "image/webp", data: "AAAA" };
    // The data is one character longer than 6 × 1024 × 1024. Such a picture keeps its item and its
    // id, but its src is empty. It also has no media type, which shows that image/png is assumed.
    const big = { type: "base64", data: "A".repeat(6 * 1024 * 1024 + 1) };
    const content = [
      { type: "text", text: "look" },
      { type: "image", source },
      { type: "image", source: big },
      {
        type: "tool_result",
        tool_use_id: "t",
        content: [
          { type: "text", text: "a" },
          { type: "tool_reference", tool_name: "WebFetch" },
          { type: "image", source },
        ],
      },
      { type: "tool_result", content: "<tool_use_error>No such day\n</tool_use_error>", is_error: true },
    ];
    // Five blocks give five items, u1:0 to u1:4, in their order. The picture inside the tool's
    // result gets no item of its own but goes into that result's images, and the tool reference
    // becomes a line of its text. The last result shows two more rules: the error's tags are taken
    // off, though the line break before the closing one stays, and a missing tool id becomes an
    // empty text.
    expect(parse({ type: "user", message: { content } })).toEqual([
      { kind: "user", id: "u1:0", at: AT, text: "look" },
      { kind: "image", id: "u1:1", at: AT, mediaType: "image/webp", src: "data:image/webp;base64,AAAA" },
      { kind: "image", id: "u1:2", at: AT, mediaType: "image/png", src: "" },
      {
        kind: "tool-result",
        id: "u1:3",
        at: AT,
        toolUseId: "t",
        text: "a\n<function>WebFetch</function>",
        isError: false,
        images: ["data:image/webp;base64,AAAA"],
      },
      { kind: "tool-result", id: "u1:4", at: AT, toolUseId: "", text: "No such day\n", isError: true },
    ]);
  });

  // The report is indented by two blanks as a whole. Only that common indent goes, so "good", with
  // four, keeps two in the expected body.
  const handback =
    '<agent-message from="a1">\n[Subagent hand-back] It ended. The report follows:\n  All\n    good\n</agent-message>';
  const compacted = { type: "system", subtype: "compact_boundary", content: "" };
  const firing =
    '<task-notification>\n<task-id>b1</task-id>\n<summary>Monitor event: "The server"</summary>\n<event>up</event>\n</task-notification>';
  // The figures are rounded for the note: 151,600 tokens read as 152k, 9,400 as 9k, and 12,400 ms
  // as 12s.
  const figures = { preTokens: 151_600, postTokens: 9_400, trigger: "auto", durationMs: 12_400 };
  // Each record gives one item or, where undefined stands, none. Changes of the queue bring their
  // own id, made of the time, the operation and the first 24 characters of the content as written.
  // That is why the pasted message has its tag in the id, though the tag is gone from its text. A
  // notice of the program itself stays in the queue with an empty text, while a message that only
  // quotes the program keeps all its words.
  const cases: [what: string, record: object, item: object | undefined][] = [
    [
      "a subagent's report",
      { type: "user", isMeta: true, message: { content: handback } },
      { kind: "subagent-report", agentId: "a1", body: "All\n  good" },
    ],
    ["the program's aside", { type: "user", isMeta: true, message: { content: "Caveat" } }, undefined],
    ["a compaction", compacted, { kind: "note", text: "Conversation compacted", event: "compact" }],
    [
      "a compaction with figures",
      { ...compacted, compactMetadata: figures },
      { kind: "note", text: "Conversation compacted · 152k → 9k tokens (auto, 12s)", event: "compact" },
    ],
    [
      "a message taken into the running turn",
      { type: "attachment", attachment: { type: "queued_command", prompt: "also this", origin: { kind: "human" } } },
      { kind: "user", text: "also this" },
    ],
    [
      "news of a watched command in the running turn",
      {
        type: "attachment",
        attachment: { type: "queued_command", prompt: firing, origin: { kind: "task-notification" } },
      },
      { kind: "note", text: "The server", event: "monitor", key: "b1", detail: "up" },
    ],
    [
      "a message of the program itself in the running turn",
      { type: "attachment", attachment: { type: "queued_command", prompt: "x", origin: { kind: "task" } } },
      undefined,
    ],
    [
      "a stopped shell command in the running turn",
      { type: "attachment", attachment: { type: "queued_command", prompt: "<bash-input>ls</bash-input>" } },
      { kind: "shell", command: "ls" },
    ],
    [
      "a notice of the program itself in the queue",
      { type: "queue-operation", operation: "enqueue", content: "<task-notification>x</task-notification>" },
      { id: `queue-${AT}-enqueue-<task-notification>x</ta`, kind: "queue", op: "enqueue", text: "" },
    ],
    [
      "a message in the queue that quotes the program",
      { type: "queue-operation", operation: "enqueue", content: "<system-reminder>x</system-reminder> why?" },
      {
        id: `queue-${AT}-enqueue-<system-reminder>x</syst`,
        kind: "queue",
        op: "enqueue",
        text: "<system-reminder>x</system-reminder> why?",
      },
    ],
    [
      "a long message in the queue, which the program marks as pasted",
      {
        type: "queue-operation",
        operation: "enqueue",
        content: '<pasted_content id="497">\nso long\n</pasted_content id="497">',
      },
      { id: `queue-${AT}-enqueue-<pasted_content id="497"`, kind: "queue", op: "enqueue", text: "so long" },
    ],
    ["an unknown change of the queue", { type: "queue-operation", operation: "peek" }, undefined],
    [
      "a command that the program doesn't know",
      { type: "system", subtype: "informational", content: "Unknown command: /deplyo" },
      { kind: "note", text: "Unknown command: /deplyo", event: "command", tone: "bad" },
    ],
    ["bookkeeping", { type: "system", subtype: "turn_duration" }, undefined],
    [
      "a reply that the program made up",
      {
        type: "assistant",
        message: { model: "<synthetic>", content: [{ type: "text", text: "No response requested." }] },
      },
      undefined,
    ],
    ["fields of other types", { type: "assistant", message: { content: [null, 1, { type: "text" }] } }, undefined],
  ];
  // The expected item is spread last, so a queue item's own id replaces "u1". The whole list is
  // compared, so a second item would fail the test too.
  test.each(cases)("%s", (_, record, item) =>
    expect(parse(record)).toEqual(item ? [{ id: "u1", at: AT, ...item }] : []),
  );

  test("that is no record gives nothing", () => {
    // The first two can't be parsed at all; the others are valid JSON, but no objects with fields.
    // Neither kind may throw, since one bad line would otherwise cost the reader the whole
    // conversation.
    for (const raw of ["", "{", "null", "[1]", '"x"']) expect(parseLine(raw)).toEqual([]);
  });
});

describe("a hook's words", () => {
  // Takes the first item only, so undefined means that the hook's words gave nothing.
  const hook = (hookName: string, content: unknown) =>
    parse({ type: "attachment", attachment: { type: "hook_additional_context", hookName, content } })[0];

  test("become a report with its findings", () => {
    // The first line serves twice: the note's text keeps the count and loses just the colon at the
    // end, while the title loses both. Each line below gives a finding, with or without a line
    // number in its reference.
    const text = "[Quillmoor] Careful here (2 issue(s)):\n- a.ts:3 [no-any] typed loosely\n- b.ts [size] too long";
    // Only the fields named here are compared; the id, the time and the label may be anything.
    expect(hook("PostToolUse:Edit", [text])).toMatchObject({
      text: "Quillmoor · PostToolUse:Edit hook: Careful here (2 issue(s))",
      detail: text,
      tone: "bad",
      hook: {
        source: "Quillmoor",
        title: "Careful here",
        issues: 2,
        findings: [
          { ref: "a.ts:3", rule: "no-any", text: "typed loosely" },
          { ref: "b.ts", rule: "size", text: "too long" },
        ],
      },
    });
  });

  test("stay out when every conversation begins with them, or the library sent them", () => {
    // The content is a plain string here, and a list of strings in the test above: both forms are
    // read.
    expect(hook("SessionStart:startup", "hello")).toBeUndefined();
    expect(hook("UserPromptSubmit", "Reminder: style (when you write code); tests (when done).")).toMatchObject({
      kind: "told",
    });
    expect(hook("UserPromptSubmit", "Reminder: style guides matter.")).toBeDefined();
    // The texts here and below come from the functions that write them, not from copies. If one
    // changes its wording and the check that knows it again doesn't follow, the test fails,
    // instead of the reminder turning up as a note in the chat.
    expect(hook("UserPromptSubmit", reminderLine("Park this"))).toMatchObject({ kind: "told" });
    expect(hook("UserPromptSubmit", fileNote("a.png is a copy."))).toMatchObject({ kind: "told" });
    expect(hook("UserPromptSubmit", similarLine([{ id: "2", title: "Door", by: "ann" }]))).toMatchObject({
      kind: "told",
    });
    // The reminder is tried with both values of open, and has to be known again either way.
    for (const open of [true, false]) {
      const reminder = workflowRemind({ enabled: true, subagent: false, builder: false, open });
      expect(hook("UserPromptSubmit", reminder)).toMatchObject({ kind: "told" });
    }
  });
});

describe("a tool call", () => {
  // Sends one call through the whole parser and gives back its name and input. The id is left out,
  // and anything but a tool item gives undefined, which no row expects.
  const use = (name: string, input: object) => {
    const [item] = parse({ type: "assistant", message: { content: [{ type: "tool_use", id: "t", name, input }] } });
    return item?.kind === "tool" ? { name: item.name, input: item.input } : undefined;
  };

  // Each row holds the program's name and input, then those of the chat. One program call can
  // become either of two: a wakeup with stop set takes the schedule away. A delay that is text and
  // not a number counts as 0, and a cron without further word repeats. The name "constructor" is
  // there because every plain object inherits a property of that name: a careless lookup in the
  // table would find a function there and call it.
  test.each([
    ["ScheduleWakeup", { stop: true }, "Unschedule", {}],
    [
      "ScheduleWakeup",
      { delaySeconds: "5", reason: "r", prompt: "p" },
      "Schedule",
      { inSeconds: 0, reason: "r", prompt: "p" },
    ],
    [
      "CronCreate",
      { cron: "0 5 * * *", prompt: "p" },
      "Schedule",
      { cron: "0 5 * * *", repeat: true, reason: "", prompt: "p" },
    ],
    ["CronDelete", { id: "c1" }, "Unschedule", { id: "c1" }],
    ["TodoWrite", { todos: [] }, "TodoWrite", { todos: [] }],
    ["constructor", { a: 1 }, "constructor", { a: 1 }],
  ])("%s %j", (name, input, becomes, made) => expect(use(name, input)).toEqual({ name: becomes, input: made }));

  test("that maps to nothing the chat knows stays as it was", () => {
    // A mapper may give one call, a list of several or an empty one. "Odd" is a name that the chat
    // doesn't know, and the mcp call with two empty names is one that it does.
    const table: Record<string, CallMapper> = {
      odd: () => ({ name: "Odd", input: {} }),
      none: () => [],
      two: (_, id) => [
        { id: `${id}-1`, ...call.mcp("", "") },
        { id: `${id}-2`, name: "Odd", input: {} },
      ],
    };
    const { translate } = tableTranslator(table);
    // The mapper's only result is unknown, so the original call comes back with its own name and
    // arguments, not the emptied ones.
    expect(translate({ id: "t", name: "odd", args: { a: 1 } })).toEqual([{ id: "t", name: "odd", input: { a: 1 } }]);
    // An empty list is an answer of its own: the call is meant to vanish, and the original must
    // not come back.
    expect(translate({ id: "t", name: "none", args: {} })).toEqual([]);
    // Of the two results the unknown one is dropped and the known one stays. As something is left,
    // the original isn't brought back. The expected name also shows what stands in for an empty
    // server and an empty tool.
    expect(translate({ id: "t", name: "two", args: {} })).toEqual([
      { id: "t-1", name: "mcp__server__tool", input: {} },
    ]);
  });
});
