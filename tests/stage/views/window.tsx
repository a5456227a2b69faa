/*
 * Puts the app's main window into its many states: crews of different sizes, panels and cards,
 * late answers, refused removals and crashes. A scene fixes what the app is told and remembers,
 * then its `play` pushes events or calls the app's own actions. Where something must appear first,
 * timers put the steps in order. Some scenes hang a function on `window` instead, so that whoever
 * runs the stage decides when things go on.
 */
import { App } from "../../../src/renderer/shell/App";
import { Boundary, Outside } from "../../../src/renderer/shell/Boundary";
import { remove } from "../../../src/renderer/state/agentActions";
import { setFileTab, showPanel, showView, toggleBars } from "../../../src/renderer/state/layout";
import { open } from "../../../src/renderer/state/open";
import type { AgentActivity } from "../../../src/shared/agents";
import { STANDARD, toRunWorkflow } from "../../../src/shared/workflows/definition";
import { runOf, submitted } from "../../../src/shared/workflows/fixture";
import { crew, FOLDER, makeAgents, reading, stir } from "../crew";
import type { Scene, Stage } from "../stage";
import { LONG_REPLY, REPLY, talker } from "../talk";
import { shells } from "./terminal";

const LONG = ["a-name-of-twenty-chr", "another-long-name-xx", "bo"];

/**
 * Belongs to agent-1, the one that `tabs` selects; given to another agent, it would not be that
 * agent's task.
 */
const TASK = runOf(toRunWorkflow(STANDARD), [submitted()], { agent: "agent-1", project: FOLDER });

/**
 * Gives a scene the app as its view. With an empty scene, as in `starting`, no answers are set at
 * all.
 */
const app = (scene: Partial<Scene>): Scene => ({ view: () => <App />, ...scene });
/**
 * Does nothing if the selector finds no element.
 */
const press = (selector: string) => document.querySelector<HTMLElement>(selector)?.click();
const selected = { "qm.selected": "agent-0" };

/** Ten events a second from each of twenty agents, for so many seconds; then they rest. */
function talkers(stage: Stage) {
  const tools = ["Read", "Edit", "Bash", "Grep"];
  // Handed out as a function, so nothing is sent until somebody calls it with a number of seconds.
  // Its promise resolves after the agents have been set to idle.
  return async (seconds: number) => {
    // One tick sends an event for each of the twenty agents and then waits 100 ms, so 5 seconds
    // make 50 ticks and 1000 activity events. The sending itself comes on top, so it takes a
    // little longer than asked.
    for (let tick = 0; tick < seconds * 10; tick++) {
      for (let i = 0; i < 20; i++) {
        // Adding `i` keeps the agents out of step: at tick 0 agent-0 is researching and agent-1
        // implementing, and one tick later each has moved on by one. The tool runs through its
        // list with the same index.
        const activity = (["researching", "implementing", "running", "thinking"] as const)[(tick + i) % 4]!;
        const names = { agentId: `agent-${i}`, sessionId: `session-${i}` };
        const detail = `src/part-${tick}/file-${i}.ts`;
        stage.push("agent-event", { type: "activity", ...names, activity, tool: tools[(tick + i) % 4], detail });
        // Only every third tick, so the numbers change less often than the activity. The cost
        // follows the tick: 0.30 at tick 30.
        if (tick % 3 === 0) stage.push("agent-stats", names.agentId, { ...reading(i), costUsd: tick / 100 });
      }
      await new Promise((resolve) => setTimeout(resolve, 100));
    }
    // Without this round the agents would stay at their last activity for good.
    for (let i = 0; i < 20; i++) {
      const names = { agentId: `agent-${i}`, sessionId: `session-${i}` };
      stage.push("agent-event", { type: "activity", ...names, activity: "idle" });
    }
  };
}

/** The first one greets, the second one replies, the third one at length. */
const replies = ["Hello.", REPLY, LONG_REPLY].map(
  (text) => talker().you("Where should the total be worked out?").says(text).items,
);

