// The notes window at its first size, and with its panel.
import { NotesApp } from "../../../src/renderer/notes/NotesApp";
import { todo } from "../../../src/shared/todos/fixture";
import type { Answers, Scene } from "../stage";

const FOLDER = "/home/kim/shop";
/**
 * `ask` looks for the line with the word "declined", so that word has to stay in the text, and its
 * first occurrence decides.
 */
const NOTE = `# Before the **spring sale**

Prices change on Monday at *nine*. Ask Mia about [the list](https://example.org/prices).

## Checkout
- [x] Gift cards at checkout (todo#12)
- [ ] Say why a card was declined
  - [ ] also in the e-mail
  - [ ] with a way to try another card
- Try the \`--dry-run\` of the new prices

> "The total was off by a cent", two customers wrote.

---
~~Ask for photos~~ They are here.`;

const notes = [
  { id: "0000000a", title: "Before the spring sale", updatedAt: 3 },
  { id: "0000000b", title: "Questions for the photographer, and what she said about light", updatedAt: 2 },
  { id: "0000000c", title: "Books to read", updatedAt: 1 },
];
const todos = [{ ...todo("12"), title: "Gift cards at checkout", status: "done" as const }];

/**
 * Defaults for the scenes below. A scene can replace single answers by their channel, as `empty`
 * does to read a note without text.
 */
const answers: Answers = {
  "notes:context": () => ({ folder: FOLDER, projects: [{ path: FOLDER, name: "shop" }] }),
  "notes:pinned": () => true,
  "notes:list": () => notes,
  "notes:read": () => NOTE,
  "notes:write": () => {},
  "notes:create": () => "0000000d",
  "notes:agents": () => [
    { id: "a", name: "mira", provider: "claude" },
    { id: "b", name: "otto", provider: "agy" },
  ],
  "notes:side": () => "right",
  "todos:get": () => ({ key: "shop", version: "1", board: { lists: ["Checkout", "Inbox"], todos, next: 13 } }),
};

/**
 * Waits first, so the window has time to load its note. A button's label goes before its text,
 * which is compared only when there is no label. Without a match nothing is pressed.
 */
const press = async (name: string) => {
  await new Promise((resolve) => setTimeout(resolve, 400));
  [...document.querySelectorAll("button")].find((one) => (one.ariaLabel ?? one.textContent) === name)?.click();
};

const scene = (width: number, play?: Scene["play"], more?: Answers): Scene => ({
  answers: { ...answers, ...more },
  // The scale changes no size, but a transform makes this box the frame for fixed elements inside
  // it. Menus and panels placed that way stay within the given width and are cut off at its edge.
  view: () => (
    <div style={{ width, height: 467, margin: 24, overflow: "hidden", transform: "scale(1)" }}>
      <NotesApp />
    </div>
  ),
  play,
});

const ask = async () => {
  await new Promise((resolve) => setTimeout(resolve, 400));
  // The button is sought inside the found line, since other lines may carry one with the same
  // label.
  const line = [...document.querySelectorAll(".cm-line")].find((one) => one.textContent?.includes("declined"));
  const button = line?.querySelector('[aria-label="Ask an agent"]');
  // Sends the mousedown alone, without a click. It bubbles, so a listener on an element further up
  // receives it too.
  button?.dispatchEvent(new MouseEvent("mousedown", { bubbles: true }));
};

export const scenes: Record<string, Scene> = {
  written: scene(317),
  drawn: scene(317, () => press("Preview")),
  list: scene(317, () => press("Notes")),
  make: scene(597, () => press("Make tasks…")),
  ask: scene(597, ask),
  // What the browser leaves of them on a small screen
  "make-small": scene(472, () => press("Make tasks…")),
  "ask-smaller": scene(390, ask),
  empty: scene(317, undefined, { "notes:read": () => "" }),
};
