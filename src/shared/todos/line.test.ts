import { expect, test, vi } from "vitest";
import { agent, todo } from "./fixture";
import { parseRow, todoLine } from "./line";

test("a task is one line, whatever its title and its reason hold", () => {
  // The clock stands at 1e9 ms, about 11.6 days after `createdAt` 0, hence "12 days ago".
  vi.setSystemTime(1_000_000_000);
  const task = todo("7", { title: "One\ntwo", status: "blocked", blockedWhy: "no\nkey", createdAt: 0, updatedAt: 1e9 });
  expect(todoLine(task)).toBe(
    "todo#7 [Cart] One two — blocked, blocked: no key; created by you 12 days ago, updated just now",
  );
  vi.useRealTimers();
});

test("a task's line is read back, whatever its title and its reason hold", () => {
  const ann = agent("ann", { provider: "claude", forMain: "bob" });
  const blocked = { status: "blocked", blockedWhy: "waits — open question, no answer" } as const;
  // Neither " — open" here nor the one in the reason counts as the status, since no comma or line
  // end follows it.
  const title = "Fix — open door; created by a fault";
  expect(parseRow(todoLine(todo("7", { title, list: "Cart [new]", createdBy: ann, ...blocked })))).toEqual({
    ...{ id: "7", list: "Cart [new]", title, status: "blocked", needsYou: false },
    by: "ann (claude), a subagent of bob",
  });
  const cleo = agent("cleo", { provider: "claude" });
  const row = parseRow(todoLine(todo("8", { status: "doing", needsYou: true, claimedBy: cleo })));
  expect(row).toMatchObject({ needsYou: true, on: "cleo", by: "you" });
  expect(parseRow("Lists: Cart, Mail")).toBeUndefined();
  expect(parseRow("todo#8 [Cart] No status")).toBeUndefined();
});
