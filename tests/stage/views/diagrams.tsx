/*
 * Draws Mermaid diagrams inside chat replies, then waits for them, clicks their parts or enlarges
 * them. `replies` turns names from `KINDS` into a scene with one reply each, and its `play` ends
 * once the expected number of drawings stands. Scenes about clicking replace that `play` with
 * `pick` and `button`, which wait for their own target instead. All waiting goes through `until`,
 * which has no time limit, so a drawing that does not come leaves the scene's `play` unfinished.
 */
import { type CSSProperties, useState } from "react";
import { Markdown } from "../../../src/renderer/chat/cards";
import { diagrams } from "../../../src/renderer/diagrams/entry";
import { fillBlocks } from "../../../src/renderer/text/markdown/blocks";
import type { Scene } from "../stage";

/**
 * `as const` keeps the keys exact for `Kind`, so a misspelt name given to `replies` fails to
 * compile. `odd` tries a long label, escaped markup and several scripts, `tall` chains fifteen
 * steps from `S0` to `S14`, and `code` breaks off in the middle of a node, so it cannot be drawn.
 */
const KINDS = {
  flowchart: `flowchart LR
  A[Message box] -->|sends| B(Agent's queue)
  subgraph Main process
    B --> C{Busy?}
    C -- yes --> D[(Waits)]
    C -- no --> E[Keyboard]
  end
  E --> F[Agent's program]`,
  sequence: `sequenceDiagram
  participant P as Person
  participant W as Window
  participant M as Main process
  P->>+W: presses Send
  W->>+M: agent:send
  Note over W,M: one request each
  M-->>-W: taken
  W-->>-P: shows the message
  loop every second
    M->>W: what the agent does
  end`,
  class: `classDiagram
  class Agent {
    +string name
    +wake() void
  }
  class Stint {
    -Keyboard keyboard
    +answer(text)
  }
  Agent "1" *-- "0..1" Stint : runs
  Agent <|-- Subagent`,
  state: `stateDiagram-v2
  [*] --> Asleep
  Asleep --> Working: a message
  Working --> Waiting: asks
  Waiting --> Working: answered
  Working --> Asleep: done
  state Working {
    Reads --> Writes
  }`,
  er: `erDiagram
  PROJECT ||--o{ AGENT : "works in"
  AGENT ||--|{ MESSAGE : hears
  AGENT {
    string id
    string name
  }`,
  gantt: `gantt
  title Release
  dateFormat YYYY-MM-DD
  section Build
  Board :done, a, 2026-01-01, 8d
  Library :active, b, after a, 12d
  section Check
  Review :crit, c, after a, 5d
  Ship it :milestone, after b, 0d`,
  git: `gitGraph
  commit id: "first window"
  branch board
  commit id: "columns"
  commit id: "search"
  checkout main
  commit id: "a fix"
  merge board tag: "v1.2"`,
  quadrant: `quadrantChart
  title What to build next
  x-axis Little work --> Much work
  y-axis Little use --> Much use
  quadrant-1 Plan
  quadrant-2 Do now
  quadrant-3 Leave
  quadrant-4 Think again
  Search: [0.2, 0.8]
  Themes: [0.7, 0.3]`,
  pie: `pie title Where the time went
  "Reading" : 42
  "Writing" : 31
  "Tests" : 27`,
  mindmap: `mindmap
  root((Office))
    Agents
      Chat
      Terminal
    Projects
      Worktrees
      Branches
    Person`,
  timeline: `timeline
  title A morning
  09.00 : Hired Ada : Two tasks
  10.30 : First review
  11.15 : Merged`,
  odd: `flowchart TD
  A["A very long name of a part that nobody thought would have to stand in a small box at all 🚀"] --> B["&lt;b&gt; ünïcödé 漢字 عربى"]
  B --> A`,
  tall: `flowchart TD\n${Array.from({ length: 14 }, (_, i) => `  S${i}[Step ${i}] --> S${i + 1}[Step ${i + 1}]`).join("\n")}`,
  code: `flowchart LR
  A[ -->`,
} as const;

type Kind = keyof typeof KINDS;

/**
 * The closing fence needs a line of its own, or Markdown would take it as part of the diagram.
 */
const fenced = (source: string) => `\`\`\`mermaid\n${source}\n\`\`\``;

