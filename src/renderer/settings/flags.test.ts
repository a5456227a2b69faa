/*
 * Searches the text of all sources, joined into one string, to make sure that each on/off
 * preference has a switch and a reader.
 */
import { readdirSync, readFileSync } from "node:fs";
import { expect, test } from "vitest";
import { DEFAULT_PREFS } from "../../shared/preferences";

const src = new URL("../../", import.meta.url);
const source = (readdirSync(src, { recursive: true }) as string[])
  .filter((file) => /\.tsx?$/.test(file) && !file.includes(".test."))
  .map((file) => readFileSync(new URL(file, src), "utf8"))
  .join("\n");

/** Updates are downloaded from one place so far. */
const WAITS = ["updateMirror"];

const flags = Object.entries(DEFAULT_PREFS).flatMap(([key, value]) => (typeof value === "boolean" ? key : []));

test.each(flags.filter((key) => !WAITS.includes(key)))("%s has its switch, and somebody goes by it", (key) => {
  // Three forms count as reading: `().key`, `useSetting("key")` or `settingNow("key")`, and `{ key
  // } = call()`. A reader written in another form fails the test.
  const isRead = `(?:\\(\\)\\.|(?:useSetting|settingNow)\\(")${key}\\b|\\{[^{}]*\\b${key}\\b[^{}]*\\} = \\w+\\(\\)`;
  expect(new RegExp(`<Flag\\b[^>]*\\bof="${key}"`).test(source), "switch").toBe(true);
  expect(new RegExp(isRead).test(source), "reader").toBe(true);
});
