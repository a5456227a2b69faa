// The library window's views of MCP servers and tools.
import { App } from "../../../src/renderer/shell/App";
import { open } from "../../../src/renderer/state/open";
import { crew } from "../crew";
import { library } from "../library";
import { servers } from "../servers";
import type { Scene } from "../stage";

const pause = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));
const press = async (words: string) => {
  // Collected anew for each press, because the press before may have redrawn the window.
  const all = [...document.querySelectorAll<HTMLElement>(".library :is(button, [role=tab])")];
  // A label goes before the text, so a button with both is found by its label alone.
  const named = (one: HTMLElement) => one.getAttribute("aria-label") ?? one.textContent ?? "";
  // Takes the last match that is displayed, so of several buttons with the same beginning the one
  // furthest down the document wins. If none matches, the scene fails here.
  all.findLast((one) => one.offsetParent && named(one).startsWith(words))!.click();
  // Time for the window to draw what the next press looks for.
  await pause(200);
};

/** Presses one after the other. */
const scene = (...presses: string[]): Scene => ({
  answers: { ...crew({ count: 6 }), ...library(), ...servers() },
  memory: { "qm.officeHidden": "1" },
  view: () => <App />,
  async play() {
    await pause(700);
    open("library");
    await pause(700);
    // One at a time, since each press may bring up the next one's button. The five of tools take
    // about a second, after 1.4 seconds of waiting.
    for (const words of presses) await press(words);
  },
});

export const scenes: Record<string, Scene> = {
  server: scene("MCP servers", "All", "Open shop-db"),
  tools: scene("MCP servers", "All", "Open shop-db", "Tools (3)", "Show query"),
  entry: scene("MCP servers", "All", "Open shop-db", "Entry (JSON)"),
  confirm: scene("MCP servers", "All", "Open deploy", "Connect deploy"),
  remove: scene("MCP servers", "All", "Open shop-db", "Every place"),
  add: scene("MCP servers", "Add server"),
  rules: scene("Tools", "Open Bash"),
  usage: scene("Usage", "MCP and tools"),
  skills: scene("Usage"),
  reach: scene("Usage", "Playbook"),
};
