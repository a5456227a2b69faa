/*
 * Draws replies in Markdown, alone and as wide as a chat. Two scenes show fixed texts, one full of
 * prose forms and one of code in many languages; a third stays blank until a test hands it text.
 * References to files are answered from a short list, and local images by one drawn chart, so the
 * links and pictures in the texts resolve without a disk.
 */
import { type ReactNode, useState } from "react";
import { Markdown } from "../../../src/renderer/chat/cards";
import { type BlockProps, fillBlocks } from "../../../src/renderer/text/markdown/blocks";
import type { FileInfo } from "../../../src/shared/projects";
import type { Answers, Scene } from "../stage";

/**
 * The paths that exist for these scenes. The texts name them letter for letter, the folder with
 * its closing slash, so a new path in a text needs an entry here to be found.
 */
const FILES = ["src/cart/total.ts", "src/cart/", "docs/plan.md"];

const answers: Answers = {
  "file:info": (_id, paths) =>
    paths.map((path): FileInfo | null => {
      // The closing slash alone makes a folder. Everything else counts as code, docs/plan.md too.
      const kind = path.endsWith("/") ? "folder" : "code";
      // An unknown path gives null in its place rather than being dropped, so answers and
      // questions keep the same order and length.
      return FILES.includes(path) ? { path, name: path, kind, size: 1, inside: true, rel: path } : null;
    }),
  "read-image": () =>
    `data:image/svg+xml,${encodeURIComponent('<svg xmlns="http://www.w3.org/2000/svg" width="320" height="120"><rect width="320" height="120" rx="8" fill="#2b2640"/><rect x="24" y="60" width="40" height="40" fill="#f2c230"/><rect x="84" y="30" width="40" height="70" fill="#6ad0e0"/><rect x="144" y="45" width="40" height="55" fill="#86d69b"/></svg>')}`,
};

/** As wide as a chat. */
const Page = ({ children }: { children: ReactNode }) => (
  <div id="page" style={{ height: "100%", overflow: "auto", background: "var(--panel)" }}>
    <div style={{ width: 640, margin: "0 auto", padding: 24 }}>{children}</div>
  </div>
);

/**
 * Fits any fixed text to the same page, agent and answers, so two such scenes differ in their
 * words alone.
 */
const reply = (text: string): Scene => ({
  answers,
  view: () => (
    <Page>
      <Markdown text={text} agentId="ann" />
    </Page>
  ),
});

/**
 * Inside a template string the formulas need doubled backslashes: a single one before "frac" would
 * turn into a form feed. Backticks are escaped for the same reason, as they would end the string.
 * The second list starts at 3, which tests whether a list keeps its own first number. The share in
 * the second row of the table is 0.01 of 18.01, about 0.06%, shown as 0.1%.
 */
const WORDS = `The discount is rounded **per line** and the tax *per order*, so the two can disagree. I round once, at the end, in src/cart/total.ts; the rest of src/cart/ stays. See [the plan](docs/plan.md), [the rules](https://example.com/tax) and the note[^1].

## What changed

- **Totals** are summed before they are rounded
- **Tax** applies to the sum
  1. first the net
  2. then the tax
- ==Nothing else== moved: 10^2^ lines, H~2~O, ~~a rewrite~~ :rocket:

3. Third step
4. Fourth step

- [x] Find the fault
- [x] Mend it
- [ ] Ship it

### Before and after

| Case | Before | After | Off by |
|---|---|---|---|
| One line | 10.00 | 10.00 | 0% |
| Two lines, 10% off | 18.01 | 18.00 | 0.1% |
| Large order | 1,204.37 | 1,204.36 | 0% |

> The customer sees one number. It has to be the number they pay.

Note: the old orders keep their totals.

**Warning:** run the migration before the release.

> [!TIP]
> Use \`--dry-run\` first.

Rounding
: To the nearest cent, halves up
: Once per order

The share is $s = \\frac{n}{\\sqrt{a^2 + b^2}}$ of the whole:

$$
\\sum_{i=1}^{n} p_i q_i \\left(1 + t\\right) = T
$$

![The chart](docs/chart.png) ![A badge](https://example.com/badge.png)

[^1]: From the tax office, page 12.
`;

/**
 * The last fence names no language, and the closing sentence has angle brackets outside any code,
 * where they could be mistaken for HTML.
 */
const CODE = `To check it, run: \`npm test -- cart\`.

\`git push\` sends the branch once it is green.

\`\`\`ts
export function total(lines: Line[], tax: number): number {
  const net = lines.map((line) => line.price * line.off);
  return round(sum(net) * (1 + tax)); // once
}
\`\`\`

\`\`\`python
def total(lines, tax):
    """Rounds once."""
    return round(sum(l.price for l in lines) * (1 + tax), 2)
\`\`\`

\`\`\`json
{ "tax": 0.2, "round": "once", "lines": [1, 2, null] }
\`\`\`

\`\`\`bash
npm ci
npm test -- cart --run
\`\`\`

\`\`\`sql
SELECT id, sum(price) AS total FROM lines GROUP BY id HAVING total > 100;
\`\`\`

\`\`\`css
.total { color: var(--text); font-weight: 600; }
\`\`\`

\`\`\`mermaid
graph LR; A --> B
\`\`\`

\`\`\`
$ npm run build
\`\`\`

A type as nobody fenced it: Promise<Total> and <Cart items={3} />.
`;

/** A language of a view's own, as forms have one. */
const Box = ({ text, place, code }: BlockProps) =>
  text.startsWith("box") ? (
    <label>
      {text.trim()} <input title={place} />
    </label>
  ) : (
    code
  );

/** Draws what a test hands it. */
function Live() {
  // Starts empty. Each text handed over replaces the one before, so a test that plays a reply
  // growing bit by bit has to pass the whole text so far.
  const [text, setText] = useState("");
  // Puts the setter on the window as draw, where a script outside React can call it. This runs at
  // every drawing, but React keeps the setter the same, so a test may hold on to it.
  Object.assign(window, { draw: setText });
  return <Markdown text={text} agentId="ann" reply="r1" />;
}

export const scenes: Record<string, Scene> = {
  live: {
    answers,
    // Registers Box for blocks of the language "box". A block whose text doesn't start with that
    // word is shown as the ordinary code that Box is handed.
    play: () => fillBlocks([{ box: Box }]),
    view: () => (
      <Page>
        <Live />
      </Page>
    ),
  },
  words: reply(WORDS),
  code: reply(CODE),
};