const PAGE: CSSProperties = {
  display: "grid",
  gridTemplateColumns: "repeat(auto-fill, minmax(360px, 1fr))",
  gap: 24,
  alignItems: "start",
  height: "100%",
  padding: 16,
  overflow: "auto",
  background: "var(--panel)",
};

/** Replies side by side, each as wide as a chat. */
const replies = (...kinds: Kind[]): Scene => {
  // Before the first text is drawn, as in the app.
  fillBlocks([diagrams.blocks!]);
  return {
    view: () => (
      <div style={PAGE}>
        {kinds.map((kind) => (
          <div key={kind}>
            <Markdown text={`This is how it goes:\n\n${fenced(KINDS[kind])}`} agentId="ann" />
          </div>
        ))}
      </div>
    ),
    // Until all stand that can be drawn
    play: async () => {
      // The broken diagram gets no drawing, so counting it would wait for ever: of the five
      // replies in `more`, four are expected.
      const all = kinds.filter((kind) => kind !== "code").length;
      await until(() => document.querySelectorAll(".diagram-drawing").length === all);
    },
  };
};

/** Draws what a test hands it. */
function Live() {
  const [text, setText] = useState("");
  // A test calls `window.draw(text)`, which replaces the whole text, so a reply that grows is
  // shown by passing longer and longer versions of it.
  Object.assign(window, { draw: setText });
  return (
    <div style={{ height: "100%", overflow: "auto" }}>
      <Markdown text={text} agentId="ann" />
    </div>
  );
}

/**
 * Looks at once and then every 50 milliseconds, and returns the first truthy value. False, null
 * and undefined all mean "not yet", so `look` can be a lookup or a comparison. The comma in `<T,>`
 * keeps the type parameter from being read as a JSX tag.
 */
const until = async <T,>(look: () => T | null | undefined): Promise<T> => {
  for (;;) {
    const found = look();
    if (found) return found;
    await new Promise((resolve) => setTimeout(resolve, 50));
  }
};

/**
 * The text must match in full apart from the space around it, so "Draw" does not find a longer
 * label that contains it.
 */
const button = (name: string) =>
  until(() => [...document.querySelectorAll("button")].find((each) => each.textContent?.trim() === name));

/** Clicks what has these words written on it, in the drawing that stands last in the page. */
async function pick(words: string): Promise<void> {
  // Each drawing lives in a shadow root, which a query on the document does not enter, so the
  // texts are gathered from root to root. A drawing whose root is not there yet adds nothing, and
  // `until` looks again.
  const drawn = () =>
    [...document.querySelectorAll(".diagram-drawing")]
      .flatMap((each) => [...(each.shadowRoot?.querySelectorAll("text") ?? [])])
      .find((text) => text.textContent?.includes(words));
  // SVG elements have no `click` method, so the event is made by hand. Without `composed` it would
  // stop at the shadow root, and listeners outside the drawing would not hear it.
  (await until(drawn)).dispatchEvent(new MouseEvent("click", { bubbles: true, composed: true }));
}

export const scenes: Record<string, Scene> = {
  live: { play: () => fillBlocks([diagrams.blocks!]), view: () => <Live /> },
  flows: replies("flowchart", "sequence", "class", "state"),
  plans: replies("gantt", "git", "quadrant", "pie", "timeline"),
  more: replies("er", "mindmap", "odd", "code", "tall"),
  picked: {
    ...replies("sequence", "flowchart", "er", "state"),
    // Takes the place of the wait for all drawings. Each pick waits for its own words, so the
    // order of the list is the order of the clicks, however long the single diagrams take.
    async play() {
      for (const words of ["Main process", "presses Send", "one request", "Busy?", "Keyboard", "AGENT", "Waiting"]) {
        await pick(words);
      }
    },
  },
  large: {
    ...replies("flowchart"),
    // Both parts are picked while the diagram is still small, and it is enlarged only afterwards.
    async play() {
      await pick("Busy?");
      await pick("Keyboard");
      (await button("Expand")).click();
    },
  },
  "large-tall": {
    ...replies("tall"),
    play: async () => (await button("Expand")).click(),
  },
  drawn: {
    ...replies("flowchart"),
    async play() {
      // "Draw" is looked for only after "Expand" was clicked, and the wait in `button` bridges the
      // time until it appears.
      (await button("Expand")).click();
      (await button("Draw")).click();
    },
  },
};
