/*
 * Checks the message box's state, its undo stack, the suggestions, the live Markdown marks and the
 * test for pasted files, all without rendering a component. The box tests go through a small
 * helper that types whole texts and reads the result. Time matters in them: words that came back
 * count as unseen for 500 ms, so calls made right after each other fall inside that window, and
 * `seen` jumps beyond it.
 */
import { afterEach, describe, expect, test, vi } from "vitest";
import { partsOf, withoutSigns } from "../../../shared/pasted";
import { namesOnly } from "./attach";
import { createBox, messageOf } from "./box";
import { liveMarks } from "./liveMarks";
import { foldersOf, suggest } from "./suggest";
import { UndoStack } from "./undo";

/** By now they have seen what came back. */
function seen(): void {
  // One second is more than the 500 ms of the box. The clock then stands still, so whatever comes
  // back after this call stays unseen until `seen` is called again.
  const now = performance.now() + 1_000;
  vi.spyOn(performance, "now").mockReturnValue(now);
}
// Without this the frozen clock would leak into the tests that follow.
afterEach(() => void vi.restoreAllMocks());

/**
 * A fresh box whose previews are released into nothing. `write` hands over the whole new text, as
 * an editor does, not just the added letters, and leaves the caret at its end.
 */
const box = () => {
  const made = createBox(() => {});
  const write = (text: string) => made.typed(text, "type", text.length);
  const text = () => made.state.getState().text;
  return { ...made, write, text };
};

