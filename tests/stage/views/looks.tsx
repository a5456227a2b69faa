/*
 * Shows the app under different chat looks: the settings pane that lists them, and a chat where an
 * agent asks for permission. The state given to a scene goes through looksState() and comes back
 * as the answer to "chatmod:state". The builders rest on one another: request() sets up the chat
 * and pushes the permission card, asks() adds a workflow step waiting for approval, and packed()
 * swaps in a longer conversation. Play steps first wait or push events and then act on the page.
 */
import { App } from "../../../src/renderer/shell/App";
import { showView } from "../../../src/renderer/state/layout";
import { open } from "../../../src/renderer/state/open";
import type { ChatMod } from "../../../src/shared/looks/look";
import type { ChatModState } from "../../../src/shared/looks/state";
import { flow, runOf, step } from "../../../src/shared/workflows/fixture";
import { crew, FOLDER, stir } from "../crew";
import { LIGHT, looksState, VERSIONS, WARM } from "../looks";
import type { Scene } from "../stage";
import { talker } from "../talk";

const pause = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));

/**
 * For the settings pane alone. Switching a look is answered with true, but the state answer stays
 * the same, so a switch does not change what a later request for it returns.
 */
const pane = (state: Partial<ChatModState>): Scene => ({
  answers: { ...crew({ count: 1 }), "chatmod:state": () => looksState(state), "chatmod:switch": () => true },
  memory: { "qm.officeHidden": "1" },
  view: () => <App />,
  async play() {
    // The app needs to be up before the settings can be opened on the "looks" pane.
    await pause(500);
    open("settings", { pane: "looks" });
  },
});

/**
 * Built once when the module loads and handed to both packed scenes. It mixes thoughts, file
 * calls, shell commands and a note, so that the rules in PACKED have something to sort.
 */
const WORK = talker()
  .you("Round once, at the end, and tell me what else reads the old totals.")
  .thinks()
  .call("Read", { file_path: "src/cart/total.ts" }, "export const total = 1;")
  .call("Read", { file_path: "src/tax.ts" }, "export const tax = 1;")
  .thinks()
  .call("Edit", { file_path: "src/cart/total.ts", old_string: "a", new_string: "b" }, "Updated.")
  .call("Bash", { command: "npm test" }, "ok")
  .note("Conversation compacted · 120k → 14k tokens", "compact")
  .call("Bash", { command: "git log --oneline -5 src/invoice.ts" }, "a1 Round once")
  .says("Invoices and refunds read them too. Both take the rounded total now.")
  .you("Good. Thank you!").items;

const COMMANDS = [{ name: "review", description: "Review the changes", source: "built-in", args: false }];

/** An agent's request in its chat, under a look. */
const request = (state: Partial<ChatModState> = {}, play?: Scene["play"]): Scene => ({
  answers: {
    ...crew({ count: 1 }),
    "chatmod:state": () => looksState(state),
    // Accepts a decision and does nothing with it.
    decide: () => {},
    "list-commands": () => COMMANDS,
  },
  memory: { "qm.selected": "agent-0", "qm.officeHidden": "1" },
  view: () => <App />,
  async play(stage) {
    stir(stage, 1);
    // Comes after stir(), and names agent-0, the same agent that memory selects, so the card
    // belongs to the chat on show.
    stage.push("permission", {
      ...{ id: "card-0", agentId: "agent-0", sessionId: "session-0", tool: "Bash" },
      detail: "npm test -- cart --run && rm -rf build",
    });
    // The scene's own step runs last, when the permission has already been pushed, and gets the
    // stage so it can push more.
    await play?.(stage);
  },
});

/** The same agent's task asks, too. */
const asks = (state: Partial<ChatModState> = {}): Scene => {
  // Takes the answers out so they can be extended; rest keeps the memory, view and play, so the
  // permission card appears here as well.
  const { answers, ...rest } = request(state);
  const tryOut = flow({
    ...{ id: "try", kind: "work", name: "Try it out", brief: "Open the shop and pay with **two cards**." },
    ...{ by: "person", gate: "approve", confirm: "It works", reject: "Something is off" },
  });
  // The run has the single step "try" and belongs to agent-0 in FOLDER, which ties it to the agent
  // whose chat is open.
  const run = runOf(tryOut, [step("try")], { agent: "agent-0", name: "ann", project: FOLDER, title: "Gift cards" });
  // The open count of 1 has to agree with the one run listed.
  const summary = { version: "1", runs: [run], open: 1, spend: {}, unapproved: [], letOut: [] };
  const approve = { "workflows:approve-step": () => {} };
  return { answers: { ...answers, ...approve, "workflows:summary": () => summary }, ...rest };
};

