/*
 * Exercises the look store on real files in a temporary folder that each test gets anew. Most
 * tests write drafts, let the person decide on them, and compare the state in memory with the
 * files. A restart is a second store on the same folder, so whatever it shows has come from disk.
 * Several tests damage or swap files first, to show which copy of a look is believed and that none
 * is lost.
 */
import { existsSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, it } from "vitest";
import { EMPTY_MOD } from "../../shared/looks/look";
import { createLookStore, type LookStore } from "./store";

let folder: string;
let looks: LookStore;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "looks-"));
  looks = createLookStore(folder);
});
afterEach(() => rmSync(folder, { recursive: true }));

const at = (...names: string[]) => join(folder, ...names);
const restart = () => {
  looks = createLookStore(folder);
};
const json = (...names: string[]) => JSON.parse(readFileSync(at(...names), "utf8"));
const history = () => (existsSync(at("history")) ? readdirSync(at("history")) : []);
/**
 * Without "who" the store doesn't ask whether the writer has read the look, so these drafts always
 * get as far as the checks.
 */
const draft = (css: string) => expect(looks.write({ css, by: "Ada", why: `${css} it is` })).toEqual([]);
/**
 * Without a sheet it keeps whatever draft is waiting.
 */
const keep = (css?: string) => {
  if (css !== undefined) draft(css);
  looks.keep(looks.state().draftId);
};
const widget = (id: string, html = id) => ({ id, slot: "chat-top", html });
/**
 * Highest number first, with "!" at the one in force: "2! 1" means that version 2 shows and
 * version 1 is kept.
 */
const listed = () =>
  looks
    .state()
    .versions.map(({ n, active }) => (active ? `${n}!` : `${n}`))
    .join(" ");

it("puts in force what the person keeps, and every earlier look stays within reach", () => {
  keep("a{}");
  keep("b{}");
  // The look in force has no file in the history; it gets one when another takes its place.
  expect([looks.state().current.css, listed(), history()]).toEqual(["b{}", "2! 1", ["000001.json"]]);
  expect(looks.rename(1, `  ${"Dusk".repeat(15)} `)).toBe(true);
  expect(looks.switchTo(1)).toBe(true);
  // Version 1 left the history when it came into force, so a second switch doesn't find it there.
  expect(looks.switchTo(1)).toBe(false);
  expect(looks.remove(1)).toBe(false);
  restart();
  expect([looks.state().current.css, listed(), history()]).toEqual(["a{}", "2 1!", ["000002.json"]]);
  // The name had 60 letters between its spaces; it is trimmed and cut to 40.
  expect(looks.state().versions[1]).toMatchObject({
    by: "Ada",
    why: "a{} it is",
    name: "Dusk".repeat(10),
    cssBytes: 3,
  });
  expect(looks.state().recent.map(({ outcome, n }) => [outcome, n])).toEqual([
    ["switched", 1],
    ["kept", undefined],
    ["kept", undefined],
  ]);
  expect([looks.remove(2), looks.remove(2), listed()]).toEqual([true, false, "1!"]);
});

it("goes back to the system look by the person's hand or by a draft that asks for it", () => {
  expect(looks.switchTo("system")).toBe(false);
  keep("a{}");
  looks.write({ reset: true, css: "b{}" });
  // A reset wins over the sheet given with it.
  expect(looks.state().draft).toEqual(EMPTY_MOD);
  keep();
  // An empty look gets no number: version 1 goes back to the history and nothing is in force.
  expect([looks.state().current, listed(), existsSync(at("current.json"))]).toEqual([EMPTY_MOD, "1", false]);
  looks.switchTo(1);
  // This draft waits while the person restores the system look, and that decision clears it as
  // well.
  draft("c{}");
  looks.switchTo("system");
  expect([looks.state().draft, listed(), looks.state().recent[0]?.outcome]).toEqual([
    null,
    "1",
    "restored the system look",
  ]);
});

