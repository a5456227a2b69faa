/*
 * Stages the places where an agent's subagents, messages and notes are shown, fed by made-up
 * answers instead of a running back end. One scene renders delegation cards by themselves from
 * hand-built calls, and the others mount the whole app with `agent-0` selected. Both kinds take
 * their subagents from `infos`, so the cards, the chat and the column speak of the same work. A
 * scene pairs answers, looked up by channel name, with a view and a `play` that opens panels,
 * pushes events or clicks.
 */
import { Delegation } from "../../../src/renderer/chat/cards/delegation/Delegation";
import type { DelegationCall } from "../../../src/renderer/chat/row";
import { App } from "../../../src/renderer/shell/App";
import { openSubagent } from "../../../src/renderer/state/besideChat";
import { showPanel, showView } from "../../../src/renderer/state/layout";
import { open } from "../../../src/renderer/state/open";
import type { MailMessage } from "../../../src/shared/agents";
import type { SubagentInfo } from "../../../src/shared/chat";
import type { SubagentResult } from "../../../src/shared/subagents";
import { crew, stir } from "../crew";
import type { Answers, Scene } from "../stage";
import { talker, turn } from "../talk";

/**
 * Read once at load, so the ages below are all counted from the same instant and keep their
 * distance from each other.
 */
const now = Date.now();
const MINUTE = 60_000;

/**
 * `more` is spread last and wins over the defaults, but `startedAt` is taken from it first because
 * the call times hang on it. The seven calls lie 11 s apart, the last 77 s after the start, so a
 * later start than that needs its own `calls` or some would lie in the future. An end is derived
 * just for a done or stopped one: a1 starts at now - 120 s, was updated at now - 40 s, and so ran
 * for 80 s.
 */
export const subagent = (agentId: string, description: string, more: Partial<SubagentInfo> = {}): SubagentInfo => {
  const startedAt = more.startedAt ?? now - 2 * MINUTE;
  const names = ["Read", "Grep", "Read", "Edit", "Bash", "Edit", "Bash"];
  return {
    agentId,
    toolUseId: `spawn:${agentId}`,
    type: "claude",
    description,
    startedAt,
    updatedAt: now,
    ...((more.done || more.stopped) && { endedAt: more.updatedAt ?? now }),
    done: false,
    calls: names.map((name, i) => ({
      at: startedAt + (i + 1) * 11_000,
      name,
      detail: name === "Bash" ? "npm test -- cart --run" : "src/cart/total.ts",
    })),
    result: "",
    depth: 1,
    background: false,
    spawns: [],
    stopped: false,
    model: "Opus",
    ...more,
  };
};

const report =
  "All **14 tests** of the cart pass. I added two:\n\n- a discount that ends at midnight\n- an empty basket\n\nCommitted on `qm/mia`.";
/**
 * The order counts: `spawn(i)` and the delegation scene pick from here by index, and the chat
 * below names a1, a2 and a3 in its results. The four differ in state: done, working, stopped
 * before its first call, and in the background.
 */
const infos = [
  subagent("a1", "Write tests for the cart's totals", { done: true, result: report, updatedAt: now - 40_000 }),
  subagent("a2", "Look for other places that round a price on their own, and list them with file and line"),
  subagent("a3", "Measure the checkout with a hundred lines", { stopped: true, calls: [] }),
  subagent("a4", "Read the reviews of the last year and say which of them speak of prices", { background: true }),
];

/**
 * Builds one spawn call in one of three states. With `answer` the result is its JSON; with
 * `refusal` it is that plain text, flagged as an error; with neither there is no `result` key at
 * all, as for a call that has not come back.
 */
function call(n: number, description: string, answer?: Partial<SubagentResult>, refusal?: string): DelegationCall {
  const result = (answer || refusal) && { text: refusal ?? JSON.stringify(answer), isError: refusal !== undefined };
  return {
    toolUseId: `use-${n}`,
    description,
    subagentType: "claude",
    run: {
      id: `call-${n}`,
      at: now - 3 * MINUTE,
      name: "mcp__quillmoor__spawn_subagent",
      input: {},
      ...(result && { result }),
    },
    ...(answer && { answer: answer as SubagentResult }),
  };
}

