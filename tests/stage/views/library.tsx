// The library window: its shelf and reader, and the playbooks.
import { App } from "../../../src/renderer/shell/App";
import { open } from "../../../src/renderer/state/open";
import { crew } from "../crew";
import { library, manyItems } from "../library";
import type { Answers, Scene } from "../stage";

const pause = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));
const press = (name: string) =>
  document.querySelector<HTMLElement>(`.library :is([aria-label="${name}"], [title="${name}"])`)?.click();
const tab = (name: string) =>
  [...document.querySelectorAll<HTMLElement>(".library [role=tab]")].find((one) => one.textContent === name)?.click();

const showAll = () =>
  [...document.querySelectorAll<HTMLElement>(".shelf-views button")]
    .find((one) => /^All/.test(one.textContent ?? ""))
    ?.click();

const scene = (play: () => void | Promise<void>, answers: Answers = library()): Scene => ({
  answers: { ...crew({ count: 6 }), ...answers },
  memory: { "qm.officeHidden": "1" },
  view: () => <App />,
  async play() {
    await pause(700);
    open("library");
    await pause(700);
    await play();
  },
});

export const scenes: Record<string, Scene> = {
  skill: scene(() => press("Open release-notes")),
  text: scene(async () => {
    press("Open release-notes");
    await pause(100);
    tab("Skill content");
  }),
  all: scene(showAll),
  write: scene(async () => {
    press("New instruction");
  }),
  playbook: scene(() => tab("Playbook")),
  add: scene(async () => {
    tab("Playbook");
    await pause(300);
    const button = [...document.querySelectorAll("button")].find((one) => /^Add an item/.test(one.textContent ?? ""));
    button?.scrollIntoView();
    button?.click();
  }),
  words: scene(async () => {
    tab("Playbook");
    await pause(300);
    press("What do these words mean?");
  }),
  cables: scene(async () => {
    press("Open release-notes");
    await pause(200);
    document.querySelector(".patch")?.scrollIntoView();
  }),
  import: scene(() => press("Import skills from device…")),
  original: scene(async () => {
    showAll();
    await pause(200);
    press("Open invoice-layout");
    await pause(200);
    const button = document.querySelector<HTMLElement>(".original button");
    button?.scrollIntoView();
    button?.click();
  }),
  none: scene(() => {}, {
    ...library([], []),
    "playbook:get": () => ({ global: [], workspace: [] }),
    "library:holders": () => [],
  }),
  off: scene(() => {}, {
    "prefs:get": async () => ({ ...(await crew()["prefs:get"]!()), libraryEnabled: false }),
  }),
  many: scene(() => {}, library(manyItems(300))),
};
