/*
 * Pins down the pure text helpers behind the tool cards: titles for shell commands, the verdict on
 * a test run, and line diffs. Tables hold an input and the exact result expected, so a new case is
 * usually just a new row.
 */
import { expect, test } from "vitest";
import { diffRows, lineDelta } from "../../../text/diff";
import { testResult } from "./testResult";
import { bashTitle } from "./titles";

/**
 * Ten characters over the 40 that a search pattern may take, so the title keeps 39 and an
 * ellipsis.
 */
const long = "x".repeat(50);

// Several rows guard the fallback: `||` is no pipe, `git -v` has no subcommand, and "constructor"
// must not hit an inherited property. The long make row comes to 72 characters: 5 for "make ", 66
// letters and the ellipsis.
test.each([
  ["cd app && sed -n 10,40p src/main.c && ls", "Read lines 10–40 of src/main.c (+1 more)"],
  ["sed -n 7p a.c", "Read line 7 of a.c"],
  ["cat notes.txt | grep x", "Read notes.txt"],
  ["cat a b c", "Read 3 files"],
  ["make || echo failed", "make || echo failed"],
  ["grep -rn foo src lib", "Searched for “foo” in 2 places"],
  [`rg -g '*.ts' ${long} src`, `Searched for “${"x".repeat(39)}…” in src`],
  ['echo hi > "a b.txt"', "Wrote a b.txt"],
  ["ls -la", "Listed the folder"],
  ["git -v", "git -v"],
  ["git --no-pager log -3", "Read the git history"],
  ["npx playwright test", "Ran the end-to-end tests"],
  ["npm run test -- cart", "Ran the tests"],
  ["npm i react", "Installed packages"],
  ["npm start", "npm start"],
  ["python - <<'EOF'\nprint(1)\nEOF", "python - <<'EOF' print(1) EOF"],
  ["cat <<EOF\na && b\nEOF\nls src", "cat <<EOF a && b EOF ls src"],
  ["tee out.txt <<EOF\na && b\nEOF\nls src", "Wrote out.txt (+1 more)"],
  [`make ${"y".repeat(95)}`, `make ${"y".repeat(66)}…`],
  ["constructor x", "constructor x"],
  ["", "a command"],
])("%s", (command, title) => expect(bashTitle({ command })).toBe(title));

test("a description is the title", () => {
  expect(bashTitle({ command: "ls", description: " Look around " })).toBe("Look around");
});

/**
 * Holds two counts of failures, first of files and then of tests; the last one, 2, is the one to
 * report.
 */
const vitest = " Test Files  1 failed | 3 passed (4)\n      Tests  2 failed | 39 passed (41)";
// "0 failed" must not count as a failure, so the passed count is told. latest.txt contains "test"
// but names no runner, so its "3 failed" is ignored.
test.each([
  ["pytest -q 2>&1 | tail -20", "41 passed in 3.2s", "tests 41 passed", false],
  ["npx vitest run", vitest, "tests 2 failed", true],
  ["npm  run  test", "0 failed\n12 passed", "tests 12 passed", false],
  ["node --test", "# pass 3\n# fail 1\n", "tests 1 failed", true],
  ["npm test", "ok", undefined, undefined],
  ["ls -la", "41 passed", undefined, undefined],
  ["cat latest.txt", "3 failed", undefined, undefined],
])("%s: %j", (command, output, text, bad) => {
  // For rows without a text, the && yields undefined, which is the result expected for them.
  expect(testResult(command, output)).toEqual(text && { text, bad });
});

// Order doesn't matter, but repeats do: going from two a's to one removes one. An empty text has
// no lines, while a final line break adds an empty third.
test.each([
  ["a\nb\nc", "c\nb\na", 0, 0],
  ["", "one\ntwo\n", 3, 0],
  ["a\na\nb", "a\nc", 1, 2],
])("from %j to %j", (from, to, added, removed) => expect(lineDelta(from, to)).toEqual({ added, removed }));

test("a diff shows what went, then what came, and which lines both have", () => {
  expect(diffRows("a\nb", "a\nc")).toEqual([
    { mark: "-", text: "a", same: true },
    { mark: "-", text: "b", same: false },
    { mark: "+", text: "a", same: true },
    { mark: "+", text: "c", same: false },
  ]);
});
