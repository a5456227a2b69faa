import { App } from "../../../src/renderer/shell/App";
import { open } from "../../../src/renderer/state/open";
import type { ChatModState } from "../../../src/shared/looks/state";
import { crew } from "../crew";
import { looksState, VERSIONS } from "../looks";
import type { Scene } from "../stage";

const pause = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));

const pane = (state: Partial<ChatModState>): Scene => ({
  answers: { ...crew({ count: 1 }), "chatmod:state": () => looksState(state), "chatmod:switch": () => true },
  memory: { "qm.officeHidden": "1" },
  view: () => <App />,
  async play() {
    await pause(500);
    open("settings", { pane: "looks" });
  },
});

export const scenes: Record<string, Scene> = {
  pane: pane({ versions: VERSIONS }),
  "pane-empty": pane({}),
};