it("lets an agent write only from what there is now", () => {
  const write = (who: string, css = "a{}") => looks.write({ who, css, by: who, why: "warmer" });
  // Nothing has been decided yet, so the message ends here, without a sentence on the latest
  // outcome.
  expect(write("Ada")[0]).toMatch(/^The look changed .* write again from that\.$/);
  looks.read("Ada");
  looks.read("Ben");
  // Ada's own write counts as having read the result, so she may write twice in a row. For Ben the
  // same write makes what he read out of date.
  expect([write("Ada"), write("Ada", "b{}")]).toEqual([[], []]);
  expect(write("Ben")).toHaveLength(1);
  looks.undo(looks.state().draftId);
  expect(write("Ada")[0]).toContain('Most recently, the person pressed Undo on Ada\'s draft "warmer": they did not');
});

it("changes of a draft only what is named, and nothing when something is wrong", () => {
  looks.write({ css: "a{}", widgets: [widget("one"), widget("two"), widget("three")], layout: [{ place: "hidden" }] });
  looks.write({ addCss: "b{}", removeWidgets: ["one"], addWidgets: [widget("one"), widget("two", "new")] });
  const { draft, draftId } = looks.state();
  expect([draft?.css, draft?.layout.rules.length]).toEqual(["a{}\nb{}", 1]);
  // "two" is replaced where it stands, while "one" is removed first and then added at the end.
  expect(draft?.widgets.map(({ id, html }) => `${id} ${html}`)).toEqual(["two new", "three three", "one one"]);
  expect(looks.write({ css: "c{}", addCss: "d{}", widgets: [], addWidgets: [] })).toHaveLength(2);
  expect(looks.write({ css: "c{", widgets: [{}] })).toHaveLength(2);
  // A refused write makes no new draft, so the id that the person saw still holds.
  expect(looks.state().draftId).toBe(draftId);
});

it("takes an answer only for the draft that the person saw", () => {
  draft("a{}");
  const { draftId } = looks.state();
  looks.loadData(draftId);
  expect(looks.state().draftData).toBe(true);
  draft("b{}");
  // Each draft has its own id, so an answer meant for the first can't fall on the second.
  for (const answer of [looks.keep, looks.undo, looks.loadData]) expect(() => answer(draftId)).toThrow("Another look");
  expect(looks.state()).toMatchObject({ draft: { css: "b{}" }, draftData: false, versions: [] });
  // Leave to load data is held in memory only: after the restart the draft is back, but the person
  // has to allow it again.
  looks.loadData(looks.state().draftId);
  restart();
  expect(looks.state()).toMatchObject({
    draft: { css: "b{}" },
    draftBy: "Ada",
    draftWhy: "b{} it is",
    draftData: false,
  });
});

it("loses nothing of a look that today's checks refuse", () => {
  keep("a{}");
  keep("b{}");
  // Every part of this fails the checks or is unknown to them, so the look counts as empty when it
  // is read.
  const refused = { layout: { rules: [{ place: "aside" }] }, css: "a{", widgets: [widget("NEW")], more: 1 };
  writeFileSync(
    at("history", "000001.json"),
    JSON.stringify({ ...refused, meta: json("history", "000001.json").meta }),
  );
  writeFileSync(at("current.json"), JSON.stringify({ ...json("current.json"), widgets: refused.widgets }));
  restart();
  looks.rename(1, "Old");
  // Renaming works on the stored file and not on the checked look, so even the unknown field
  // survives.
  expect(json("history", "000001.json")).toMatchObject({ ...refused, meta: { n: 1, by: "Ada", name: "Old" } });
  expect(() => looks.switchTo(1)).toThrow("can't be shown any more");
  looks.write({ reset: true });
  restart();
  // A draft that holds nothing is a wish for the system look and comes back as one.
  expect(looks.state().draft).toEqual(EMPTY_MOD);
  draft("c{}");
  writeFileSync(at("draft.css"), refused.css);
  restart();
  // This one also comes out empty, but its file holds a sheet. Taking it for a reset would offer
  // the person something that nobody asked for.
  expect(looks.state().draft).toBeNull();
  keep("c{}");
  // What moves to the history is the whole file, with the widget that the checks had left out.
  expect(json("history", "000002.json")).toMatchObject({ css: "b{}", widgets: refused.widgets });
});

