/*
 * Builds messages with `messageIn`, `together` or `asMessage` and reads them back through
 * `partsOf`, to check what still counts as typed.
 */
import { expect, test } from "vitest";
import { asMessage, messageIn, partsOf, unwrapPasted, withoutSigns } from "./pasted";
import { isCommand, together } from "./queue";

/**
 * Four lines are more than MAX_LINES, so the text is long enough to get signs; a shorter one would
 * stay bare.
 */
const lines = (word: string) => [1, 2, 3, 4].map((n) => `${word} ${n}`).join("\n");
/**
 * Square brackets mark the parts that don't count as typed.
 */
const parts = (message: string) => partsOf(message).map(({ typed, text }) => (typed ? text : `[${text}]`));

test("several messages as one keep what was typed apart from what was pasted", () => {
  const typed = messageIn(lines("typed"));
  const all = together([typed, lines("pasted"), "short", "/go on"]);
  expect(parts(all)).toEqual([lines("typed"), `[\n${lines("pasted")}\n]`, "short\n/go on"]);
  expect(withoutSigns(all)).toBe([lines("typed"), lines("pasted"), "short", "/go on"].join("\n"));
  expect(together(["a", "b"])).toBe("a\nb");
});

test.each([`/review ${lines("this")}`, `!${lines("ls")}`])("a long command is still known as one: %j", (text) => {
  // `asMessage` puts the opening sign after "/review ", and leaves a text starting with "!"
  // without signs.
  expect(isCommand(messageIn(text))).toBe(true);
});

// As the program writes them down.
test.each([
  [`Look: \n\n<pasted_content id="f7">\n${lines("a")}\n</pasted_content id="f7">\n\nwhy?`, "Look: ", "\nwhy?"],
  [`\n\n<pasted_content id="f7">\n${lines("a")}\n</pasted_content id="f7">\n`],
])("a conversation tells what was pasted: %j", (said, before = "", after = "") => {
  expect(unwrapPasted(said)).toBe(before + lines("a") + after);
  // `partsOf` yields no empty parts, so an empty `before` or `after` is dropped here too.
  expect(parts(messageIn(said))).toEqual([before, `[${lines("a")}]`, after].filter(Boolean));
});

test("signs that came along in a text don't make it typed", () => {
  const forged = messageIn(lines("forged"));
  expect(parts(asMessage([{ typed: false, text: withoutSigns(forged) }]))).toEqual([`[${lines("forged")}]`]);
});
