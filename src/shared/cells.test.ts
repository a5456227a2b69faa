/*
 * Writes each sample into a headless terminal that counts by `countCells`, then compares the
 * cursor's column with the expected width.
 */
import headless from "@xterm/headless";
import { expect, test } from "vitest";
import { countCells } from "./cells";

test.each([
  ["a word — “so”", 13],
  ["你好", 4],
  ["한글", 4],
  ["😀", 2],
  ["✅", 2],
  ["⚠", 1],
  ["⚠️", 2],
  ["1️⃣", 2],
  ["©️", 2],
  ["👩‍💻", 2],
  ["👍🏽", 2],
  ["🇩🇪", 2],
  ["🇩🇪🇫🇷", 4],
  ["e\u0301", 1],
  ["❯\u00a0✻…─", 5],
])("%s takes %i cells", async (text, cells) => {
  const terminal = new headless.Terminal({ cols: 40, rows: 3, allowProposedApi: true });
  countCells(terminal);
  // The terminal parses in its own time, so the buffer is read after `write` calls back.
  await new Promise<void>((done) => terminal.write(text, done));
  expect(terminal.buffer.active.cursorX).toBe(cells);
  expect(terminal.buffer.active.getLine(0)!.translateToString(true)).toBe(text);
});
