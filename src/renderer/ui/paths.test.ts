/*
 * Checks what paths.ts finds in running text and how it then writes paths, for links and for a
 * shell. The tables pair a text with the paths expected from it, in order; positions aren't
 * compared.
 */
import { expect, test } from "vitest";
import { findFolderCandidates, findPathCandidates, linkName, quotedPaths } from "./paths";

const texts = (found: { text: string }[]) => found.map((one) => one.text);

// Han characters aren't among a name's letters, so a path may stand right between them; ü and ß
// are part of one.
test.each([
  ["I changed src/cart/total.ts, see there.", ["src/cart/total.ts"]],
  ["at src/a.ts:18:4", ["src/a.ts"]],
  ["(lib/x.test.tsx) and README.md.", ["lib/x.test.tsx", "README.md"]],
  ["~/notes/my_file.txt ../up/one.md ./here.md", ["~/notes/my_file.txt", "../up/one.md", "./here.md"]],
  ["1.2.3 v1.2.3 python3.11 Makefile src/app", []],
  ["see https://example.com/docs/page.html there", []],
  ["example.com may be a file", ["example.com"]],
  ["/home/müller/Größe/übersicht.md ist neu", ["/home/müller/Größe/übersicht.md"]],
  ["修改了src/a.ts文件", ["src/a.ts"]],
])("files in %j", (text, files) => expect(texts(findPathCandidates(text))).toEqual(files));

// After lib/.cache/ a letter follows, so the pattern backs off to lib/, which a dot may follow.
test.each([
  ["in src/ and ../lib/", ["src/", "../lib/"]],
  ["under /home/kim/shop.", ["/home/kim/shop"]],
  ["/tmp alone is none", []],
  ["lib/.cache/data", ["lib/"]],
  ["src/a.ts is a file", []],
  ["/home/kim/Ünï", ["/home/kim/Ünï"]],
])("folders in %j", (text, folders) => expect(texts(findFolderCandidates(text))).toEqual(folders));

test("a link reads as the last name", () => {
  expect(["src/a.ts", "src/lib/", "/"].map(linkName)).toEqual(["a.ts", "lib", "/"]);
  const saved = "/home/kim/.quillmoor/attachments/a1-b2/1798745206768-notes.txt";
  // The digits go only below attachments and one more folder.
  expect([saved, "logs/1798745206768-notes.txt"].map(linkName)).toEqual(["notes.txt", "1798745206768-notes.txt"]);
  // What is opened reads as what it is.
  expect(linkName("docs/report\u202etxt.sh")).toBe("report[U+202E]txt.sh");
});

test("a path typed into a shell stays one word, whatever is in it", () => {
  // The quote in it's closes the quoted part, stands escaped and opens the next. Names with a line
  // break and empty ones drop out whole.
  expect(quotedPaths(["/a b", "/it's", "/$(rm -rf x)", "/new\nline", ""])).toBe("'/a b' '/it'\\''s' '/$(rm -rf x)' ");
});
