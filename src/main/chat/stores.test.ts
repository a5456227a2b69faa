/*
 * Checks the notes and attachments on real files, calling their functions directly. Each test gets
 * a new temporary folder as `home`, deleted afterwards, so no file is carried from one test to the
 * next.
 */
import { mkdtempSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { basename, join } from "node:path";
import { afterEach, beforeEach, describe, expect, test } from "vitest";
import { keptFiles } from "../base/kept";
import { dropCopy, originalsIn, saveAttachment, unreadIn } from "./attachments";
import { forget, loadMemory, recall, remember } from "./memory";

let home: string;
beforeEach(() => {
  home = mkdtempSync(join(tmpdir(), "chat-"));
});
afterEach(() => rmSync(home, { recursive: true, force: true }));

describe("a project's memory", () => {
  // The text is trimmed before it is compared, so bob's note gives back ann's, with her name and
  // time. The 200 that follow make 201, and as none is a line about a finished task, the oldest
  // goes.
  test("keeps each note once, and the newest 200", () => {
    const file = join(home, "memory", "p.json");
    const first = remember(file, " run the tests ", "ann", 1);
    expect(remember(file, "run the tests", "bob", 2)).toEqual(first);
    for (let n = 0; n < 200; n++) remember(file, `note ${n}`, "you", n);
    expect(loadMemory(file)).toHaveLength(200);
    expect(loadMemory(file)[0]!.text).toBe("note 0");
    forget(file, loadMemory(file)[0]!.id);
    expect(loadMemory(file)[0]!.text).toBe("note 1");
    expect(() => remember(file, "  ", "you")).toThrow("There is nothing to remember: the text is empty.");
  });

  // One note and 210 finished tasks are 11 too many. Tasks 1 to 11 go, one with each write, though
  // "a note" is older than all of them.
  test("loses the oldest finished task before any note when it is full", () => {
    const file = join(home, "memory", "p.json");
    // Has to be worded so that `isKnowledgeLine` knows it; otherwise "a note" would be the first
    // to go.
    const done = (n: number) => `Done todo#${n} "A page" by ann on 2026-01-01. Built`;
    remember(file, "a note", "you");
    for (let n = 1; n <= 210; n++) remember(file, done(n), "ann");
    const notes = loadMemory(file).map(({ text }) => text);
    expect([notes.length, notes[0], notes[1], notes.at(-1)]).toEqual([200, "a note", done(12), done(210)]);
  });

  // The first text is JSON cut off in the middle, the second is whole but no list. Neither may be
  // lost when the next note overwrites the file.
  test.each(['[{"id":"1","text":"x"', '{"notes":[]}'])(
    "a file that reads %s is told of and kept as soon as it is read",
    (text) => {
      const file = join(home, "p.json");
      writeFileSync(file, text);
      expect(loadMemory(file)).toEqual([]);
      // Looked up before `remember` writes, as reading alone must have kept the damaged file.
      const { kept } = keptFiles().find((one) => one.file === file)!;
      remember(file, "new", "you");
      expect(loadMemory(file)).toHaveLength(1);
      expect(readFileSync(kept, "utf8")).toBe(text);
    },
  );

  test("is searched by words", () => {
    const notes = ["Tests run slowly", "tests and CI share a cache", "nothing else"].map((text, at) => ({
      id: text,
      text,
      by: "you",
      at,
    }));
    const found = (query: string) => recall(notes, query).map(({ at }) => at);
    // The second note has "tests" and "ci" and scores 2, the first only "tests"; the third has no
    // word of the query and is left out.
    expect(found("tests, or ci?")).toEqual([1, 0]);
    // A single letter isn't a word here, so the query counts as empty and gives every note, newest
    // first. "zebra" is a word, and finds nothing.
    expect(found("a")).toEqual([2, 1, 0]);
    expect(found("zebra")).toEqual([]);
  });
});

describe("an attachment", () => {
  // Characters other than letters, digits and hyphens are dropped from the agent's id, so "a/../1"
  // saves in the folder "a1" under `home`.
  const save = (name: string, mime?: string) => saveAttachment(home, "a/../1", name, new Uint8Array([1]), mime);

  // `smaller` is made from `whole` in the same folder, so its path is that of `whole` with ".webp"
  // behind. Dropping it deletes both and the hidden file that names the origin. `own` lies outside
  // the folder and stays.
  test("that is replaced takes the app's copy along, and no other file", () => {
    const [whole, marked, own] = [save("a.png"), save("a.png"), join(home, "own.png")];
    const smaller = saveAttachment(home, "a1", "a.webp", new Uint8Array([1]), "image/webp", whole);
    writeFileSync(own, "");
    for (const old of [own, join(marked, "..", "..", "own.png"), smaller]) dropCopy(old, marked);
    expect([readdirSync(home).sort(), readdirSync(join(home, "a1"))]).toEqual([["a1", "own.png"], [basename(marked)]]);
  });

  // The extension is checked in lower case but keeps its spelling in the name. Without a name, the
  // MIME type supplies the extension.
  test("is saved for the agent alone, under its own name", () => {
    const path = save("../../etc/My plan.PDF");
    expect(path).toMatch(/a1\/\d+-My_plan\.PDF$/);
    expect([statSync(path).mode & 0o777, statSync(join(path, "..")).mode & 0o777]).toEqual([0o600, 0o700]);
    expect(basename(save("", "image/png"))).toMatch(/^\d+-pasted\.png$/);
    // Saves within one millisecond would get the same name; each one that finds its name taken
    // moves on to the next millisecond.
    const same = Array.from({ length: 20 }, () => save("x.png"));
    expect(new Set(same).size).toBe(20);
  });

  // The note lists a picture that is too large to come along and paths that `canMention` turns
  // down. A large text file isn't listed for its size, and names without a file behind them, even
  // one too long to exist, are passed over.
  test("is told of where the agent can't see it by itself", () => {
    const sizes = { "small.png": 9, "large.png": 300_000, "issue #1.png": 9, "issue #1.ts": 9, "large.txt": 300_000 };
    for (const [name, size] of Object.entries(sizes)) writeFileSync(join(home, name), new Uint8Array(size));
    const said = `@small.png @"${join(home, "large.png")}" see @"issue #1.png" @"issue #1.ts" @large.txt, @gone.png and @${"x".repeat(300)}.png`;
    expect(unreadIn(said, home).match(/"[^"]+"/g)).toEqual([
      `"${join(home, "large.png")}"`,
      '"issue #1.png"',
      '"issue #1.ts"',
    ]);
  });

  // The original lies elsewhere, so the copy gets a name with the time, and a hidden file beside
  // it holds the original's path. The copy is named twice, once with a full stop behind it, but
  // told of once; "own.png" has no original and isn't mentioned.
  test("that is a copy is told of with the place of its original", () => {
    const copy = saveAttachment(home, "a1", "logo.webp", new Uint8Array([1]), "image/webp", '/home/kim/"my" logo.png');
    expect(originalsIn(`@"${copy}"\n@${save("own.png")} look at ${copy}.`, home)).toBe(
      `Of the files in this message, ${basename(copy)} is a copy of the person's "/home/kim/\\"my\\" logo.png".`,
    );
    expect(originalsIn("use it", home)).toBe("");
  });

  test("of another type, or too large, is refused", () => {
    expect(() => save("run.exe")).toThrow(
      "Files of this type (.exe) cannot be attached; pictures, PDFs and text files can.",
    );
    // "constructor" is a property that every plain object inherits; only the MIME types listed
    // themselves may give an extension.
    expect(() => save("", "constructor")).toThrow("(unknown)");
    // One byte above the limit.
    const large = new Uint8Array(25 * 1024 * 1024 + 1);
    expect(() => saveAttachment(home, "a", "x.png", large)).toThrow(
      "That file is too large to attach (25 MB at most).",
    );
  });
});
