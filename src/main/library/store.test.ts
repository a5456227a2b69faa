/*
 * Runs the library store against real files in a temporary folder, since its rules concern links,
 * file modes and renames. Each test gets a new library whose folder doesn't exist yet, with other
 * programs' skills written beside it. The tests go through the store's public methods and then
 * look at the disk itself, where a lost word or a followed link would show.
 */
import {
  chmodSync,
  existsSync,
  lstatSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  realpathSync,
  renameSync,
  rmSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from "node:fs";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { afterEach, beforeEach, describe, expect, test } from "vitest";
import type { ItemToSave } from "../../shared/library/items";
import { createLibrary, type FoundAt, type Library } from "./store";

let folder: string;
let root: string;
let library: Library;
// The library is one level below the temporary folder, so that skills under "elsewhere" lie
// outside it and can be linked.
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "library-"));
  root = join(folder, "library");
  library = createLibrary(root);
});
afterEach(() => rmSync(folder, { recursive: true }));

const found: FoundAt = { kind: "global", label: "~/.claude/skills" };
const note: ItemToSave = { kind: "instruction", name: "Release notes", description: "How to", body: "Write." };

/** A skill as another program keeps it. */
function skill(name: string, files: Record<string, string> = {}): string {
  // The allowed-tools line is no part of an item's words: it shows whether an edit leaves the rest
  // of the header alone.
  const dir = join(folder, "elsewhere", name);
  const text = `---\nname: ${name}\nallowed-tools: Read\ndescription: words\n---\n\nBody.\n`;
  for (const [path, content] of Object.entries({ "SKILL.md": text, ...files })) {
    mkdirSync(dirname(join(dir, path)), { recursive: true });
    writeFileSync(join(dir, path), content);
  }
  return dir;
}

/**
 * An answer of `changed` throws here, so a refused save fails at once and not later on a missing
 * field.
 */
async function saved(item: ItemToSave) {
  const answer = await library.save(item);
  if (!("saved" in answer)) throw new Error("It wasn't saved.");
  return answer.saved;
}

