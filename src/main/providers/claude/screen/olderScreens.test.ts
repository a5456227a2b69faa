// Screens as older versions of Claude Code draw them.
import { describe, expect, test } from "vitest";
import { quoted, shown } from "../fixtures/screens";
import { claudeScreen as ui } from ".";

const rule = "─".repeat(80);
/**
 * An idle input box: a row with only the prompt mark between two rules, and a footer below. Tests
 * swap the footer for a line about the mode; the default one names no mode, so readMode gives null
 * for it.
 */
const box = (footer = "  ? for shortcuts") => `${rule}\n❯ \n${rule}\n${footer}`;

/**
 * The path breaks in the middle of a word, so the reader has to join `…terminal-win` and
 * `dow/shop` without a blank to get the folder's real name.
 */
const trust = `${rule}
 Accessing workspace:

 /home/ann/a-long-folder-name-that-does-not-fit-into-one-line-of-this-terminal-win
 dow/shop

 Quick safety check: Is this a project you created or one you trust?

 ❯ 1. Yes, I trust this folder
   2. No, exit

 Enter to confirm · Esc to cancel`;

const addDir = `${rule}
 Adding a new directory: /home/ann/.quillmoor/attachments

 This session hasn't worked here before.

 ❯ 1. Yes, add it
   2. No, start without it

 Esc to exit · To add it, press Enter`;

const plan = `${rule}
 Claude has written up a plan and is ready to execute. Would you like to proceed?

 ❯ 1. Yes, and auto-accept edits
   2. Yes, and manually approve edits
   3. No, keep planning`;

/**
 * The row `A warm one.` describes the option above it and has no number of its own, so this screen
 * counts as three rows, not four.
 */
const questions = `${rule}
←  ☐ Color  ☒ Size  ✔ Submit  →

Which color should the button have?

❯ 1. Red
     A warm one.
  2. Blue
  3. Type something.

Enter to select · Tab/Arrow keys to navigate · Esc to cancel`;

/**
 * Only the first two options get a tick box. The third, `Type something.`, stays without one, and
 * that must not keep the question from counting as `multi`.
 */
const ticks = questions.replace("1. Red", "1. [✔] Red").replace("2. Blue", "2. [ ] Blue");
const review = `←  ☒ Color  ✔ Submit  →

Review your answers

❯ 1. Submit answers
  2. Cancel

Enter to select`;
const single = questions.replace(/^←.*$/m, " ☐ Color");

/**
 * `No code changes` and `2 files changed` belong to the message above them and must not turn into
 * entries. `↑ 2 more` is no entry either: it comes back as `above`.
 */
const rewind = `  Rewind

  Restore the code and/or conversation to the point before…

  ↑ 2 more
    fix the tests
    No code changes
  ❯ add a button
    2 files changed
    (current)

  Enter to continue · Esc to exit`;

const notice = `${rule}
 Usage credits

 This account may use extra credits.

 Enter to confirm · Esc to cancel`;

