/*
 * Shows the whole app with a remembered version of 0.15.0 while the app reports 0.16.0 and carries
 * notes for it. The scenes share one builder and differ in extra answers or in a last step, which
 * runs once the crew has been stirred and 800 ms have passed.
 */
import { App } from "../../../src/renderer/shell/App";
import { crew, stir } from "../crew";
import type { Answers, Scene } from "../stage";

const BODY = `### New

- **Grid**: watch several conversations side by side. Drag an agent from the list into it.
- Continue an agent from your phone.

### Mended

- A message that was sent while an agent woke up is no longer lost.
- \`npm start\` finds Chromium in \`/snap/bin\`, too.`;

/**
 * The later spread wins, so a scene's own answers replace the crew's, but not "prefs:get" and
 * "app:info", which come after them.
 */
const scene = (then?: () => void, answers: Answers = {}): Scene => ({
  answers: {
    ...crew(),
    ...answers,
    "prefs:get": async () => ({ ...(await crew()["prefs:get"]!()), seenVersion: "0.15.0" }),
    "app:info": () => ({ version: "0.16.0", notes: { version: "0.16.0", date: "2026-02-11", body: BODY } }),
  },
  memory: { "qm.selected": "agent-0" },
  view: () => <App />,
  async play(stage) {
    stir(stage, 3);
    await new Promise((resolve) => setTimeout(resolve, 800));
    then?.();
  },
});

const damaged = (name: string) => ({
  file: `/home/kim/.quillmoor/${name}`,
  kept: `/home/kim/.quillmoor/${name}.corrupt-1`,
});

/**
 * If no link is there yet, the press in `notes` does nothing and the scene looks like `banner`.
 */
export const scenes: Record<string, Scene> = {
  damaged: scene(undefined, {
    "damaged:list": () => [damaged("agents.json"), damaged("todos/shop-9af6784b.json"), damaged("preferences.json")],
  }),
  full: scene(undefined, { "saving:trouble": () => "The disk is full. Make some room on it, then try again." }),
  banner: scene(),
  notes: scene(() => document.querySelector<HTMLElement>(".notice-line .link")?.click()),
};
