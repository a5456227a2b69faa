/*
 * Holds errors that Node really throws, and some made by hand, against the sentence that
 * `reasonOf` gives; what is no system error keeps its own words.
 */
import { execFileSync } from "node:child_process";
import { mkdirSync, readdirSync, readFileSync } from "node:fs";
import { expect, test } from "vitest";
import { reasonOf } from "./failure";

/**
 * Hands back what was thrown, so that a table row can hold it. A call that succeeds gives its
 * value, and the row then fails on the words.
 */
const failed = (what: () => unknown) => {
  try {
    return what();
  } catch (error) {
    return error;
  }
};
/**
 * Only `code` and `path` matter to `systemWords`, not the message. It drops a last ".tmp":
 * /a/notes.md.tmp is told as /a/notes.md.
 */
const system = (code: string, path?: string) => Object.assign(new Error(`${code}: no, open '${path}'`), { code, path });

test.each([
  [failed(() => readFileSync("/no/such.txt")), "/no/such.txt is not there any more."],
  [failed(() => readFileSync("/")), "That is a folder, not a file."],
  [failed(() => readdirSync(import.meta.filename)), `${import.meta.filename} is not a folder.`],
  [failed(() => execFileSync("no-such-program")), "There is no program no-such-program here, or its folder is gone."],
  [failed(() => mkdirSync("/no/such/folder")), "/no/such/folder is not there any more."],
  [system("EACCES", "/a/notes.md.tmp"), "Quillmoor has no permission to use /a/notes.md. Give your user access to it."],
  [system("ENOSPC"), "The disk is full. Make some room on it, then try again."],
  [new Error("The board is busy."), "The board is busy."],
  ["no", "no"],
])("%s is told in words", (error, words) => {
  expect(reasonOf(error)).toBe(words);
});
