/*
 * Checks two guards on what a page hands over: the addresses that may be opened outside, and the
 * palette commands that are typed as a line.
 */
import { expect, test } from "vitest";
import { commandLine } from "./palette";
import { outsideAddress } from "./windows";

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
  expect(() => outsideAddress("no address")).toThrow("Invalid URL");
});

test("types a palette command as one line that presses no key of its own", () => {
  expect(commandLine("review", "  two   words\r\nmore ")).toBe("/review two words more");
  // The paste markers around `a` and the control character after it must vanish whole, or they
  // would act as keys in the terminal.
  expect(commandLine("plugin:do-it", "\x1b[200~a\x1b[201~\x03")).toBe("/plugin:do-it a");
  // An argument of nothing but white space leaves no trailing space behind the name.
  expect(commandLine("clear", " \n ")).toBe("/clear");
  // A bad name is refused, not cleaned as the argument is.
  for (const name of ["two words", "", "a\r", "a::b", "/a"]) {
    expect(() => commandLine(name), name).toThrow(`Not a command name: ${name}`);
  }
});
