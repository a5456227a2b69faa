import { expect, test } from "vitest";
import { gather, KEPT_CHARS, KeptOutput } from "./keptOutput";

test("keeps the newest characters while the count goes on", () => {
  const kept = new KeptOutput();
  let all = "";
  for (let piece = 0; piece < 3_000; piece++) {
    const text = `${piece}:${"x".repeat(piece % 300)}`;
    kept.add(text);
    all += text;
  }
  kept.add("y".repeat(100_000));
  all += "y".repeat(100_000);
  expect(kept.buffer()).toEqual({ text: all.slice(-KEPT_CHARS), end: all.length });
  expect(kept.last(100_005)).toBe(all.slice(-100_005));
});

test("hands on the first at once, what follows together, and nothing twice", async () => {
  const batches: string[] = [];
  const output = gather((text) => batches.push(text), 5);
  output.add("a");
  output.add("b");
  output.add("c");
  output.flush();
  output.add("d");
  await new Promise((resolve) => setTimeout(resolve, 30));
  output.flush();
  expect(batches).toEqual(["a", "bc", "d"]);
});
