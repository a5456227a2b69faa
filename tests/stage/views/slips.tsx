// What the library did for an agent: slips in its chat, and its tab.
import { App } from "../../../src/renderer/shell/App";
import type { LibraryUse, UseHow } from "../../../src/shared/library/uses";
import { crew } from "../crew";
import { library } from "../library";
import type { Scene } from "../stage";
import { turn } from "../talk";

const talk = turn().you("Now write the release notes, in our own words.").says("They stand in `notes/4.2.md`.");
/**
 * Reading at throws if the talk has no such item, and that happens while the module loads, before
 * any scene starts.
 */
const timeOf = (at: number) => talk.items[at]!.at;
/**
 * The second moment is counted from the end of the talk, so it stays at the last but one item if
 * turn() begins with more or fewer.
 */
const [began, second] = [timeOf(0), timeOf(talk.items.length - 2)];

/**
 * more comes last, so it can replace any field, also the agent or workspace filled in here.
 */
const use = (t: number, how: UseHow, id = "", more: Partial<LibraryUse> = {}): LibraryUse => {
  const of = { agent: "agent-0", name: "ann", provider: "claude", workspace: "shop", launch: 1 };
  return { t, how, id, ...of, ...more };
};
const OPENING = `This project has rules of its own. Follow them without being asked.

Every time:
- house-style: plain words in buttons, emails and errors
- money: cents, rounding and tax in this code`;
/**
 * Times hang on those of the chat, so the slips keep their places in it: the opening lies 5
 * seconds before the first item, the first trigger 10 ms after it. One trigger is skipped with a
 * reason, release-notes is fetched 2,490 ms after its trigger, and pdf-tools is never fetched.
 * timeOf(11) needs a talk of at least twelve items.
 */
const USES = [
  use(began - 5_000, "started", "", { words: OPENING }),
  use(began - 5_000, "delivered", "house-style"),
  use(began - 5_000, "delivered", "money"),
  use(began + 10, "triggered", "accessible-forms", { words: "accessible-forms, when a form is touched" }),
  use(began + 9_000, "skipped", "accessible-forms", { reason: "no form here" }),
  use(timeOf(11), "triggered", "sql-review", { because: "failing test", words: "sql-review: read it now" }),
  use(second + 10, "triggered", "release-notes", { words: "release-notes, before a release" }),
  use(second + 10, "triggered", "pdf-tools", { words: "pdf-tools, when a PDF is asked for" }),
  use(second + 2_500, "fetched", "release-notes"),
];

const pause = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));
/**
 * Searches the whole document, not only the library, and takes the first element whose label, or
 * else text, begins with the words. No match means no click.
 */
const click = (words: string) =>
  [...document.querySelectorAll<HTMLElement>("button, [role=tab]")]
    .find((one) => (one.ariaLabel ?? one.textContent ?? "").startsWith(words))
    ?.click();

/**
 * Only agent-0 gets the uses; the others get an empty list. The chat is the same for whichever
 * agent is asked about.
 */
const scene = (press?: string): Scene => ({
  answers: {
    ...crew({ count: 3 }),
    ...library(),
    "chat:get": () => ({ sessionId: "session-0", items: talk.items, loading: false, more: false, bytes: 1000 }),
    "library:uses": (agent: string) => ({ from: 0, uses: agent === "agent-0" ? USES : [] }),
  },
  memory: { "qm.officeHidden": "1" },
  view: () => <App />,
  // The agent has to be clicked first, because the slip or tab to press is looked for in what that
  // click brings up. The whole takes about 2.7 seconds.
  async play() {
    await pause(1200);
    click("ann");
    await pause(1200);
    if (press) click(press);
    await pause(300);
  },
});

export const scenes: Record<string, Scene> = {
  chat: scene(),
  opened: scene("release-notes"),
  tab: scene("Library"),
};
