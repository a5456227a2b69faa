/*
 * Feeds the tamer whole texts and single characters, which must come out alike, since a terminal's
 * output may be cut anywhere.
 */
import headless from "@xterm/headless";
import { expect, test } from "vitest";
import { createTamer } from "./tameOutput";

const size = { cols: 57, rows: 24 };

test.each([..."STLMZIb"])("a count that never ends is cut, however ESC [ … %s arrives", (final) => {
  // Counts of rows stop at 24, those of columns or repeats at 57.
  const most = "STLM".includes(final) ? 24 : 57;
  // The third sequence has a line feed within its number: it moves in front, and 214748 is cut.
  // The 3 is small enough to stay.
  const text = `a\x1b[2147483647${final}b\x9b9999999${final}\x1b[214\n748${final}\x1b[3${final}`;
  const tamed = `a\x1b[${most}${final}b\x9b${most}${final}\n\x1b[${most}${final}\x1b[3${final}`;
  expect(createTamer()(text, size)).toBe(tamed);
  const tame = createTamer();
  expect([...text].map((piece) => tame(piece, size)).join("")).toBe(tamed);
});

test("all else passes as it is, in whatever pieces", () => {
  // Has digits before an S, but outside a sequence, and large numbers in sequences that repeat
  // nothing.
  const text = "\x1b[38;5;244mhello\x1b[0m\x1b[2026;1H\x1b[?2026h\x1b]0;Insert S\x07 100S \x1b7\x1b8 end";
  const tame = createTamer();
  expect([...text].map((piece) => tame(piece, size)).join("")).toBe(text);
});

test("a sequence that never ends holds nothing up", async () => {
  const tame = createTamer();
  const terminal = new headless.Terminal({ ...size, allowProposedApi: true });
  // Only 200 characters of the first call are kept. With the next 300 digits the count is still
  // far too large, becomes 24, and the text behind it is drawn.
  const text = tame(`\x1b[${"1".repeat(1_000_000)}`, size) + tame(`${"1".repeat(300)}S then`, size);
  await new Promise<void>((done) => terminal.write(text, done));
  expect(terminal.buffer.active.getLine(0)?.translateToString(true)).toMatch(/ then$/);
});