describe("an item", () => {
  test("is kept under a name that is free, and found by hand-written changes at once", async () => {
    // Three saves at once must take turns. The second finds release-notes taken and gets -2; "§"
    // leaves nothing for a slug, so the base becomes "item".
    const [one, two, three] = await Promise.all([
      saved(note),
      saved(note),
      saved({ ...note, kind: "skill", name: "§" }),
    ]);
    expect([one.id, two.id, three.id]).toEqual(["release-notes", "release-notes-2", "item"]);
    expect([one.source, three.source, three.dir]).toEqual(["new", "new", join(root, "skills", "item")]);
    // No item here is called chat-forms: the -2 comes from APP_IDS, whose names freeId passes over
    // too.
    expect(await saved({ ...note, name: "Chat forms" })).toMatchObject({ id: "chat-forms-2" });

    // The text by hand has no header, so the name falls back to the id and the description to the
    // text.
    writeFileSync(join(root, "instructions", "release-notes.md"), "By hand.");
    expect(await library.get("release-notes")).toMatchObject({ name: "release-notes", description: "By hand." });
    expect((await library.list()).map(({ id }) => id)).toEqual([
      "item",
      "chat-forms-2",
      "release-notes-2",
      "release-notes",
    ]);
  });

  test("is changed only where the person changed it, and never over another's words", async () => {
    const dir = skill("notes");
    const file = join(dir, "SKILL.md");
    const before = readFileSync(file, "utf8");
    // An edit writes a new file and renames it over the old one, so this mode survives only
    // because it is copied.
    chmodSync(file, 0o664);
    const opened = (await library.addSkillFolder(dir, found))!;
    const answer = await library.save({ ...opened, body: "New.", opened });
    expect(answer).toMatchObject({ saved: { body: "New." } });
    expect(readFileSync(file, "utf8")).toBe(before.replace("Body.", "New."));
    expect([statSync(file).mode & 0o777, readdirSync(dir)]).toEqual([0o664, ["SKILL.md"]]);

    // `opened` still says "Body." while the file says "New.", so the present words come back and
    // nothing is written. Handing those words in as `opened` then lets the save through.
    expect(await library.save({ ...opened, body: "Mine.", opened })).toEqual({
      changed: { name: "notes", description: "words", body: "New." },
    });
    const changed = { name: "notes", description: "words", body: "New." };
    expect(await saved({ ...opened, body: "Mine.", opened: changed })).toMatchObject({ body: "Mine." });
  });

  test("is changed in its own file alone, and not when that would cost it letters", async () => {
    const dir = skill("notes");
    writeFileSync(join(folder, "secrets"), "mine");
    // This link has the very name of the edit's temporary file. Were it not removed first, the new
    // words could be written through it into the file it points to.
    symlinkSync(join(folder, "secrets"), join(dir, "SKILL.md.qm-tmp"));
    const opened = (await library.addSkillFolder(dir, found))!;
    expect(await saved({ ...opened, body: "New.", opened })).toMatchObject({ body: "New." });
    expect(readFileSync(join(folder, "secrets"), "utf8")).toBe("mine");

    // In latin1, ü and ß are single bytes that aren't valid UTF-8. Decoding and writing them back
    // would replace them, so the edit must refuse before it writes.
    const old = Buffer.from("---\nname: notes\n---\nGrüße\n", "latin1");
    writeFileSync(join(dir, "SKILL.md"), old);
    await expect(library.save({ ...opened, name: "Papers" })).rejects.toThrow("isn't written in UTF-8");
    expect(readFileSync(join(dir, "SKILL.md"))).toEqual(old);
  });

  test("has nothing to do with the one that somebody took away by hand", async () => {
    await library.addSkillFolder(skill("release-notes"), found);
    // Only the link goes; its note stays in records.json. The name counts as free because `has`
    // looks at the disk, and create drops the old note.
    rmSync(join(root, "skills", "release-notes"));
    expect(await saved(note)).toMatchObject({ id: "release-notes", kind: "instruction" });
    expect(await library.get("release-notes")).toMatchObject({ kind: "instruction", body: "Write." });
  });

  test("of a plugin, or whose folder is gone, is only read", async () => {
    const { id } = (await library.addSkillFolder(skill("theirs"), { ...found, kind: "plugin" }))!;
    await expect(library.save({ ...note, id, kind: "skill" })).rejects.toThrow("can only be read");
    await library.addSkillFolder(skill("lost"), found);
    // The link now leads nowhere, yet the item is still found: its name and source don't need the
    // folder.
    rmSync(join(folder, "elsewhere", "lost"), { recursive: true });
    expect(await library.get("lost")).toMatchObject({ missing: true, name: "lost", source: found.label });
    await expect(library.save({ ...note, id: "lost", kind: "skill" })).rejects.toThrow("is gone");
  });

  test("leaves; a linked skill's own folder stays", async () => {
    const dir = skill("notes");
    await library.addSkillFolder(dir, found);
    await saved(note);
    // An id that isn't there is passed over quietly. One that isn't an item id at all, as
    // "../notes" below, is refused before a path is made of it.
    for (const id of ["notes", "release-notes", "nothing"]) await library.remove(id);
    expect([await library.list(), existsSync(join(dir, "SKILL.md"))]).toEqual([[], true]);
    expect(readFileSync(join(root, "records.json"), "utf8")).toBe("{}");
    await expect(library.remove("../notes")).rejects.toThrow("Not a library item: ../notes");
  });
});

