/*
 * Remembers one long log as pasted, then marks and splits messages that quote it: plain parts must
 * come out as typed, bracketed ones as pasted.
 */
import { expect, test } from "vitest";
import { partsOf, written } from "../../../shared/pasted";
import { createPastes } from "./pastes";

/**
 * The first two lines exceed the 40 characters that let a pasted line be found inside a longer
 * one, as after "Note: "; the last, with 30, matches only as a whole line.
 */
const log = [
  "a log of the server, as it was found this morning",
  "  TypeError: the total of an empty cart is undefined",
  "",
  "with more lines than are typed",
].join("\n");

test.each([
  ["typed\nline by line\n\nto its end", ["typed\nline by line\n\nto its end"]],
  [`Look:\n${log}\n\nand why?`, ["Look:\n", `[${log}\n\n]`, "and why?"]],
  // They took a line out of it, and wrote in front of another.
  [`${log.replace("\n\n", "\n")}\nNote: ${log}`, [`[${log.replace("\n\n", "\n")}\nNote: ${log}]`]],
  [`{"answer":${JSON.stringify(log)},${" ".repeat(400)}}`, [`[{"answer":${JSON.stringify(log)},${" ".repeat(400)}}]`]],
])("what was typed into a field is the person's, and what was pasted there isn't: %j", (text, parts) => {
  const pastes = createPastes();
  pastes.add(log);
  const said = partsOf(pastes.markTyped(written(text)));
  expect(said.map(({ typed, text }) => (typed ? text : `[${text}]`))).toEqual(parts);
});