const full = "This agent already has 3 subagents working, which is the most at once.";
/**
 * Each inner array becomes one card, keyed by its first call. It must therefore hold at least one
 * call, and the first calls need different numbers.
 */
const page = (cards: DelegationCall[][]): Scene => ({
  answers: { "subagents:list": () => infos },
  view: () => (
    <div style={{ height: "100%", overflow: "auto", background: "var(--panel)" }}>
      <div style={{ display: "grid", gap: 12, width: 560, margin: "0 auto", padding: 24 }}>
        {cards.map((calls) => (
          <Delegation key={calls[0]!.toolUseId} agentId="ann" calls={calls} />
        ))}
      </div>
    </div>
  ),
});

/**
 * The task is the description from `infos`, so that the call in the chat and the entry in the list
 * match word for word.
 */
const spawn = (i: number) => ({ provider: "claude", task: infos[i]!.description });
const chat = talker()
  .you("Hand this out: tests for the totals, other places that round, and how slow the checkout is.")
  .says("I give each of the three to a subagent and merge what comes back.")
  .call("mcp__quillmoor__spawn_subagent", spawn(0), JSON.stringify({ id: "a1", status: "done", report }))
  .call("mcp__quillmoor__spawn_subagent", spawn(1), JSON.stringify({ id: "a2", status: "working" }))
  .call(
    "mcp__quillmoor__spawn_subagent",
    spawn(2),
    JSON.stringify({ id: "a3", status: "stopped", report: "It ended." }),
  );
const told = [
  "bob: delivered",
  "cleo: queued (busy: it gets this when its turn ends)",
  "dev: asleep (only the person can wake it)",
];
/**
 * Four outcomes of writing to others: a broadcast that reached its three receivers in different
 * ways, a message that went through, one whose failure is told just inside its JSON, and a
 * broadcast refused in plain words with the error flag set.
 */
const letters = talker()
  .you("Tell everybody that the totals moved, and ask the one who looked for more.")
  .call(
    "mcp__quillmoor__broadcast_message",
    { message: "`total()` rounds once now, at the end. Merge main before you touch src/cart." },
    `Broadcast to 3 agents (id b1):\n${told.join("\n")}\n\nReplies arrive as messages.`,
  )
  .call("SendMessage", { to: "a2", summary: "One more place", message: "Look at the receipts, too." }, "{}")
  .call(
    "SendMessage",
    { to: "0123456789abcdef", message: "Are you still there?" },
    JSON.stringify({ success: false, error: "No agent with that id." }),
  )
  .call(
    "mcp__quillmoor__broadcast_message",
    { message: "Anyone?" },
    "There is no other agent in this project to tell.",
    true,
  );
/**
 * The ages run from five minutes over fifty minutes to 26 hours, so that one note is more than a
 * day old.
 */
const notes = [
  {
    id: "n1",
    text: "Run the tests with npm test -- --run; without it they watch and never end.",
    by: "bob",
    at: now - 5 * MINUTE,
  },
  { id: "n2", text: "Done todo#12 Round once, at the end", by: "ann", at: now - 50 * MINUTE },
  { id: "n3", text: "Prices are whole cents everywhere. Never store a float.", by: "you", at: now - 26 * 60 * MINUTE },
];
const letter = {
  fromId: "agent-0",
  text: "Please look at qm/ann before I merge it: the totals round once now, and I want to be sure that invoices stay as they are.",
  at: now - MINUTE,
};
/**
 * The first two are one broadcast with a shared text, time and `broadcast` id but different fates.
 * The third is a reply to the sender, a minute younger and outside that broadcast.
 */
const mail: MailMessage[] = [
  { ...letter, id: "m1", toId: "agent-2", status: "asleep", broadcast: "b", reason: "only the person can wake it" },
  { ...letter, id: "m2", toId: "agent-1", status: "queued", broadcast: "b" },
  { id: "m3", fromId: "agent-1", toId: "agent-0", text: "It is fine.", status: "delivered", at: now },
];
/**
 * Keys after the spread replace those of `crew()`. Only `agent-0` has subagents, while `chat:get`
 * ignores who asks and gives the same chat for each agent.
 */
