/*
 * Shows the app with a given set of widgets as its current look, beside a crew made as resting.
 * The scenes choose the widgets and what the window remembers, while the feed and the readings
 * give the same answers in all of them.
 */
import { App } from "../../../src/renderer/shell/App";
import type { Widget } from "../../../src/shared/looks/look";
import { crew, stir } from "../crew";
import { looksState } from "../looks";
import type { Scene } from "../stage";
import { WALLS, WIDGETS } from "../widgets";

/**
 * The price is wrapped as JSON text, since a feed's answer carries its body as a string.
 */
const load = (price: string) => ({ ok: true, status: 200, text: JSON.stringify({ price }), at: Date.now() });

/**
 * The scene's memory is spread after the default, so `walls` can select agent-1 instead of
 * agent-0.
 */
const shown = (widgets: Widget[], memory = {}, more: Partial<Scene> = {}): Scene => ({
  answers: {
    ...crew({ resting: true }),
    "chatmod:state": () => looksState({ current: { layout: { rules: [] }, css: "", widgets } }),
    "widgetfeeds:get": () => ({ "current:prices": { acme: load("€ 182.40") } }),
    "readings:series": () => ({ recent: 48_210 }),
  },
  memory: { "qm.selected": "agent-0", ...memory },
  view: () => <App />,
  play: (stage) => stir(stage, 3),
  ...more,
});

export const scenes: Record<string, Scene> = {
  all: shown(WIDGETS),
  "no-office": shown(WIDGETS, { "qm.officeHidden": "1" }),
  // Somebody waits for an answer between them.
  walls: shown(WALLS, { "qm.selected": "agent-1", "qm.officeHidden": "1" }),
};
