import { App } from "../../../src/renderer/shell/App";
import { open } from "../../../src/renderer/state/open";
import type { ChatModState } from "../../../src/shared/looks/state";
import { crew, stir } from "../crew";
import { looksState, VERSIONS, WARM } from "../looks";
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

/** An agent's request in its chat, under a look. */
const request = (state: Partial<ChatModState> = {}, play?: Scene["play"]): Scene => ({
  answers: { ...crew({ count: 1 }), "chatmod:state": () => looksState(state), decide: () => {} },
  memory: { "qm.selected": "agent-0", "qm.officeHidden": "1" },
  view: () => <App />,
  async play(stage) {
    stir(stage, 1);
    stage.push("permission", {
      ...{ id: "card-0", agentId: "agent-0", sessionId: "session-0", tool: "Bash" },
      detail: "npm test -- cart --run && rm -rf build",
    });
    await play?.(stage);
  },
});

export const scenes: Record<string, Scene> = {
  pane: pane({ versions: VERSIONS }),
  "pane-empty": pane({}),
  request: request(),
  "request-warm": request({ current: WARM }),
};
