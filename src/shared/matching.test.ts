/*
 * Checks which entries a text brings up, through word rarity, the two-word minimum and the cutting
 * of endings.
 */
import { expect, test } from "vitest";
import { matchItems } from "./matching";

const entry = (id: string, when: string, description = "") => ({ id, name: id, description, when });
/**
 * Nine of ten entries share these words, so "write code" scores about 0.29 + 0.31 = 0.6, below the
 * 0.9 needed.
 */
const common = Array.from({ length: 9 }, (_, at) => entry(`x${at}`, "you write code"));
const notes = entry("release-notes", "you write the history of changes");

test.each([
  ["two rare words", "please tell the history of what changed", ["release-notes"]],
  ["a word of its name and a common one", "write the release", ["release-notes"]],
  ["one word alone", "what a release", []],
  ["common words alone", "write code", []],
  ["nothing but small words", "what is it all about?", []],
])("%s", (_, text, ids) => {
  expect(matchItems(text, [...common, notes]).map(({ id }) => id)).toEqual(ids);
});

test("words of every script count, and a description only where no sentence says when", () => {
  // Entry c has the same description as b, but its own sentence hides it.
  const entries = [
    entry("a", "правила миграции базы"),
    entry("b", "", "fix failing tests"),
    entry("c", "other things", "fix failing tests"),
  ];
  expect(matchItems("напиши правила миграции", entries).map(({ id }) => id)).toEqual(["a"]);
  // Both sides shrink to "fix", "fail" and "test".
  expect(matchItems("fixed the failing testing", entries).map(({ id }) => id)).toEqual(["b"]);
});
