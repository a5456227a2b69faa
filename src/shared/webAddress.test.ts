/*
 * Checks how typed text becomes a full page address or undefined, and which finished addresses
 * count as web pages.
 */
import { expect, test } from "vitest";
import { isWebUrl, webAddress } from "./webAddress";

// 99999 fits the port pattern's five digits, but URL parsing refuses ports above 65535. The
// underscore fails the domain pattern, and "kim:secret@" the host pattern, where only digits may
// follow the colon.
test.each([
  ["3000", "http://localhost:3000/"],
  ["3000/api?x=1", "http://localhost:3000/api?x=1"],
  ["localhost:5173/app", "http://localhost:5173/app"],
  ["192.168.1.20:3000", "http://192.168.1.20:3000/"],
  ["example.com", "https://example.com/"],
  ["a.example.com:8443/x", "https://a.example.com:8443/x"],
  ["[::1]:8080", "http://[::1]:8080/"],
  ["https://EXAMPLE.com/A", "https://example.com/A"],
  ["99999", undefined],
  ["ftp://example.com", undefined],
  ["file:///etc/passwd", undefined],
  ["word", undefined],
  ["my_host.example.com", undefined],
  ["two words.com", undefined],
  ["kim:secret@example.com", undefined],
  ["", undefined],
])("%s is the page %s", (typed, address) => expect(webAddress(typed)).toBe(address));

test("tells web addresses from all others", () => {
  expect(["https://a.b", "http://localhost:3000/x"].every(isWebUrl)).toBe(true);
  expect(["file:///a.html", "javascript:alert(1)", "data:text/html,x", "a.html"].some(isWebUrl)).toBe(false);
});
