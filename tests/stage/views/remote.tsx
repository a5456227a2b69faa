/*
 * Shows the app with remote control on, off or unavailable for one agent. Each scene names a state
 * and a next step: once the chat panel is open, the state is pushed to agent-0, and half a second
 * later the step opens the chat menu or asks for a remote view. The provider is offered with its
 * remote capability switched on.
 */
import { App } from "../../../src/renderer/shell/App";
import { showPanel } from "../../../src/renderer/state/layout";
import { askRemote } from "../../../src/renderer/state/remote";
import type { RemoteState } from "../../../src/shared/events";
import { claude, crew, stir } from "../crew";
import type { Scene } from "../stage";

const LINK = "https://example.com/code/session_01AbCdEfGhIjKlMnOpQrStUv";
const REASON = "Claude Code says nothing about remote control. The account has to be signed in with a claude.ai login.";

const scene = (state: RemoteState, then: () => void, memory = {}): Scene => ({
  answers: {
    ...crew(),
    "list-providers": () => [{ ...claude, capabilities: { ...claude.capabilities, remote: true } }],
    "agent:set-remote": () => {},
  },
  memory: { "qm.selected": "agent-0", ...memory },
  view: () => <App />,
  async play(stage) {
    stir(stage, 3);
    // In a narrow window the chat stands in a drawer.
    showPanel();
    // Gives the app time to draw the panel before the state is pushed.
    await new Promise((resolve) => setTimeout(resolve, 500));
    stage.push("remote", "agent-0", state);
    setTimeout(then, 500);
  },
});
/**
 * offsetParent is null for an element that isn't displayed, so this clicks the first chat menu
 * button on view, and nothing if there is none.
 */
const menu = () =>
  [...document.querySelectorAll<HTMLElement>(".chat-menu button")].find((one) => one.offsetParent)?.click();

export const scenes: Record<string, Scene> = {
  code: scene({ state: "on", link: LINK }, () => askRemote("agent-0", "qr")),
  menu: scene({ state: "on", link: LINK }, menu),
  unavailable: scene({ state: "unavailable", reason: REASON }, menu, { "qm.officeHidden": "1" }),
  off: scene({ state: "off" }, () => {}),
  ask: scene({ state: "off" }, () => askRemote("agent-0", "on")),
};
