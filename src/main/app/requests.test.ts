import { expect, test, vi } from "vitest";
import { commandLine } from "../agents/palette";
import { terminalsRequests } from "../terminals/requests";
import type { Terminals } from "../terminals/terminals";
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
  expect(() => outsideAddress("no address")).toThrow("Invalid URL");
});

test("a terminal's menu copies what is selected, and gives what is to be pasted", async () => {
  let held = "";
  const writeText = vi.fn(async () => {});
  const ask = vi.fn(async (_channel: string, _entries: unknown): Promise<unknown> => 0);
  const requests = terminalsRequests({
    terminals: {} as Terminals,
    clipboard: { readText: async () => held, writeText },
    pageOf: () => ({ ask }),
  });
  const open = (selected: string) => requests["terminal:menu"]!({ id: "window" }, selected);
  ask.mockResolvedValueOnce(null);
  expect(await open("")).toBe(null);
  expect(ask.mock.lastCall![1]).toEqual([{ off: "Paste" }]);
  held = "a word";
  expect(await open("")).toBe("a word");
  expect([await open("selected"), writeText.mock.lastCall]).toEqual([null, ["selected"]]);
  expect(ask.mock.lastCall![1]).toEqual(["Copy", "Paste"]);
});

test("types a palette command as one line that presses no key of its own", () => {
  expect(commandLine("review", "  two   words\r\nmore ")).toBe("/review two words more");
  expect(commandLine("plugin:do-it", "\x1b[200~a\x1b[201~\x03")).toBe("/plugin:do-it a");
  expect(commandLine("clear", " \n ")).toBe("/clear");
  for (const name of ["two words", "", "a\r", "a::b", "/a"]) {
    expect(() => commandLine(name), name).toThrow(`Not a command name: ${name}`);
  }
});
