// The whole scene at its hours and in its weathers.
import { App } from "../../../src/renderer/shell/App";
import { togglePanel } from "../../../src/renderer/state/layout";
import { crew, stir } from "../crew";
import { library } from "../library";
import type { Scene } from "../stage";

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
    await new Promise((resolve) => setTimeout(resolve, 6500));
  },
});

export const scenes: Record<string, Scene> = Object.fromEntries(
  Object.entries(HOURS).flatMap(([name, hour], i) =>
    ["clear", "rain"].map((weather) => [`${name}-${weather}`, at(hour, weather, [96, 52, 24, 6][i]!)]),
  ),
);