describe("a message that didn't go out", () => {
  test("comes back before what was written since, in the order it was sent", () => {
    const { write, take, putBack, quote, text, state } = box();
    write("first");
    quote("said", "why");
    const first = take()!;
    write("second");
    const second = take()!;
    expect([text(), state.getState().quotes]).toEqual(["", []]);
    write("third, hal");
    putBack(first);
    putBack(second);
    // After the first return the box remembers "first" as held at the start. The second one goes
    // behind that and before the draft, which keeps the order of sending.
    expect(text()).toBe("first\nsecond\nthird, hal");
    expect(state.getState()).toMatchObject({ caret: text().length, quotes: [{ text: "said", note: "why" }], sent: [] });
  });

  test("and was edited since keeps the edit", () => {
    const { write, take, putBack, text } = box();
    write("one");
    const one = take()!;
    write("two");
    const two = take()!;
    putBack(one);
    // The text no longer starts with the line "one", so the box stops treating it as held. It is
    // now part of the draft, and "two" goes before all of it.
    write("one, changed");
    putBack(two);
    expect(text()).toBe("two\none, changed");
  });

  test("isn't glued to what is being typed when it comes", () => {
    const { write, take, putBack, comeBack, text, state } = box();
    write("first");
    const first = take()!;
    putBack(first);
    // The "s" was typed right behind words that had just come back, so it begins a line of its
    // own. The caret moves from 6 to 7 to make up for the added line break.
    write("firsts");
    expect([text(), state.getState().caret]).toEqual(["first\ns", 7]);
    write("first\nse");
    expect(text()).toBe("first\nse");
    // "first" is still unseen, so this take leaves it in the box and sends only what was typed
    // beside it.
    expect(take()!.words).toBe("se");
    seen();
    expect(take()!.words).toBe("first");
    comeBack("taken back", true);
    write("taken back!ls");
    expect(text()).toBe("taken back\n!ls");
  });

  test("or was taken back leaves what is being typed as it was", () => {
    const { write, edit, take, comeBack, text, state } = box();
    write("and th");
    comeBack("the second", true);
    comeBack("the third", true);
    comeBack("the first");
    // Messages that only waited go behind the draft, the refused one before it. The caret stood at
    // 6 in "and th"; "the first" and its line break add 10, which gives 16.
    expect([text(), state.getState().caret]).toEqual(["the first\nand th\nthe second\nthe third", 16]);
    edit(text().replace("and th", "and then"), "type", 18);
    expect(take()!.words).toBe("and then");
    seen();
    comeBack("the fourth", true);
    expect([withoutSigns(take()!.words), text()]).toEqual(["the first\nthe second\nthe third", "the fourth"]);
  });

  test.each(["and ", "and\n"])("or was taken back leaves the blank behind what is being typed: %j", (draft) => {
    const { write, comeBack, text, state } = box();
    write(draft);
    comeBack("taken back", true);
    // Joining drops texts that are blank as a whole but doesn't trim the draft, so the caret still
    // stands right behind its last blank or line break.
    expect([text(), state.getState().caret]).toEqual([`${draft}\ntaken back`, draft.length]);
  });

  test("doesn't go along with what is sent at the moment when it comes", () => {
    for (const words of ["first", "!ls"]) {
      const { write, take, quote, putBack, text, state } = box();
      write(words);
      quote("said", "why");
      const first = take()!;
      write("second");
      putBack(first);
      expect(take()).toEqual({ words: "second", quotes: [], attachments: [] });
      expect([text(), state.getState().quotes]).toEqual([words, first.quotes]);
      // Nothing of the person's own is left beside the returned message, so there is nothing to
      // send until it has been seen.
      expect(take()).toBeUndefined();
      seen();
      // The quote returned under its old id, which is how the box kept it apart from the second
      // message; the whole therefore equals what was taken first.
      expect(take()).toEqual(first);
    }
  });

  test("isn't sent by an Enter that was meant for what stood there before, or for something else", () => {
    const { write, take, comeBack, quote, text, state } = box();
    for (const waited of [false, true]) {
      // Refused and merely waiting messages take different places around a draft, but both must be
      // held back from a hasty Enter.
      const back = (text: string) => comeBack(text, waited);
      back("stopped");
      back("and taken back");
      expect([take(), text()]).toEqual([undefined, "stopped\nand taken back"]);
      seen();
      expect(take()!.words).toBe("stopped\nand taken back");
      write("a draft");
      back("stopped");
      expect([take()!.words, text()]).toEqual(["a draft", "stopped"]);
      // Who has changed it has seen it.
      write("stopped, changed");
      // The line "stopped" can't be found any more, so the box can't tell returned words from
      // typed ones and sends everything.
      expect(take()!.words).toBe("stopped, changed");
      back("stopped");
      // Handing in the very same text, with nothing else beside the returned words, clears the
      // note of what is unseen. Otherwise the next take would be undefined.
      write("stopped");
      expect(take()!.words).toBe("stopped");
      // The same, typed once more.
      write("a draft");
      back("stopped");
      // This overwrites the returned words too. The take after it must forget them, or the
      // "stopped" typed next would pass for unseen and stay behind.
      write("something else");
      take();
      write("stopped");
      expect(take()!.words).toBe("stopped");
    }
    quote("said");
    comeBack("taken back", true);
    // A quote alone is enough to send. Only quotes that came back are held, and this one was the
    // person's own.
    expect([take()!.quotes.length, text(), state.getState().quotes]).toEqual([1, "taken back", []]);
  });

  test("stands behind a “/clear” that was taken back with it", () => {
    const { comeBack, text } = box();
    for (const one of ["look", "!ls", "/clear", "do this", "!pwd", "and that"]) comeBack(one, true);
    expect(text()).toBe("look\n!ls\n/clear\ndo this\n!pwd\nand that");
  });

  test("stands before a command, which would take it for its own words", () => {
    const { write, take, putBack, comeBack, text, state } = box();
    for (const command of ["/btw why?", "!ls"]) {
      write(command);
      const first = take()!;
      write("message");
      const second = take()!;
      write("next");
      putBack(first);
      // The command is passed on before the draft, as any refused message is, yet it has to end up
      // behind it. The caret is looked up in the joined text and so stays at the end of "next".
      expect([text(), state.getState().caret]).toEqual([`next\n${command}`, 4]);
      putBack(second);
      expect(text()).toBe(`message\nnext\n${command}`);
      write(command);
      comeBack("taken back", true);
      expect(text()).toBe(`taken back\n${command}`);
    }
  });

  test("makes no room for a rewound one, as a draft does", () => {
    const { write, take, putBack, replace, text } = box();
    write("sent to an open menu");
    const refused = take()!;
    write("a draft");
    putBack(refused);
    replace("rewound");
    // Only the draft gives way: the refused message is still held at the start, and the new text
    // follows it.
    expect(text()).toBe("sent to an open menu\nrewound");
    write("another draft");
    // "another draft" overwrote the held words, so nothing is kept this time.
    replace("rewound again");
    expect(text()).toBe("rewound again");
  });
});

