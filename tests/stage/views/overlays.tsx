/*
 * Shows what lies over or beside the chat: the command palette, the list of shortcuts, the
 * switchers for agents and projects, and the file viewer. The palette and the viewer are mounted
 * by themselves with canned answers, while the others need the whole app and are opened through
 * its state or by key events. The file scenes share one builder, which describes a file that
 * exists nowhere and answers the viewer's requests about it.
 */
import { FileView } from "../../../src/renderer/files/FileView";
import { Palette } from "../../../src/renderer/palette/Palette";
import { App } from "../../../src/renderer/shell/App";
import { open } from "../../../src/renderer/state/open";
import type { FileKind } from "../../../src/shared/projects";
import type { SlashCommand } from "../../../src/shared/providers";
import { crew, stir } from "../crew";
import type { Answers, Scene } from "../stage";

const nothing = () => {};
/**
 * Most commands below rely on the defaults: built in, and taking no arguments.
 */
const command = (name: string, description: string, source = "built-in", args = false): SlashCommand => ({
  name,
  description,
  source,
  args,
});
const COMMANDS = [
  command("compact", "Clear the conversation but keep a summary in context", "built-in", true),
  command("context", "Show what fills the context window"),
  command("cost", "Show the cost and duration of the session"),
  command("init", "Write a CLAUDE.md with what every agent here should know"),
  command("review", "Review a pull request or the current changes", "built-in", true),
  command("release-notes", "Write the notes of the next release from the commits", "project command", true),
  command("db-migrate", "Write and check a migration of the shop's database", "project skill"),
  command("frontend:design", "Build an interface that doesn't look generated", "plugin skill", true),
];

/**
 * Sent to the window itself, so listeners on elements inside the page don't receive it.
 */
const keys = (type: string, key: string, more: KeyboardEventInit = {}) =>
  window.dispatchEvent(new KeyboardEvent(type, { key, bubbles: true, ...more }));

/**
 * Presses the key twice with Ctrl held, after the app has had 600 ms to start. No keyup follows,
 * so for the app Ctrl is still down, and the switcher can be seen as it is in the middle of a
 * choice. The scene's own key comes last in the event and may add Shift or a code.
 */
const switching = (key: KeyboardEventInit): Scene => ({
  answers: crew({ count: 12 }),
  memory: { "qm.selected": "agent-0" },
  view: () => <App />,
  play(stage) {
    stir(stage, 12);
    setTimeout(() => {
      for (let i = 0; i < 2; i++) keys("keydown", key.key!, { ctrlKey: true, ...key });
    }, 600);
  },
});

const README = `# Shop

The carts, orders and invoices of the **shop**.

## Run it

\`\`\`sh
npm install && npm run dev
\`\`\`

| part | folder |
|---|---|
| carts | \`cart/\` |
| orders | \`orders/\` |

> Money is kept in cents.`;

/**
 * Looked up by file name. A name without an entry, such as `model.bin`, is read as empty text.
 */
const TEXTS: Record<string, string> = {
  "README.md": README,
  "total.ts":
    `import { round } from "./money";\n\nexport function total(lines: Line[], tax: number): number {\n  const net = lines.map((line) => line.price * line.off);\n  return round(sum(net) * (1 + tax));\n}\n`.repeat(
      8,
    ),
};

/**
 * The size is only claimed and needn't fit the text. Above 2 ** 21 = 2,097,152 bytes the answer
 * says that the text was cut: 3,145,728 for `total.ts` does so, the default of 2300 doesn't.
 */
function file(name: string, kind: FileKind, size = 2300): Scene {
  const info = { path: `/home/kim/shop/${name}`, name, kind, size, inside: false };
  const answers: Answers = {
    "file:info": () => [info],
    "file:read": () => ({ info, text: TEXTS[name] ?? "", truncated: size > 2 ** 21 }),
    "file:open-external": () => "",
  };
  return {
    answers,
    // The viewer gets a column of fixed width and full height, in place of the app's panel.
    view: () => (
      <div style={{ display: "flex", height: "100%" }}>
        <aside style={{ display: "flex", flexDirection: "column", width: 620, background: "var(--panel)" }}>
          <FileView agentId="agent-0" path={info.path} onClose={nothing} onAttached={nothing} />
        </aside>
      </div>
    ),
  };
}

export const scenes: Record<string, Scene> = {
  palette: {
    answers: { "list-commands": () => COMMANDS },
    view: () => (
      <Palette agentId="agent-0" agentName="ann" remote={{ state: "off" }} onClose={nothing} onRun={async () => {}} />
    ),
  },
  shortcuts: { answers: crew(), view: () => <App />, play: () => open("shortcuts") },
  agents: switching({ key: "Tab" }),
  projects: switching({ key: "}", code: "BracketRight", shiftKey: true }),
  markdown: file("README.md", "markdown"),
  code: file("total.ts", "code", 3_145_728),
  other: file("model.bin", "other", 48_000_000),
};
