import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, expect, test } from "vitest";
import { lockInstance } from "./lock";

const home = mkdtempSync(join(tmpdir(), "lock-"));
afterAll(() => rmSync(home, { recursive: true }));

test("one holds the folder, and hears of every other start", async () => {
  const all = await Promise.all(Array.from({ length: 5 }, () => lockInstance(home)));
  const [lock, ...others] = all.filter((each) => each !== null);
  expect(others).toEqual([]);
  let starts = 0;
  lock?.onSecondLaunch(() => starts++);
  expect(starts).toBe(4);
  expect(await lockInstance(home)).toBeNull();
  expect(starts).toBe(5);
  await lock?.release();
});

test("a start while the app ends waits, then holds the folder itself", async () => {
  const ending = await lockInstance(home);
  ending?.leave();
  const next = lockInstance(home);
  expect(await Promise.race([next, new Promise((resolve) => setTimeout(resolve, 200, "waits"))])).toBe("waits");
  await ending?.release();
  const lock = await next;
  expect(lock).not.toBeNull();
  await lock?.release();
});
