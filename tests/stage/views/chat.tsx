/*
 * Stages the chat view with made-up agents, conversations and answers to its requests, and plays a
 * person's moves in it. Most scenes come from `chatScene`, which joins the `answers` for a list of
 * items, a framed `ChatView` fed by `props`, and an optional `play` that types, presses or clicks.
 * `Live` keeps its props in state instead and puts a handle on `window`, through which a test
 * changes the view and holds or refuses sends. That handle and the answers of the `live` scene
 * meet in the module variables above `Live`, so they belong to one running scene at a time.
 */
import { type ReactNode, useEffect, useState } from "react";
import { ChatView, type ChatViewProps } from "../../../src/renderer/chat/ChatView";
import { addToChat, useOwnItems } from "../../../src/renderer/chat/ownItems";
import { type ChatParts, fillChats } from "../../../src/renderer/chat/parts";
import type { CardProps } from "../../../src/renderer/chat/row";
import { infoOf } from "../../../src/renderer/state/agentInfo";
import { followLooks } from "../../../src/renderer/state/looks";
import * as keyboard from "../../../src/renderer/ui/keyboard";
import type { ChatItem } from "../../../src/shared/chat";
import { type ChatMod, EMPTY_MOD, type LayoutRule } from "../../../src/shared/looks/look";
import { BUILT_IN_ROLES } from "../../../src/shared/roles";
import { claude, makeAgents, reading } from "../crew";
import { looksState } from "../looks";
import type { Answers, Scene, Stage } from "../stage";
import { REPLY, talker, turn } from "../talk";

/**
 * The cast to a tuple of one gives `agent` a type without undefined; it holds because exactly one
 * agent is asked for.
 */
const [agent] = makeAgents(1) as [ReturnType<typeof makeAgents>[number]];
const nothing = () => {};

/**
 * `activity` is read out of `more` first because `asleep` and `info` are worked out from it: `{
 * activity: "asleep" }` sets all three. `more` is spread last and wins, so overriding `asleep`
 * alone would leave `info` describing an idle agent.
 */
function props(more: Partial<ChatViewProps> = {}): ChatViewProps {
  const { activity = "idle" } = more;
  const status = reading(0);
  return {
    agentId: agent.id,
    agentName: agent.name,
    activity,
    mode: "acceptEdits",
    asleep: activity === "asleep",
    moreNeeds: 0,
    needActions: {
      trust: async () => {},
      decide: nothing,
      plan: async () => {},
      answer: async () => {},
      menu: async () => {},
      cancelMenu: async () => {},
      cancelNeed: async () => {},
    },
    visible: true,
    isPicked: true,
    limits: status.limits,
    info: infoOf({ agent, activity, reading: status, program: claude, hasHelpers: false }),
    actions: {
      switchTo: nothing,
      roles: [...BUILT_IN_ROLES],
      setRole: nothing,
      reviewers: [{ id: "agent-1", name: "bob" }],
      clone: nothing,
      compact: nothing,
      handbook: nothing,
      rename: nothing,
      group: nothing,
      restart: nothing,
      sleep: nothing,
      remove: nothing,
    },
    onWake: async () => {},
    onTerminal: nothing,
    ...more,
  };
}

/**
 * To set `args` the source must be written out too, even when it is the default, as `compact`
 * does.
 */
const command = (name: string, description: string, source = "built-in", args = false) => ({
  name,
  description,
  source,
  args,
});

/**
 * Stands in for the other end of the chat's requests. Each `chat:get` hands out a new array over
 * the same items, and `file:info` returns one null for each path asked, so the answer keeps the
 * length and order of the question. Scenes override single keys by spreading this first.
 */
const answers = (items: readonly ChatItem[]): Answers => ({
  "chat:get": () => ({ sessionId: "session-0", items: [...items], loading: false, more: false, bytes: 1000 }),
  "chat:send": async () => {},
  "chat:interrupt": nothing,
  "btw:close": nothing,
  "file:info": (_id, paths) => paths.map(() => null),
  "procs:list": () => [],
  "read-image": () => "",
  "subagents:list": () => [],
  "list-commands": () => [
    command("clear", "Start a new conversation"),
    command("compact", "Summarise the conversation to free up context", "built-in", true),
    command("review", "Review the changes of this branch"),
    command("release-notes", "Write the notes for a release from its commits", "project skill"),
    command("migrate", "Write a migration for a change of the tables", "your command", true),
    command("figma:import", "Bring a frame from a design file", "plugin skill", true),
  ],
  "code:mention-files": () => ["README.md", "src/cart/total.ts", "src/cart/total.test.ts", "src/tax.ts"],
});

