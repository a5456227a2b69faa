/*
 * Compares the lines that `boxLines` works out from tokens with those found in the source itself,
 * with alerts and footnotes switched on in the lexer.
 */
import { Marked } from "marked";
import markedAlert from "marked-alert";
import markedFootnote from "marked-footnote";
import { expect, test } from "vitest";
import { boxLines } from "./boxLines";

test("each checkbox knows its line, whatever stands between", () => {
  const text = `# One

\`\`\`
- [ ] code
\`\`\`
> - [x] quoted
>   more

1. [ ] numbered
   - [ ] nested

     - [X] deep
2. plain

- [ ] loose
- [ ]

  > - [ ] in a quote[^1]
> [!NOTE]
> - [ ] in an alert

- [ ] last

[^1]: A note`;
  // Lines count from 0, so the quoted box gives 5, the first entry; the lookahead leaves out the
  // one inside the fence.
  const boxes = text.split("\n").flatMap((line, at) => (/\[[ xX]\] (?!code)/.test(line) ? at : []));
  expect(boxLines(new Marked(markedAlert(), markedFootnote()).lexer(text))).toEqual(boxes);
});