/**
 * What a removal would lose, as the answer that refuses it. The `dirty` texts have the form of
 * git's short status: " M" for a changed file, "??" for an untracked one.
 */
const LOSSES = {
  ok: false,
  dirty: " M cart/total.ts\n?? cart/notes.txt",
  subagents: [{ name: "otto", dirty: "?? cart/rounding.test.ts" }],
  unsaved: ["README.md"],
};

/**
 * Throws while React renders it, which is when an error boundary can catch it. An error in an
 * event handler would pass the boundary by.
 */
function Broken(): never {
  throw new Error("Cannot read properties of undefined (reading 'rows')");
}

export const scenes: Record<string, Scene> = {
  three: app({
    answers: { ...crew(), "remove-agent": () => LOSSES },
    memory: selected,
    play: (stage) => stir(stage, 3),
  }),
  twenty: app({ answers: crew({ count: 20 }), play: (stage) => stir(stage, 20) }),
  "twenty-selected": app({ answers: crew({ count: 20 }), memory: selected, play: (stage) => stir(stage, 20) }),
  resting: app({
    answers: crew({ count: 20, resting: true }),
    memory: selected,
    // Call `talk(5)` on the window for five seconds of events; until then the twenty rest.
    play: (stage) => void Object.assign(window, { talk: talkers(stage) }),
  }),
  replies: app({
    answers: {
      ...crew({ count: replies.length, resting: true }),
      "chat:get": (id) => {
        // The number in the id picks the reply: agent-2 gets the long one. The crew is as large as
        // the list of replies, so add a reply and its agent comes along.
        const at = Number(id.slice("agent-".length));
        return { sessionId: `session-${at}`, items: replies[at]!, loading: false, more: false, bytes: 1000 };
      },
    },
    memory: { ...selected, "qm.officeHidden": "1" },
  }),
  one: app({ answers: crew({ count: 1 }), play: (stage) => stir(stage, 1) }),
  none: app({ answers: crew({ count: 0 }) }),
  lobby: app({ answers: crew({ folder: null, count: 3 }) }),
  "no-office": app({
    answers: { ...crew({ count: 20 }), ...shells() },
    memory: { ...selected, "qm.officeHidden": "1", "qm.termByFolder": JSON.stringify({ [FOLDER]: true }) },
    play: (stage) => stir(stage, 20),
  }),
  /** After the app was killed in the middle of their work. */
  "cut-off": app({
    answers: {
      ...crew(),
      "list-agents": () => makeAgents(3).map((agent) => ({ ...agent, online: true, activity: "idle", cutOff: true })),
    },
    memory: { ...selected, "qm.officeHidden": "1" },
    // Nothing moves by itself here. `turnsTo` on the window changes the activity of agent-1 alone,
    // so the other two stay cut off beside it.
    play: (stage) =>
      void Object.assign(window, {
        turnsTo: (activity: AgentActivity) =>
          stage.push("agent-event", { type: "activity", agentId: "agent-1", sessionId: "session-1", activity }),
      }),
  }),
  /** The profile card of one that asks. */
  "card-asks": app({
    answers: crew({ count: 6 }),
    memory: { "qm.selected": "agent-1" },
    // `play` returns at once and the timers go on: the panel after 300 ms, the card after 600,
    // when the panel has had time to appear.
    play(stage) {
      stir(stage, 6);
      setTimeout(showPanel, 300);
      setTimeout(() => open("card", { n: 1 }), 600);
    },
  }),
  "card-asks-alone": app({
    answers: crew({ count: 6 }),
    memory: { "qm.selected": "agent-1", "qm.officeHidden": "1" },
    // The same without `showPanel` and with the office hidden, so the card opens with less around
    // it.
    play(stage) {
      stir(stage, 6);
      setTimeout(() => open("card", { n: 1 }), 600);
    },
  }),
  "card-asks-terminals": app({
    answers: { ...crew({ count: 6 }), ...shells() },
    memory: { "qm.selected": "agent-1", "qm.termByFolder": JSON.stringify({ [FOLDER]: true }) },
    play(stage) {
      stir(stage, 6);
      setTimeout(showPanel, 300);
      setTimeout(() => open("card", { n: 1 }), 600);
    },
  }),
  /** An agent with all tabs there are, which asks while its Preview is looked at. */
  tabs: app({
    answers: {
      ...crew({ count: 6 }),
      "workflows:summary": () => ({ version: "1", runs: [TASK], open: 1, spend: {}, unapproved: [], letOut: [] }),
      "library:uses": (agentId) => ({ from: 0, uses: [{ t: 1, agentId, how: "fetched", id: "money" }] as never }),
    },
    memory: { "qm.selected": "agent-1" },
    // The file's tab is set before the panel is shown, and the Preview comes last, 300 ms later,
    // so that it is the view that stays.
    play(stage) {
      stir(stage, 6);
      setFileTab("agent-1", "/home/kim/shop/notes.txt");
      showPanel();
      setTimeout(() => showView("preview"), 300);
    },
  }),
  terminals: app({
    answers: { ...crew(), ...shells() },
    memory: {
      ...selected,
      "qm.termByFolder": JSON.stringify({ [FOLDER]: true }),
      [`qm.terms.${FOLDER}`]: JSON.stringify(["term:1", "term:2"]),
    },
    play: (stage) => stir(stage, 3),
  }),
  /** Which project it shows is told late. */
  "late-project": app({
    answers: {
      ...crew(),
      "workspaces:get": () =>
        new Promise((tell) => {
          // The answer stays pending until `tellProject()` is called on the window, and then it is
          // the crew's usual one. `tellShells` in the next scene differs: it is the bare resolver,
          // so the caller passes the list of shells.
          Object.assign(window, { tellProject: () => tell(crew()["workspaces:get"]!()) });
        }),
    },
  }),
  /** Which shells run is told late. */
  "late-terminals": app({
    answers: {
      ...crew(),
      ...shells(),
      "shell:list": () => new Promise((tell) => void Object.assign(window, { tellShells: tell })),
    },
    memory: { [`qm.terms.${FOLDER}`]: JSON.stringify(["term:1"]) },
  }),
  long: app({
    answers: crew({ folder: "/home/kim/a-project-whose-name-is-rather-long-for-a-bar", names: LONG }),
    memory: selected,
    play: (stage) => stir(stage, 3),
  }),
  "agents-menu": app({
    answers: crew({ count: 20 }),
    memory: selected,
    // The menu's button is looked for 400 ms after the panel was asked for; sooner it might not be
    // drawn, and the press would quietly do nothing.
    play(stage) {
      stir(stage, 20);
      showPanel();
      setTimeout(() => press(".agents-menu button"), 400);
    },
  }),
  refused: app({
    answers: {
      ...crew(),
      "remove-agent": () => LOSSES,
    },
    memory: selected,
    // The removal is answered with `LOSSES`, so it doesn't go through. It isn't awaited: the
    // regroup window is asked for right away, whatever the removal still waits for.
    play(stage) {
      stir(stage, 3);
      void remove("agent-0");
      open("regroup", { agentId: "agent-0" });
    },
  }),
  "bars-off": app({
    answers: crew(),
    memory: selected,
    // This toggles and doesn't set, so the scene relies on the bars being on at the start. A
    // remembered "off" would turn it round.
    play(stage) {
      stir(stage, 3);
      toggleBars();
    },
  }),
  hire: app({ answers: crew(), memory: selected, play: () => open("hire") }),
  setup: app({ answers: crew({ count: 0, done: false }) }),
  starting: app({}),
  broken: {
    // Stands without the app and without answers, so what shows is the boundary's doing alone.
    view: () => (
      <Boundary>
        <Broken />
      </Boundary>
    ),
  },
  outside: { view: () => <Outside /> },
};