it("has both looks when the app ended in the middle of a switch", () => {
  keep("a{}");
  keep("b{}");
  const [first, { meta }] = [json("history", "000001.json"), json("current.json")];
  // Version 2 stands among the others, and only one file of version 1 is in its new place.
  writeFileSync(at("history", "000002.json"), JSON.stringify({ layout: { rules: [] }, css: "b{}", widgets: [], meta }));
  // The number in current.json is 2 and the history has a version 2, so that whole copy is
  // believed and the files in force are written again from it.
  writeFileSync(at("current.css"), first.css);
  restart();
  expect([looks.state().current.css, listed(), readFileSync(at("current.css"), "utf8")]).toEqual([
    "b{}",
    "2! 1",
    "b{}",
  ]);
  expect([looks.switchTo(1), looks.state().current.css]).toEqual([true, "a{}"]);
});

it("goes on counting whatever number a damaged file has", () => {
  mkdirSync(at("history"));
  const look = { layout: { rules: [] }, css: "a{}", widgets: [] };
  // Neither number is taken. The twenty nines drop out of the list, and the next file falls back
  // to the 4 in its name, so counting goes on with 5 and 6.
  writeFileSync(at("history", `${"9".repeat(20)}.json`), JSON.stringify(look));
  writeFileSync(at("history", "000004.json"), JSON.stringify({ ...look, meta: { n: Number.MAX_SAFE_INTEGER } }));
  restart();
  keep("b{}");
  keep("c{}");
  expect(listed()).toBe("6! 5 4");
});

it.each([
  ["is left", () => looks.switchTo("system"), ["history", "000001.json"]],
  ["gets a name", () => looks.rename(1, "Mine"), ["current.json"]],
])("keeps its rules and widgets when its file is damaged while it is in force, and it %s", (_, change, place) => {
  looks.write({ css: "a{}", widgets: [widget("one")], layout: [{ place: "hidden" }] });
  looks.keep(looks.state().draftId);
  // The file can't be read back now, so the copy in memory has to supply the rules and widgets.
  writeFileSync(at("current.json"), "{ half");
  change();
  expect(json(...place)).toMatchObject({ widgets: [{ id: "one" }], layout: { rules: [{ place: "hidden" }] } });
});

it("stays as it was when a look can't be written", () => {
  keep("a{}");
  keep("b{}");
  // As a full disk does, this keeps the file from being written.
  mkdirSync(at("current.json.tmp"));
  expect(() => looks.switchTo(1)).toThrow();
  // Version 2 was already copied to the history when the write failed, but it is listed once, as
  // the one in force. The next try finds that copy and doesn't write it again.
  expect([looks.state().current.css, listed()]).toEqual(["b{}", "2! 1"]);
  rmSync(at("current.json.tmp"), { recursive: true });
  expect([looks.switchTo(1), looks.switchTo(2), looks.state().current.css]).toEqual([true, true, "b{}"]);
});

it("keeps 49 earlier looks and all that have a name", () => {
  for (let n = 1; n <= 53; n++) {
    keep(`a${n}{}`);
    if (n === 1) looks.rename(1, "First");
  }
  // With 53 in force there are 52 earlier looks, three too many. The oldest without a name go: 2,
  // 3 and 4, while 1 stays for its name.
  expect([history().length, history().slice(0, 2)]).toEqual([49, ["000001.json", "000005.json"]]);
  looks.switchTo(5);
  // Version 53 enters the history as 5 leaves it, so the count stays at 49 and nothing is thinned
  // out.
  expect([history().length, looks.state().current.css]).toEqual([49, "a5{}"]);
});
