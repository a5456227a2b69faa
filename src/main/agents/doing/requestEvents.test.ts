/*
 * Drives newRequests and requestEvents as one chain over a shared `seen` set, so each call depends
 * on the ids booked by the calls before it.
 */
import { expect, test } from "vitest";
import type { RequestRecord } from "../../providers/provider";
import { newRequests, requestEvents } from "./requestEvents";

const who = { agent: "a1", project: "p", provider: "agy", name: "ann" };

test("each request is booked once, with a price only where the program tells none", () => {
  const seen = new Set<string>();
  const book = (
    requests: RequestRecord[],
    estimate?: (model: string, input: number, output: number) => number | null,
  ) => requestEvents(newRequests(requests, seen), who, estimate);
  const request = (id: string, more = {}) => ({ id, at: 7, model: "m", input: 10, output: 2, ...more });
  const req = { k: "req", t: 7, ...who, model: "m", input: 10, output: 2 };
  expect(book([request("1"), request("1")])).toEqual([req]);
  // Request 1 was booked above and drops out. The price is 17: input 10 plus 5 read from the
  // cache, plus output 2.
  expect(book([request("1"), request("2", { cacheRead: 5 })], (_, input, output) => input + output)).toEqual([
    { ...req, cacheRead: 5 },
    { k: "cost", t: 7, ...who, model: "m", usd: 17, est: true },
  ]);
  expect(book([request("3")], () => null)).toEqual([req]);
  const many = Array.from({ length: 2_000 }, (_, n) => request(`n${n}`));
  expect(book(many)).toHaveLength(2_000);
  // With the three earlier ids the set reached 2,003, so it was cut to the newest 1,000, n1000 to
  // n1999.
  expect([seen.size, seen.has("n1999"), seen.has("1")]).toEqual([1_000, true, false]);
});
