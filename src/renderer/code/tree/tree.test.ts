/*
 * Checks the rows of both folder trees and the choice of file icons. The trees are mostly compared
 * as indented text, which shows order, depth and counts at a glance.
 */
import { expect, test } from "vitest";
import { fileIconName, filePicture } from "./fileIcons";
import { changeRows, visibleRows } from "./rows";

/**
 * Two spaces for each level and a slash after a folder, followed by its count if the row has one.
 * A file's count is left out.
 */
const drawn = (rows: { name: string; depth: number; dir: boolean; count?: number }[]) =>
  rows.map((row) => `${"  ".repeat(row.depth)}${row.name}${row.dir ? "/" : ""}${row.dir ? (row.count ?? "") : ""}`);

test("the tree of all files shows what opened folders hold, folders first, numbers as numbers", () => {
  const paths = ["src/file10.ts", "src/file2.ts", "src/deep/er/x.ts", "Readme.md", "a.txt", "docs/guide.txt"];
  expect(drawn(visibleRows(paths, new Set(), ""))).toEqual(["docs/", "src/", "a.txt", "Readme.md"]);
  // src/deep/er is open but src/deep is not, so er stays out of sight.
  const open = new Set(["src", "src/deep/er"]);
  expect(drawn(visibleRows(paths, open, ""))).toEqual([
    "docs/",
    "src/",
    "  deep/",
    "  file2.ts",
    "  file10.ts",
    "a.txt",
    "Readme.md",
  ]);
  expect(drawn(visibleRows(paths, new Set(), " FILE1 "))).toEqual(["src/", "  file10.ts"]);
});

test("the tree of changes joins chains of folders, counts, and closes by the joined row", () => {
  const chain = ["backend/src/main/java/A.txt", "backend/src/main/java/B.txt"];
  // Closing "backend" does nothing here: the joined row goes by the path of its last folder.
  expect(drawn(changeRows(chain, new Set(["backend"]), ""))).toEqual(["backend/src/main/java/2", "  A.txt", "  B.txt"]);
  expect(changeRows(chain, new Set(["backend/src/main/java"]), "")).toEqual([
    { path: "backend/src/main/java", name: "backend/src/main/java", depth: 0, dir: true, count: 2 },
  ]);
  // a holds a file of its own, so b is not joined to it, and its count includes y.txt further
  // down.
  expect(drawn(changeRows(["a/x.txt", "a/b/y.txt"], new Set(), ""))).toEqual(["a/2", "  b/1", "    y.txt", "  x.txt"]);
});

test.each([
  ["README.md", "readme"],
  ["ops/Dockerfile", "docker"],
  ["src/index.TSX", "react_ts"],
  ["archive.tar.gz", "zip"],
  [".env", "file"],
  [".gitignore", "git"],
  ["notes", "file"],
  ["constructor", "file"],
  ["x.constructor", "file"],
])("%s has the icon %s", (path, icon) => {
  expect(fileIconName(path)).toBe(icon);
  expect(filePicture(icon).strokes.every((stroke) => stroke.path)).toBe(true);
});
