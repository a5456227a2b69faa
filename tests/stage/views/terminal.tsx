/*
 * Stages terminals that replay recorded output, either in the drawer with its shells or as bare
 * views side by side. The text is built from escape sequences at load and handed out by
 * `pty-buffer`, while writes, resizes and closes are accepted and do nothing. `Drawer` and `Views`
 * hold the state that the app would otherwise hold, and put a setter on `window` so that it can be
 * changed from outside React. The scenes vary what the shells answer, when they answer, and what
 * was remembered.
 */
import { useState } from "react";
import { TerminalDrawer } from "../../../src/renderer/terminals/TerminalDrawer";
import { TerminalView } from "../../../src/renderer/text/terminal/TerminalView";
import type { Answers, Scene } from "../stage";

const green = (text: string) => `\x1b[32m${text}\x1b[0m`;
/**
 * The `133;D` mark ends the command before with its exit status, and `133;A` starts a new prompt.
 * The status thus belongs to the previous command: `prompt(1)` after the test run says that the
 * tests failed, not that `git status` did.
 */
const prompt = (status = 0) =>
  `\x1b]133;D;${status}\x07\x1b]133;A\x07${green("kim@desk")} \x1b[34m~/shop\x1b[0m \x1b[33m(main)\x1b[0m $ `;

/**
 * Lines end in `\r\n` because a terminal moves down on `\n` without going back to the first
 * column. The text ends on an open prompt, with no line break after it.
 */
export const SHELL = [
  `${prompt()}npm test -- cart\r\n`,
  "\r\n\x1b[1m\x1b[46m RUN \x1b[0m \x1b[36mv4.1.12\x1b[0m \x1b[2m/home/kim/shop\x1b[0m\r\n\r\n",
  ` ${green("✓")} cart/total.test.ts \x1b[2m(14 tests)\x1b[0m ${green("38ms")}\r\n`,
  ` \x1b[31m❯\x1b[0m cart/discount.test.ts \x1b[2m(6 tests | \x1b[0m\x1b[31m1 failed\x1b[0m\x1b[2m)\x1b[0m\r\n`,
  "   \x1b[31m× rounds once, at the end\x1b[0m\r\n     → expected 1299 to be 1300\r\n\r\n",
  " at src/cart/discount.ts:42:7, see https://example.com/rounding\r\n\r\n",
  `${prompt(1)}git status -s\r\n \x1b[31mM\x1b[0m cart/discount.ts\r\n?? notes.md\r\n${prompt()}`,
].join("");

const AGENT = [
  "\x1b[38;5;173m ▐▛███▜▌\x1b[0m   \x1b[1mClaude Code\x1b[0m \x1b[90mv2.1.358\x1b[0m\r\n",
  "\x1b[38;5;173m▝▜█████▛▘\x1b[0m  \x1b[90mOpus 5.6 · API Usage Billing\x1b[0m\r\n",
  "\x1b[38;5;173m  ▘▘ ▝▝  \x1b[0m  \x1b[90m/home/kim/shop-worktrees/ann\x1b[0m\r\n\r\n",
  "\x1b[48;5;237m> The totals are off by a cent when a discount applies.\x1b[0m\r\n\r\n",
  "● I'll look at how the totals are rounded.\r\n\r\n",
  `${green("●")} \x1b[1mRead\x1b[0m(src/cart/total.ts)\r\n  ⎿  Read 84 lines\r\n\r\n`,
  `${green("●")} \x1b[1mUpdate\x1b[0m(src/cart/total.ts)\r\n  ⎿  Added 2 lines, removed 2 lines\r\n`,
  "       \x1b[48;5;52m18 -  const net = lines.map((l) => round(l.price * l.off));\x1b[0m\r\n",
  "       \x1b[48;5;22m18 +  const net = lines.map((l) => l.price * l.off);\x1b[0m\r\n\r\n",
  "\x1b[90m────────────────────────────────────────────────────────────\x1b[0m\r\n> \r\n",
  "\x1b[90m────────────────────────────────────────────────────────────\x1b[0m\r\n  \x1b[35m⏵⏵ accept edits on\x1b[0m",
].join("");

