/*
 * Pins down when a conversation follows its end, where a jump starts and settles, which row and
 * chunk objects survive an update, and how a command line is named. The scroll and jump functions
 * take all they need as arguments, so tables suffice for them. The row keeper and the chunker
 * remember earlier calls, so the order of calls inside their tests matters.
 */
import { expect, test } from "vitest";
import { rowKeeper } from "../keepRows";
import { describeCommand } from "../procWords";
import type { ChatRow } from "../row";
import { chunker, newest } from "./chunks";
import { followsEnd, jumpStart, settleStep } from "./follow";

test.each([
  ["the reader's smallest scroll up leaves the end", { gap: 1, byReader: true, was: true, up: true }, false],
  ["a conversation that shrinks doesn't", { gap: 0, byReader: true, was: true, up: true }, true],
  ["growing rows don't", { gap: 500, byReader: false, was: true, up: false }, true],
  ["nor do they bring a reader back", { gap: 500, byReader: false, was: false, up: false }, false],
  ["scrolling down to the end follows again", { gap: 79, byReader: true, was: false, up: false }, true],
])("%s", (_, scrolled, follows) => {
  expect(followsEnd(scrolled)).toBe(follows);
});

// The middle is at 100: in 10, 50, 500 two tops lie above it, so back gives index 1 and forward 2.
// At the end, back takes the last message wherever the middle is.
test.each([
  [[], 1, false, undefined],
  [[10, 500], -1, true, 1],
  [[10, 50, 500], -1, false, 1],
  [[200, 500], -1, false, 0],
  [[10, 50, 500], 1, false, 2],
  [[10, 50], 1, false, undefined],
] as const)("a jump from %j by %d, at the end: %s", (tops, dir, atEnd, from) => {
  expect(jumpStart(tops, 100, dir, atEnd)).toBe(from);
});

test("a jump is over when eight looks found nothing moved", () => {
  let state: Parameters<typeof settleStep>[0];
  let looks = 0;
  for (let done = false; !done; looks++) {
    const height = Math.min(looks, 3);
    // Heights run 0, 1, 2, 3 and then stay, so look 4 is the first still one and look 11 the
    // eighth; the counter then stands at 12.
    ({ state, done } = settleStep(state, { ms: looks * 16, height, off: 0 }));
  }
  expect(looks).toBe(12);
  expect(settleStep(undefined, { ms: 4000, height: 1, off: 9 }).done).toBe(true);
});

const says = (id: number, text = "x"): ChatRow => ({ kind: "assistant", id: `${id}`, text });
const many = (from: number, to: number) => Array.from({ length: to - from }, (_, i) => says(from + i));

test("rows that say the same stay the same object, wherever they stand", () => {
  const keep = rowKeeper();
  const first = keep(many(0, 3));
  expect(keep(many(0, 3))).toBe(first);
  const next = keep([says(-1), says(0), says(1, "changed"), says(2)]);
  // Row 2 is kept although it moved from index 2 to 3.
  expect(next.map((row) => first.includes(row))).toEqual([false, true, false, true]);
});

test("a row stays in its chunk, whatever comes and goes around it", () => {
  const cut = chunker(10);
  const rows = many(0, 36);
  const before = cut(rows.slice(0, 35));
  const after = cut(rows);
  // Chunks of 10, 10, 10 and 5: row 36 joins the last, which becomes a new object under its old
  // id.
  expect(after.map((chunk, i) => chunk === before[i])).toEqual([true, true, true, false]);
  expect(after[3]!.id).toBe(before[3]!.id);

  // The oldest goes as a new one comes.
  expect(cut(many(3, 37)).map((chunk) => chunk.id)).toEqual(after.map((chunk) => chunk.id));
  const wider = cut(many(-7, 37));
  expect(wider.map((chunk) => chunk.id).slice(1)).toEqual(after.map((chunk) => chunk.id));
  expect(wider.flatMap((chunk) => chunk.rows)).toHaveLength(44);
  // The seven older rows get a chunk of their own. From the end, 7 rows are too few for 12, so the
  // next whole chunk of 10 comes along.
  expect(newest(wider, 12).flatMap((chunk) => chunk.rows)).toHaveLength(17);
});

test.each([
  ["/usr/bin/node server.js --port 3000", "node", "server.js --port 3000"],
  ["/bin/bash -c npm run dev", "npm", "run dev"],
  ["sh -c", "sh", "-c"],
  ["bash /home/kim/projects/shop/scripts/release/build-all.sh now", "bash script", "/home/kim/…/build-all.sh now"],
])("%s", (command, name, rest) => {
  expect(describeCommand(command)).toEqual({ name, rest });
});
