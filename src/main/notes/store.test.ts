/*
 * Runs the note store against a real temporary folder, made anew for each test and removed
 * afterwards. The tests change files behind the store's back to check its listing order, its
 * refusals and how it keeps text that another program wrote.
 */
import { mkdirSync, mkdtempSync, readFileSync, rmSync, utimesSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import { createNoteStore } from "./store";

let folder: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "notes-"));
});
afterEach(() => rmSync(folder, { recursive: true }));

test("notes are plain files, listed by when they were written last", async () => {
  // This clock moves on by one with each save: the two creates take 1000 and 1001, the write takes
  // 1002, so the first note becomes the latest.
  let now = 1_000;
  const store = createNoteStore(folder, () => now++);
  expect(await store.list("p")).toEqual([]);
  const first = store.create("p");
  const second = store.create("p");
  store.write("p", first, "# One\nmore");
  writeFileSync(join(folder, "p", "mine.md"), "not a note");
  const listed = [
    { id: first, title: "One", updatedAt: 1_002 },
    { id: second, title: "New note", updatedAt: 1_001 },
  ];
  expect(await store.list("p")).toEqual(listed);
  expect(readFileSync(join(folder, "p", `${first}.md`), "utf8")).toBe("# One\nmore");

  // After a restart the files' own times count.
  utimesSync(join(folder, "p", `${second}.md`), 9, 9);
  // utimesSync takes seconds and the list gives milliseconds, so 5 becomes 5000. A new store has
  // no write times of its own and falls back on these.
  utimesSync(join(folder, "p", `${first}.md`), 5, 5);
  expect((await createNoteStore(folder).list("p")).map(({ updatedAt }) => updatedAt)).toEqual([9_000, 5_000]);
});

test("only notes of a project are reached, and writing never makes one", () => {
  const store = createNoteStore(folder);
  // A file with a well-formed note name but outside any project, which the id with the two dots
  // would reach if it were joined unchecked.
  writeFileSync(join(folder, "0123abcd.md"), "outside");
  mkdirSync(join(folder, "p"));
  for (const key of ["", ".", "..", "a/b", "ä"]) expect(() => store.read(key, "0123abcd")).toThrow("No project.");
  // In turn a path, upper-case digits, and a well-formed id that has no file in this project.
  for (const id of ["../0123abcd", "0123ABCD", "0123abcd"]) {
    expect(() => store.read("p", id)).toThrow("No note.");
    expect(() => store.write("p", id, "x")).toThrow("No note.");
    expect(() => store.remove("p", id)).toThrow("No note.");
  }
});

test("what another program wrote into a note is kept as a note of its own", async () => {
  const store = createNoteStore(folder);
  const id = store.create("p");
  store.write("p", id, "mine");
  writeFileSync(join(folder, "p", `${id}.md`), "theirs");
  store.write("p", id, "mine, longer");
  // The write before found text the store didn't know and copied it to a new note. This one finds
  // the store's own text, so there are two notes and not three.
  store.write("p", id, "mine, even longer");
  const titles = (await store.list("p")).map(({ title }) => title);
  expect(titles.sort()).toEqual(["mine, even longer", "theirs"]);

  // Once it was read, it was seen.
  writeFileSync(join(folder, "p", `${id}.md`), "seen");
  // Reading makes the store know the text, so the write that follows replaces it without a copy.
  store.read("p", id);
  store.write("p", id, "next");
  expect(await store.list("p")).toHaveLength(2);
});
