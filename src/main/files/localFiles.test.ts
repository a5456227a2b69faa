/*
 * Checks how paths become file entries, how text is read and how a plain folder is listed, all on
 * real files. Each test gets a fresh temporary folder, which is removed afterwards, and fills it
 * with put(), which also makes the folders in between.
 */
import { mkdirSync, mkdtempSync, realpathSync, rmSync, symlinkSync, writeFileSync } from "node:fs";
import { homedir, tmpdir } from "node:os";
import { join, relative } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import { listFolderFiles } from "../base/folderFiles";
import { kindOf, readText, resolveEntry, resolveFile } from "./localFiles";

let dir: string;
beforeEach(() => {
  // The temporary folder may itself be reached through a link, as on macOS. The results hold real
  // paths, so the expected ones must start from a real one.
  dir = realpathSync(mkdtempSync(join(tmpdir(), "local-")));
});
afterEach(() => rmSync(dir, { recursive: true, force: true }));

const put = (path: string, content: string | Buffer = "") => {
  mkdirSync(join(dir, path, ".."), { recursive: true });
  writeFileSync(join(dir, path), content);
};

test("kinds by extension and by name", () => {
  const cases = {
    "a/README": "text",
    Makefile: "text",
    ".env": "other",
    "app.env": "text",
    "l.SVG": "image",
    "x.tsx": "code",
    "a.": "other",
  };
  for (const [path, kind] of Object.entries(cases)) expect(kindOf(path), path).toBe(kind);
});

test("however a file is written, it is the same real file", () => {
  put("work/src/a.ts", "12345");
  put("secret.txt");
  symlinkSync(join(dir, "secret.txt"), join(dir, "work", "link.txt"));
  const work = join(dir, "work");
  const real = join(work, "src", "a.ts");
  const info = { path: real, name: "a.ts", kind: "code", size: 5, inside: true, rel: join("src", "a.ts") };
  const written = ["src/a.ts", real, `file://${real}`, `~/${relative(homedir(), real)}`, "src/../src/a.ts"];
  for (const each of written) expect(resolveFile(work, each), each).toEqual(info);
  // The link stands in the work folder but its target doesn't, so the entry is the target's, with
  // inside false and no rel.
  expect(resolveFile(work, "link.txt")).toEqual({
    path: join(dir, "secret.txt"),
    name: "secret.txt",
    kind: "text",
    size: 0,
    inside: false,
  });
  expect(resolveFile(work, "src")).toBeUndefined();
  expect(resolveEntry(work, "src")).toMatchObject({ kind: "folder", size: 0, rel: "src" });
  for (const none of ["gone", "a\0b", ""]) expect(resolveFile(work, none)).toBeUndefined();
});

test("a long text is cut, but not through a letter", () => {
  // "é" takes two bytes in UTF-8 and begins at the last byte of the first 2 MiB. A cut there would
  // split it, so 2,097,151 letters remain.
  put("long.log", `${"x".repeat(2 * 1024 * 1024 - 1)}é and more`);
  const { text, truncated } = readText(join(dir, "long.log"));
  expect([text.length, text.at(-1), truncated]).toEqual([2 * 1024 * 1024 - 1, "x", true]);
  put("short.log", "né");
  expect(readText(join(dir, "short.log"))).toEqual({ text: "né", truncated: false });
});

test("a plain folder's files, without what is built or downloaded, up to a limit", async () => {
  for (const path of ["b.txt", "a/z.txt", "a/node_modules/x.js", ".git/HEAD", "a/.DS_Store", "a-b/c.txt", "target/t"])
    put(path);
  symlinkSync(dir, join(dir, "loop"));
  // Whole paths are sorted, and "-" comes before "/", so "a-b/c.txt" precedes "a/z.txt". The link
  // back to the folder adds nothing.
  expect(await listFolderFiles(dir)).toEqual(["a-b/c.txt", "a/z.txt", "b.txt"]);
  expect(await listFolderFiles(dir, { limit: 2 })).toHaveLength(2);
  expect(await listFolderFiles(join(dir, "gone"))).toEqual([]);
});