describe("older screens", () => {
  test("prompts about folders", () => {
    const path = "/home/ann/a-long-folder-name-that-does-not-fit-into-one-line-of-this-terminal-window/shop";
    expect(ui.trustPrompt(shown(trust))).toEqual({ path, highlighted: "yes" });
    expect(ui.addDirPrompt!(shown(addDir))).toEqual({ path: "/home/ann/.quillmoor/attachments", highlighted: "yes" });
    // The same screen without its label must give null: a path above a Yes and a No isn't enough
    // for this reader.
    expect(ui.addDirPrompt!(shown(addDir.replace("Adding a new directory:", "")))).toBeNull();
  });

  test("the plan menu and questions", () => {
    // `highlighted` counts from 0, while the `cursor` of parseAsk below is the row's number and
    // counts from 1: the first option gives 0 here and 1 there.
    expect(ui.planMenu(shown(plan))).toMatchObject({ highlighted: 0, options: { length: 3, 2: "No, keep planning" } });
    const prompt = "Which color should the button have?";
    expect(ui.parseAsk(shown(questions))).toMatchObject({ kind: "question", prompt, cursor: 1, multi: false });
    expect(ui.parseAsk(shown(single))).toMatchObject({ prompt, rows: { length: 3 } });
    expect(ui.parseAsk(shown(ticks))).toMatchObject({ multi: true, rows: [{ checked: true }, { checked: false }, {}] });
    expect(ui.parseAsk(shown(review))).toMatchObject({ kind: "review", cursor: 1 });
  });

  test("the rewind list without gaps", () => {
    expect(ui.rewindList(shown(rewind))).toEqual({
      entries: [
        { text: "fix the tests", current: false },
        { text: "add a button", current: false },
        { text: "(current)", current: true },
      ],
      highlighted: 1,
      above: 2,
    });
  });

  test("a notice without options is offered as one to confirm", () => {
    expect(ui.genericMenu(shown(notice))).toMatchObject({ title: "Usage credits", options: ["Confirm (Enter)"] });
  });

  test.each([
    [
      "Choose the text style that looks best with your terminal\n\n❯ Dark mode ✔\n  Light mode\n",
      "Choose the text style",
      2,
    ],
    [
      "Welcome to Claude Code v2\n\nSelect login method:\n\n❯ 1. Subscription\n  2. Console\n",
      "Select login method",
      2,
    ],
    ["Browser didn't open? Use the url below to sign in\n\nhttps://example.com/\n", "Sign in to Claude Code", 0],
    ["Security notes:\n\n1. Claude can make mistakes\n\nPress Enter to continue…", "Security notes", 1],
  ])("first run, %#", (screen, title, options) => {
    expect(ui.genericMenu(shown(screen))).toMatchObject({
      title: expect.stringContaining(title),
      options: { length: options },
    });
    // `toBe(false)` also fails for undefined, so neither a missing menu nor a menu that leaves the
    // field out gets through.
    expect(ui.genericMenu(shown(screen))?.cancellable).toBe(false);
    expect([ui.anyMenu(shown(screen)), ui.inputReady(shown(screen))]).toEqual([true, false]);
  });

  test.each(Object.entries({ trust, addDir, plan, questions, ticks, review, single, rewind, notice }))(
    "%s is a menu, unless it is quoted",
    (_name, screen) => {
      expect([ui.anyMenu(shown(screen)), ui.inputReady(shown(screen))]).toEqual([true, false]);
      const talk = quoted(screen);
      // Talk that quotes a dialog must not be answered: the input counts as ready, and both
      // readers that could offer options give null.
      expect([
        ui.anyMenu(shown(talk)),
        ui.inputReady(shown(talk)),
        ui.genericMenu(shown(talk)),
        ui.parseAsk(shown(talk)),
      ]).toEqual([false, true, null, null]);
    },
  );

  test("the state of the program", () => {
    expect(ui.looksWorking(shown(`✻ Pondering… (12s · esc to interrupt)\n\n${box()}`))).toBe(true);
    // The same words inside an answer, behind `●`, are no status line.
    expect(ui.looksWorking(shown(`● Press esc to interrupt it.\n\n${box()}`))).toBe(false);
    expect(ui.readMode(shown(box("  ⏵⏵ bypass permissions on (shift+tab to cycle)")))).toBe("bypassPermissions");
    expect(ui.readMode(shown(box("  ⏵⏵ don't ask on")))).toBe("dontAsk");
    expect(ui.readMode(shown(box()))).toBeNull();
    expect(ui.typedText!(shown(box()))).toBe("");
    expect(ui.autoUnavailable(shown(box("  auto mode unavailable for this plan")))).toBe(true);
  });

  test("a finished list in an answer is no menu", () => {
    // Each list breaks one rule: the numbers jump from 1 to 3, no row has the mark, two rows have
    // it, or more text follows below the options.
    for (const list of [
      "❯ 1. Yes\n  3. No",
      "  1. Yes\n  2. No",
      "❯ 1. Yes\n❯ 2. No",
      "❯ 1. Yes\n  2. No\n\n● Done.",
    ]) {
      expect(ui.genericMenu(shown(list))).toBeNull();
    }
  });
});