test("a stopped message comes back as it was put together; one from elsewhere as its text", () => {
  const { write, take, attach, comeBack, state, text } = box();
  write("fix it");
  attach({ name: "a.png", path: "/a.png" });
  const sent = messageOf(take()!);
  write("meanwhile");
  // Its text matches the message taken last, so the box puts back the stored parts, attachment
  // included, and strikes the words from the sent list.
  comeBack(sent);
  expect(text()).toBe("fix it\nmeanwhile");
  expect(state.getState()).toMatchObject({ attachments: [{ path: "/a.png" }], sent: [] });
  comeBack("from another window");
  expect(text()).toContain("from another window");
});

test("walking through what was sent keeps the draft aside", () => {
  const { write, take, older, newer, toDraft, search, text } = box();
  for (const one of ["run the tests", "look at Tax", "thanks"]) {
    write(one);
    take();
  }
  write("my draft");
  // The calls run in the order of the array. Sent messages are kept newest first; the fourth step
  // finds nothing older, returns false and leaves the text alone.
  expect([older(), text(), older(), text(), older(), older(), text()]).toEqual([
    true,
    "thanks",
    true,
    "look at Tax",
    true,
    false,
    "run the tests",
  ]);
  expect([toDraft(), text(), newer()]).toEqual([true, "my draft", false]);
  write("ta");
  search();
  expect(text()).toBe("look at Tax");
  // The term "ta" is kept from the first search, though the box now shows "look at Tax". With no
  // older match, the text stays.
  search();
  expect(text()).toBe("look at Tax");
});

test("what comes back while an older message shows keeps it and the draft", () => {
  const { write, take, older, toDraft, putBack, text } = box();
  write("run the tests");
  take();
  write("refused");
  const refused = take()!;
  write("my draft");
  older();
  older();
  putBack(refused);
  // The return ends the walk: the draft that waited aside and the older message on show are
  // joined, and the refused one goes before both. No draft is left to go back to.
  expect([text(), toDraft()]).toEqual(["refused\nmy draft\nrun the tests", false]);
});

test("a picture that is still on its way goes out with the message", async () => {
  const { write, take, attach, awaits, whenWhole } = box();
  write("look");
  let arrive = () => {};
  // The promise settles only after its file is attached, so whoever waits for it finds the file in
  // the box.
  awaits(new Promise<void>((resolve) => (arrive = resolve)).then(() => attach({ name: "a", path: "/a.png" })));
  const sent = new Promise((resolve) => whenWhole(() => resolve(take())));
  let marked = () => {};
  // This one begins after `whenWhole` has started to wait for the first. It must look again once
  // that has settled, or "b" would be left out.
  awaits(new Promise<void>((resolve) => (marked = resolve)).then(() => attach({ name: "b", path: "/b.png" })));
  arrive();
  setTimeout(marked, 5);
  // What was begun while it waited goes along, too.
  expect(await sent).toMatchObject({ words: "look", attachments: [{ path: "/a.png" }, { path: "/b.png" }] });
});

