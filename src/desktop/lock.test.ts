/*
 * Tries the lock with real sockets in a fresh folder, all starts coming from one process.
 */
import { mkdtempSync, readdirSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import { lockInstance } from "./lock";

let home: string;
beforeEach(() => {
  home = mkdtempSync(join(tmpdir(), "lock-"));
});
afterEach(() => rmSync(home, { recursive: true, force: true }));

test("of many starts at once exactly one runs, again after each dead one, and it hears of the others", async () => {
  for (let round = 0; round < 5; round++) {
    const locks = await Promise.all(Array.from({ length: 30 }, () => lockInstance(home)));
    const held = locks.filter((lock) => lock !== null);
    expect(held).toHaveLength(1);
    // The starts that lost above met the empty listener, so only later ones count.
    let starts = 0;
    held[0]?.onSecondLaunch(() => starts++);
    expect(await lockInstance(home)).toBeNull();
    await expect.poll(() => starts).toBeGreaterThan(0);
    // What a killed process leaves is the same: a lock behind which nobody listens.
    await held[0]?.release();
  }
  // Each winner takes the number above the dead lock and removes those below, while release leaves
  // its own: five rounds lead from lock-1 to lock-5.
  expect(readdirSync(join(home, "desktop")).filter((name) => name.startsWith("lock-"))).toEqual(["lock-5"]);
});
