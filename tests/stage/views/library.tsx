// The library window: its shelf and reader, and the playbooks.
import { App } from "../../../src/renderer/shell/App";
import { open } from "../../../src/renderer/state/open";
import type { ListedItem } from "../../../src/shared/library/items";
import { crew } from "../crew";
import { ITEMS, library, manyItems } from "../library";
import type { Answers, Scene } from "../stage";

const pause = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));
/** Clicks what the window shows under that name; on a busy machine it may come late. */
async function click(selector: string, name?: RegExp): Promise<void> {
  // Tries 100 times with 100 ms between, so it gives up after about ten seconds. It then returns
  // without an error, and the scene goes on as it stands.
  for (let left = 100; left > 0; left--) {
    const found = [...document.querySelectorAll<HTMLElement>(`.library ${selector}`)];
    // Without a name the first element that fits the selector is taken.
    const one = found.find((each) => !name || name.test(each.textContent ?? ""));
    if (one) {
      one.scrollIntoView({ block: "nearest" });
      one.click();
      return;
    }
    await pause(100);
  }
}
/**
 * The two forms sit inside :is() so that the ".library" prefix covers both. In a plain comma list
 * the second would match anywhere on the page.
 */
const press = (name: string) => click(`:is([aria-label="${name}"], [title="${name}"])`);
/**
 * Anchored at both ends, so a tab whose text merely contains the name is not taken.
 */
const tab = (name: string) => click("[role=tab]", new RegExp(`^${name}$`));
const showAll = () => click(".shelf-views button", /^All/);

/**
 * Passing answers replaces the default library() altogether; crew's answers stay underneath. That
 * is why the scenes with odd items spread or call library() themselves.
 */
const scene = (play: () => void | Promise<void>, answers: Answers = library()): Scene => ({
  answers: { ...crew({ count: 6 }), ...answers },
  memory: { "qm.officeHidden": "1" },
  view: () => <App />,
  async play() {
    // Lets the app start before the library is opened; the scene's own step comes last, when there
    // is a window to act on.
    await pause(700);
    open("library");
    await play();
  },
});

/** Names and texts as nobody expects them. */
const ODD = ITEMS.map((item): ListedItem => {
  // Only this item is changed, and it keeps its id, so rules and places that refer to it still
  // fit.
  if (item.name !== "release-notes") return item;
  // The text has 83 characters and is cut to 80, ending in "more-wo". The scripts and the joined
  // emoji added to the name come on top of that.
  const long = "a-skill-with-a-name-that-somebody-made-of-a-whole-sentence-and-then-some-more-words".slice(0, 80);
  const real = `/home/kim/${"a folder with a long name/".repeat(6)}release-notes`;
  return {
    ...item,
    name: `${long} 日本語 مرحبا 👩‍👩‍👧`,
    description: `<b>Notes</b> & "quotes" \`ticks\` ${"and a description that goes on ".repeat(14)}`,
    body: `# ${long}\n\n${"wordwithoutanyspace".repeat(30)}\n\n<script>alert(1)</script>\n\n| a | b |\n|---|---|\n| ${"cell ".repeat(60)} | x |\n`,
    place: { ...item.place!, real, from: `an/owner-with-a-very-long-name-${"x".repeat(60)}`, license: "MIT" },
  };
});

/**
 * In "odd-rules" each of the four modes yields two rules, a soft one for a listed item and a hard
 * one with a very long condition, eight in all. From the second mode on, the hard rule has a long
 * made-up id such as "gone-…-1".
 */
export const scenes: Record<string, Scene> = {
  skill: scene(() => press("Open release-notes")),
  text: scene(async () => {
    await press("Open release-notes");
    await tab("Skill content");
  }),
  all: scene(showAll),
  write: scene(() => press("New instruction")),
  playbook: scene(() => tab("Playbook")),
  add: scene(async () => {
    await tab("Playbook");
    await click("button", /^Add an item/);
  }),
  words: scene(async () => {
    await tab("Playbook");
    await press("What do these words mean?");
  }),
  cables: scene(async () => {
    await press("Open release-notes");
    await pause(500);
    // Passed over quietly if the element is not on the page after the wait.
    document.querySelector(".patch")?.scrollIntoView();
  }),
  import: scene(() => press("Import skills from device…")),
  original: scene(async () => {
    await showAll();
    await press("Open invoice-layout");
    await click(".original button");
  }),
  none: scene(() => {}, {
    ...library([], []),
    "playbook:get": () => ({ global: [], workspace: [] }),
    "library:holders": () => [],
  }),
  off: scene(() => {}, {
    "prefs:get": async () => ({ ...(await crew()["prefs:get"]!()), libraryEnabled: false }),
  }),
  odd: scene(() => click("[aria-label^='Open a-skill-with']"), library(ODD)),
  "odd-text": scene(async () => {
    await click("[aria-label^='Open a-skill-with']");
    await tab("Skill content");
  }, library(ODD)),
  "odd-rules": scene(() => tab("Playbook"), {
    ...library(ODD),
    "playbook:get": () => ({
      global: [],
      workspace: (["always", "on-demand", "step", "off"] as const).flatMap((mode, at) => [
        { id: ODD[at]!.id, mode, when: "", strength: "soft" },
        { id: at ? `gone-${"x".repeat(50)}-${at}` : "release-notes", mode, when: "when ".repeat(80), strength: "hard" },
      ]),
    }),
  }),
  many: scene(() => {}, library(manyItems(300))),
};