describe("what was pasted", () => {
  const log = ["a log", "with more", "lines than", "are typed"].join("\n");
  /** As it would go out: typed words, and [what was pasted]. */
  const parts = (message: string) => partsOf(message).map(({ typed, text }) => (typed ? text : `[${text}]`));
  const pasting = () => {
    const made = box();
    // The new text goes in with the kind "paste", which makes the box mark the added part as
    // pasted. The caret of 0 doesn't matter to what is sent.
    const paste = (text: string) => made.typed(made.text() + text, "paste", 0);
    const sends = () => parts(messageOf(made.parts()));
    return { ...made, paste, sends };
  };

  test("stays that when it is edited, undone, recalled, or comes back", () => {
    const { write, paste, sends, text, take, putBack, comeBack, older, undo, clear } = pasting();
    write("See\n");
    paste(log);
    write(`${text()}\nand say why`);
    const whole = ["See\n", `[${log}]`, "\nand say why"];
    expect(sends()).toEqual(whole);
    write(text().replace("with", "without"));
    expect(sends()).toEqual(["See\n", `[${log.replace("with", "without")}]`, "\nand say why"]);
    // Both the added line and the change inside the log were typed in one burst, so a single undo
    // takes back the two of them and stops at the paste.
    undo();
    expect(sends()).toEqual(whole.slice(0, 2));
    write(`${text()}\nand say why`);
    const sent = take()!;
    write("more");
    putBack(sent);
    expect(sends()).toEqual([...whole.slice(0, 2), "\nand say why\nmore"]);
    // Right now only what stood there before would go out.
    seen();
    take();
    older();
    expect(sends()).toEqual([...whole.slice(0, 2), "\nand say why\nmore"]);
    clear();
    // The last message taken was the longer one with "more", so this one returns as plain text.
    // What was pasted must be readable from the message itself.
    comeBack(messageOf(sent));
    expect(sends()).toEqual(whole);
  });

  test("is found again together with the words before it", () => {
    const { write, take, search, text } = pasting();
    write("/review this\nand\nthat");
    take();
    write("/review this");
    search();
    expect(text()).toBe("/review this\nand\nthat");
  });

  test("is all of it, or nothing, where somebody typed over it", () => {
    const { write, paste, sends, text } = pasting();
    paste(log);
    expect(sends()).toEqual([`[${log}]`]);
    // None of the log is left, so no piece of the new text may still count as pasted, although it
    // has just as many lines.
    write("one\ntwo\nthree\nfour");
    expect(sends()).toEqual(["one\ntwo\nthree\nfour"]);
    expect(text()).toBe("one\ntwo\nthree\nfour");
  });

  test("and what was quoted stand apart from the words beside them", () => {
    const { write, quote, sends } = pasting();
    quote(log, "why?");
    write("so");
    // The quoted lines each get "> " and count as pasted; the note and the words behind it count
    // as typed.
    expect(sends()).toEqual([`[${log.replace(/^/gm, "> ")}\n\n]`, "why?\n\nso"]);
  });
});

test("a burst of typing is one step back, a paste its own", () => {
  const stack = new UndoStack({ text: "", caret: 0 });
  const at = (text: string) => ({ text, caret: text.length });
  stack.record(at("a"), "type", 0);
  stack.record(at("ab"), "type", 900);
  stack.record(at("ab PASTED"), "edit", 1000);
  stack.record(at("ab PASTED c"), "type", 1100);
  stack.record(at("ab PASTED c d"), "type", 2200);
  // "a" and "ab" are 900 ms apart and form one step, so "a" never shows. The edit stands alone,
  // and the pause of 1100 ms before the last entry starts a new step. Past the beginning, undo
  // gives undefined.
  const back = Array.from({ length: 6 }, () => stack.undo()?.text);
  expect(back).toEqual(["ab PASTED c", "ab PASTED", "ab", "", undefined, undefined]);
  expect(stack.redo()?.text).toBe("ab");
  // A new entry after an undo cuts off what could have been redone.
  stack.record(at("new"), "edit", 3000);
  expect(stack.redo()).toBeUndefined();
});

