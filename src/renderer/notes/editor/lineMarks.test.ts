import { expect, test } from "vitest";
import { type Mark, marksOf, type Span } from "./lineMarks";

/** The line as it shows: what is hidden is gone, what is replaced has a sign, what is styled its name. */
function shown(text: string, cursor?: number): string {
  const touches = ({ from, to }: Span) => cursor !== undefined && from <= cursor && cursor <= to;
  const marks = marksOf(text, 0, touches);
  const signs: Partial<Record<Mark["kind"], string>> = { hide: "", rule: "───", dot: "•", box: "☐" };
  let drawn = text;
  for (const mark of marks.filter(({ kind }) => kind in signs).sort((one, other) => other.from - one.from)) {
    drawn = drawn.slice(0, mark.from) + signs[mark.kind] + drawn.slice(mark.to);
  }
  const names = marks.flatMap((mark) => ("name" in mark ? mark.name.trim().replace(/\s+/g, " ") : []));
  const offers = marks.flatMap((mark) => (mark.kind === "buttons" ? mark.offers : []));
  return [drawn, ...names, ...offers].join("|");
}

test.each([
  ["##### Deep **x**", undefined, "Deep x|h3|bold"],
  ["# One", 3, "# One|h1"],
  ["---", undefined, "───"],
  ["---", 0, "---|rule"],
  ["  > said", undefined, "  said|quote"],
  ["-  [x] a (todo#3)", undefined, "☐ a (todo#3)|item done linked|mark|ask"],
  ["* a *b*", undefined, "• a b|item|italic|task|subtask|ask"],
  ["    - [ ] a", 8, "    ☐ a|item|subtask|ask"],
  ["- [ ]", undefined, "☐|item"],
  ["see [here](http://x.y) or `c` ~~no~~ a*b*c", undefined, "see here or c no a*b*c|code|struck|link"],
  // Only the form that the cursor is in shows its signs.
  ["**a** and *b*", 1, "**a** and b|bold|italic"],
])("%j with the cursor at %s", (text, cursor, drawn) => expect(shown(text, cursor)).toBe(drawn));
