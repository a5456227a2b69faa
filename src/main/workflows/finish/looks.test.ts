/*
 * Checks the queue of looks with promises that the test ends by hand, so the order of starts and
 * ends is fixed.
 */
import { expect, test } from "vitest";
import { createLooks } from "./branchLooks";

test("looks go one at a time, and what changed meanwhile is looked at once more", async () => {
  const begun: string[] = [];
  const ends: (() => void)[] = [];
  const looks = createLooks((id) => {
    begun.push(id);
    // The number is read when the look ends, so 1, 2, 3 proves that none began before the one
    // ahead had ended.
    return new Promise<number>((resolve) => ends.push(() => resolve(begun.length)));
  });
  const next = () =>
    expect
      .poll(() => ends.length)
      .toBeGreaterThan(0)
      .then(() => ends.shift()!());
  const first = looks.at("fox");
  const owl = looks.at("owl");
  await expect.poll(() => begun).toEqual(["fox"]);
  expect(looks.at("fox")).toBe(first);
  looks.changed();
  const second = looks.at("fox");
  looks.changed();
  // The second look has not begun yet, so it will still see this later change.
  expect(looks.at("fox")).toBe(second);
  await next();
  await next();
  await next();
  expect(await Promise.all([first, owl, second])).toEqual([1, 2, 3]);
  expect(begun).toEqual(["fox", "owl", "fox"]);
  expect(looks.at("fox")).not.toBe(second);
});
