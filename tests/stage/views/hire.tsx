/*
 * Builds scenes of the whole app, with fixed answers to its requests, for hiring an agent and for
 * the setup before it. The scenes made by hire() share one set of answers, open the hire view and
 * then run their own step. Those made by setup() open nothing themselves: the detection state and
 * the folder they are given decide what the app has to show.
 */
import { App } from "../../../src/renderer/shell/App";
import { open } from "../../../src/renderer/state/open";
import type { LeftoverInUse } from "../../../src/shared/agents";
import type { RepoBranches } from "../../../src/shared/code";
import type { Detection, ProviderSummary } from "../../../src/shared/providers";
import { claude, crew, FOLDER } from "../crew";
import { library } from "../library";
import type { Answers, Scene } from "../stage";

const branches: RepoBranches = {
  current: "main",
  branches: [
    { name: "main", kind: "local", checkedOut: true },
    { name: "release/2.4", kind: "local", checkedOut: false },
    { name: "origin/main", kind: "remote", checkedOut: false },
  ],
};
const left: LeftoverInUse = {
  branch: "qm/scout",
  path: `${FOLDER}-worktrees/scout`,
  hasBranch: true,
  hasFolder: true,
  registered: true,
  unmerged: 2,
  dirty: 1,
};

const agy: ProviderSummary = {
  ...claude,
  id: "agy",
  label: "agy (Antigravity)",
  detection: { state: "not-installed", install: "npm install -g agy" },
};

/**
 * Later spreads win, so the entries written here replace those of the same name from crew() and
 * library(). Only the name "scout" has a leftover; other names get null.
 */
const answers = (options = {}): Answers => ({
  ...crew(options),
  ...library(),
  "list-providers": () => [claude],
  "repo:branches": () => branches,
  "hire:leftover": (_folder, name) => (name === "scout" ? left : null),
  "add-agent": (_folder, _options, name) => {
    // Adding an agent fails for whatever name is given, so these scenes show the refusal and hire
    // nobody.
    throw new Error(`There is already an agent named ${name}.`);
  },
  "roles:save": (role) => ({ ...role, id: "saved:x", source: "saved" }),
});

/**
 * A scene's own answers go last and so override the shared ones. Its step runs after the form has
 * been asked for.
 */
const hire = (more: Answers = {}, play = () => {}): Scene => ({
  answers: { ...answers(), ...more },
  memory: { "qm.selected": "agent-0" },
  view: () => <App />,
  play() {
    open("hire");
    play();
  },
});

/** Types into a field as a person would. */
function type(selector: string, text: string): void {
  const field = document.querySelector<HTMLInputElement>(selector)!;
  // React tracks values assigned through the element itself and would drop the event as no change.
  // The prototype's setter goes round that tracking, so the input event below reaches onChange.
  Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, "value")!.set!.call(field, text);
  field.dispatchEvent(new Event("input", { bubbles: true }));
}

const setup = (detection: Detection, folder: string | null): Scene => {
  // Kept in the closure so that "list-providers" reads the present value at each call, not the one
  // the scene began with.
  let state = detection;
  return {
    answers: {
      ...answers({ count: 0, done: false, folder }),
      "list-providers": () => [{ ...claude, detection: state }],
      "provider:install": () => "term:install",
      "provider:sign-in": () => "term:sign-in",
      "pty-buffer": () => {
        const text = "\x1b[32m$\x1b[0m npm install -g @anthropic-ai/claude-code\r\n\r\nadded 3 packages in 4s\r\n";
        return { text, end: text.length };
      },
      "pick-folder": () => FOLDER,
    },
    view: () => <App />,
    // Lets a driver of the page move setup on: after window.detect(...) the next "list-providers"
    // answer carries the new detection. The void drops what assign returns.
    play: () => void Object.assign(window, { detect: (to: Detection) => (state = to) }),
  };
};

/**
 * The leftover scene waits 200 ms before typing because type() throws if the field is not yet on
 * the page.
 */
export const scenes: Record<string, Scene> = {
  form: hire(),
  leftover: hire({}, () => setTimeout(() => type(".hire-form .field", "scout"), 200)),
  programs: hire({
    "list-providers": () => [claude, agy],
    "prefs:get": async () => ({
      ...(await crew()["prefs:get"]!()),
      accounts: [{ id: "work", name: "Work", provider: "claude" }],
    }),
  }),
  "no-commits": hire({ "repo:branches": () => ({ current: "main", branches: [], unborn: true }) }),
  "setup-install": setup({ state: "not-installed", install: "npm install -g @anthropic-ai/claude-code" }, null),
  "setup-sign-in": setup({ state: "needs-sign-in", version: "2.1.358" }, null),
  "setup-folder": setup(claude.detection, null),
  "setup-hire": setup(claude.detection, FOLDER),
};
