/*
 * Checks the way from a shell command to what the chat shows: `browserCalls` finds the tool's
 * commands in a line, `stepsOf` tells them as steps with a state, and `groupBrowser` gathers
 * neighbouring calls into cards. The helpers build shell rows with or without an answer and boil
 * the steps down to plain sentences. Names of controls come from a snapshot in an earlier row, so
 * the order of the rows matters in many cases.
 */
import { expect, test } from "vitest";
import { fillChats, foldRows } from "../../chat/parts";
import type { ChatRow, ToolRow } from "../../chat/row";
import { browserCalls } from "./commandLine";
import { groupBrowser, hostOf, stepsOf } from "./runs";

/**
 * Flattens each call found to its command followed by its arguments, for short tables.
 */
const calls = (command: string) => browserCalls(command).map(({ cmd, args }) => [cmd, ...args]);

// Options before the command are dropped with their values, while those after it stay as
// arguments, as `--text` does. `--headed` takes a following `false` as its value but not `open`,
// and `--restore` takes `shop` but not `click`. The body of a heredoc is data: its unpaired quote
// opens no string, and the `agent-browser back` inside it isn't a call. A quote that is never
// closed swallows the rest.
test.each<[string, string[][]]>([
  [
    "npx -y agent-browser@latest --profile p1 open http://localhost:5173/login 2>&1",
    [["open", "http://localhost:5173/login"]],
  ],
  [`AB='npx agent-browser'\n$AB snapshot\n$\{AB} click @e3 > out.txt`, [["snapshot"], ["click", "@e3"]]],
  [`ab() { agent-browser --profile p1 "$@"; }\nab fill @e2 'two words'`, [["fill", "@e2", "two words"]]],
  [`ab() {\n  npx agent-browser "$@"\n}\nab back`, [["back"]]],
  ["cd shop && PORT=1 /usr/local/bin/agent-browser back | tail -5 || agent-browser reload", [["back"], ["reload"]]],
  [
    'agent-browser open a.test && \\\n  agent-browser fill @e1 "say \\"hi\\"; \'now\'"',
    [
      ["open", "a.test"],
      ["fill", "@e1", `say "hi"; 'now'`],
    ],
  ],
  ["agent-browser --headed open a.test", [["open", "a.test"]]],
  ["agent-browser --headed false open a.test", [["open", "a.test"]]],
  [
    "agent-browser --restore click @e1; agent-browser --restore shop click @e2",
    [
      ["click", "@e1"],
      ["click", "@e2"],
    ],
  ],
  ["agent-browser --session s wait --text Saved", [["wait", "--text", "Saved"]]],
  [
    "agent-browser eval --stdin <<'EOF'\nisn't(1)\nagent-browser back\nEOF\nagent-browser close",
    [["eval", "<<EOF"], ["close"]],
  ],
  ["agent-browser2 open x\necho agent-browser\nagent-browser", []],
  ["agent-browser fill @e1 'never closed\nagent-browser back", [["fill", "@e1", "never closed\nagent-browser back"]]],
])("a command line calls the tool: %s", (command, found) => expect(calls(command)).toEqual(found));

/**
 * Shared by the whole file, so that no two rows get the same id.
 */
let count = 0;
/** A shell call; a text that begins with "!" is a failure. */
function bash(command: string, answer?: string, sec?: number): ToolRow {
  const id = `bash ${count++}`;
  const isError = answer?.startsWith("!") ?? false;
  // No answer means that the command has no result yet, which isn't the same as an empty answer.
  // The leading "!" is cut from the text.
  const result = answer === undefined ? undefined : { text: isError ? answer.slice(1) : answer, isError };
  return { kind: "tool", id, run: { id, at: 0, name: "Bash", input: { command }, ...(result && { result }), sec } };
}
const ab = (rest: string, answer?: string, sec?: number) => bash(`agent-browser ${rest}`, answer, sec);

/**
 * Five controls. `e4` has no name, so it is told by its role, and the name of `e3` is what hides
 * the text typed there.
 */
const PAGE = `- heading "Sign in" [level=1, ref=e1]
  - textbox "Email" [ref=e2]: kim
  - textbox "Password" [ref=e3]
  - textbox [ref=e4]
  - button "Sign in" [ref=e5]`;

/**
 * Puts a sentence together as `Step` draws it, with the same rule for "in" and "to"; the file
 * follows in brackets.
 */
const told = (rows: ToolRow[], working = false) =>
  stepsOf({ calls: rows }, working).map(({ line: { verb, target, detail, file } }) =>
    [verb, target, detail && (/^(?:in|to) /.test(detail) ? detail : `· ${detail}`), file && `(${file})`]
      .filter(Boolean)
      .join(" "),
  );

