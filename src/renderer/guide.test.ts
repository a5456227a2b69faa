import { readdirSync, readFileSync } from "node:fs";
import { expect, test } from "vitest";

const guide = new URL("../../docs/guide/", import.meta.url);
const pages = readdirSync(guide).map((file) => ({ file, text: readFileSync(new URL(file, guide), "utf8") }));

/** All words of the window, in one line. */
const source = ["./", "../shared/"]
  .map((folder) => new URL(folder, import.meta.url))
  .flatMap((root) =>
    (readdirSync(root, { recursive: true }) as string[])
      .filter((file) => /\.tsx?$/.test(file) && !file.includes(".test."))
      .map((file) => readFileSync(new URL(file, root), "utf8")),
  )
  .join("\n")
  .replace(/\s+/g, " ");

/** Whether a button or a heading begins and ends with these words, or goes on with a name or a number. */
function isInWindow(words: string): boolean {
  const literal = words.replace(/[.*+?^${}()|[\]\\]/g, "\\$&");
  return new RegExp(`["'\`>}] ?(?:\\+ )?${literal} ?["'\`<{$▾·]`).test(source);
}

// Agents answer from these pages, and name each button as it stands there.
test("whatever the guide prints in bold stands in the window under that name", () => {
  const gone = pages.flatMap(({ file, text }) =>
    [...text.matchAll(/\*\*(.+?)\*\*/g)].flatMap(([, words]) => (isInWindow(words!) ? [] : `${file}: ${words}`)),
  );
  expect(gone).toEqual([]);
});

test("the guide tells of every page of the Settings window", () => {
  const inWindow = source.matchAll(/label: "([^"]+)",[^{}]*\bgroup: "(?:App|Agents|Office)"/g);
  const told = pages.find(({ file }) => file === "settings.md")!.text.matchAll(/^\| \*\*(.+?)\*\* \|/gm);
  const names = (found: Iterable<RegExpExecArray>) => [...found].map(([, name]) => name).sort();
  expect(names(told)).toEqual(names(inWindow));
});

test("each page begins with its title and what it answers: agents choose by these lines", () => {
  for (const { file, text } of pages) expect(text, file).toMatch(/^# \S.*\n\n\w.*\n\n/);
});
