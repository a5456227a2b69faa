/**
 * Explains the library's words as a definition list, drawn from a fixed table in the order of its
 * rows. The figures in the texts, such as the cap of 300 tokens or every sixth message, are plain
 * words: they don't follow when the limits themselves change.
 */
const GLOSSARY = [
  ["Told every time", "The words go into the opening text, so the agent knows them from its first message."],
  [
    "Pointed at",
    "Only a line that says when it applies is in the opening text. The agent judges from it whether its work needs the item, and reads it then.",
  ],
  ["By a step", "A workflow step puts the item in when that step starts. It is not in the opening text."],
  ["Off", "In the library, but in no opening text and never put in front of an agent."],
  [
    "Strength",
    "How firmly the rulebook line pushes: soft is only in the opening text. Medium and hard rules are in the line sent with the first message, every sixth one after, after a compaction and after a long pause. Hard adds a request to say which rules apply.",
  ],
  [
    "Opening text",
    "What an agent is given when it starts: the told items, the list of when-lines and how to read an item.",
  ],
  [
    "When it applies",
    "One plain sentence the agent reads and judges against its own work. The app does not match it to a message.",
  ],
  ["Tokens", "Roughly three quarters of a word. Opening text is capped at 300 so it stays cheap."],
  ["Everywhere and project", "Everywhere reaches every project. A project can add or switch off items for itself."],
] as const;

/**
 * The term doubles as the React key, so no two rows may share one. The table is declared as const,
 * which keeps each row a pair that the map can take apart.
 */
export const Glossary = () => (
  <dl className="glossary" aria-label="What the words mean">
    {GLOSSARY.map(([term, words]) => (
      <div key={term}>
        <dt>{term}</dt>
        <dd className="text-muted">{words}</dd>
      </div>
    ))}
  </dl>
);
