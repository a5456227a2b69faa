/*
 * Checks how buildCatalog shortens its text as the budget runs out, and that no on-demand item
 * goes uncounted.
 */
import { expect, test } from "vitest";
import { tokens } from "../../shared/library/document";
import { buildCatalog, type LibraryEntry } from "./agentIndex";

const entry = (id: string, when: string, mode: LibraryEntry["mode"] = "on-demand"): LibraryEntry => ({
  ...{ id, kind: "skill", name: id, description: "about it", tokens: 1, mode, when },
});

test("the catalog keeps to its budget: sentences first, then names, then a number", () => {
  const head = "Library items and when each applies. Read one with library_get(id) before the task it covers.";
  expect(buildCatalog([entry("a", "", "always"), entry("b", ""), entry("c", "x".repeat(100))])).toBe(
    `${head}\n- b: about it\n- c: ${"x".repeat(90)}`,
  );
  const many = Array.from({ length: 60 }, (_, n) => entry(`item-${n}`, "x".repeat(60)));
  const [last, ...lines] = buildCatalog(many).split("\n").reverse();
  const named = last!.match(/item-\d+/g)!;
  expect(last).toMatch(/^More \(ids only; \d+ others via library_search\): item-\d+, /);
  expect(lines.length - 1 + named.length + Number(/; (\d+)/.exec(last!)![1])).toBe(60);
  expect(tokens(buildCatalog(many))).toBeLessThanOrEqual(400);
  // `lines` still holds the head, so this slice has one item more than fit as sentences: exactly
  // one is left, and no search is offered.
  expect(buildCatalog(many.slice(0, lines.length))).toMatch(/\nMore \(ids only\): item-\d+$/);
  // A budget of 40 minus the 40 kept for ids leaves nothing for sentences, and the long id does
  // not fit either, so both items are only counted.
  expect(buildCatalog([entry("z".repeat(80), ""), entry("b", "")], 40)).toBe(
    `${head}\nMore (ids only; 2 others via library_search): `,
  );
});
