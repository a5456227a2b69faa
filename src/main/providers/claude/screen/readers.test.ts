/*
 * Holds the readers of Claude Code's screen against named fixture screens and against small
 * screens built by hand. For a fixture, `readAll` collects what the readers report and drops what
 * is empty; the rest must equal the entry of the same name in `expected`, so a reader that speaks
 * up on a screen that isn't its own fails as well. The same names run again with changed hints,
 * quoted in a conversation and cut off at the top. The handmade screens vary single details, such
 * as pasted text in a box, broken lines, drafts and interrupts.
 */
import { describe, expect, test } from "vitest";
import { quoted, screenNames, screenOf, shown } from "../fixtures/screens";
import { claudeScreen as ui } from ".";
import { interrupted } from "./input";

/** What all readers say about one screen, with only what is there. */
function readAll(text: string) {
  const screen = shown(text);
  const menu = ui.genericMenu(screen);
  // `menu` and `offered` come from different readers and may differ: `nothing to rewind` counts as
  // a menu though genericMenu finds nothing to offer there. `offered` puts the title before the
  // options, so a dialog without options still gives a list of one, such as `Settings`.
  const all = {
    ready: ui.inputReady(screen),
    menu: ui.anyMenu(screen),
    working: ui.looksWorking(screen),
    retries: ui.retrying(screen),
    mode: ui.readMode(screen),
    later: ui.goesOnLater(screen),
    typed: ui.typedText(screen),
    trust: ui.trustPrompt(screen),
    folder: ui.addDirPrompt(screen),
    plan: ui.planMenu(screen)?.options,
    ask: ui.parseAsk(screen),
    rewind: ui.rewindList(screen),
    aside: ui.btwOverlay(screen),
    offered: menu && [menu.title, ...menu.options],
  };
  // Falsy values drop out, so false, null and an empty `typed` look alike here; a test that has to
  // tell them apart must call the reader itself. Only the outer value counts: `trust` with an
  // empty path stays in.
  return Object.fromEntries(Object.entries(all).filter(([, value]) => value));
}

/**
 * Rows are numbered from 1 in the order of the labels, and the list must have exactly that length,
 * but a row may carry more fields than `n` and `label`. A scrolled list that begins at a higher
 * number, such as 4, can't be described with this and is written out in the table.
 */
const question = (prompt: string, cursor: number, labels: string[], multi = false) =>
  expect.objectContaining({
    kind: "question",
    prompt,
    cursor,
    multi,
    rows: labels.map((label, at) => expect.objectContaining({ n: at + 1, label })),
  });
/**
 * Without a mode the key is left out, which says that readMode must find nothing: `ready()` is
 * just `{ ready: true }`. `rest` adds what else the readers see, such as typed text.
 */
const ready = (mode?: string, rest = {}) => ({ ready: true, ...(mode && { mode }), ...rest });
/**
 * The first word is the title, the others are the options in their order. An entry made of this
 * alone also says that no special reader, such as those for trust or plans, takes the screen for
 * its own.
 */
const offered = (...words: unknown[]) => ({ menu: true, offered: words });
/**
 * For screens whose details a special reader checks: genericMenu must still return a menu there,
 * but its words are left open.
 */
const any = expect.any(Array);
/**
 * Words typed into the third row take the place of its label, so the entry `plan, words typed`
 * keeps only the first two of these.
 */
const planOptions = ["Yes, and use auto mode", "Yes, manually approve edits", "Tell Claude what to change"];

/**
 * What readAll must return for each fixture, no more and no less. A new fixture needs an entry
 * under its name, or the tests that look it up fail; an entry without a fixture goes unnoticed.
 * Whether an entry has `ready` matters beyond its own test: `closed` below picks the screens
 * without it and cuts them at each row to prove that none then looks like an input box.
 */
