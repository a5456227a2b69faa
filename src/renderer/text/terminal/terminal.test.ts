/*
 * Pins down the terminal helpers that need no widget: joining kept with live output, finding text,
 * links and Mac keys. The replay tests run on a small fake program whose buffer loads stay open
 * until the test answers them, so live chunks can come before, during or after a load. The other
 * tests call pure functions and compare their results.
 */
import { describe, expect, test } from "vitest";
import type { PtyBuffer } from "../../../shared/events";
import { findMatches, markTarget, stepMatch } from "./findMatches";
import { macKeySequence } from "./macKeys";
import { createReplay } from "./replay";
import { findLinks, findWrappedLinks } from "./terminalLinks";

describe("replay and live output", () => {
  /** A program that prints numbers; the buffer keeps the last 20 characters. */
  function terminal() {
    let all = "";
    // Resolves the newest load: each load puts its own resolver here, so a test decides when kept
    // output arrives.
    let answer = (_buffer: PtyBuffer) => {};
    let shown = "";
    const old: string[] = [];
    const replay = createReplay(
      () => new Promise((resolve) => (answer = resolve)),
      (text, isOld, afresh) => {
        shown += afresh ? `<afresh>${text}` : text;
        if (isOld) old.push(text);
      },
    );
    return {
      replay,
      print(text: string, lost = false) {
        all += text;
        // Lost text still counts in `all`, so the next chunk's `end` shows the gap.
        if (!lost) replay.take(text, all.length);
      },
      kept: (): PtyBuffer => ({ text: all.slice(-20), end: all.length }),
      async answer(buffer: PtyBuffer) {
        answer(buffer);
        // One turn passes the answer through the `catch` in `fill`, the next lets `fill` go on and
        // write.
        await Promise.resolve();
        await Promise.resolve();
      },
      shown: () => shown,
      old,
    };
  }

  test("join without a gap or a repeat, wherever the buffer's end falls", async () => {
    const all = "before one two three ";
    // With `end` at 9 the buffer gives "ore on", and the waiting "one ", which ends at 11, adds
    // only "e "; at 21 the waiting chunks add nothing.
    for (let end = "before ".length; end <= all.length; end++) {
      const term = terminal();
      term.print("before ");
      term.replay.start();
      for (const text of ["one ", "two ", "three "]) term.print(text);
      await term.answer({ text: all.slice(3, end), end });
      term.print("after");
      expect(term.shown()).toBe("ore one two three after");
      expect(term.old).toEqual([all.slice(3, end)]);
    }
  });

  test("nothing is written before the start, and what got lost on the way is asked for", async () => {
    const term = terminal();
    term.print("never seen, but kept");
    expect(term.shown()).toBe("");
    term.replay.start();
    await term.answer(term.kept());
    term.print(" lost", true);
    // Starts at 25 while 20 are written, so it waits for a load. That buffer covers 11 to 31, and
    // its first 9 characters are cut.
    term.print(" heard");
    expect(term.shown()).toBe("never seen, but kept");
    await term.answer(term.kept());
    expect(term.shown()).toBe("never seen, but kept lost heard");
  });

  test("a hidden terminal catches up when it shows, and begins afresh when too much was missed", async () => {
    const term = terminal();
    term.replay.start();
    await term.answer({ text: "", end: 0 });
    term.print("seen ");
    term.replay.pause();
    term.print("missed ");
    term.replay.start();
    const before = term.kept();
    term.replay.pause();
    term.print("more ");
    term.replay.start();
    term.print("live ");
    await term.answer(term.kept());
    await term.answer(before);
    expect(term.shown()).toBe("seen missed more live ");
    term.replay.pause();
    term.print("lines that nobody keeps ");
    term.print("the last 20 letters.");
    // 22 characters are written and the buffer covers 46 to 66: the 24 between are gone, hence
    // afresh.
    term.replay.start();
    await term.answer(term.kept());
    expect(term.shown()).toBe("seen missed more live <afresh>the last 20 letters.");
  });

  test("a terminal that the app no longer keeps still shows what comes", async () => {
    const term = terminal();
    term.print("gone ");
    term.replay.start();
    term.print("live ");
    // The empty buffer writes nothing, and the waiting "live " follows although it starts at 5: a
    // gap isn't asked for twice.
    await term.answer({ text: "", end: 0 });
    term.print("on");
    expect(term.shown()).toBe("live on");
  });
});

test("matches don't overlap, and stepping goes around", () => {
  expect(findMatches(["aaaa", "", "xAa"], "aa", false)).toEqual([
    { row: 0, col: 0, len: 2 },
    { row: 0, col: 2, len: 2 },
    { row: 2, col: 1, len: 2 },
  ]);
  expect(findMatches(["Aa aa"], "aa", true)).toEqual([{ row: 0, col: 3, len: 2 }]);
  expect(findMatches(["a"], "", false)).toEqual([]);
  expect([stepMatch(3, 2, 1), stepMatch(3, 0, -1), stepMatch(0, -1, 1)]).toEqual([0, 2, -1]);
  // A prompt on the top line itself is passed over in both directions.
  expect([markTarget([2, 9], 9, -1), markTarget([2, 9], 2, -1), markTarget([2, 9], 9, 1)]).toEqual([2, null, "end"]);
});

// A bare name needs a known ending and something before the dot; a path with a slash needs an
// ending or a leading "." or "/". Blanks split words even inside quotes, so only "b.ts" is left of
// the last one.
test.each([
  ["src/main.c:12:5", "src/main.c 12 5"],
  ["see README.md.", "README.md"],
  [".md a/b 1.2.3 file://x/y and/or", ""],
  ["./build and /usr/local", "./build | /usr/local"],
  ["(https://x.org/a.js?b=1).", "https://x.org/a.js?b=1"],
  ["error in 'lib/a b.ts'", "b.ts"],
])("links in %s", (text, links) => {
  const found = findLinks(text).map(({ target, line, col }) => [target, line, col].filter(Boolean).join(" "));
  expect(found.join(" | ")).toBe(links);
});

test("an address that wraps is one link over its rows", () => {
  // The address covers offsets 5 to 21 of the joined rows: 21 is column 2 of the third row,
  // counted from 1.
  const [link] = findWrappedLinks(["see  https", "://x.org/a", "bc and on"], 10, 5);
  expect(link).toMatchObject({ target: "https://x.org/abc", range: { start: { x: 6, y: 5 }, end: { x: 2, y: 7 } } });
});

test("a Mac's editing keys, and no other, become a shell's", () => {
  const press = (key: string, more = {}) =>
    macKeySequence({ type: "keydown", key, ctrlKey: false, shiftKey: false, metaKey: false, altKey: false, ...more });
  expect(press("ArrowLeft", { altKey: true })).toBe("\x1bb");
  expect(press("Backspace", { metaKey: true })).toBe("\x15");
  expect(press("ArrowLeft", { metaKey: true, shiftKey: true })).toBeNull();
  expect(press("ArrowLeft", { metaKey: true, altKey: true })).toBeNull();
  expect(press("ArrowLeft")).toBeNull();
});
