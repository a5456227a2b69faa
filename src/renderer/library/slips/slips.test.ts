/*
 * Checks how a log of uses becomes slips, chat rows, notes and a timeline. The small builders
 * below make uses and rows with hand-picked times, and since the outcome hangs on how those times
 * lie to each other, changing one number can move a slip to another row.
 */
import { expect, test } from "vitest";
import type { LibraryUse, UseHow } from "../../../shared/library/uses";
import type { ChatRow } from "../../chat/row";
import { slipsByRow, slipsFor } from "./slips";
import { notes } from "./slipWords";
import { summaryOf, timeline } from "./timeline";

/**
 * The id may stay empty for a start, and what is given in more overrides the defaults.
 */
const use = (t: number, how: UseHow, id = "", more: Partial<LibraryUse> = {}): LibraryUse => {
  const of = { agent: "a", name: "ann", provider: "claude", workspace: "w" };
  return { t, how, id, ...of, ...more };
};
const said = (id: string, at: number): ChatRow => ({ kind: "user", id, text: id, at });
const call = (id: string, at: number): ChatRow => ({
  kind: "tool",
  id,
  run: { id, at, name: "Bash", input: {} },
});
/**
 * A span from zero without an end, so that no use falls outside it.
 */
const ALL = [0, Number.POSITIVE_INFINITY] as const;

test("an item that was pointed at is told with what became of it", () => {
  const uses = [
    use(1, "triggered", "read", { words: "w" }),
    use(1, "triggered", "ignored"),
    use(2, "triggered", "no"),
    use(3, "skipped", "no", { reason: "no forms" }),
    use(4, "fetched", "read"),
    use(5, "skipped", "read"),
    use(6, "read", "self"),
    use(7, "triggered", "self"),
    use(8, "triggered", "late", { because: "merge conflict" }),
  ];
  // "read" was pointed at 1 and fetched at 4, so its gap is 3, and the later skip can't undo the
  // read. "ignored" is dropped, having neither cause nor outcome. "self" was read first, so the
  // pointing at 7 changes nothing, and "late" stays for its cause alone.
  expect(slipsFor(uses, ...ALL)).toMatchObject([
    { id: "read", state: "read", gapMs: 3, words: "w" },
    { id: "no", state: "skipped", reason: "no forms" },
    { id: "self", state: "self" },
    { id: "late", state: "pointed", at: 8 },
  ]);
});

test("slips stand at their message, also one that was queued, or beside what the agent did just then", () => {
  const rows = [said("m1", 10_000), call("t1", 11_000), call("t2", 20_000), said("m2", 50_000)];
  const uses = [
    use(1_000, "started", "", { launch: 1, words: "old" }),
    use(2_000, "started", "", { launch: 2, words: "opening" }),
    use(2_000, "delivered", "house", { launch: 2 }),
    use(15_000, "triggered", "conflicts", { because: "merge conflict" }),
    // Sent with the second message, while the first was worked on.
    use(30_000, "triggered", "forms"),
    use(51_000, "fetched", "forms"),
  ];
  // Both starts come before m1, and the later launch replaces the earlier. "conflicts" at 15,000
  // lands on t1, the last call before it. "forms" moves from 30,000 to m2's 50,000, which makes
  // the gap to its fetch 1,000.
  const found = slipsByRow(rows, uses, true);
  expect(found.get("m1")).toMatchObject({ start: { words: "opening" }, told: 1, slips: [], refresh: [] });
  expect(found.get("t1")?.slips).toMatchObject([{ id: "conflicts", state: "pointed" }]);
  expect(found.get("m2")).toMatchObject({ refresh: [{ id: "forms" }], slips: [{ id: "forms", gapMs: 1_000 }] });
  // Without the chat's beginning, the start is left out, and m1 has nothing else around it.
  expect(slipsByRow(rows, uses, false).get("m1")).toBeUndefined();
  const start = notes(found.get("m1")!, new Map());
  expect(start[0]).toMatchObject({ says: "1 item every time, the rest pointed out as you go", words: "opening" });
});

test("the rulebook stands at the message that it went along with, though the next one followed at once", () => {
  const told = (id: string, at: number, toldAt: number): ChatRow => ({ kind: "user", id, text: id, at, toldAt });
  const rows = [told("m1", 10_000, 10_300), told("m2", 10_050, 10_400), said("m3", 10_060)];
  // Here toldAt decides: 10,200 goes to m1, told at 10,300, and 10,350 to m2, told at 10,400. By
  // the sending times alone both would fall after 10,060 and stand at m3.
  const found = slipsByRow(rows, [use(10_200, "triggered", "forms"), use(10_350, "triggered", "money")], true);
  expect([...found].map(([id, { refresh }]) => [id, refresh])).toEqual([
    ["m1", [{ id: "forms" }]],
    ["m2", [{ id: "money" }]],
  ]);
});

test("the timeline tells a repeated pointing once, and how long a read took", () => {
  const uses = [
    use(0, "started", "", { launch: 1, words: "12345678" }),
    use(0, "delivered", "house", { launch: 1 }),
    use(1_000, "triggered", "forms"),
    use(2_000, "triggered", "forms"),
    use(3_500, "fetched", "forms"),
    use(9_000, "triggered", "forms"),
    use(9_000, "read", "other"),
  ];
  // The read is measured from the first pointing, 3,500 less 1,000, and the one at 2,000 adds no
  // line. After the read, the pointing at 9,000 counts as a new one. Eight characters make about
  // two tokens.
  expect(timeline(uses, (id) => id).map(({ tone, title, note }) => `${tone}: ${title}, ${note}`)).toEqual([
    "told: Told house, every time · about 2 tokens",
    "point: Pointed at forms, matched what you asked",
    "read: Read forms, 2.5 s after it was pointed out",
    "mute: Pointed at forms, not read: the agent carried on without it",
    "read: Read other, when the work needed it",
  ]);
  // "forms" counts once however often it was pointed at, and "other" is left out of the reads
  // because nothing pointed at it.
  expect(summaryOf(uses)).toEqual({ told: 1, pointed: 1, read: 1 });
});
