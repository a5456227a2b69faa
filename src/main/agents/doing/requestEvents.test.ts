import { expect, test } from "vitest";
import { requestEvents } from "./requestEvents";

const who = { agent: "a1", project: "p", provider: "agy", name: "ann" };

test("each request is booked once, with a price only where the program tells none", () => {
  const seen = new Set<string>();
  const request = (id: string, more = {}) => ({ id, at: 7, model: "m", input: 10, output: 2, ...more });
  const req = { k: "req", t: 7, ...who, model: "m", input: 10, output: 2 };
  expect(requestEvents([request("1"), request("1")], who, seen)).toEqual([req]);
  expect(
    requestEvents([request("1"), request("2", { cacheRead: 5 })], who, seen, (_, input, output) => input + output),
  ).toEqual([
    { ...req, cacheRead: 5 },
    { k: "cost", t: 7, ...who, model: "m", usd: 17, est: true },
  ]);
  expect(requestEvents([request("3")], who, seen, () => null)).toEqual([req]);
  const many = Array.from({ length: 2_000 }, (_, n) => request(`n${n}`));
  expect(requestEvents(many, who, seen)).toHaveLength(2_000);
  expect([seen.size, seen.has("n1999"), seen.has("1")]).toEqual([1_000, true, false]);
});
