/*
 * Holds the written form of a message and its readers to each other: what composeMessage joins
 * must come apart again through splitCode, splitPicked, splitMentions and pairQuotes. The tables
 * after that pin down the edges: text that only resembles a form, mentions inside sentences,
 * tinted tokens and fenced blocks. A change to a prefix or a line break in the composed text has
 * to be matched in the readers, or the round trip fails.
 */
import { describe, expect, test } from "vitest";
import { codeContext, splitCode } from "../../text/sentCode";
import { composeMessage, type MessageParts } from "./compose";
import { highlight } from "./highlight";
import { pairQuotes, splitFenced, splitMentions, splitPicked, withoutAttached } from "./read";

/**
 * Fills in empty parts, so that a case names only what it is about.
 */
const parts = (more: Partial<MessageParts>): MessageParts => ({ quotes: [], files: [], picks: [], words: "", ...more });
const element = (tag: string) => `Element picked from http://localhost:3000/cart\nSelector: ${tag}.total\nText: "20"`;
const view = { label: "Tablet", w: 768, h: 1024 };

describe("the composed message", () => {
  test.each<[string, Partial<MessageParts>, string]>([
    ["words alone", { words: " hi\n" }, "hi"],
    ["a file stands right above the words", { files: ["/a b.txt"], words: "read" }, '@"/a b.txt"\nread'],
    [
      "picked things stand apart",
      { files: ["/a"], picks: [{ text: "X", path: "/p.png" }], words: "why" },
      '@"/a"\n\nX\nPicture of it: @"/p.png"\n\nwhy',
    ],
    [
      "one view for all stands once",
      {
        picks: [
          { text: "X", view },
          { text: "Y", view },
        ],
      },
      "View: Tablet 768×1024\nX\n\nY",
    ],
    ["else with its own", { picks: [{ text: "X" }, { text: "Y", view }] }, "X\n\nView: Tablet 768×1024\nY"],
    [
      "quotes come first, with their notes",
      {
        quotes: [
          { text: "a\n\nb", note: " why " },
          { text: "c", note: "" },
        ],
        words: "now",
      },
      "> a\n>\n> b\n\nwhy\n\n> c\n\nnow",
    ],
  ])("%s", (_, given, text) => {
    expect(composeMessage(parts(given))).toBe(text);
  });

  test("is read back as it was put together", () => {
    const code = codeContext({
      path: "src/a.ts",
      from: 3,
      to: 5,
      code: "const fence = '```';\n\n\nend",
      after: true,
      before: { from: 3, to: 3, code: "old" },
    });
    // Code travels as a pick without a view. The two picks thus share no view, and the line for it
    // stands above the first one alone.
    const text = composeMessage({
      quotes: [{ text: "first\n\nsecond", note: "why?" }],
      files: ["/home/kim/b.pdf"],
      picks: [{ text: element("b"), view, path: "/p.png" }, { text: code }],
      words: "Look at it.\n\nThen tell me.",
    });
    // Each reader works on what the one before it left over, in the order in which a sent message
    // is drawn.
    const { blocks, rest } = splitCode(text);
    expect(blocks).toEqual([
      {
        label: "a.ts:3–5",
        path: "src/a.ts",
        lines: "3–5",
        note: "after the change",
        code: "const fence = '```';\n\n\nend",
        before: { lines: "3", code: "old" },
      },
    ]);
    const { picks, rest: said } = splitPicked(rest);
    expect(picks).toEqual([
      {
        from: "http://localhost:3000/cart",
        label: "b on localhost:3000/cart",
        selector: "b.total",
        text: "20",
        picture: "/p.png",
        view,
      },
    ]);
    // The picture's path went out with its pick, so the attached file is the only mention left.
    const pieces = splitMentions(said);
    expect(pieces.filter((piece) => piece.file)).toEqual([{ file: true, text: "/home/kim/b.pdf" }]);
    // The paragraph after the quote becomes its note; the words behind it stay one piece despite
    // their blank line.
    expect(pairQuotes(withoutAttached(said))).toEqual([
      { kind: "qa", quote: "first\n\nsecond", note: "why?" },
      { kind: "free", text: "Look at it.\n\nThen tell me." },
    ]);
  });
});

// The name is the last element of the selector, here span and not div. "#total" names no element,
// so the second case brings an HTML line to take it from.
test.each([
  ["not what is around it", "div.cart > span"],
  ["also one with an id", '#total\nHTML: <span id="total">20</span>'],
])("what was picked is named: %s", (_, selector) => {
  const { picks } = splitPicked(`Element picked from http://localhost:3000/\nSelector: ${selector}`);
  expect(picks[0]?.label).toBe("span on localhost:3000");
});

// A form that isn't complete must come back untouched in the rest, so that no words of the message
// get lost.
describe("what only looks like a form stays in the words", () => {
  test.each([
    ["a pick without a selector", `Element picked from x\nText: "a"`],
    ["a view without a pick", "View: Desktop 10×10\nhello"],
  ])("%s", (_, text) => {
    expect(splitPicked(text)).toEqual({ picks: [], rest: text });
  });
  test("a code line without its fence", () => {
    const text = "Code from a.ts, line 3:\n```ts\nnever closed";
    expect(splitCode(text)).toEqual({ blocks: [], rest: text });
  });
});

// The line that holds nothing but mentions goes; those among other words stay.
test("a file named in a sentence stays there", () => {
  expect(withoutAttached('@"/b c.png" @"/d.pdf"\nCompare @a/b.ts with @"my file".')).toBe(
    'Compare @a/b.ts with @"my file".',
  );
});

test.each([
  ["ask @bob about it", []],
  ["see @src/a.ts and me@x.org", ["src/a.ts"]],
  ['@"my file" and @"/b c.png"', ["my file", "/b c.png"]],
])("mentions in %s", (text, files) => {
  expect(splitMentions(text).flatMap((piece) => (piece.file ? piece.text : []))).toEqual(files);
});

// A path needs a second slash with something behind it: "/usr/bin" has that, "/tmp/" doesn't, and
// "/review" is a command. "a/b/c" stays plain because a token must begin right after a space or at
// the start.
test.each([
  ["/review all of it", ["command /review"]],
  ["run /figma:import now", ["plugin /figma:import"]],
  ["look in /usr/bin and ./a/b and /tmp/", ["file /usr/bin", "file ./a/b"]],
  ["1/2 or a/b/c", []],
  ['@"a b" @x.ts', ['file @"a b"', "file @x.ts"]],
])("what is tinted in %s", (text, tinted) => {
  const pieces = highlight(text);
  // No character may be lost or doubled, whatever is tinted.
  expect(pieces.map((piece) => piece.text).join("")).toBe(text);
  expect(pieces.flatMap(({ kind, text }) => (kind === "plain" ? [] : `${kind} ${text}`))).toEqual(tinted);
});

// The longer fence holds the shorter one inside it, an unclosed fence stays plain text, and
// backticks behind other words on a line open nothing. Line breaks next to a block belong to
// neither piece.
test.each([
  ["see\n```sh\n  ls\n```\nand", ["see", "+```sh\n  ls\n```", "and"]],
  ["````md\n```js\nx\n```\n````", ["+````md\n```js\nx\n```\n````"]],
  ["```\nnever closed", ["```\nnever closed"]],
  ["  a: 1\n    b: ```", ["  a: 1\n    b: ```"]],
])("fenced blocks in %j", (text, pieces) => {
  expect(splitFenced(text).map(({ fenced, text }) => (fenced ? "+" : "") + text)).toEqual(pieces);
});
