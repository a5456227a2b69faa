/*
 * Stages the whole app with its grid of tiles, using made-up agents, remembered layouts and pushed
 * events. The function scene joins the three: answers feeds the requests, memory restores the
 * layout, and play sends what happens after the app is up. Variants pass their own parts, which
 * replace the defaults whole instead of merging with them. The prompts come from the stages for
 * needs, forms and gates, so the tiles show the same material as those do.
 */
import { forms } from "../../../src/renderer/forms/entry";
import { add, addAll, even, leaf, split, type TileNode, type Tree } from "../../../src/renderer/grid/tiling";
import { App } from "../../../src/renderer/shell/App";
import { setSelected } from "../../../src/renderer/state/agents";
import { showPanel } from "../../../src/renderer/state/layout";
import type { Need } from "../../../src/renderer/state/needs";
import { fillBlocks } from "../../../src/renderer/text/markdown/blocks";
import type { TerminalMenu } from "../../../src/shared/events";
import type { Wait } from "../../../src/shared/waits";
import { type RunWorkflow, STANDARD, toRunWorkflow } from "../../../src/shared/workflows/definition";
import { flow, runOf, submitted } from "../../../src/shared/workflows/fixture";
import { crew, FOLDER, stir, TALK } from "../crew";
import { looksState, WARM } from "../looks";
import type { Answers, Scene, Stage } from "../stage";
import { talker } from "../talk";
import { rowsOf } from "./chat";
import { ASKS } from "./forms";
import { plan } from "./gates";
import { NEEDS, QUESTIONS } from "./needs";
import { shells } from "./terminal";

const LINES = [
  "● Update(src/cart/total.ts)",
  "  ⎿  Added 2 lines, removed 2 lines",
  "● Bash(npm test -- cart --run --reporter=verbose --maxWorkers=2)",
  "  ⎿  Running…",
  "✻ Thinking… (14s · ↑ 1.2k tokens)",
];

/**
 * Counts across all scenes. New terminals start at term:10, clear of the term:1 and term:2 that
 * the prepared layout names.
 */
let opened = 0;
const answers = (count: number, names?: readonly string[]): Answers => ({
  ...crew({ count, names }),
  ...shells(),
  "shell:open": () => `term:${10 + opened++}`,
  "chat:get": (id) => ({
    sessionId: id.replace("agent", "session"),
    items: TALK,
    loading: false,
    more: false,
    bytes: 900,
    undelivered: [],
  }),
  // Works by position in the request, not by agent number. The first three get five, four and
  // three lines, then it starts over, and the seventh gets none, which stands for a terminal with
  // nothing to show.
  peek: (ids) => Object.fromEntries(ids.map((id, i) => [id, i % 7 === 6 ? [] : LINES.slice(i % 3)])),
});

const agents = (count: number) => Array.from({ length: count }, (_, i) => `agent-${i}`);
/**
 * Tells two cases apart: an undefined root stores no layout at all, while null stores a layout
 * that holds no tiles. The overview scenes use the first, empty the second.
 */
const memory = (root: Tree | undefined, views = {}) => ({
  "qm.selected": "agent-0",
  "qm.gridByFolder": JSON.stringify({
    [FOLDER]: { grid: true, layout: root === undefined ? null : { root }, views },
  }),
});
const two = ["term:1", "term:2"].reduce<Tree>(add, addAll(null, agents(4)));

/**
 * Splits pile up to the left: agent-0 and agent-1 end up three levels deep, agent-2 two and
 * agent-3 one. Every split has the same ratio, so the tiles come out with unequal widths.
 */
const row = agents(4)
  .map(leaf)
  .reduce<TileNode | undefined>((all, one) => (all ? split("row", all, one, 0.75) : one), undefined);

/**
 * The count sets how many agents exist and root which of them have tiles, so a scene can have
 * agents that are only in the list. Anything in more replaces a default outright: whoever passes
 * play must call stir again if it is still wanted.
 */
const scene = (count: number, root: Tree | undefined, more: Partial<Scene> = {}): Scene => ({
  answers: answers(count),
  memory: memory(root),
  view: () => <App />,
  play: (stage) => stir(stage, count),
  ...more,
});

