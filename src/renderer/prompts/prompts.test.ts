/*
 * Checks the plain functions behind question cards and file requests, with nothing rendered.
 * Drafts pass through pick and ownWords, which return new objects, and answerOf, ready and wordsOf
 * then read them. The tests can therefore start from the same blank draft in whichever order they
 * run.
 */
import { expect, test } from "vitest";
import type { AskQuestion } from "../../shared/events";
import { questionsKey } from "../../shared/prompts";
import { answerOf, blank, mainOf, ownWords, pick, ready, splitRecommended, wordsOf } from "./answerDrafts";
import { fileAccess } from "./fileAccess";

const question = (multiSelect: boolean): AskQuestion => ({
  question: "Where?",
  header: "",
  multiSelect,
  options: ["One", "Two (Recommended)", "Three"].map((label) => ({ label, description: "" })),
});

test("one choice gives way to the next, several are kept in the program's order", () => {
  const many = question(true);
  const picked = pick(many, pick(many, blank, 2), 0);
  expect(answerOf(many, picked)).toEqual({ picks: [0, 2] });
  // Picking a chosen option again removes it: [0, 2] loses 0, then 2, and an empty list is no
  // answer.
  expect(ready(many, pick(many, pick(many, picked, 0), 2))).toBe(false);
  const one = question(false);
  expect(answerOf(one, pick(one, pick(one, blank, 2), 1))).toEqual({ picks: [1] });
});

test("own words take the place of an option, and an option theirs", () => {
  const one = question(false);
  const typed = ownWords(pick(one, blank, 1), "  both  ");
  expect(answerOf(one, typed)).toEqual({ picks: [], other: "both" });
  expect(wordsOf(one, typed)).toEqual(["both"]);
  expect(ready(one, ownWords(typed, "   "))).toBe(false);
  const back = pick(one, typed, 1);
  // The typed words stay in the draft untrimmed, so they aren't lost when an option is picked over
  // them.
  expect([wordsOf(one, back), back.other]).toEqual([["Two"], "  both  "]);
});

test("a recommendation is a mark, not part of the answer's name", () => {
  expect(splitRecommended("Use the cache (RECOMMENDED) ")).toEqual({ title: "Use the cache", recommended: true });
  // Only a mark at the very end counts; otherwise the label comes back unchanged.
  expect(splitRecommended("(Recommended) first")).toEqual({ title: "(Recommended) first", recommended: false });
});

// A recommendation wins even on a "No"; -1 means that there is nothing but ways out.
test.each([
  [["Yes", "No (recommended)"], 1],
  [["No, exit", "Yes, I accept"], 1],
  [["Cancel"], -1],
])("of %j the main answer is number %i", (options, main) => expect(mainOf(options)).toBe(main));

test("only changed questions begin anew", () => {
  const again = structuredClone([question(true)]);
  expect(questionsKey(again)).toBe(questionsKey([question(true)]));
  again[0]!.options[1]!.label = "Zwei";
  expect(questionsKey(again)).not.toBe(questionsKey([question(true)]));
});

// Only the first line can give the path, so in the last case "/srv/late" is ignored after the
// reason.
test.each([
  [
    "Edit",
    "Edit: /srv/app/notes.txt\nReason: outside the workspace\n12 - old line\n12 + new line",
    { kind: "EDIT", path: "/srv/app/notes.txt", reason: "outside the workspace", diff: { length: 2 } },
  ],
  ["Create", "src/a b.ts   +12 -3", { kind: "NEW FILE", path: "src/a b.ts", summary: "+12 -3" }],
  ["Move", "Reason: why\n/srv/late", { kind: "MOVE", path: "", reason: "why" }],
])("a request to %s a file", (tool, detail, said) => {
  expect(fileAccess(tool, detail)).toMatchObject(said);
});