describe("a skill's files", () => {
  test("are listed with what they take to read, without what is hidden, linked or installed", async () => {
    // The null byte in image.png and the length of long.txt, one over 102,400, leave both listed
    // without a count. SKILL.md at the top is the item's own text and isn't listed, but a/SKILL.md
    // is.
    const dir = skill("notes", {
      "b.md": "12345",
      "a/SKILL.md": "x",
      "image.png": "\0",
      "long.txt": "x".repeat(102_401),
      ".git/config": "x",
      "node_modules/x.js": "x",
    });
    // Following this link would walk the whole disk.
    symlinkSync("/", join(dir, "everything"));
    const { id } = (await library.addSkillFolder(dir, found))!;
    expect(await library.files(id)).toEqual([
      { path: "a/SKILL.md", tokens: 1 },
      { path: "b.md", tokens: 2 },
      { path: "image.png", tokens: undefined },
      { path: "long.txt", tokens: undefined },
    ]);
  });
});

describe("a copy and its original", () => {
  const files = { "scripts/run.sh": "run", ".env.example": "KEY=" };

  test("are exchanged when the original has all that the copy has, hidden files too", async () => {
    const original = skill("notes", files);
    const { id, dir } = await saved({ ...note, kind: "skill", name: "notes" });
    // SKILL.md is copied too, because the text that save wrote differs from the original's. The
    // source file that save also put in the copy isn't reported as a difference.
    for (const path of ["SKILL.md", ...Object.keys(files)]) {
      mkdirSync(dirname(join(dir, path)), { recursive: true });
      writeFileSync(join(dir, path), readFileSync(join(original, path)));
    }
    writeFileSync(join(original, ".env.example"), "other");
    expect(await library.originalDiff(id, original)).toEqual([".env.example"]);
    await expect(library.linkOriginal(id, original, found)).rejects.toThrow(".env.example is not in the original");
    // The refusal comes before the copy is moved aside, so it is still a real folder.
    expect(lstatSync(dir).isDirectory()).toBe(true);

    writeFileSync(join(original, ".env.example"), files[".env.example"]);
    expect(await library.linkOriginal(id, original, found)).toMatchObject({
      place: { real: realpathSync(original) },
      source: found.label,
    });
    // The copy set aside during the exchange is gone again, and so is its name.
    expect(readdirSync(join(root, "skills"))).toEqual(["notes"]);
    await expect(library.linkOriginal(id, original, found)).rejects.toThrow("notes is already a link.");
  });

  test("are not one and the same", async () => {
    const { id, dir } = await saved({ ...note, kind: "skill" });
    // The link lies outside but leads to the copy itself. With `anyway` the files aren't compared,
    // so only the check of the real path stops the copy from being replaced by a link to itself.
    symlinkSync(dir, join(folder, "link"));
    await expect(library.linkOriginal(id, join(folder, "link"), found, true)).rejects.toThrow("lies in the library");
    expect(await library.addSkillFolder(join(folder, "link"), found)).toBeUndefined();
    expect(await library.get(id)).toMatchObject({ body: "Write." });

    // Somebody keeps the library's skills with their other settings.
    renameSync(join(root, "skills"), join(folder, "settings"));
    // Now the skills folder is itself a link, so the library's own folders must be compared by
    // their real paths as well.
    symlinkSync(join(folder, "settings"), join(root, "skills"));
    const itself = join(folder, "settings", id);
    await expect(library.linkOriginal(id, itself, found, true)).rejects.toThrow("lies in the library");
    expect(await library.addSkillFolder(itself, found)).toBeUndefined();
  });
});

test("a list that was damaged by hand is kept beside the next one", () => {
  mkdirSync(root);
  // JSON that breaks off midway reads as an empty list. The next write must not destroy it, hence
  // the search for the kept file below.
  writeFileSync(join(root, "claude-off.json"), '["a", ');
  expect([...library.claudeOff()]).toEqual([]);
  library.setClaude("b", false);
  // A name that plain objects already have must count as an ordinary id.
  library.setClaude("constructor", false);
  library.setClaude("b", true);
  expect([...library.claudeOff()]).toEqual(["constructor"]);
  const kept = readdirSync(root).find((name) => name.startsWith("claude-off.json.corrupt"));
  expect(readFileSync(join(root, kept!), "utf8")).toBe('["a", ');
});