// What is typed is hidden because of the field, be it a password's name or a selector with "PIN",
// and not because of the text: "shipping" contains the letters "pin" and is still shown.
test.each([
  ["open http://localhost:5173/login?next=/cart", "Opened localhost:5173/login?next=/cart"],
  ["open localhost:5173", "Opened localhost:5173"],
  ["click @e5", "Clicked “Sign in”"],
  ["click @e7", "Clicked element e7"],
  ["click '#buy'", "Clicked #buy"],
  ["click", "Clicked"],
  ["fill @e2 kim at shop", "Typed “kim at shop” in Email"],
  ["fill @e3 hunter2", "Typed •••••• in Password"],
  ["type '#card-PIN' 1234", "Typed •••••• in #card-PIN"],
  ["type @e4 shipping", "Typed “shipping” in textbox"],
  ["drag @e2 @e5", "Dragged “Email” to “Sign in”"],
  ["scroll sideways", "Scrolled down"],
  ["snapshot", "Read the page · 1 control"],
  ["set viewport 390 844", "Resized to 390 × 844 · phone"],
  ["set viewport 1280 800", "Resized to 1280 × 800 · desktop"],
  ["set viewport 390", "Resized the page"],
  ["screenshot --full $PWD/./shots/home.png", "Took a screenshot (shots/home.png)"],
  ["screenshot", "Took a screenshot"],
  ["wait --text Saved", "Waited for “Saved”"],
  ["wait --load networkidle", "Waited for the page to load"],
  ["wait 1500", "Waited 1.5 s"],
  ["wait 400", "Waited 400 ms"],
  ["wait @e5", "Waited for “Sign in”"],
  ["get text @e1", "Read “Sign in”"],
  ["upload @e1 x", "Tried to upload a file · not allowed here"],
  ["constructor", "Ran agent-browser constructor"],
])("a step is told in words: %s", (rest, sentence) => {
  expect(told([ab("snapshot", PAGE), ab(rest, "- link [ref=e1]")])[1]).toBe(sentence);
});

// In the first row the click comes before the snapshot, so `e5` has no name there, although the
// answer of that same row holds it. The second row can use it.
test("a control is called what the page called it before its command line", () => {
  expect(told([ab("click @e5 && agent-browser snapshot", PAGE), ab("click @e5", "")])).toEqual([
    "Clicked element e5",
    "Read the page · 5 controls",
    "Clicked “Sign in”",
  ]);
});

/**
 * Two commands share one answer and one time, so the steps have to divide them up.
 */
const bad = (answer: string) =>
  stepsOf({ calls: [ab("open http://a.test; agent-browser click @e1", answer, 75)] }, true);

// Exit code, npm notices and the output of earlier commands are left out of the note. If the exit
// code is all there is, it becomes the note.
test.each([
  ["!✗ CDP error (Page.navigate): The person closed a.test.", "The person closed a.test."],
  ["!Exit code 1\nnpm warn exec The package will be installed\n\n✗ Unknown ref: e1", "Unknown ref: e1"],
  ["!Exit code 1\n✓ Shop\n  http://a.test/\n✗ Unknown ref: e1", "Unknown ref: e1"],
  ["!Exit code 1\nUnknown command: foo", "Unknown command: foo"],
  ["!Exit code 137", "Exit code 137"],
])("a failed command says why at its last step: %s", (answer, note) => {
  // The failure and the 75 seconds go to the last step; the one before it counts as done.
  expect(bad(answer)).toMatchObject([{ state: "ok" }, { state: "bad", note, sec: 75 }]);
  // `toMatchObject` ignores extra properties, so the missing note needs a check of its own.
  expect(bad(answer)[0]).not.toHaveProperty("note");
});

test.each([
  [false, "This command requires approval", "Claude Code did not allow this command. This command requires approval"],
  [true, "You said no.", "You said no."],
])("a refused command did none of its steps (by the person: %s)", (byPerson, text, note) => {
  // The empty answer is only a filler, replaced by the refusal below.
  const call = ab("open http://a.test; agent-browser click @e1", "");
  const result = { text, isError: true, denied: { byPerson, words: "" } };
  const steps = stepsOf({ calls: [{ ...call, run: { ...call.run, result } }] }, true);
  // Unlike a failure, a refusal concerns the whole command: both steps are "bad" and told as
  // wishes. The reason stands at the first step only.
  expect(steps).toMatchObject([
    { state: "bad", note, line: { verb: "Wanted to open" } },
    { state: "bad", line: { verb: "Wanted to click" } },
  ]);
  expect(steps[1]).not.toHaveProperty("note");
});

