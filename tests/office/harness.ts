// The office alone on a page, with made-up agents: for pictures, tests and measures.

import { type AgentState, type Intern, type OfficeAgent, UNTOLD } from "../../src/renderer/state/fold";
import { OfficeWorld } from "../../src/renderer/world/OfficeWorld";
import { ACTIVITIES, type AgentActivity } from "../../src/shared/agents";

/**
 * Twenty names, whose order the tests rely on: a crowd of three is ann, bob and cleo.
 */
const NAMES = "ann bob cleo dev eli fay gus hana ivo june kit leo mia ned ola pia quin rosa sam tess".split(" ");
const DETAILS: Partial<Record<AgentActivity, string>> = {
  running: "npm test -- cart",
  implementing: "total.ts",
  researching: "round(",
};

export function agent(
  id: string,
  activity: AgentActivity,
  more: Partial<OfficeAgent> = {},
  state: Partial<AgentState> = {},
): OfficeAgent {
  // What is given later wins. The fourth argument changes single fields of the state, while a
  // state within `more` replaces it whole.
  return {
    id,
    name: id,
    selected: false,
    tasksDone: 0,
    taskOpen: false,
    contextPct: 35,
    inbox: 0,
    linesChanged: 0,
    reading: false,
    state: { activity, detail: DETAILS[activity], interns: new Map(), ...UNTOLD, ...state },
    ...more,
  };
}

function interns(count: number, activity: AgentActivity = "researching"): Map<string, Intern> {
  return new Map(Array.from({ length: count }, (_, i) => [`s${i}`, { type: "explore", activity }]));
}

/** So many agents, in every activity in turn, or all in one. */
function crowd(count: number, activity?: AgentActivity): OfficeAgent[] {
  // Sleepers are left out of the turn and appear only if "asleep" is asked for.
  const awake = ACTIVITIES.filter((word) => word !== "asleep");
  return Array.from({ length: count }, (_, i) => {
    const word = activity ?? awake[i % awake.length]!;
    // Everything follows from the index, so two crowds of one size with the same activity are
    // alike, and tests ask again just to get the ids. Past the twentieth the index joins the name:
    // the 21st is "ann20". The first one is selected.
    return agent(
      NAMES[i % NAMES.length]! + (i >= NAMES.length ? i : ""),
      word,
      {
        selected: i === 0,
        contextPct: (i * 37) % 100,
        linesChanged: i % 3 ? 0 : 400 - i * 13,
        inbox: i === 2 ? 3 : 0,
        reading: !activity && i === 11,
        readingName: "tidy-tests",
      },
      {
        files: (i * 5) % 31,
        mode: ["default", "plan", "acceptEdits", "auto", "dontAsk", "bypassPermissions"][activity ? 0 : i % 6],
        tasks:
          i % 2
            ? []
            : ["pending", "in_progress", "completed"].map((status, n) => ({
                id: `${n}`,
                subject: "",
                status: status as "pending",
              })),
        interns: !activity && word === "delegating" ? interns(4) : new Map(),
      },
    );
  });
}

/** How long each call took that drew a frame: the office draws on display frames and by a timer. */
const frames: number[] = [];
function timed<A extends unknown[]>(draw: (...args: A) => void) {
  return (...args: A) => {
    const began = performance.now();
    draw(...args);
    // Noted only after the call has returned, so a call that throws isn't counted.
    frames.push(performance.now() - began);
  };
}
/**
 * The browser's own functions are taken before they are replaced, or the replacements would call
 * themselves.
 */
const { requestAnimationFrame: onDisplay, setInterval: onTimer } = window;
// Both are replaced before the world is made, so the timers it starts from then on are counted.
window.requestAnimationFrame = (draw) => onDisplay.call(window, timed(draw));
Object.assign(window, { setInterval: (draw: () => void, ms: number) => onTimer.call(window, timed(draw), ms) });

const picked: string[] = [];
const stage = document.getElementById("stage")!;
/**
 * Clicks on agents and on books go into one list, which therefore also keeps their order; "book "
 * marks the second kind.
 */
const world = await OfficeWorld.create(stage, (id) => picked.push(id), {
  handbook: (id) => picked.push(`book ${id}`),
  forgotten() {},
});
const harness = { world, agent, crowd, interns, picked, frames };
Object.assign(window, { harness });
export type Harness = typeof harness;
// Set last, after the world has been awaited: page.ts waits for this mark before it hands the page
// to a test.
document.body.dataset.ready = "yes";