const framed = (chat: ReactNode) => (
  <main style={{ display: "flex", height: "100%" }}>
    <aside style={{ display: "flex", width: "50%" }}>{chat}</aside>
  </main>
);

/** The chat of one agent, as other folders' scenes show it, too. */
export const chatScene = (items: readonly ChatItem[], more?: Partial<ChatViewProps>, play?: Scene["play"]): Scene => ({
  answers: answers(items),
  // The props are built when the view is drawn, not when the scene is defined; a missing `more`
  // falls back to the empty default of `props`.
  view: () => framed(<ChatView {...props(more)} />),
  play,
});

/** Writes into the message box as a person would. */
function write(text: string) {
  // The first editor in the document is taken, and a page without one makes this throw. The focus
  // has to come first, since `execCommand` inserts wherever the selection is.
  const box = document.querySelector<HTMLElement>(".cm-content")!;
  box.focus();
  // Goes through the browser's own editing, so the editor hears of the text as it does of typing.
  // Setting the element's content directly would bypass that.
  document.execCommand("insertText", false, text);
}
/**
 * A keydown made by script has no default action in the browser: Enter adds no line by itself, and
 * only the listeners of the page act on it. It bubbles so that those further up hear it, and is
 * cancelable so that they can claim it.
 */
const press = (key: string, more: KeyboardEventInit = {}) =>
  document
    .querySelector(".cm-content")!
    .dispatchEvent(new KeyboardEvent("keydown", { key, bubbles: true, cancelable: true, ...more }));
const pause = (ms = 50) => new Promise((resolve) => setTimeout(resolve, ms));
/**
 * Returns at once and keeps no handle to the timer. A `play` built on this has ended before its
 * act begins, and nobody awaits an act that is async.
 */
const later = (act: () => void, ms = 300) => void setTimeout(act, ms);

/** Held by the tests: what the chat is told, and how sending ends. */
export interface LiveChat {
  /**
   * Merges into what was set before, so a prop stays in force until it is given again.
   */
  set(props: Partial<ChatViewProps>): void;
  /** The person comes to the agent. */
  come(): void;
  /** Sends from now on wait for the next `refuse`. */
  hold(): void;
  /** Sends from now on fail with this sentence, or with an empty one succeed. */
  refuse(sentence: string): void;
}

/**
 * Filled in by the `live` scene's `play`; `chat:unqueue` needs it to push texts back into the
 * message box.
 */
let live: Stage;
/**
 * Messages that were sent successfully and not taken back yet, in the order of sending.
 */
const told: string[] = [];
let refusal = "";
/**
 * Does nothing until the first `hold`, so `refuse` may also be called when no send is held.
 */
let release = () => {};
/**
 * Resolved from the start, so that sends pass straight through until `hold` puts an open promise
 * here.
 */
let answered = Promise.resolve();
export function Live() {
  const own = useOwnItems(agent.id);
  const [more, set] = useState<Partial<ChatViewProps>>({});
  useEffect(() => {
    // Shadows the module's `live`, which is the stage. This one is the handle that tests find as
    // `window.live`.
    const live: LiveChat = {
      set: (change) => set((before) => ({ ...before, ...change })),
      come: () => keyboard.open(undefined, true),
      // Only sends that begin after this wait on the new promise. Call `refuse` before holding
      // again: a second `hold` replaces `release`, and with it the only way to let go of sends
      // that wait on the first.
      hold: () => {
        answered = new Promise((resolve) => {
          release = resolve;
        });
      },
      // The sentence is stored before the release, because a waiting send reads it once it goes
      // on. It stays in force afterwards: later sends fail with it too, until `refuse("")`.
      refuse: (sentence) => {
        refusal = sentence;
        release();
      },
    };
    // An empty list of dependencies is enough, since React's state setter stays the same and the
    // rest lives outside the component.
    Object.assign(window, { live });
  }, []);
  return <ChatView {...props({ own, ...more })} />;
}

