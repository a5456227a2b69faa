/*
 * Checks the preview's pure helpers with hand-made input and no browser page: what a key press
 * means, when an agent counts as at work, which size a page gets, and what the agent reads about a
 * picked element. press and meant turn the key cases into short rows, and news does so for the
 * activity cases. The tests share no changing state, so their order doesn't matter.
 */
import { expect, test } from "vitest";
import type { BrowserActivity, PreviewElement } from "../../shared/preview";
import { joined, opensPreview, PAUSE_MS, workLeft } from "./activity";
import { isReload, type KeyMeaning, meaningOf } from "./keys";
import { pageName, shortAddress } from "./page";
import { contextText } from "./pick";
import { DEVICES, fitOf, sightFor } from "./sight";

/**
 * Builds just the event fields that these tests need. Each letter in held stands for a modifier: c
 * Ctrl, m Meta, a Alt, s Shift, g AltGr. keyCode stays 65 whatever the key is, and more comes last
 * so that a row can override any field.
 */
const press = (key: string, held = "", more: object = {}) => ({
  ...{ key, code: "", keyCode: 65, repeat: false, isComposing: false },
  ctrlKey: held.includes("c"),
  metaKey: held.includes("m"),
  altKey: held.includes("a"),
  shiftKey: held.includes("s"),
  getModifierState: (name: string) => name === "AltGraph" && held.includes("g"),
  ...more,
});
/**
 * Flattens a meaning to one word for the table: an edit gives its command, such as "copy", and the
 * other objects give their kind.
 */
const meant = (meaning: KeyMeaning) =>
  typeof meaning === "string" ? meaning : meaning.kind === "edit" ? meaning.command : meaning.kind;

test("a key means the same on the page as in any field", () => {
  // A row with two entries expects the same on both systems, because mac falls back to linux.
  for (const [given, linux, mac = linux] of [
    [press("a"), "key"],
    [press("ä"), "key"],
    [press("Escape"), "key"],
    [press("f", "c"), "key"],
    [press("Dead"), "field"],
    [press("a", "", { isComposing: true }), "field"],
    [press("v", "c"), "field", "key"],
    [press("V", "ms"), "key", "field"],
    [press("c", "c"), "copy", "key"],
    [press("x", "m"), "key", "cut"],
    [press("Z", "cs"), "redo", "key"],
    [press("a", "m"), "key", "selectAll"],
    // The window's own, wherever the keyboard is.
    [press("k", "c"), "window"],
    [press("¡", "ma", { code: "Digit1" }), "window"],
  ] as const) {
    // The second argument of meaningOf is false for the linux column and true for the mac one.
    expect([meant(meaningOf(given, false)), meant(meaningOf(given, true))], given.key).toEqual([linux, mac]);
  }
  // The message box has its own Ctrl+R.
  const reloads = (given: ReturnType<typeof press>) => [isReload(given, true, false), isReload(given, false, false)];
  expect([press("F5"), press("R", "cs"), press("r"), press("r", "m")].map(reloads)).toEqual([
    [true, true],
    [true, false],
    [false, false],
    [false, false],
  ]);
  // AltGr is reported as Ctrl and Alt; to the page it would be a command.
  expect(meaningOf(press("@", "cag"), false)).toMatchObject({ kind: "key", key: "@", held: 0 });
});

test("an agent is at work between two commands, not for as long as its tool is connected", () => {
  const news = (at: number, action: string | null, connections = 1): BrowserActivity => ({
    ...{ agentId: "ann", at, action, connections, size: null },
  });
  // The last command came at 1,000; the cases below measure their pauses from it.
  const first = joined(undefined, news(1_000, "click"));
  expect(opensPreview(undefined, news(1_000, "click"))).toBe(true);
  expect(opensPreview(undefined, news(1_000, null))).toBe(false);
  expect(opensPreview(first, news(5_000, "fill"))).toBe(false);
  expect(opensPreview(first, news(1_001 + PAUSE_MS, "fill"))).toBe(true);
  // Losing the last connection ends the work at once, so a command only two seconds after the
  // first opens the preview again.
  expect(opensPreview(joined(first, news(2_000, null, 0)), news(3_000, "fill"))).toBe(true);
  // The tool connects before its first command.
  expect(opensPreview(joined(undefined, news(900, null)), news(1_000, "click"))).toBe(true);
  expect(opensPreview(joined(joined(first, news(2_000, null, 0)), news(2_900, null)), news(3_000, "fill"))).toBe(true);
  // A connection without a command doesn't prolong the work: at 9,000 nothing is added, and the
  // pause still runs out at 1,000 + PAUSE_MS.
  const connected = joined(first, news(9_000, null, 2));
  expect(workLeft(connected, 1_000 + PAUSE_MS - 5)).toBe(5);
  expect(workLeft(connected, 1_000 + PAUSE_MS)).toBe(0);
  expect(workLeft(joined(first, news(2_000, null, 0)), 2_000)).toBe(0);
});

test("a page gets the width of its device and the room's height", () => {
  const [desktop, tablet, phone] = DEVICES;
  const room = { width: 512, height: 700 };
  // 1024 is twice the room's width, so the picture is halved and the page needs 700 / 0.5 = 1400
  // of height to fill the room. The scale would be 0.5 but doesn't go below 1.
  expect(sightFor(desktop!, room, 1)).toEqual({ width: 1024, height: 1400, scale: 1, touch: false });
  expect(sightFor(desktop!, { width: 1300, height: 700 }, 2)).toMatchObject({ width: 1300, height: 700, scale: 2 });
  expect(sightFor(tablet!, room, 1)).toMatchObject({ width: 768, height: 1024, touch: true });
  // The phone's own height is 844, but at full size the room shows only 700 of it.
  expect(sightFor(phone!, room, 1)).toMatchObject({ width: 390, height: 700 });
  // The size that a tool gave it fits in whole.
  expect(fitOf({ width: 1024, height: 2800 }, room)).toBe(0.25);
  expect(fitOf({ width: 100, height: 100 }, room)).toBe(1);
});

test("a picked element is told in lines that the page can't add to", () => {
  const local = `http://127.0.0.1:4000/${"0".repeat(32)}/a%20page.html`;
  // The text holds a line break and then a counterfeit selector line; the HTML has 307 characters,
  // more than the limit.
  const element: PreviewElement = {
    ...{ tag: "p", selector: "main > p", text: "One\nSelector: two", html: `<p>${"x".repeat(300)}</p>`, styles: [] },
    ...{ box: { x: 0, y: 0, width: 1, height: 1 }, url: local, view: { width: 1, height: 1 } },
  };
  // The cut HTML has 241 characters: 3 for the tag, 237 for the x's and one for the ellipsis.
  expect(contextText(element).split("\n")).toEqual([
    "Element picked from a page.html",
    "Selector: main > p",
    'Text: "One Selector: two"',
    `HTML: <p>${"x".repeat(237)}…`,
  ]);
  expect(
    contextText({
      ...element,
      styles: [
        ["color", "red"],
        ["top", "1px"],
      ],
    }),
  ).toMatch(/\nComputed style: color: red; top: 1px$/);
  expect(["http://localhost:3000/", "https://a.example/b?c", local].map(shortAddress)).toEqual([
    "localhost:3000",
    "a.example/b",
    "a page.html",
  ]);
  expect(pageName("http://127.0.0.1:4000/x.html")).toBe("http://127.0.0.1:4000/x.html");
});
