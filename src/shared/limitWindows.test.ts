/*
 * Checks how readings of what is left become the used share that is shown for each program, and
 * that readings whose reset has passed no longer count.
 */
import { expect, test } from "vitest";
import { banks, claudeWindows, type LimitWindow } from "./limitWindows";

const AT = Date.UTC(2027, 0, 4);

test("each program shows the least that is left, and its logins when there are several", () => {
  const left = (account: string, kind: LimitWindow["kind"], remainingPct: number): LimitWindow => ({
    provider: "claude",
    group: "Claude Code",
    kind,
    remainingPct,
    resetsAt: new Date(AT).toISOString(),
    account,
  });
  // One millisecond before the reset, so all readings still count. The fullest login decides for
  // the program: 25 left is 75 used, which beats the 40 of the other.
  const [claude, agy] = banks(
    [left("", "weekly", 60), left("work", "weekly", 25), left("work", "five_hour", 90)],
    ["claude", "agy"],
    AT - 1,
  );
  const used = (pct: number) => ({ pct, resetsAt: AT });
  expect(claude).toEqual({
    provider: "claude",
    five: used(10),
    week: used(75),
    logins: [
      { id: "", five: null, week: used(40) },
      { id: "work", five: used(10), week: used(75) },
    ],
  });
  expect(agy).toEqual({ provider: "agy", five: null, week: null, logins: [] });
});

test("an allowance that is full again doesn't hide one that runs low", () => {
  const reading = (pct: number, resetsAt: number) => claudeWindows({ fiveHour: { pct, resetsAt }, sevenDay: null });
  // Now is the very moment of the first reset: the 104 is over, and the 30 shows although it is
  // lower.
  const [bank] = banks([...reading(104, AT), ...reading(30, AT + 1)], ["claude"], AT);
  expect(bank).toMatchObject({ five: { pct: 30, resetsAt: AT + 1 }, week: null, logins: [] });
});
