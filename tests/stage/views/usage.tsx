// The Usage window: a busy month, no data, one login, several, the disk, and odd names. And the Weekly Rewind.
import { App } from "../../../src/renderer/shell/App";
import { open } from "../../../src/renderer/state/open";
import type { StoragePlace, StorageReport } from "../../../src/shared/usage/storage";
import { crew, FOLDER, stir } from "../crew";
import type { Answers, Scene } from "../stage";
import { ACCOUNTS, BUSY, ledger, limits, type Office } from "../usage";

const pause = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));
/**
 * Compares the whole text or the whole label, so "Tokens" doesn't hit a longer name that contains
 * it. The first match inside the room wins; when there is none, nothing happens and the scene goes
 * on.
 */
const press = (words: string) =>
  [...document.querySelectorAll<HTMLElement>(".room button")]
    .find((button) => button.textContent === words || button.ariaLabel === words)
    ?.click();

const GB = 1024 ** 3;
/**
 * Sizes come in GB and leave in bytes. `more` is spread last, so it can replace any default, and
 * even an explicit `path: undefined` takes the default path away.
 */
const place = (id: string, gb: number, regen: number, more: Partial<StoragePlace> = {}): StoragePlace => ({
  ...{ id, name: id, note: "worktree · last active 3 h ago", kind: "agent", path: `${FOLDER}-worktrees/${id}` },
  bytes: gb * GB,
  regen: regen * GB,
  ...more,
});
/**
 * The id is "folder" for every workspace, so only the path tells two project folders apart.
 */
const folder = (path: string, gb: number, regen: number, note = "no agent works here") =>
  place("folder", gb, regen, { name: "Project folder", note, kind: "folder", path });
/**
 * The total is summed from the places, so it can't drift from them: the shop's 2.1 + 3.4 + 0.6 +
 * 2.2 + 1.7 make 10 GB. The name is the last part of the path, which therefore must not end in a
 * slash.
 */
const area = (path: string, places: StoragePlace[]) => ({
  path,
  name: path.split("/").at(-1)!,
  bytes: places.reduce((all, { bytes }) => all + bytes, 0),
  places,
});
/**
 * `of` holds the id of the place it belongs to, so a place "ann" has to stand in the same list.
 * `as const` keeps the kind a literal, which the type of `more` asks for.
 */
const sub = { kind: "sub", note: "subagent · own folder", of: "ann" } as const;
const DISK: StorageReport = {
  at: Date.now() - 3 * 3_600_000,
  measuring: false,
  workspaces: [
    area("/home/kim/infrastructure", [folder("/home/kim/infrastructure", 0.4, 0.1)]),
    area(FOLDER, [
      folder(FOLDER, 2.1, 1.4, "cleo works here"),
      place("ann", 3.4, 2.9),
      place("ann-tests", 0.6, 0.5, sub),
      place("bob", 2.2, 1.9),
      place("an-agent-of-last-year-with-a-long-name", 1.7, 1.1, { kind: "orphan", note: "no agent" }),
    ]),
  ],
  data: area("/home/kim/.quillmoor", [
    place("ledger.jsonl", 0.2, 0, { kind: "data", note: "" }),
    place("rest", 0.1, 0, { kind: "data", name: "7 others", note: "", path: undefined }),
  ]),
};

interface Shown {
  office?: Office;
  logins?: readonly string[];
  answers?: Answers;
  /** Buttons to press, by their words or names. */
  presses?: readonly string[];
  window?: "usage" | "rewind";
}

/**
 * `logins` falls back to those of the office, which works because defaults are filled in from left
 * to right. A scene's answers are spread last: `measuring` replaces the finished disk report that
 * way.
 */