/** Drags an agent of the list over a tile, at these shares of it. */
async function drag(tile: string, x: number, y: number): Promise<void> {
  // The tile has to be on the page before it is looked up; without one, the next lines would
  // throw.
  await new Promise((resolve) => setTimeout(resolve, 600));
  const over = document.querySelector(`[data-tile="${tile}"]`)!;
  const { left, top, width, height } = over.getBoundingClientRect();
  const dataTransfer = new DataTransfer();
  dataTransfer.setData("text/qm-agent", "agent-5");
  // Shares become window coordinates. With a tile at left 200 and top 100, 400 wide and 300 high,
  // the shares 0.1 and 0.5 give x 240 and y 250.
  const at = { clientX: left + width * x, clientY: top + height * y };
  // Only dragover is sent and no drop follows, so the layout stays as it was and the scene rests
  // in the middle of the drag.
  over.dispatchEvent(new DragEvent("dragover", { ...at, dataTransfer, bubbles: true, cancelable: true }));
}
/**
 * Six agents are stirred because the dragged one is agent-5, which exists but has no tile among
 * the first four.
 */
const dragged = (x: number, y: number) => async (stage: Stage) => {
  stir(stage, 6);
  await drag("agent-1", x, y);
};

/** Twelve agents at work on long conversations. */
const working: Partial<Scene> = {
  answers: {
    ...answers(12),
    "chat:get": (id) => ({
      sessionId: id.replace("agent", "session"),
      items: rowsOf(50),
      loading: false,
      more: false,
      bytes: 900,
      undelivered: [],
    }),
  },
  // The session ids are derived the same way as in chat:get, so each activity belongs to the
  // conversation shown for that agent.
  play(stage) {
    for (const agentId of agents(12)) {
      const sessionId = agentId.replace("agent", "session");
      stage.push("agent-event", { type: "activity", agentId, sessionId, activity: "implementing" });
    }
  },
};

/** A plan, a permission, questions and a form. */
const asking = (tiles: number, more: Answers = {}) =>
  scene(4, even(agents(tiles)), {
    answers: {
      ...answers(4),
      "chat:get": (id) => ({
        sessionId: id.replace("agent", "session"),
        items: id === "agent-3" ? talker().you("Release 2.4, please.").says(ASKS).items : TALK,
        ...{ loading: false, more: false, bytes: 900, undelivered: [] },
      }),
      ...more,
    },
    view() {
      // The form in agent-3's chat is plain message text, so the form blocks must be registered
      // before the app draws it.
      fillBlocks([forms.blocks!]);
      return <App />;
    },
    play(stage) {
      stir(stage, 4);
      const of = (i: number) => ({ agentId: `agent-${i}`, sessionId: `session-${i}` });
      // The plan takes two events for the same agent: one with its text, one that opens the menu
      // with its options.
      const plan = NEEDS.plan as { text: string; options: string[] };
      stage.push("agent-event", { type: "plan", ...of(0), plan: plan.text, steps: [] });
      stage.push("plan-menu", "agent-0", true, plan.options);
      stage.push("question-menu", "agent-2", true, QUESTIONS);
    },
  });

/** Six tasks in a row that wait: for a Run, for a plan's approval, for commands. */
const gates = (): Scene => {
  const run = flow({ id: "try", kind: "work", name: "Try it out", start: "run", brief: "Pay with two cards." });
  const tested = { ...flow({ id: "a", kind: "check", name: "Tests", run: "npm test" }), scope: "project", hash: "0" };
  const waiting = [run, toRunWorkflow(STANDARD), tested as RunWorkflow];
  // The position modulo three picks the workflow, so agents 0 and 3 wait for a run, 1 and 4 for a
  // plan, 2 and 5 for commands. Only the plan tasks need an event to get there. Each run's id is
  // its agent's id.
  const runs = agents(6).map((agent, i) =>
    runOf(waiting[i % 3], i % 3 === 1 ? [submitted(plan)] : [], { run: agent, agent, project: FOLDER }),
  );
  // The unapproved ids are those of the two tasks with commands. They are written out by hand, so
  // they must follow if the order of the workflows changes.
  const summary = { version: "1", runs, open: 6, spend: {}, unapproved: ["agent-2", "agent-5"], letOut: [] };
  // In the same order as the workflows above, since both lists are read with the same index.
  const kinds = ["run", "plan", "check"] as const;
  const waits = runs.map(({ agent, id }, i): Wait => ({ agentId: agent, kind: kinds[i % 3]!, run: id }));
  const asked = {
    workflow: "Tests",
    file: `${FOLDER}/.quillmoor/workflows/tests.json`,
    hash: "0",
    commands: ["npm test"],
  };
  const told = {
    "workflows:summary": () => summary,
    "workflows:check-approval": () => asked,
    "agents:waits": () => waits,
  };
  return scene(6, even(agents(6)), { answers: { ...answers(6), ...told } });
};