const expected: Record<string, object> = {
  "trust, wrapped path": {
    ...offered("Trust this folder?", "No, exit", "Yes, I trust this folder"),
    trust: {
      path: `/home/ann/My App/with a rather long folder name/and another one with blanks in it/shop-${"x".repeat(70)}`,
      highlighted: "no",
    },
  },
  "trust, yes": { menu: true, offered: any, trust: { path: "/home/ann/shop", highlighted: "yes" } },
  "trust, a worktree's repository": {
    menu: true,
    offered: any,
    trust: { path: "/home/ann/My App", highlighted: "no" },
  },
  "permission: a long command that the terminal alone asks about": offered("Do you want to proceed?", "No", "Yes"),
  "api key": offered("Detected a custom API key in your environment", "Yes", "No (recommended)"),
  "bypass warning": offered(expect.stringContaining("Bypass Permissions mode"), "No, exit", "Yes, I accept"),
  "added folder": { menu: true, offered: any, folder: { path: "/tmp", highlighted: "no" } },
  "ready, named session": ready("default"),
  shortcuts: ready(),
  "transcript view": offered("Showing detailed transcript"),
  "history search": offered("Search prompts"),
  "shell mode": ready(undefined, { typed: expect.stringMatching(/^!/) }),
  "session list": offered("The list of sessions"),
  "session list, typed": offered("The list of sessions"),
  "numbered draft": ready("default", { typed: "1. fix the bug\n2. test it" }),
  "pasted block": ready(undefined, { typed: "[Pasted text #1 +7 lines]" }),
  "long draft": ready("default", { typed: expect.stringMatching(/^typed 30.*typed 39$/s) }),
  suggestions: ready("auto", { typed: "/model" }),
  working: ready("default", { working: true }),
  "working, draft typed": ready("default", { working: true, typed: "1" }),
  "trying again, narrow": ready("default", { working: true, retries: "Authentication failed" }),
  "interrupted at once": ready("default", { typed: "wait 6000\nsay hi" }),
  "interrupted late": ready("default", { typed: "1" }),
  queued: ready("default", { working: true }),
  "permission: Bash": offered(
    "Bash command",
    "Yes",
    "Yes, and always allow access to /home/ann/shop from this project",
    "Yes, and switch to auto mode · auto mode handles these prompts for you",
    "No",
  ),
  "permission, named session": offered("Bash command", "Yes", expect.any(String), expect.any(String), "No"),
  "permission: Write": offered(
    "Create file",
    "Yes",
    "Yes, and switch to accept edits (auto-approve file edits and common file commands) for this session (shift+tab)",
    "No",
  ),
  "permission: WebFetch": offered("Fetch", "Yes", expect.stringContaining("don't ask again"), expect.any(String)),
  "accept edits": ready("acceptEdits"),
  "plan mode": ready("plan"),
  "auto mode": ready("auto"),
  "model menu": offered("Select model", ...Array(5).fill(expect.any(String))),
  settings: offered("Settings"),
  permissions: offered("Permissions"),
  theme: { menu: true, offered: expect.arrayContaining(["Dark mode", "New custom theme…"]) },
  export: offered("Export conversation", expect.stringContaining("clipboard"), expect.stringContaining("Save to file")),
  login: offered("Select login method", ...Array(3).fill(expect.any(String))),
  question: {
    menu: true,
    offered: any,
    ask: question("Which colour should the front door of the new house have, when everything is considered?", 1, [
      "Red",
      "Blue",
      "Type something else",
    ]),
  },
  "question, typed answer": { menu: true, offered: any, ask: expect.objectContaining({ cursor: 3 }) },
  "question, scrolled": {
    menu: true,
    offered: any,
    ask: expect.objectContaining({
      prompt: expect.stringMatching(/^Which of these approaches.*earlier\?$/),
      cursor: 4,
      rows: [{ n: 4, label: "Option number 4 with words" }],
    }),
  },
  "permission, top out of view": { menu: true, offered: expect.arrayContaining(["Yes", "No"]) },
  "model menu, scrolled": offered("Select model"),
  ticks: {
    menu: true,
    offered: any,
    ask: question("Which parts?", 1, ["Doors", "Walls", "Type something else"], true),
  },
  "ticks, last row": { menu: true, offered: any, ask: expect.objectContaining({ done: { highlighted: true } }) },
  "questions, first": { menu: true, offered: any, ask: expect.objectContaining({ prompt: "Which parts?" }) },
  "questions, ticked": {
    menu: true,
    offered: any,
    ask: question("Which parts?", 1, ["Doors", "Walls", "Type something else"], true),
  },
  "questions, planning": {
    menu: true,
    offered: any,
    ask: question("Which of the two should it be?", 1, ["One way", "Another way", "Type something else"]),
  },
  "questions, review": { menu: true, offered: any, ask: expect.objectContaining({ kind: "review", cursor: 1 }) },
  plan: { menu: true, offered: any, plan: planOptions },
  "plan, small terminal": { menu: true, offered: any, plan: planOptions },
  "plan, words typed": { menu: true, offered: any, plan: [...planOptions.slice(0, 2), "use two files, not one"] },
  "no plan": offered("Exit plan mode?", expect.stringMatching(/^Yes/), "No"),
  "rewind list": {
    menu: true,
    rewind: {
      entries: [
        { text: "first message", current: false },
        { text: "second message…", current: false },
        { text: expect.stringMatching(/^a very long.*…$/), current: false },
        { text: "third", current: false },
        { text: "(current)", current: true },
      ],
      highlighted: 1,
      above: 0,
    },
  },
  "rewind list, code not kept": {
    menu: true,
    rewind: {
      entries: ["say first message", "say second message", 'call Write {"file_path":"a b.txt","content":"x"}']
        .map((text) => ({ text, current: false }))
        .concat({ text: "(current)", current: true }),
      highlighted: 1,
      above: 0,
    },
  },
  "rewind list, scrolled": {
    menu: true,
    rewind: {
      // "review my changes" is a message, not what a message changed.
      entries: ["message number 7", "message number 8", "message number 9", "message number 10", "review my changes"]
        .map((text) => ({ text, current: false }))
        .concat({ text: expect.stringContaining("call Write"), current: false }),
      highlighted: 5,
      above: 7,
    },
  },
  "rewind, confirm": offered(
    "Rewind",
    "Restore conversation",
    "Summarize from here",
    "Summarize up to here",
    "Never mind",
  ),
  "nothing to rewind": { menu: true },
  "side question, pending": { menu: true, working: true, aside: { question: "wait 1500 and what", answer: null } },
  help: offered("Help"),
  "help, scrolled": offered("Help"),
  "side question": { menu: true, aside: { question: "what is this", answer: "Answer 9 from the stand-in model." } },
  "hint: prompt suggestion": ready("auto"),
  "hint: prompt suggestion, theme of 16 colours": ready("auto"),
  "hint: server trouble": ready("auto"),
  "hint without colours": ready("auto", { typed: "Send a message to try again" }),
  "typed text, cursor at its start": ready("auto", { typed: "draft" }),
  "hint: to be fixed by the person": ready("auto"),
  "hint: first start": ready("auto"),
  "half typed: arguments of a command": ready("auto", { typed: "/compact " }),
  "the same box with typed text": ready("auto", { typed: "run" }),
  "panel of background subagents": ready("bypassPermissions"),
  "panel: a subagent is selected": ready(),
  // Nothing of what shows there says anything of the agent itself.
  "a subagent's view": {},
  "a subagent's view, text typed": { mode: "bypassPermissions", typed: "say for the main agent" },
  "a subagent's view, back": {},
  "screen-reader mode: conversation": {},
  "vim: INSERT": ready("auto"),
  "vim: a shell command": ready(undefined, { typed: "!ls" }),
  "vim: NORMAL": ready("auto"),
  "key bindings: Enter breaks the line": ready("auto", { typed: "say hi\n" }),
  survey: ready("auto"),
  "survey: may we read the conversation?": ready("auto"),
  "limit of 5 hours": ready("auto", { later: true }),
  "limit of 5 hours: a narrow terminal": ready("acceptEdits", { later: true }),
  "limit of the week: a menu by itself": offered("What do you want to do?", ...Array(4).fill(expect.any(String))),
  "dialog: terms": offered("Updates to Consumer Terms and Policies", ...Array(2).fill(expect.any(String)), "Not now"),
  "dialog: auto mode as the default": offered(
    "Make auto mode your default permission mode?",
    "Yes, set auto mode as my default permission mode",
    "No, keep plan mode",
  ),
  "dialog: auto mode as the default, typed into": offered(
    "Make auto mode your default permission mode?",
    "Yes, set auto mode as my default permission mode",
    "No, keep plan mode",
  ),
  "dialog: full-screen renderer offered": offered("Try the new fullscreen renderer?", "Yes, try it", "Not now"),
  "dialog: classifier of auto mode": offered(expect.stringMatching(/^We're changing auto mode/), "Confirm (Enter)"),
  "dialog: auto mode without its checks": offered(
    "Auto mode can't check actions in this session",
    "Stay in auto mode (Enter)",
    "Leave for accept edits mode and stop (Shift+Tab)",
  ),
  "dialog: Claude in Chrome": offered("Claude in Chrome", "Confirm (Enter)"),
  "dialog: settings": offered("Settings Error", ...Array(3).fill(expect.any(String))),
  "dialog: MCP servers of the project": { menu: true, offered: expect.arrayContaining(["[✔] one", "[✔] two"]) },
  "dialog: question that goes on by itself": {
    menu: true,
    offered: any,
    ask: question("Which colour?", 1, ["Red", "Blue", "Type something else"]),
  },
  "question of two paragraphs": {
    menu: true,
    offered: any,
    ask: question("The cart is broken. Which way do you want?", 1, ["Red", "Blue", "Type something else"]),
  },
  "full-screen renderer": ready("auto"),
  "working, less motion": ready("acceptEdits", { working: true }),
  "permission with a report key": { menu: true, offered: expect.arrayContaining(["Bash command", "Yes", "No"]) },
  "narrow: trust, a worktree's repository": {
    menu: true,
    offered: any,
    trust: {
      path: "/home/ann/Work/a rather long folder name (of mine)/shop-for-everything-and-more-of-the-same-thing-again-and-again",
      highlighted: "no",
    },
  },
  "narrow: trust, a path that begins on a line of its own": {
    menu: true,
    offered: any,
    trust: { path: "/home/ann/Work/My App", highlighted: "no" },
  },
  "narrow: trust, path cut": { menu: true, offered: any, trust: { path: "", highlighted: "no" } },
  "narrow: added folder, Enter came too soon": {
    menu: true,
    offered: any,
    folder: { path: "/usr/share", highlighted: "no" },
  },
  "narrow: question, cut off": {
    menu: true,
    offered: any,
    ask: expect.objectContaining({ kind: "question", cursor: 1 }),
  },
  "narrow: ticks, words typed": { menu: true, ask: expect.objectContaining({ cursor: 5, multi: true }) },
  "narrow: questions, a bar of two lines": {
    menu: true,
    offered: any,
    ask: expect.objectContaining({ prompt: expect.stringMatching(/^Which of these ways .* once\?$/) }),
  },
  // The same menu wherever the highlight stands.
  "narrow: rewind, summarize from here": offered(
    "Rewind",
    "Restore conversation",
    "Summarize from here",
    "Summarize up to here",
    "Never mind",
  ),
  "narrow: bypass warning, cut off": offered(expect.any(String), "No, exit", "Yes, I accept"),
  "narrow: rewinding": { working: true },
  "narrow: nothing to rewind, below a notice": { menu: true },
  "side question above the box, right after the start": {
    menu: true,
    working: true,
    aside: { question: "what is this", answer: "quick answer" },
  },
  "many side questions": {
    menu: true,
    aside: { question: "what is this", answer: "Answer 30 from the stand-in model." },
  },
  "narrow: third side question": {
    menu: true,
    aside: { question: "the third?", answer: "Answer 4 from the stand-in model." },
  },
};

describe("Claude Code's screens", () => {
  test.each(screenNames)("%s", (name) => expect(readAll(screenOf(name))).toEqual(expected[name]));
  // Pairs of a screen and the part of its menu that matters. They cover options without numbers, a
  // highlight that isn't on the first row, and labels that go on in the next row: `Individual,`
  // and `Team` are joined with a blank, while `terminal-br` and `eaks` are one word and are joined
  // without. In the context, blank rows and rows of dashes are gone.
  test.each([
    [
      "  Allow external CLAUDE.md file imports?\n\n  ❯ No, disable external imports\n    Yes, allow external imports\n\n  enter to confirm · esc to disable",
      { options: ["No, disable external imports", "Yes, allow external imports"], highlighted: 0 },
    ],
    [
      "  Login\n\n  Select login method:\n\n  ❯ 1. Claude account · Individual,\n       Team, or Enterprise\n    2. Console account\n\n  esc to cancel",
      { options: ["Claude account · Individual, Team, or Enterprise", "Console account"] },
    ],
    [
      " Bash command\n Do it\n\n╌╌╌╌\n touch a.txt\n╌╌╌╌\n\n Do you want to proceed?\n ❯ No\n   Yes\n\n tab to amend · esc to cancel",
      { options: ["No", "Yes"], highlighted: 0, context: "Do it\ntouch a.txt\nDo you want to proceed?" },
    ],
    [
      "  Detected a custom API key in your environment\n\n  ANTHROPIC_API_KEY: sk-1\n\n  Do you want to use this API key?\n\n    Yes\n  ❯ No (recommended)\n\n  enter to confirm · esc to cancel",
      { options: ["Yes", "No (recommended)"], context: "ANTHROPIC_API_KEY: sk-1\nDo you want to use this API key?" },
    ],
    [
      "  2 new MCP servers found\n\n  ❯ [✔] a-name-that-the-terminal-br\n        eaks\n    [ ] second\n       Enable selected\n\n  space to select · esc to reject all",
      { options: ["[✔] a-name-that-the-terminal-breaks", "[ ] second", "Enable selected"] },
    ],
  ])("a dialog that can be answered in the window, %#", (screen, menu) => {
    // The row of `▔` is the upper edge of the dialog, which the screens in the table don't bring
    // along.
    const found = ui.genericMenu(shown(`${"▔".repeat(60)}\n${screen}`))!;
    expect(found).toMatchObject(menu);
    // toMatchObject ignores fields it isn't told of, so the absence of both flags has to be
    // checked on its own. Undefined is not the same as false here: the screens of the first run
    // have `cancellable` set to false.
    expect([found.terminalOnly, found.cancellable]).toEqual([undefined, undefined]);
  });
  // The lists hold the last lines of the talk with their indentation: `  say one` goes on with the
  // message that `❯ wait 6000` begins.
  test.each([
    ["working, draft typed", ["❯ wait 6000", "  say one", '  call Bash {"command":"sleep 20","description":"x"}']],
    ["hint: prompt suggestion", ["❯ say hi", "● hi", "❯ say ho", "● ho"]],
    [
      "permission: WebFetch",
      ['❯ call WebFetch {"url":"https://example.com/","prompt":"title"}', "● Fetch(https://example.com/)"],
    ],
    ["trust, yes", []],
  ])("what was said, without the program's own lines: %s", (name, said) => {
    const lines = ui.talkText!(shown(screenOf(name)))
      .split("\n")
      .map((line) => line.trimEnd());
    // Blank lines don't count. Only the end is compared, so a line of the program left over below
    // the talk fails, while earlier talk stays open. For an empty list the slice still takes one
    // line, so `[]` holds only when nothing at all remains.
    expect(lines.filter(Boolean).slice(-Math.max(1, said.length))).toEqual(said);
  });
  test("a notice that is longer than the terminal is read on a larger one", () => {
    // The notice as a terminal of 24 rows would show it, without its end. One more row is then
    // added: a blank one leaves the notice cut, the line with its keys completes it.
    const rows = screenOf("dialog: auto mode without its checks").split("\n").slice(0, 24);
    const shownOf = (last: string) => ui.isCut(shown([...rows, last].join("\n")));
    expect([shownOf(""), shownOf("  enter to stay in auto mode · esc to cancel")]).toEqual([true, false]);
    // A long conversation fills it to the last line.
    expect(ui.isCut(shown(shown(screenOf("transcript view")).text.trimEnd()))).toBe(false);
  });

  test("a command of which no terminal shows the beginning isn't taken for what it shows", () => {
    const menu = ui.genericMenu(shown(screenOf("permission: a long command that the terminal alone asks about")))!;
    // Only the first three lines are pinned. The line about the missing ones has to come first, so
    // that what follows it can't pass for the beginning.
    expect(menu.context.split("\n").slice(0, 3)).toEqual([
      "[… the first 2 lines stand in the conversation …]",
      "Make",
      "touch file-0.txt",
    ]);
  });

  test("of a list that is longer than the terminal nothing can be chosen", () => {
    // The `↓` stands in the column of the highlight's mark and says that the list goes on below.
    const screen =
      "  ❯ [✔] one\n    [✔] two\n  ↓ [✔] three\n       Enable selected\n\n  space to select · esc to reject all";
    expect([ui.anyMenu(shown(screen)), ui.isCut(shown(screen))]).toEqual([true, true]);
    // The menu itself is found, only its options are withheld. An empty array matches nothing but
    // an empty array, also under toMatchObject.
    expect(ui.genericMenu(shown(screen))).toMatchObject({ options: [] });
  });
  // Each case gives the hint under the question, the text in the box and whether the prompt waits.
  // In the last one `✻ Worked for 3s` follows the hint, and the same words no longer mean a
  // waiting prompt.
  test.each([
    ["Send or clear your message to answer · ctrl+s to stash", "say th", true],
    ["You can answer in a moment", "", true],
    ["You can answer in a moment\n\n✻ Worked for 3s", "", false],
  ])("a prompt that takes no keys while something is written: %s", (hint, typed, waits) => {
    const rule = "─".repeat(94);
    // No option has the mark `❯`: the question is in view but has no highlight, as the keys go to
    // the input box below it.
    const asks = " Do you want to proceed?\n   1. Yes\n   2. No\n";
    const screen = shown(
      `${rule}\n${asks}\n  ${hint}\n${" ".repeat(70)}◐ medium · /effort\n${rule}\n❯ ${typed}\n${rule}\n  ok`,
    );
    // The last two values are the same in all cases: there is no menu to answer, and the box takes
    // text. Of these three readers only promptWaits tells that a question is pending.
    expect([ui.promptWaits(screen), ui.anyMenu(screen), ui.inputReady(screen)]).toEqual([waits, false, true]);
  });
  test("the mark of a shell command that stands there as a word", () => {
    const box = (row: string, hint: string) => shown(`${"─".repeat(94)}\n${row}\n${"─".repeat(94)}\n  ${hint}`);
    // In the first box `!` is plain text behind the prompt mark. In the second it stands in the
    // mark's place, which is shell mode itself and not a word. The third has none.
    const says = [box("❯ !ls", "⏸ manual mode on"), box("! ls", "! for shell mode"), box("❯ look", "ok")];
    // map also passes the index and the list, and calls the reader without its object. So
    // saysShellMark must not need `this`, nor give a second parameter a meaning.
    expect(says.map(ui.saysShellMark)).toEqual([true, false, false]);
  });
  // While the answer is still being written the result is null, not the words `Answering…`.
  test.each([
    ["    ✻ Answering…", "esc to close", null],
    ["    It is ann.", "c to copy · f to fork · esc to close", "It is ann."],
  ])("a side question above the box, which takes nothing then: %s", (says, keys, answer) => {
    const rule = "─".repeat(94);
    const waits = "  A request is waiting for your answer. It shows once this panel closes.";
    // Inside the panel a line about a waiting request stands under the answer, and more text
    // follows below the keys. Neither may end up in `answer`, which is `It is ann.` alone.
    const aside = `\n  /btw who is this\n\n${says}\n\n${waits}\n\n  ${keys}\n\n\n  Waiting for permission…\n`;
    const screen = shown(`❯ say hi\n${aside}${rule}\n❯ \n${rule}\n  ok`);
    expect(ui.btwOverlay(screen)).toEqual({ question: "who is this", answer });
    // An empty box is drawn below the panel, yet the input isn't ready: as long as the panel is
    // open, it counts as the menu.
    expect([ui.anyMenu(screen), ui.inputReady(screen), ui.isCut(screen)]).toEqual([true, false, false]);
  });
  test("a side question below a plain rule, as the program draws it for who wants no full screen", () => {
    // Only the upper edge changes: the first row of `▔` becomes a plain rule that ends in a name.
    // The result has to equal the one in the table, so btwOverlay must not depend on how the edge
    // is drawn.
    const screen = screenOf("side question").replace(/^▔+$/m, `${"─".repeat(94)} bob ─`);
    expect(ui.btwOverlay(shown(screen))).toEqual((expected["side question"] as { aside: object }).aside);
  });
  test.each(screenNames)("%s, with its hints in capitals", (name) => {
    // Only a key's name directly before ` to` changes: `esc to cancel` becomes `Esc to cancel`,
    // and `shift+tab to cycle` becomes `shift+Tab to cycle`. A label that ends in `(shift+tab)`
    // stays as it is, so the same table can serve for the result.
    const capital = screenOf(name).replace(
      /\b(enter|esc|tab|space) to\b/g,
      (hint) => hint[0]!.toUpperCase() + hint.slice(1),
    );
    expect(readAll(capital)).toEqual(expected[name]);
  });
  test.each(screenNames)("%s, quoted in the conversation, is nothing to answer", (name) => {
    // What is left is an idle box in default mode. The whole result is compared, so a trace of the
    // quoted screen, such as its typed text or its own mode, fails.
    expect(readAll(quoted(screenOf(name)))).toEqual({ ready: true, mode: "default" });
  });

  test("only the program's question about a limit has an option that waits it out", () => {
    // `change` edits the text of the fixture before it is read, so one helper serves for the
    // screen as it is and for a variant of it.
    const waits = (name: string, change = (text: string) => text) =>
      ui.goOnLaterOption(ui.genericMenu(shown(change(screenOf(name))))!);
    // The result is an index from 0, so 1 is the second option; -1 means that there is none.
    expect(waits("limit of the week: a menu by itself")).toBe(1);
    // The command speaks of waiting and going on, but it stands inside an option of a permission
    // prompt. Such words alone must not be enough.
    const command = "Yes, and don't ask again for: echo wait here, then continue automatically";
    expect(waits("permission: Bash", (text) => text.replace(/Yes, and always.*/, command))).toBe(-1);
  });

  // Gives the screen cut off at the top at each row, and for each cut the cursor in each row that
  // is left. A screen of 3 rows gives 3 + 2 + 1 = 6 variants, so the number grows with the square
  // of the height.
  const cutAt = (name: string) => {
    const { text, ...screen } = shown(screenOf(name));
    const rows = text.split("\n");
    return rows.flatMap((_, from) =>
      rows.slice(from).map((_, row) => {
        const left = rows.slice(from);
        // `text`, `cursor` and `rules` have to fit together: the rules are collected anew from the
        // rows that are left, since those above the cut are gone. Other fields still come from the
        // whole screen. Column 2 is where typing begins after a mark and a blank, so the cursor
        // stands as it would in an input box.
        return {
          ...screen,
          text: left.join("\n"),
          cursor: { row, column: 2 },
          rules: left.filter((one) => /^──/.test(one)),
        };
      }),
    );
  };
  const ABOVE_BOX = "side question above the box, right after the start";
  // `ABOVE_BOX` is left out because an input box stands below its panel: once the panel is cut
  // away, that box remains and may count as ready. The next test cuts that screen in its own way.
  // A fixture without an entry in `expected` throws here, while the tests are still being
  // collected.
  const closed = screenNames.filter((name) => !("ready" in expected[name]!) && name !== ABOVE_BOX);
  test.each(closed)("%s, whose beginning is above the terminal, is no input box", (name) => {
    // The list is compared instead of its length, so a failure shows the cuts that were taken for
    // an input box.
    expect(cutAt(name).filter((screen) => ui.inputReady(screen))).toEqual([]);
  });

  // The number says how many rows are kept at most below the question: 6 leaves out the input box
  // under the panel, 100 leaves room for it.
  test.each([
    ["an idle box below it", ABOVE_BOX, 100],
    ["no box", ABOVE_BOX, 6],
    ["no box, in a narrow terminal", "narrow: third side question", 100],
  ])("a side question that begins above the terminal, with %s", (_, name, length) => {
    const { text, ...screen } = shown(screenOf(name).replace(/^▔+\n/m, ""));
    const rows = text.split("\n");
    // The cut begins one row below the last `/btw` row, so the question itself is out of view and
    // its answer is what remains.
    const from = rows.findLastIndex((row) => row.startsWith("  /btw ")) + 1;
    // The cursor stands below the kept rows, not in the panel: 6 rows have the numbers 0 to 5, and
    // the cursor is in row 6.
    const cut = { ...screen, text: rows.slice(from, from + length).join("\n"), cursor: { row: length, column: 0 } };
    expect([ui.inputReady(cut), ui.anyMenu(cut)]).toEqual([false, true]);
    // The question can't be read any more, so `…` takes its place, while the answer must still
    // come through.
    expect(ui.btwOverlay(cut)).toEqual({ question: "…", answer: expect.stringMatching(/answer|Answer/) });
  });

  // The rule that closes an input box starts in the first column. In the last case below, a rule
  // indented by six blanks belongs to the command being asked about and must not count as this
  // one.
  const FOOTER = ["─".repeat(60), "  ⏸ manual mode on · ? for shortcuts"];
  test.each([
    ["a long text", ["  one", "", "  two"], FOOTER, true],
    ["a long text with a rule in it", ["  one", `  ${"─".repeat(20)}`, "  two"], FOOTER, true],
    ["a dialog", [" Do you want to proceed?", " ❯ 1. Yes", "   2. No"], FOOTER, false],
    [
      "a dialog about such a screen",
      ["   echo", " ❯ 1. Yes", "   2. Yes, and don't ask again for", `      ${"─".repeat(60)}`],
      ["      ⏸ manual mode on"],
      false,
    ],
  ])("%s that begins above the terminal", (_, rows, below, isBox) => {
    // Built without `shown`, so there is no `rules` field and both readers have to manage without
    // it. The cursor is in the third row: `  more` is row 0, the first of `rows` is row 1 and the
    // second is row 2. In both dialogs that is the highlighted option.
    const screen = { text: ["  more", ...rows, ...below].join("\n"), cursor: { row: 2, column: 3 }, grey: {} };
    expect(ui.inputReady(screen)).toBe(isBox);
    expect(ui.anyMenu(screen)).toBe(!isBox);
  });

  // Draws a box 40 columns wide around the text. The first line follows the mark and a
  // non-breaking blank, the others are indented by two, so all of them start in column 2 and have
  // 38 columns. Indentation of the text's own comes on top of that.
  const boxWith = (typed: string) => {
    const rule = "─".repeat(40);
    const rows = typed.split("\n").map((line, at) => (at ? `  ${line}` : `❯\u00a0${line}`));
    return shown([rule, ...rows, rule].join("\n"));
  };

  // What the box shows, what was sent to it, and whether the one can stand for the other. `+5
  // lines` counts the breaks: `1` to `6` on lines of their own have five and match, `1` to `3`
  // have two and don't. A mark without a count stands for a long text of one line. When the
  // beginning is scrolled away, the end is enough. The count of a truncated text needn't agree:
  // 300 breaks match `+285 lines`. An empty text is never held, not even by an empty box.
  test.each([
    ["two\nlines", "two\nlines", true],
    ["words that\n  the program broke", "words that the program broke", true],
    ["[Pasted text #4 +5 lines]", "1\n2\n3\n4\n5\n6", true],
    ["[Pasted text #4 +5 lines]", "1\n2\n3", false],
    ["[Pasted text #4 +1\nline]", "1\n2", true],
    ["[Pasted text #3]", "word ".repeat(250), true],
    ["whose beginning is scrolled away, as it is long", "A text whose beginning is scrolled away, as it is long", true],
    ["a sign 👩‍👩‍ that the terminal lacks", "a sign 👩‍👩‍👧 that the terminal lacks", true],
    ["look: [Pasted text #4 +3 lines] and say", "look: 1\n2\n3\n4 and say", true],
    ["look: [Pasted text #4 +3 lines] and say", "look: 1\n2\n3\n4 and do", false],
    [
      "of a very lo[...Truncated text #3 +285 lines...] at its end",
      `All of a very long ${"text\n".repeat(300)} at its end`,
      true,
    ],
    ["#3 +285 lines...] at its end", `All of a very long ${"text\n".repeat(300)} at its end`, true],
    ["something else", "two\nlines", false],
    ["", "", false],
  ])("a box with %j holds %j: %s", (typed, text, holds) => {
    expect(ui.holdsText(boxWith(typed), text)).toBe(holds);
  });

  // A row that ends because the next word had no room is joined with a blank: `…in the next` takes
  // 34 of 38 columns, and ` line` would need 5 more. The 36 letters and `xx` become one word of 38
  // without a blank. Blank lines and the indentation of `  there` stay. A shell command in its
  // tags turns back into `!ls`, and the note about the interrupt goes.
  test.each([
    [
      "a thought that goes on in the next\nline and ends\n\n  there",
      "a thought that goes on in the next line and ends\n\n  there",
    ],
    [`${"x".repeat(36)}\nxx and more`, `${"x".repeat(38)} and more`],
    ["see [Pasted text #2 +2 lines], [Pasted text #3]", `see 1\n2\n3, ${"long ".repeat(200)}`],
    ["[Pasted text #7 +8 lines]", "[Pasted text #7 +8 lines]"],
    ["<bash-input>ls</bash-input>\n[Request interrupted by user]", "!ls"],
  ])("a draft that shows as %j was written as %j", (typed, written) => {
    // The list holds the texts that a mark may stand for. `+2 lines` picks `1\n2\n3`, which has
    // two breaks, and not `1\n2`; the mark without a count picks the long line. For `+8 lines`
    // nothing fits, so the mark stays as it is.
    expect(ui.draftText(boxWith(typed), ["long ".repeat(200), "1\n2", "1\n2\n3", "see"])).toBe(written);
  });

  // Rows of one paragraph are joined with a blank. `Unable to connect…` is chosen although two
  // paragraphs follow it, while `Goodbye` gives way to `See you`, the last one.
  test.each([
    ["No conversation found with session ID:\n0000-1", "No conversation found with session ID: 0000-1"],
    ["error: unknown option '--x'", "error: unknown option '--x'"],
    [
      "Unable to connect to Anthropic services and\nits hosts\n\nPlease check your internet connection.\n\nNote: see the docs",
      "Unable to connect to Anthropic services and its hosts",
    ],
    ["Goodbye\n\nSee you", "See you"],
  ])("a program that ended with %j says why", (screen, why) => expect(ui.lastLine(shown(screen))).toBe(why));

  test("an interrupt took when a new mark shows, not when an old one moves up", () => {
    const mark = "∷ Interrupted · What should Claude do instead?";
    // The old mark is in row 4 here. Both screens made from this one hold exactly one mark as
    // well, so counting marks couldn't tell the two cases apart.
    const before = ["● One", "", "❯ two", "", mark, "", "❯ three", "", "✻ Pondering…"];
    // Without the first three rows the old mark moves from row 4 to row 1, still above `❯ three`:
    // nothing new was interrupted.
    expect(interrupted(shown(before.join("\n")), shown([...before.slice(3), "more"].join("\n")))).toBe(false);
    // Here the old mark has left the screen and the new one stands below `❯ three`, in place of
    // the line that showed the work. It is in row 3, higher than the old one was, so the row's
    // number alone proves nothing.
    expect(interrupted(shown(before.join("\n")), shown([...before.slice(5, -1), mark].join("\n")))).toBe(true);
  });
});