/** Calls in chips, thoughts gone, notes under the reply. */
const PACKED: ChatMod = {
  ...WARM,
  layout: {
    rules: [
      { match: { tone: "bad" }, place: "stream" },
      { match: { kind: ["thinking"] }, place: "hidden" },
      { match: { kind: ["tool"], tool: ["Bash"] }, place: "badge", label: "commands", icon: "$" },
      { match: { kind: ["tool"] }, place: "badge", group: "files read and changed" },
      { match: { kind: ["event", "note", "hook"] }, place: "footer", label: "what else happened", icon: "◉" },
    ],
  },
};
/** It has a widget that wants data from these sites. */
const feed = (...urls: string[]): ChatMod => ({
  ...WARM,
  widgets: [
    {
      ...{ id: "prices", slot: "window-bottom", height: 28, html: "<p>–</p>", meters: [], series: [] },
      fetch: urls.map((url, i) => ({ id: `f${i}`, url, every: 60 })),
    },
  ],
});
/**
 * The addresses become fetches numbered by position: these two get the ids f0 and f1, each with
 * every set to 60.
 */
const SITES = ["https://finance.example.com/chart?of=a", "https://weather.example.org/now"];
const FEED = feed(...SITES);
/**
 * Five sites, f0 to f4, to see how a long list of requests is laid out.
 */
const FEEDS = feed(...SITES, "https://trains.example.net/", "https://news.example.com/", "https://tides.example.org/");
/**
 * request() is called twice: once for its memory, view and play, and once for its answers, because
 * setting answers here would otherwise lose the ones it made. "chat:get" goes last so that this
 * conversation replaces crew's.
 */
const packed = (open: boolean): Scene => ({
  ...request({ current: PACKED }, async () => {
    await pause(300);
    // As a link in another view does.
    Object.assign(window, {
      // The time in n makes a later jump to the same item differ from the one before.
      lead: (itemId: string) => showView("chat", { jump: { agentId: "agent-0", itemId, excerpt: "", n: Date.now() } }),
    });
    // Opens the chips by clicking them, so they must be drawn first; the 300 ms above allow for
    // that.
    if (open) for (const chip of document.querySelectorAll<HTMLElement>(".lay-chip")) chip.click();
  }),
  answers: {
    ...request({ current: PACKED }).answers,
    "chat:get": () => ({ sessionId: "session-0", items: WORK, loading: false, more: false, bytes: 1000 }),
  },
});

/**
 * "office-light" replaces the memory that request() sets, dropping "qm.officeHidden" while keeping
 * the agent selected. "answer-light" and "shot-ask" use the extra step to bring up something
 * further once the request is there.
 */
export const scenes: Record<string, Scene> = {
  pane: pane({ versions: VERSIONS }),
  "pane-empty": pane({}),
  "pane-warm": pane({ versions: VERSIONS, current: WARM }),
  draft: request({ versions: VERSIONS, draft: FEED, draftId: "1", draftBy: "ann", draftWhy: "Warmer colours" }),
  "draft-long": request({
    ...{ versions: VERSIONS, draft: FEEDS, draftId: "1", draftBy: "cleo-who-draws-all" },
    draftWhy: "Warm colours from the picture you sent, a line beside each reply, and <b>three</b> share prices below",
  }),
  "draft-aside": request({
    ...{ versions: VERSIONS, draft: FEED, draftId: "1", draftBy: "ann", draftWhy: "Warmer colours" },
    aside: { current: false, draft: true },
  }),
  aside: request({ versions: VERSIONS, current: WARM, aside: { current: true, draft: false } }),
  "office-light": {
    ...request({ current: LIGHT }),
    memory: { "qm.selected": "agent-0" },
  },
  light: request({ current: LIGHT, draft: LIGHT, draftId: "1", draftBy: "ann", draftWhy: "Light for the afternoon" }),
  "answer-light": request({ current: LIGHT }, () => open("answer", { agentId: "agent-0" })),
  "shot-ask": request({ current: WARM }, (stage) =>
    stage.push("shot-ask", { id: "1", agent: "cleo-who-draws-all-the-pictures" }),
  ),
  packs: packed(false),
  "packs-open": packed(true),
  request: request(),
  "request-warm": request({ current: WARM }),
  asks: asks(),
  "asks-warm": asks({ current: WARM }),
};