/** Each kind of prompt that has a card, several at once too, in low tiles. */
const kinds = scene(6, even(agents(6)), {
  play(stage) {
    const of = (i: number) => ({ agentId: `agent-${i}`, sessionId: `session-${i}` });
    // The id and the agent are set after the request is spread, so one request can serve two
    // tiles: it goes out as card-0 and card-5. A need of another kind sends nothing.
    const card = (i: number, need: Need | undefined) =>
      need?.kind === "permission" && stage.push("permission", { ...need.request, ...of(i), id: `card-${i}` });
    card(0, NEEDS.permission);
    card(1, NEEDS.file);
    stage.push("terminal-menu", "agent-2", NEEDS.menu as TerminalMenu);
    stage.push("terminal-menu", "agent-3", NEEDS.ticks as TerminalMenu);
    stage.push("trust-prompt", "agent-4", "/home/kim/shop-worktrees/eve");
    card(5, NEEDS.permission);
    // The second prompt for agent-5, which already has a permission card, so one low tile has to
    // cope with both.
    stage.push("question-menu", "agent-5", true, QUESTIONS);
  },
});

export const scenes: Record<string, Scene> = {
  gates: gates(),
  kinds,
  tiles: scene(6, two),
  /** One of them in the side panel, another with its terminal. */
  panel: scene(6, two, {
    memory: memory(two, { "agent-2": "terminal", "agent-3": "terminal" }),
    // The panel is opened a moment after the start, once the app has had time to render.
    play(stage) {
      stir(stage, 6);
      setTimeout(showPanel, 300);
    },
  }),
  overview: scene(12, undefined),
  /** With a profile card, and the terminals' own drawer. */
  card: scene(4, even(agents(4)), {
    memory: { ...memory(even(agents(4))), "qm.termByFolder": JSON.stringify({ [FOLDER]: true }) },
    play(stage) {
      stir(stage, 4);
      // Clicks the name in the second tile's head to open the profile card. If fewer than two
      // tiles are up by then, nothing happens.
      setTimeout(() => document.querySelectorAll<HTMLElement>(".tile-head .name")[1]?.click(), 900);
    },
  }),
  "overview-alone": scene(1, undefined),
  empty: scene(6, null),
  alone: scene(3, even(agents(1)), { play: () => void setTimeout(showPanel, 300) }),
  "drop-side": scene(6, even(agents(4)), { play: dragged(0.1, 0.5) }),
  "drop-middle": scene(6, even(agents(4)), { play: dragged(0.5, 0.5) }),
  long: scene(3, even(agents(3)), {
    answers: answers(3, ["a-name-of-twenty-chr", "<b>not bold</b> & 東京", "bo"]),
    play(stage) {
      stir(stage, 3);
      // Selects the agent whose name looks like markup, so that name also shows wherever the
      // selected agent is named.
      setSelected("agent-1");
    },
  }),
  slim: scene(4, null, { memory: memory(row, { "agent-2": "terminal" }) }),
  asks: asking(4),
  question: scene(6, even(agents(6)), {
    // No stir here, and just the first question is sent, so a single prompt stands out among six
    // quiet tiles.
    play(stage) {
      stage.push("question-menu", "agent-2", true, QUESTIONS.slice(0, 1));
    },
  }),
  "asks-warm": asking(4, { "chatmod:state": () => looksState({ current: WARM }) }),
  twelve: scene(12, even(agents(12))),
  working: scene(12, even(agents(12)), working),
  "working-alone": scene(12, undefined, { ...working, memory: { "qm.selected": "agent-0", "qm.officeHidden": "1" } }),
};