const long = talker();
// The answers differ in length so that rows differ in height: the sentence stands once for
// question 0, nine times for question 8, and once again for question 9.
for (let i = 0; i < 60; i++)
  long.you(`Question ${i}`).says(`Answer ${i}. ${"It goes on for a while. ".repeat(1 + (i % 9))}`);

/** A conversation of so many rows: what was said, read and changed. */
export function rowsOf(count: number): ChatItem[] {
  const talk = talker();
  // Each round makes five entries, hence the step of five: `rowsOf(50)` runs ten rounds, with `i`
  // from 0 to 45. A count that is no multiple of five is rounded up, so 12 runs three rounds.
  for (let i = 0; i < count; i += 5) {
    talk
      .you(`Look at part ${i}`)
      .says(`Part ${i} reads \`a.ts\` and **writes** nothing.`)
      .call("Edit", { file_path: `src/part-${i}.ts`, old_string: "a", new_string: "b" }, "Updated.")
      .says("It is smaller now.")
      .call("Read", { file_path: `src/part-${i}.ts` }, "b");
  }
  return talk.items;
}

/** As many rules as a look may have: most look at every row's words, and the last folds what was read. */
const RULED: ChatMod = {
  ...EMPTY_MOD,
  layout: {
    rules: [
      ...Array.from(
        { length: 29 },
        (_, i): LayoutRule => ({ match: { text: `/warning ${i}|took \\d+ ms/` }, place: "hidden" }),
      ),
      { match: { tool: ["Re*"] }, place: "badge" },
    ],
  },
};

/**
 * The last call is given no result. The scenes that show this talk as running pass the same git
 * command as `detail`, so the two must be changed together.
 */
const working = turn()
  .you("Good. Now do the same for the invoices, but only for new ones.")
  .thinks()
  .call("Read", { file_path: "src/invoice.ts" }, "export class Invoice {}")
  .call("Bash", { command: "git log --oneline -5 src/invoice.ts" });

const Noted = ({ calls }: CardProps) => <p>Noted {calls.length} thing</p>;

/** What a service shows in a chat, in every place there is. */
const SERVICE: ChatParts = {
  Top: ({ agentName }) => (
    <div
      role="region"
      aria-label="Run"
      style={{ height: 44, padding: 12, borderBottom: "1px solid var(--line)", background: "var(--panel-3)" }}
    >
      Gift cards at checkout · {agentName} builds
    </div>
  ),
  End: () => <div className="msg note">The branch needs an audit.</div>,
  Asks: function Plan() {
    // Lives in the component, so a typed note lasts only as long as this stays mounted; if the
    // chat mounted it anew, the field would be empty.
    const [note, setNote] = useState("");
    useEffect(() => {
      // Marks the body for as long as this is mounted, so that its coming and going can be seen
      // from outside React.
      document.body.dataset.plans = "1";
      return () => void delete document.body.dataset.plans;
    }, []);
    return (
      <section className="box" aria-label="Plan" style={{ marginBottom: 8, padding: 12 }}>
        <p>Is it taken off before or after tax?</p>
        <input className="field" aria-label="Note" value={note} onChange={(event) => setNote(event.target.value)} />
      </section>
    );
  },
  Status: () => <span className="pill work">2 subagents working</span>,
  menu: [{ label: "Save notes", about: "A short record", icon: "notes", run: async () => "Notes saved" }],
  message: {
    // The first words decide, so "Plan approved" and "Plan ended" both get this card, while a
    // message from another agent with the same bracket does not.
    is: (text) => text.startsWith("[Quillmoor] Plan"),
    // Twelve characters are the bracketed name, eleven long, and the space after it: "[Quillmoor]
    // Plan approved" shows as "✓ Plan approved". The number has to follow the prefix tested above.
    Card: ({ row }) => <div className="msg user">✓ {row.text.slice(12)}</div>,
  },
  // Swaps rows one for one and keeps their order and ids. Each matching call becomes a card of its
  // own, so `Noted` counts 1 here even when several stand in a row.
  fold: (rows) =>
    rows.map((row) =>
      row.kind === "tool" && row.run.name.endsWith("__remember")
        ? { kind: "card", id: row.id, calls: [row], Card: Noted }
        : row,
    ),
  toolCards: [
    {
      id: "todo",
      // Compares the full tool name, unlike `fold`, which goes by the ending and so takes a
      // `remember` tool of any server.
      match: ({ name }) => name === "mcp__quillmoor__todo_add",
      Card: ({ run }) => <p>Added the task “{String(run.input.title)}”</p>,
    },
  ],
};

