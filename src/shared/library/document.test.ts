/*
 * Checks that library files survive being read, written and edited. Reading is tested on headers
 * as people and other systems write them, writing by parsing the result again and by the exact
 * quoting, and editing by comparing the whole file, so that a change to any untouched line shows
 * up.
 */
import { describe, expect, test } from "vitest";
import { editDoc, parseDoc, renderDoc, slug } from "./document";

describe("a document", () => {
  test.each<[string, string, { name?: string; description?: string; body?: string }]>([
    [
      "with a header",
      "---\nname: Notes\ndescription: 'Short ones'\n---\n\nWrite.\n",
      { name: "Notes", description: "Short ones", body: "Write." },
    ],
    [
      "with a description on lines of its own",
      "---\ndescription: >-\n  one\n  two\n\nname: x\n---\nb",
      { name: "x", description: "one two", body: "b" },
    ],
    [
      "with a description that goes on below",
      '---\ndescription: "one\n  two"\nname: x\nmetadata:\n  by: me\n---\nb',
      { name: "x", description: "one two" },
    ],
    ["with an empty description", "---\nname: x\ndescription:\n---\nfirst line", { description: "" }],
    [
      "without a header",
      "# Title\n\n  First line.\nmore",
      { name: "", description: "First line.", body: "# Title\n\n  First line.\nmore" },
    ],
    ["whose header doesn't end", "---\nname: x\n", { name: "", body: "---\nname: x" }],
    [
      "from another system",
      "---\r\nname: x\r\ndescription: y\r\n---\r\nbody\r\n",
      { name: "x", description: "y", body: "body" },
    ],
  ])("%s", (_, text, words) => expect(parseDoc(text)).toMatchObject(words));

  // Written bare, YAML would take these for something else: a comment, a mapping, a list entry, a
  // boolean or a number. The last has both kinds of quotes, so neither can simply be put around
  // it.
  const ODD = [
    "# first",
    "issue #12",
    "use it when: you write",
    "- dash",
    "at the end:",
    "no",
    "12",
    `it's "both": so`,
  ];
  test.each(["plain", '"all" of "it"', "it's", ">", "two\n lines", 'a "word"', ...ODD])(
    "reads %j as it was written",
    (text) => {
      const words = { name: text, description: text, body: "b", source: "new" };
      // A header value is one line: the break and the indent after it come back as a single space,
      // "two\n lines" as "two lines".
      const line = text.replace("\n ", " ");
      expect(parseDoc(renderDoc(words))).toEqual({ ...words, name: line, description: line });
    },
  );
});

// An apostrophe calls for double quotes, a double quote or a backslash for single ones, and both
// kinds of quotes together for a folded block. "a:b" may stay bare, since a colon starts a mapping
// only before a space.
test.each([
  ["it's a # sign, a:b", `"it's a # sign, a:b"`],
  ['"Notes" of a release', `'"Notes" of a release'`],
  [`it's "both": so`, `>-\n  it's "both": so`],
  ["3d models, #1: a\\b", `'3d models, #1: a\\b'`],
  ["3d-models (a:b)", "3d-models (a:b)"],
])("programs that read YAML understand %s", (name, line) => {
  expect(renderDoc({ name, description: "", body: "" })).toContain(`\nname: ${line}\ndescription: \n`);
});

describe("an edit", () => {
  // Has what a careless rewrite would lose: a key that the library doesn't know, a description in
  // a block, and extra blank lines around the body.
  const file =
    "---\nname: Notes\nallowed-tools: Read, Bash(ls:*)\ndescription: |\n  long\n  words\nversion: 2\n---\n\n\nOld.\n\n\n";

  test("changes nothing but what the person changed", () => {
    expect(editDoc(file, { name: "Papers" })).toBe(file.replace("Notes", "Papers"));
    expect(editDoc(file, { description: "short" })).toBe(file.replace("|\n  long\n  words", "short"));
    // The indented line under "description" is part of the old value and goes with it; the one
    // under "metadata" has to stay.
    const wrapped = "---\ndescription: one\n  two\nmetadata:\n  by: me\n---\nb\n";
    expect(editDoc(wrapped, { description: "new" })).toBe(wrapped.replace("one\n  two", "new"));
    // The function keeps replace from reading "$&" as the matched text. The blank lines before the
    // body stay, those after it shrink to one line break.
    expect(editDoc(file, { body: "New $& one." })).toBe(file.replace("Old.\n\n\n", () => "New $& one.\n"));
  });

  test("gives a header to a file that has none, and keeps the ends of its lines", () => {
    expect(editDoc("Old.\r\nlines\r\n", { name: "x" })).toBe("---\r\nname: x\r\n---\r\nOld.\r\nlines\r\n");
    expect(editDoc("Old.\r\nlines\r\n", { body: "a\nb" })).toBe("a\r\nb\r\n");
    // Nothing follows the closing "---" here, so the edit has to add a line break, or the body
    // would stick to it.
    expect(parseDoc(editDoc("---\nname: x\n---", { body: "b" }))).toMatchObject({ name: "x", body: "b" });
    // The byte order mark has to stay in front and must not hide the header, or a second one would
    // be added.
    expect(editDoc("\uFEFF---\nname: x\n---\nb\n", { name: "y" })).toBe("\uFEFF---\nname: y\n---\nb\n");
  });
});

// Each run of other characters becomes one dash, and dashes at the ends go: "§1: Été!" turns into
// "-1-t-", then "1-t".
test.each([
  ["Release notes", "release-notes"],
  ["  §1: Été!  ", "1-t"],
  ["***", ""],
])("an id for %j", (name, id) => expect(slug(name)).toBe(id));