const answers: Answers = {
  ...crew(),
  "procs:list": () => [],
  "subagents:list": (id) => (id === "agent-0" ? infos : []),
  "subagents:chat": () => turn().items,
  "chat:get": () => ({ sessionId: "session-0", items: chat.items, loading: false, more: false, bytes: 1000 }),
};
/**
 * Scenes spread this one level deep, so a scene that sets its own `answers` replaces them whole
 * and has to spread `answers` again.
 */
const whole: Scene = {
  answers,
  memory: { "qm.selected": "agent-0" },
  view: () => <App />,
};

export const scenes: Record<string, Scene> = {
  delegation: {
    ...page([
      [
        call(1, infos[0]!.description),
        call(2, infos[1]!.description),
        call(3, infos[2]!.description),
        call(4, "Wait for a turn"),
      ],
      [call(5, "Gone long ago", { id: "gone", status: "done", report })],
      [call(6, "One too many", undefined, full)],
    ]),
    // The cards need time to load their list before there are buttons to press. At most four
    // buttons that start with "Details" or "Show result" are pressed.
    async play() {
      await new Promise((done) => setTimeout(done, 300));
      const buttons = [...document.querySelectorAll<HTMLButtonElement>(".delegation button")];
      for (const button of buttons
        .filter(({ textContent }) => /^(Details|Show result)/.test(textContent ?? ""))
        .slice(0, 4))
        button.click();
      // Time to render what was opened. The second query then reaches only the cards from the
      // second on, since `n + 2` leaves out the first child.
      await new Promise((done) => setTimeout(done, 100));
      for (const main of document.querySelectorAll<HTMLButtonElement>(".delegation:nth-child(n + 2) .sub-main"))
        main.click();
    },
  },
  column: {
    ...whole,
    answers: { ...answers, "agents:waits": () => [{ agentId: "agent-0", kind: "permission", subagentId: "a2" }] },
    // Opens the four in order and then a2 once more, which makes it the last one opened. It is
    // also the one that `agents:waits` reports as waiting for a permission.
    async play(stage) {
      stir(stage, 3);
      for (const { agentId } of infos) openSubagent("agent-0", agentId);
      openSubagent("agent-0", "a2");
    },
  },
  memory: {
    ...whole,
    answers: {
      ...answers,
      "memory:list": () => notes,
    },
    play(stage) {
      stir(stage, 3);
      showView("tools");
      showPanel();
    },
  },
  traces: {
    ...whole,
    play(stage) {
      stir(stage, 3);
      for (const message of mail) stage.push("agent-message", message);
      showView("traces");
      showPanel();
    },
  },
  handoff: {
    ...whole,
    // The session of `agent-2` ends before the dialog opens, and the pause leaves time for that
    // event to arrive, so the dialog meets an agent without a running session.
    async play(stage) {
      stir(stage, 3);
      stage.push("agent-event", { type: "session-end", agentId: "agent-2", sessionId: "session-2" });
      await new Promise((done) => setTimeout(done, 400));
      open("handoff", { agentId: "agent-0" });
    },
  },
  "handoff-many": {
    ...whole,
    answers: { ...answers, ...crew({ count: 20 }) },
    // Here the crew is spread last, so its answers for twenty win over those of the same name in
    // `answers`. The number given to `stir` has to match.
    async play(stage) {
      stir(stage, 20);
      await new Promise((done) => setTimeout(done, 400));
      open("handoff", { agentId: "agent-0" });
    },
  },
  letters: {
    ...whole,
    answers: {
      ...answers,
      "chat:get": () => ({ sessionId: "session-0", items: letters.items, loading: false, more: false, bytes: 1000 }),
    },
    play: showPanel,
  },
  list: {
    ...whole,
    // The button is looked up after the panel had 600 ms to appear; if it is not there, nothing is
    // pressed and the scene just shows the panel.
    async play(stage) {
      stir(stage, 3);
      showPanel();
      await new Promise((done) => setTimeout(done, 600));
      document.querySelector<HTMLButtonElement>(".procs-btn")?.click();
    },
  },
  all: {
    ...whole,
    play(stage) {
      stir(stage, 3);
      open("crew");
    },
  },
};