/**
 * Scenes that spread `chatScene` and then name `view`, `play` or `answers` replace that part
 * whole, which is why the answers are spread once more wherever only one of them changes. The four
 * menu scenes take the first word of a button's label in lower case as their name: `permission`,
 * `model`, `context` and `more`. The labels must match the buttons exactly, or the click finds
 * nothing and throws.
 */
export const scenes: Record<string, Scene> = {
  parts: {
    ...chatScene(
      talker()
        .you("[Quillmoor] Plan approved")
        .call("mcp__quillmoor__todo_add", { title: "Check the code" }, "Added.")
        .call("mcp__quillmoor__remember", { text: "Codes have 16 characters" }, "Noted.")
        .says("I build it now.").items,
    ),
    view() {
      // The parts are registered before the chat is created, so its first drawing already has
      // them.
      fillChats([SERVICE]);
      return framed(<Live />);
    },
    play() {
      // Arrives through the agent's own items, which `Live` reads with `useOwnItems`. The text
      // begins like a plan message, so it is shown by the service's card.
      addToChat(agent.id, { kind: "user", id: "receipt:1", at: Date.now(), text: "[Quillmoor] Plan ended" });
    },
  },
  live: {
    answers: {
      ...answers(long.items),
      "chat:send": async (_id, text) => {
        // The wait comes before the look at `refusal`, so a sentence given while the send is held
        // still decides how it ends. Only a send that succeeds is added to `told`.
        await answered;
        if (refusal) throw new Error(refusal);
        told.push(text);
      },
      "chat:unqueue": () => {
        // Each text goes back to the message box as a push of its own, in the order of sending.
        for (const text of told) live.push("composer-prefill", agent.id, text, "queue");
        // Empties the list and returns what was in it, so asking twice gives an empty array the
        // second time.
        return told.splice(0);
      },
    },
    view: () => framed(<Live />),
    play(stage) {
      live = stage;
    },
  },
  twice: {
    ...chatScene(turn().items),
    // Both chats belong to the same agent and share one document; `write` and `press` would reach
    // only the first.
    view: () => (
      <main style={{ display: "flex", height: "100%" }}>
        <ChatView {...props()} />
        <ChatView {...props()} />
      </main>
    ),
  },
  "rows-50": chatScene(rowsOf(50)),
  "rows-5000": chatScene(rowsOf(5000)),
  "rows-5000-ruled": {
    ...chatScene(rowsOf(5000), {}, () => void followLooks()),
    answers: { ...answers(rowsOf(5000)), "chatmod:state": () => looksState({ current: RULED }) },
  },
  turn: chatScene(turn().items),
  working: chatScene(working.items, { activity: "running", detail: "git log --oneline -5 src/invoice.ts" }),
  reply: chatScene(talker().you("Where should the total be worked out?").says(REPLY).items),
  queue: chatScene(working.items, { activity: "running", detail: "git log --oneline -5 src/invoice.ts" }, () =>
    later(async () => {
      for (const text of ["Keep the old rounding for refunds", "and tell me which customers are affected"]) {
        write(text);
        press("Enter");
        // Gives the box time to take the Enter and redraw before the next message is written into
        // it.
        await pause();
      }
      // No Enter follows, so this stays in the box as a draft beneath the two messages that were
      // sent.
      write("Then **stop** and");
    }),
  ),
  side: chatScene(working.items, { activity: "running" }, (stage) =>
    stage.push("btw", agent.id, {
      question: "which branch are you on?",
      answer: "I'm on `qm/ann`, two commits ahead of **main**.",
    }),
  ),
  error: {
    ...chatScene(turn().items, {}, () =>
      later(() => {
        write("Run the tests again");
        press("Enter");
      }),
    ),
    answers: {
      ...answers(turn().items),
      "chat:send": () => {
        throw new Error("Claude is showing a menu. Answer it first (or finish it in the Terminal tab).");
      },
    },
  },
  empty: chatScene([]),
  asleep: chatScene(turn().items, { activity: "asleep" }),
  search: chatScene(turn().items, {}, () =>
    later(() => {
      // Sent to the message box, since `press` knows no other target; it gets to the chat's
      // shortcut by bubbling.
      press("f", { ctrlKey: true });
      // The search field has to be drawn first, as the lookup inside counts on finding it.
      later(() => {
        document.querySelector<HTMLInputElement>(".chat-tools input")!.focus();
        document.execCommand("insertText", false, "round");
      }, 100);
    }),
  ),
  ...Object.fromEntries(
    ["Permission mode", "Model and effort", "Context and usage", "More actions"].map((menu) => [
      menu.split(" ")[0]!.toLowerCase(),
      chatScene(turn().items, {}, () =>
        later(() => document.querySelector<HTMLElement>(`.composer button[aria-label="${menu}"]`)!.click()),
      ),
    ]),
  ),
  asking: chatScene(turn().items, {}, () =>
    later(async () => {
      // Index 1 is the second paragraph among all the agent's messages, so `turn` has to supply at
      // least two.
      const reply = document.querySelectorAll(".msg.assistant p")[1]!;
      getSelection()!.selectAllChildren(reply);
      // The button for asking about a selection is looked up right after this, so the chat needs a
      // moment to notice the selection and draw it.
      await pause();
      document.querySelector<HTMLElement>(".ask-selection button")!.click();
    }),
  ),
  help: chatScene(turn().items, {}, () =>
    later(() => {
      write("/help");
      press("Enter");
      press("Enter");
    }),
  ),
  prompt: chatScene(working.items, {
    activity: "permission",
    need: {
      kind: "permission",
      request: { id: "1", agentId: agent.id, sessionId: "s", tool: "Bash", detail: "npm test" },
    },
    moreNeeds: 2,
  }),
  loading: {
    ...chatScene([]),
    answers: {
      ...answers([]),
      "chat:get": () => ({ sessionId: "s", items: [], loading: true, more: false, bytes: 41_000_000 }),
    },
  },
  commands: chatScene(turn().items, {}, () => later(() => write("/re"))),
  files: chatScene(turn().items, {}, () => later(() => write("Look at @to"))),
  composed: chatScene(turn().items, {}, (_stage: Stage) =>
    later(() => {
      // Fills the box from three sides: a quote with a note, a piece of code, and later typed
      // text. The quote goes to the chat's own element, while the code goes to the window and so
      // has to name its agent.
      const quote = "The discount is rounded per line and the tax per order, so the two can disagree.";
      document
        .querySelector(".chat")!
        .dispatchEvent(new CustomEvent("qm-quote", { detail: { text: quote, note: "Since when?" } }));
      window.dispatchEvent(
        new CustomEvent("qm-context", {
          detail: {
            agentId: agent.id,
            text: "Code from src/tax.ts, line 7:\n```ts\nround\n```",
            label: "tax.ts:7",
            source: "Code",
          },
        }),
      );
      // Nobody types in the same moment.
      later(() => write("# Plan\n- look at `round` and **every** caller\n- then @src/tax.ts\n"));
    }),
  ),
  everything: chatScene(
    talker()
      .you(
        '> rounded per line\n\nWhy?\n\n@"/home/kim/notes.pdf"\nCode from src/tax.ts, line 7:\n```ts\nround(n)\n```\nSee https://example.com/a.',
      )
      .add({ kind: "shell", command: "git status --short" })
      .add({ kind: "shell-out", stdout: " M src/tax.ts", stderr: "" })
      .add({ kind: "command", name: "/compact", args: "" })
      .note("Conversation compacted · 120k → 14k tokens", "compact")
      .note("Interrupted", "interrupted")
      .note("the build", "monitor", { key: "b1", detail: "built in 812 ms" })
      .note("the build", "monitor", { key: "b1", detail: "error: out of memory" })
      .you(
        '[Quillmoor] Message from bob: The orders table has a new column `net`.\nUse it in place of the sum.\nIt is filled for everything since May.\n\nWhen you have an answer, reply using the quillmoor send_message tool with to="bob" and expects_reply=false.',
      )
      .note("lint · Stop hook: 1 issue", "hook", {
        hook: {
          source: "lint",
          event: "Stop",
          title: "Found",
          issues: 1,
          findings: [{ ref: "src/tax.ts:7", rule: "no-float", text: "Money in a float" }],
        },
      })
      .says("Done: the total uses `net` now.").items,
  ),
};