/** Terminals that hold this output, with two shells open. */
export const shells = (text = SHELL): Answers => ({
  "pty-buffer": (id) => {
    // Ids that start with `term:` are shells; any other, such as `agent-0`, gets the agent's
    // screen. `end` is the length of the text, so the two must be taken from the same string.
    const kept = id.startsWith("term:") ? text : AGENT;
    return { text: kept, end: kept.length };
  },
  "shell:list": () => ["term:1", "term:2"],
  "shell:open": () => "term:3",
  "shell:processes": () => ({
    "term:1": { front: "zsh", idle: "zsh" },
    "term:2": { front: "node", idle: "zsh" },
    "term:3": { front: "zsh", idle: "zsh" },
  }),
  "terminal:menu": () => "pasted words",
  "pty-write": () => {},
  "pty-resize": () => {},
  "shell:close": () => {},
  "open-external": () => {},
});

/** Their old output asks what terminals can do. */
const asking: Answers = {
  ...shells(),
  "pty-buffer": () => {
    // Requests for the device attributes, the cursor position and the background colour. A
    // terminal replies to them as if typed, even when they come from replayed output.
    const text = "\x1b[c\x1b[>c\x1b[6n\x1b]11;?\x07";
    return { text, end: text.length };
  },
};

const FOLDER = "/home/kim/shop";
/**
 * The remembered ids are stored as a JSON string under a key that holds the folder, so the folder
 * here must be the one the drawer starts with.
 */
const memory = { [`qm.terms.${FOLDER}`]: JSON.stringify(["term:1", "term:2"]) };

function Drawer({ side = false, message = false }) {
  const [open, setOpen] = useState(true);
  const [height, setHeight] = useState(300);
  const [width, setWidth] = useState(520);
  const [folder, setFolder] = useState(FOLDER);
  // Runs on each render, which does no harm since React keeps the same setter.
  Object.assign(window, { setFolder });
  return (
    <div
      style={{
        position: "relative",
        display: "flex",
        height: "100%",
        justifyContent: "end",
        flexDirection: side ? "row" : "column",
      }}
    >
      <button type="button" className="btn" style={{ margin: "auto" }} onClick={() => setOpen(!open)}>
        Terminal
      </button>
      {message && <textarea className="field" aria-label="Message ann" autoFocus />}
      <TerminalDrawer
        folder={folder}
        folderName="shop"
        open={open}
        height={height}
        onHeight={setHeight}
        side={side}
        sideW={width}
        onSideW={setWidth}
        onHide={() => setOpen(false)}
        onShow={() => setOpen(true)}
        onCount={() => {}}
      />
    </div>
  );
}

/**
 * All the ids stay mounted and just the one equal to `shown` is visible. With the same id twice,
 * both are visible at once. `first` counts for the first render only.
 */
function Views({ first = "agent-0", ids = ["agent-0", "term:1"] }) {
  const [shown, setShown] = useState(first);
  const ask = { agentId: "agent-0", onAttached: () => {} };
  Object.assign(window, { show: setShown });
  return (
    <div style={{ display: "flex", height: "100%" }}>
      {ids.map((id, i) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: the same one may show twice
        <TerminalView key={i} ptyId={id} visible={id === shown} picked ask={ask} />
      ))}
    </div>
  );
}

export const scenes: Record<string, Scene> = {
  drawer: { answers: shells(), memory, view: () => <Drawer /> },
  side: { answers: shells(), memory, view: () => <Drawer side /> },
  empty: { answers: { ...shells(), "shell:list": () => [] }, view: () => <Drawer /> },
  /** Which shells there are is told late. */
  late: {
    answers: {
      ...shells(),
      "shell:list": () => new Promise((resolve) => setTimeout(resolve, 700, ["term:1", "term:2"])),
    },
    memory,
    // The drawer is up, with its remembered shells, for 700 ms before the list arrives.
    view: () => <Drawer />,
  },
  asking: { answers: asking, view: () => <Views first="term:1" /> },
  /** The same shell as two windows show it. */
  twice: { answers: asking, view: () => <Views first="term:1" ids={["term:1", "term:1"]} /> },
  /** Beside a message that is being typed. */
  typing: {
    answers: { ...asking, "shell:list": () => ["term:1", "term:2", "term:3"] },
    memory,
    // The list has a third shell that the remembered two lack, while the text field takes the
    // focus on mount.
    view: () => <Drawer message />,
  },
  views: { answers: shells(), view: () => <Views /> },
};