test("a command that the person is asked about has done nothing yet", () => {
  // Called without an answer, so the row has no result while the person decides.
  const call = ab("open http://a.test; agent-browser screenshot a.png");
  const steps = stepsOf({ calls: [{ ...call, run: { ...call.run, asks: true } }] }, true);
  expect(steps.map(({ state, line: { verb } }) => [state, verb])).toEqual([
    ["asks", "Wants to open"],
    ["asks", "Wants to take a screenshot"],
  ]);
});

test("a command that its program's end cut off isn't told as done, nor as failed", () => {
  const call = ab("open http://a.test; agent-browser click @e1");
  // `as const` keeps "ended" as a literal type; as a plain string it would be too wide for a union
  // of literals.
  const result = { text: "Its program ended meanwhile.", isError: true, cutOff: "ended" as const };
  const read = (more: object) => stepsOf({ calls: [{ ...call, run: { ...call.run, ...more } }] }, false);
  // Two ways to be cut off: a run marked as lost without any result, and a result that says so.
  // The second has `isError` set and must still not come out as "bad".
  for (const more of [{ lost: true }, { result }]) {
    expect(read(more)).toMatchObject([
      { state: "unfinished" },
      { state: "unfinished", line: { verb: "Wanted to click" } },
    ]);
  }
  // Only this variant has a text to explain itself, and it lands on the last step.
  expect(read({ result })[1]!.note).toBe(result.text);
});

test("a step goes on only while the agent works", () => {
  // The second row has no answer and holds two commands.
  const running = [ab("open http://a.test:81/x", "ok"), ab("back; agent-browser screenshot a.png")];
  const states = (working: boolean) => stepsOf({ calls: running }, working).map(({ state }) => state);
  // Only the last step of the unanswered call is told as going on; `back` before it counts as
  // done.
  expect(states(true)).toEqual(["ok", "ok", "now"]);
  expect(states(false)).toEqual(["ok", "ok", "ok"]);
  // The port belongs to the host. It is found in the first call, since the later steps name no
  // address.
  expect(hostOf(stepsOf({ calls: running }, true))).toBe("a.test:81");
});

test("runs of browser calls become cards, which know what the page was called before", () => {
  const thought = (id: string): ChatRow => ({ kind: "thinking", id });
  const reply: ChatRow = { kind: "assistant", id: "a", text: "Now the cart." };
  const first = ab("snapshot", PAGE);
  const second = ab("click @e5", '- button "Out" [ref=e5]');
  // Thoughts stand before, between and after the calls, and a reply and another shell command part
  // the two runs.
  const rows = groupBrowser(
    [thought("0"), first, thought("1"), second, thought("2"), bash("ls"), reply, ab("click @e5"), thought("3")],
    () => null,
  );
  // A number stands for a card with that many calls. Thought "1" between two calls vanishes into
  // the card, while those at the edges stay rows of their own.
  expect(rows.map((row) => (row.kind === "card" ? row.calls.length : row.kind))).toEqual([
    ...["thinking", 2, "thinking", "tool", "assistant", 1, "thinking"],
  ]);
  // A card carries the names known when it begins: none for the first, and for the second "Out",
  // which the answer to `second` put in place of "Sign in". The id of the last call was never
  // kept, so any string will do.
  expect(rows.flatMap((row) => (row.kind === "card" ? [[row.id, row.refs?.e5]] : []))).toEqual([
    [first.id, undefined],
    [expect.any(String), "Out"],
  ]);
  // Browser calls must be gathered before the general folding, which could otherwise put all five
  // shell rows into one group. Here `ls` and `pwd` form a group, the two browser calls a card, and
  // the single `ls` stays a tool row.
  fillChats([{ foldFirst: (all) => groupBrowser(all, () => null) }]);
  expect(foldRows([bash("ls"), bash("pwd"), first, second, bash("ls")]).map(({ kind }) => kind)).toEqual([
    ...["group", "card", "tool"],
  ]);
});

test("a page with endless words can't hold up the window", () => {
  // Not by the clock: the computer may be busy.
  const began = process.cpuUsage();
  // The line looks like a control but never becomes one, so a pattern that tries again from each
  // of the 100,000 letters would take time that grows with the square of the length.
  told([ab("snapshot", `- ${"a".repeat(100_000)} ref=ex`)]);
  // `cpuUsage` counts in microseconds, so the limit is half a second of computing.
  expect(process.cpuUsage(began).user).toBeLessThan(500_000);
});
