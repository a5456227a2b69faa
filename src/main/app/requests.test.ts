/*
 * Checks which addresses may leave the app, and in which normalised form they do.
 */
import { expect, test } from "vitest";
import { outsideAddress } from "./requests";

test("lets only https links and local addresses out", () => {
  expect(outsideAddress("HTTPS://Example.COM")).toBe("https://example.com/");
  expect(outsideAddress("http://127.0.0.1:8080/a?b")).toBe("http://127.0.0.1:8080/a?b");
  for (const url of [
    "http://10.0.0.1/",
    "http://[::1]/",
    "file:///etc/passwd",
    "mailto:a@b.c",
    "http://localhost.b.c",
  ]) {
    expect(() => outsideAddress(url), url).toThrow("Only https links and local addresses can be opened from here.");
  }
  // This fails in the `URL` constructor, before any protocol is looked at, so the message isn't
  // that of the refusal.
  expect(() => outsideAddress("no address")).toThrow("Invalid URL");
});