describe("suggestions", () => {
  const command = (name: string, description = "", args = false) => ({ name, description, source: "built-in", args });
  const files = ["src/cart/total.ts", "src/a b.ts", "README.md", "total.ts"];
  // "review" has "clear" in its description only, so "/cl" finds it behind the command of that
  // name. "model" is the one command that takes arguments.
  const offer = {
    commands: [command("compact"), command("clear"), command("review", "clear words"), command("model", "", true)],
    paths: [...foldersOf(files), ...files],
  };
  /** "|" is the caret. */
  const at = (text: string) => suggest(text.replace("|", ""), text.indexOf("|"), offer);

  // A file ends in a blank, a folder doesn't, so that the path can go on; a path with a blank gets
  // quotes. An "@" inside a word offers nothing, and neither does a name that is already complete
  // around the caret, unless other paths fit it, as with "total.ts".
  test.each([
    ["/cl|", ["/clear", "/review"]],
    ["please /mod| x", ["/model "]],
    ["/compact|now", ["/compact "]],
    ["@src/|", ["@src/cart/", "@src/cart/total.ts ", '@"src/a b.ts" ']],
    ["me@src|", []],
    ["a /b c|", []],
    ["see @README.md|", []],
    ["see @READ|ME.md, and", []],
    ["see @total.ts|", ["@total.ts ", "@src/cart/total.ts "]],
  ])("%s", (text, inserts) => {
    expect(at(text).map((one) => one.insert)).toEqual(inserts);
  });

  test.each([
    ["@src/cart/to|tal", "@src/cart/total.ts "],
    ["/comp|act now", "/compact now"],
  ])("what stands behind the caret isn't doubled: %s", (text, result) => {
    // The fallback lets a missing suggestion fail at the comparison below instead of throwing
    // here.
    const [{ insert, from, to } = { insert: "", from: 0, to: 0 }] = at(text);
    const bare = text.replace("|", "");
    expect(bare.slice(0, from) + insert + bare.slice(to)).toBe(result);
  });
});

describe("live Markdown", () => {
  /** The marks as "kind:text"; "|" is the caret. */
  const marks = (marked: string) => {
    const at = marked.indexOf("|");
    const text = marked.replace("|", "");
    return liveMarks(text, { from: at, to: at }).map(({ from, to, kind }) => `${kind}:${text.slice(from, to)}`);
  };
  // Signs in the caret's line stay visible as "marker", and elsewhere they are hidden. Marks for
  // whole lines cover no text, hence the empty part behind their colon. Stars between digits and
  // signs inside a code block aren't formatting, and a fence that is never closed still makes code
  // of what follows.
  test.each([
    ["a **b**|", ["marker:**", "bold:b", "marker:**"]],
    ["a **b**\n|", ["hide:**", "bold:b", "hide:**"]],
    ["## Two\n#### four|", ["h2:", "hide:## "]],
    ["- a\n1. b\n|", ["bullet:-", "num:1."]],
    ["- a|", []],
    ["2*3*4 *x*\n|", ["hide:*", "italic:x", "hide:*"]],
    ["[a](b)\n|", ["hide:[", "link:a", "hide:](b)"]],
    ["```\n**x**\n```\n|", ["hide-line:", "codeline:", "hide-line:"]],
    ["|```\nx", ["fence:", "codeline:"]],
  ])("%j", (text, expected) => {
    expect(marks(text)).toEqual(expected);
  });
});

test("pictures are let go once the next message is sent", () => {
  const release = vi.fn();
  const { attach, take } = createBox(release);
  attach({ name: "a", path: "/a", preview: "blob:a" });
  take();
  // The message may yet be refused and come back with its picture, so the preview has to outlive
  // its own take.
  expect(release).not.toHaveBeenCalled();
  attach({ name: "b", path: "/b" });
  take();
  expect(release).toHaveBeenCalledWith("blob:a");
});

const IMG = '<meta charset="utf-8"><img src="https://site.test/cat.jpg">';

// An empty text adds nothing to the file. A lone web address counts as the picture's own only when
// the HTML holds an image; in a table it is a cell like any other. The file address matches
// because the name is also tried encoded, with "#" as %23.
test.each([
  ["", "image.png", IMG, true],
  ["https://site.test/cat.jpg", "image.png", IMG, true],
  ["file:///home/kim/issue%20%2312.png", "issue #12.png", "", true],
  ["/home/kim/issue #12.png\n", "issue #12.png", "", true],
  ["https://site.test/cat.jpg", "image.png", "<table><td>https://site.test/cat.jpg</td></table>", false],
  ["Cart\t12\nMail\t3\n", "image.png", "<table></table>", false],
])("a paste of %j with the file %s is that file alone, or text as well", (text, name, html, expected) => {
  expect(namesOnly(text, [{ name }], html)).toBe(expected);
});
