/*
 * Checks which response headers are taken away or trimmed so that a site can stand in a frame.
 */
import { expect, test } from "vitest";
import { embeddable } from "./documents";

test("only what forbids a site to stand in a frame is taken from its headers", () => {
  const headers = [
    { name: "X-Frame-Options", value: "DENY" },
    { name: "Content-Security-Policy", value: "script-src 'self'; Frame-Ancestors 'none', img-src *" },
    { name: "Content-Encoding", value: "br" },
    { name: "Set-Cookie", value: "a=1" },
  ];
  expect(embeddable(headers)).toEqual([
    { name: "Content-Security-Policy", value: "script-src 'self', img-src *" },
    { name: "Set-Cookie", value: "a=1" },
  ]);
  // Only the last two are left here: Content-Encoding alone is no reason for a new list, so the
  // answer is undefined.
  expect(embeddable(headers.slice(2))).toBeUndefined();
});
