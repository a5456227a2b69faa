/*
 * Tries 2000 names, since the rules must hold for whatever bits a hash gives.
 */
import { expect, test } from "vitest";
import { identicon } from "./identiconCells";

test("a name's picture is mirrored, never near-empty, and the same for the trimmed, lower-cased name", () => {
  expect(identicon("  Shop ")).toEqual(identicon("shop"));
  for (let i = 0; i < 2000; i++) {
    const { cells } = identicon(`name ${i}`);
    for (let y = 0; y < 25; y += 5) {
      expect([cells[y + 3], cells[y + 4]]).toEqual([cells[y + 1], cells[y]]);
    }
    // Four bits all in the unmirrored middle column give just four cells.
    expect(cells.filter(Boolean).length).toBeGreaterThanOrEqual(4);
  }
});
