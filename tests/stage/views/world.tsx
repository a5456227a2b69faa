// The whole scene at its hours and in its weathers.
import { App } from "../../../src/renderer/shell/App";
import { togglePanel } from "../../../src/renderer/state/layout";
import { crew, stir } from "../crew";
import { library } from "../library";
import type { Scene } from "../stage";
import { turn } from "../talk";

/**
 * Shows the app with a crew of nine, as one morning and as eight scenes: four hours, each clear
 * and in rain. at builds a scene from the hour, the weather and the percentage of the five-hour
 * limit that is left; morning takes such a scene and replaces its conversation, memory and play.
 * Hour and weather travel in memory as strings.
 */
const SERVERS = ["github", "linear", "postgres"].map((name, i) => ({
  name,
  target: "",
  health: i < 2 ? ("ok" as const) : ("failed" as const),
  status: "",
}));
const HOURS = { dawn: 6, noon: 12, dusk: 18, night: 22 };

const at = (hour: number, weather: string, left: number): Scene => ({
  answers: {
    ...crew({ count: 9 }),
    ...library(),
    "list-tools": () => ({ mcp: SERVERS, plugins: [] }),
    "get-usage": () => ({
      fiveHour: { pct: 100 - left, resetsAt: Date.now() + 4_000_000 },
      sevenDay: { pct: 41, resetsAt: Date.now() + 300_000_000 },
    }),
  },
  memory: { "qm.clockHour": String(hour), "qm.weather": weather },
  view: () => <App />,
  async play(stage) {
    stir(stage, 9);
    if (innerWidth > 1100) togglePanel();
    await wait(6500);
  },
});

/**
 * Declared after at, which works since play calls it only when a scene runs, after this module has
 * loaded.
 */
const wait = (ms: number) => new Promise((done) => setTimeout(done, ms));

const talk = turn().you("Good. Round new invoices the same way, and leave the old ones as they are.");
const day = at(10, "clear", 62);

/** Much at once, as on a good morning: the README's picture. */
const morning: Scene = {
  ...day,
  answers: {
    ...day.answers,
    "chat:get": () => ({ sessionId: "session-0", items: talk.items, loading: false, more: false, bytes: 1000 }),
  },
  memory: { "qm.clockHour": "10", "qm.weather": "clear", "qm.selected": "agent-0" },
  async play(stage) {
    stir(stage, 9);
    for (const i of [3, 6, 8])
      stage.push("agent-event", {
        type: "activity",
        agentId: `agent-${i}`,
        sessionId: `session-${i}`,
        activity: "idle",
      });
    await wait(5000);
    // The key holds one order at a time, so each gets its pause before the next replaces it;
    // together they take 8 seconds.
    for (const [order, ms] of [
      ["game", 500],
      ["courier", 2500],
      ["boy:plants", 500],
      ["sup:visit", 2500],
      ["gitcourier:pr", 300],
      ["gitcourier:commit", 1700],
    ] as const) {
      localStorage.setItem("qm.officeCall", order);
      await wait(ms);
    }
  },
};

/**
 * What is left goes by the hour's place in HOURS: dawn 96, noon 52, dusk 24, night 6. A fifth hour
 * needs a fifth number, or its usage comes out as NaN.
 */
export const scenes: Record<string, Scene> = {
  morning,
  ...Object.fromEntries(
    Object.entries(HOURS).flatMap(([name, hour], i) =>
      ["clear", "rain"].map((weather) => [`${name}-${weather}`, at(hour, weather, [96, 52, 24, 6][i]!)]),
    ),
  ),
};
