/*
 * Counts runs to show who shares one. Time is a variable set by hand, and `later` gives promises
 * that the test settles itself, so each order of events is exact and nothing has to be waited out.
 */
import { expect, test } from "vitest";
import { shared, singleFlight } from "./once";

function later<T>() {
  let resolve!: (value: T) => void;
  let reject!: (error: Error) => void;
  // The executor runs at once, so both functions are set before they are returned.
  const promise = new Promise<T>((yes, no) => {
    resolve = yes;
    reject = no;
  });
  return { promise, resolve, reject };
}

test("an answer is shared while it is made and while it is fresh", async () => {
  let time = 0;
  let runs = 0;
  const memo = shared<number>(100, () => time);
  const make = async () => ++runs;
  // The second "a" finds the first one's run under way; "b" has its own, the second.
  expect(await Promise.all([memo.get("a", make), memo.get("a", make), memo.get("b", make)])).toEqual([1, 1, 2]);
  // The answers came at 0: an age of 99 is below 100 and fresh, an age of 100 no longer is.
  time = 99;
  expect(await memo.get("a", make)).toBe(1);
  time = 100;
  expect(await memo.get("a", make)).toBe(3);
});

test("a failure is shared only with those who waited for it", async () => {
  const memo = shared<number>(100, () => 0);
  const first = later<number>();
  // The second `make` isn't called, or this would give 7.
  const both = Promise.allSettled([memo.get("a", () => first.promise), memo.get("a", () => 7)]);
  first.reject(new Error("no"));
  expect((await both).map(({ status }) => status)).toEqual(["rejected", "rejected"]);
  expect(await memo.get("a", () => 8)).toBe(8);
});

test("a run from before a clear leaves the newer answer alone, however it ends", async () => {
  for (const end of ["resolve", "reject"] as const) {
    const memo = shared<string>(100, () => 0);
    const old = later<string>();
    const asked = memo.get("a", () => old.promise).catch(() => "failed");
    // The old run goes on, but its entry is out of the map.
    memo.clear();
    expect(await memo.get("a", () => "new")).toBe("new");
    if (end === "resolve") old.resolve("old");
    else old.reject(new Error("old"));
    await asked;
    // Had the old run's end removed or replaced the entry, this would give "newer" or "old".
    expect(await memo.get("a", () => "newer")).toBe("new");
  }
});

test("one flight at a time, and a new one after it landed or crashed", async () => {
  let runs = 0;
  const fly = singleFlight(async () => {
    if (++runs === 1) throw new Error("crashed");
    return runs;
  });
  const both = Promise.allSettled([fly(), fly()]);
  expect(fly.running()).toBe(true);
  expect((await both).map(({ status }) => status)).toEqual(["rejected", "rejected"]);
  expect(fly.running()).toBe(false);
  // Two, not three: the first two calls made a single run.
  expect(await fly()).toBe(2);
});