const usage = ({
  office = BUSY,
  logins = office.logins,
  answers = {},
  presses = [],
  window = "usage",
}: Shown = {}): Scene => ({
  answers: {
    ...crew(),
    ...ledger(office),
    "limits:get": () => limits([...logins]),
    "prefs:get": async () => ({
      ...(await crew()["prefs:get"]!()),
      accounts: ACCOUNTS.filter(({ id }) => logins.includes(id)),
    }),
    "storage:report": () => ({ ...DISK, active: FOLDER }),
    "storage:measure": () => {},
    ...answers,
  },
  memory: { "qm.officeHidden": "1" },
  view: () => <App />,
  // The pauses let the app draw before the window opens and before each press. Pressed without
  // them, "Tokens" could be looked for before "A year" has taken effect, and a button that isn't
  // found is passed over silently.
  async play(stage) {
    stir(stage, 3);
    await pause(700);
    open(window);
    for (const words of presses) {
      await pause(500);
      press(words);
    }
  },
});

/**
 * Markup, an entity, other scripts and great length in the names. The logins and the rest stay
 * those of the busy office.
 */
const ODD: Office = {
  ...BUSY,
  agents: ["<b>&amp; Żółć", "an-agent-with-a-name-of-forty-characters", "漢字", "ann"],
  projects: ["a-project-whose-name-is-rather-long-for-a-table", "x"],
};
/**
 * With no logins the filter in "prefs:get" leaves no accounts either, so this empties more than
 * the ledger.
 */
const NOTHING: Office = { agents: [], projects: [], logins: [], since: 0 };

/** The pointer rests on a column. */
const pointed = (scene: Scene): Scene => ({
  ...scene,
  // Wraps a scene and plays it to its end first, so the chart is the one that the last press led
  // to. The scene must have a `play`.
  async play(stage) {
    await scene.play!(stage);
    await pause(700);
    const chart = document.querySelector(".exact-chart")!;
    const { left, top } = chart.getBoundingClientRect();
    // Pointer events count from the corner of the window, hence the chart's own corner is added: a
    // chart at 300, 200 gets the pointer at 510, 290. It has to bubble to reach handlers further
    // up, such as React's at the root.
    chart.dispatchEvent(new PointerEvent("pointermove", { clientX: left + 210, clientY: top + 90, bubbles: true }));
  },
});

/** At the end of the page. */
const scrolled = (scene: Scene): Scene => ({
  ...scene,
  async play(stage) {
    await scene.play!(stage);
    await pause(700);
    // Farther than the page is long; the browser stops at the end.
    document.querySelector(".room-main")!.scrollTo(0, 10_000);
  },
});

/**
 * An office with other logins needs no `logins` of its own: in `pointed` the two reach the ledger,
 * the limits and the accounts alike.
 */
export const scenes: Record<string, Scene> = {
  month: usage(),
  pointed: pointed(usage({ office: { ...BUSY, logins: ["", "studio"] } })),
  "rewind-pointed": pointed(usage({ window: "rewind", presses: ["Earlier week"] })),
  week: usage({ presses: ["7 days"] }),
  year: usage({ presses: ["A year", "Tokens"] }),
  tokens: scrolled(usage({ presses: ["Tokens"] })),
  untold: scrolled(usage({ office: { ...BUSY, untold: true }, presses: ["Tokens"] })),
  "rewind-untold": usage({ window: "rewind", office: { ...BUSY, untold: true } }),
  one: usage({ office: { ...BUSY, agents: ["ann", "bob", "cleo"], logins: [""] } }),
  odd: usage({ office: ODD }),
  none: usage({ office: NOTHING }),
  allowances: usage({ presses: ["Allowances"] }),
  "allowances-none": usage({ office: NOTHING, presses: ["Allowances"] }),
  storage: usage({ presses: ["Storage"] }),
  measuring: usage({
    presses: ["Storage"],
    answers: { "storage:report": () => ({ at: null, measuring: true, workspaces: [], data: null, active: FOLDER }) },
  }),
  rewind: usage({ window: "rewind", presses: ["Earlier week"] }),
  "rewind-end": scrolled(usage({ window: "rewind", presses: ["Earlier week"] })),
  "rewind-now": usage({ window: "rewind", office: ODD }),
  "rewind-none": usage({ window: "rewind", office: NOTHING }),
};
