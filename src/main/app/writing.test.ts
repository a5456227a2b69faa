/*
 * Checks who gets unsaved writing back. `isOpen` is played by a set of window ids, and calling
 * `start` again reads the same file anew, as a restart would.
 */
import { mkdtempSync, readdirSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import { writingRequests } from "./writing";

let home: string;
beforeEach(() => {
  home = mkdtempSync(join(tmpdir(), "qm-writing-"));
});
afterEach(() => rmSync(home, { recursive: true, force: true }));

test("what a window left that is gone goes to the next one, also after a restart; that of an open one stays its own", () => {
  const open = new Set(["1", "2"]);
  const start = () => {
    const requests = writingRequests(join(home, "writing.json"), (id) => open.has(id));
    return {
      take: (id: string) => requests["writing:take"]!({ id }),
      keep: (id: string, key: string, value: object | null) => requests["writing:keep"]!({ id }, key, value),
    };
  };
  let app = start();
  app.keep("1", "notes", { text: "Green" });
  app.keep("2", "title", { text: "Door" });
  app.keep("2", "ask", { words: "Why?" });
  // A null value deletes the entry, so "ask" appears in no later take.
  app.keep("2", "ask", null);
  // The same window after its page crashed.
  expect(app.take("1")).toEqual([["notes", { text: "Green" }]]);
  // With window 2 gone, its "title" is free for the next window that asks; until then it was held
  // back from window 1.
  open.delete("2");
  app = start();
  expect(app.take("1")).toEqual([
    ["notes", { text: "Green" }],
    ["title", { text: "Door" }],
  ]);
  open.add("3");
  // Taking moves the text: "title" belongs to window 1 now, which is open, so nothing is left over
  // for window 3.
  expect(app.take("3")).toEqual([]);
  expect(readdirSync(home)).toEqual(["writing.json"]);
});

test("two windows that write in the same place lose nothing to each other", () => {
  const open = new Set(["1", "2"]);
  const start = () => writingRequests(join(home, "writing.json"), (id) => open.has(id));
  let app = start();
  const keep = (id: string, text?: string) => app["writing:keep"]!({ id }, "commit", text ? { text } : null);
  const take = (id: string) => app["writing:take"]!({ id });
  keep("1", "Green");
  keep("2", "Door");
  // Both windows count as closed from here on, so each text may pass to whoever takes next.
  open.clear();
  app = start();
  // Both wrote under "commit". Window 1 keeps its own text, and that of window 2 stays where it is
  // instead of overwriting it.
  expect(take("1")).toEqual([["commit", { text: "Green" }]]);
  // Without a text this sends null, which clears the place in window 1, so the next take can bring
  // "Door" over.
  keep("1");
  expect(take("1")).toEqual([["commit", { text: "Door" }]]);
});
