/*
 * Checks when widgets' feeds are loaded, with fake time and without a network. Loads stay open
 * until a test ends them, so it can look at the moments in between: which ones wait, what is told,
 * and what a late result does. The last test covers the choice of widgets that may load at all,
 * which depends on the person's leave for a draft.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { FeedResult } from "../../../shared/looks/state";
import { createWidgetFeeds, loadingWidgets, type Wanted } from "./feeds";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const good: FeedResult = { ok: true, status: 200, text: "1", at: 0 };
const bad: FeedResult = { ok: false, status: 0, text: "", at: 0, error: "no" };
/**
 * The interval is in seconds.
 */
const wants = (id: string, every = 60): Wanted => ({
  key: `current:${id}`,
  fetch: [{ id: "a", url: `https://${id}.org/`, every }],
});

/** Feeds whose loads the test ends itself. */
function heldFeeds() {
  const loads: { url: string; end(result: FeedResult): Promise<void> }[] = [];
  const updates: string[] = [];
  const feeds = createWidgetFeeds({
    fetch: (url) =>
      new Promise((done) => {
        loads.push({
          url,
          async end(result) {
            done(result);
            // Lets the promise callbacks run, so that the update is told and the next load has
            // begun before the test looks again.
            await vi.advanceTimersByTimeAsync(0);
          },
        });
      }),
    onUpdate: (key, feed, { ok }) => updates.push(`${key}/${feed} ${ok}`),
  });
  return { feeds, loads, updates, urls: () => loads.map(({ url }) => url) };
}

test("two load at once, the others wait for a free place", async () => {
  const { feeds, loads, urls, updates } = heldFeeds();
  feeds.sync([wants("one"), wants("two"), wants("three")]);
  expect(urls()).toEqual(["https://one.org/", "https://two.org/"]);
  await loads[1]!.end(good);
  expect(urls().at(-1)).toBe("https://three.org/");
  expect(updates).toEqual(["current:two/a true"]);
  // Only feeds with a result are listed; "one" and "three" are still loading.
  expect(feeds.state()).toEqual({ "current:two": { a: good } });
});

test("an address that fails is tried less and less often, until it works again", async () => {
  const { feeds, loads } = heldFeeds();
  feeds.sync([wants("one")]);
  const waits: number[] = [];
  for (const result of [bad, bad, bad, bad, bad, good]) {
    const count = loads.length;
    await loads.at(-1)!.end(result);
    let seconds = 0;
    // The limit ends the loop with a wrong number if no further load ever comes.
    while (loads.length === count && seconds < 5_000) {
      await vi.advanceTimersByTimeAsync(1_000);
      seconds++;
    }
    waits.push(seconds);
  }
  // The interval of 60 doubles with each failure: 120, 240, 480, then 600 instead of 960. One
  // success brings it back to 60.
  expect(waits).toEqual([120, 240, 480, 600, 600, 60]);
});

test("what stays the same isn't loaded anew; what goes leaves nothing, also from a load under way", async () => {
  const { feeds, loads, updates } = heldFeeds();
  feeds.sync([wants("one"), wants("two")]);
  await loads[0]!.end(good);
  feeds.sync([wants("one")]);
  // "two" was dropped during its load, so this result is neither told nor followed by another
  // load.
  await loads[1]!.end(good);
  expect(loads).toHaveLength(2);
  expect(updates).toEqual(["current:one/a true"]);
  // A new interval makes it another feed: the old result goes, and it loads at once.
  feeds.sync([wants("one", 30)]);
  expect(feeds.state()).toEqual({});
  expect(loads).toHaveLength(3);
  feeds.stop();
  await loads[2]!.end(good);
  // Two and a half hours, far beyond the longest wait, so a timer left running would show up as a
  // fourth load.
  await vi.advanceTimersByTimeAsync(9_000_000);
  expect(loads).toHaveLength(3);
});

test("a draft's widgets load nothing until the person lets them", () => {
  const look = (id: string) => ({
    layout: { rules: [] },
    css: "",
    widgets: [
      { id, slot: "chat-top" as const, height: 40, html: "x", meters: [], series: [], fetch: wants(id).fetch },
      { id: "plain", slot: "chat-top" as const, height: 40, html: "x", meters: [], series: [], fetch: [] },
    ],
  });
  const state = { current: look("old"), draft: look("new"), draftData: false };
  const rest = {
    draftId: "1",
    draftBy: null,
    draftWhy: "",
    versions: [],
    recent: [],
    aside: { current: false, draft: false },
  };
  const keys = (draftData: boolean) => loadingWidgets({ ...rest, ...state, draftData }).map(({ key }) => key);
  // "plain" has nothing to fetch and is left out in both cases.
  expect(keys(false)).toEqual(["current:old"]);
  expect(keys(true)).toEqual(["current:old", "draft:new"]);
});
