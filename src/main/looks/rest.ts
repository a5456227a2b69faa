// Watches whether the windows come to rest under the look that they show, and frees them from one under which they don't.
import type { DesktopWindow } from "../../desktop";
import { askPage } from "../app/pageMenus";
import { every, type Stop } from "../base/timers";
import type { LookStore } from "./store";

type Watched = Pick<DesktopWindow, "ask" | "asking" | "startAnew">;

interface RestDeps {
  windows(): readonly Watched[];
  looks: Pick<LookStore, "sheet" | "doubt" | "setAside">;
}

const TICK_MS = 1_000;
/** In ticks: a computer that was asleep has slept through them, too. On a busy one any answer may take a while. */
const LATE = 3;
const DOUBTFUL = 4;
const STUCK = 15;

export function watchRest({ windows, looks }: RestDeps): Stop {
  /** How long each window has been busy in all: a moment's rest between two long spells makes up for little. */
  let busy = new Map<Watched, { ticks: number; answered: boolean; waited: number }>();

  return every(TICK_MS, "watching the windows", () => {
    const css = looks.sheet();
    const open = css ? windows().filter(({ asking }) => !asking) : [];
    busy = new Map(open.map((window) => [window, busy.get(window) ?? { ticks: 0, answered: true, waited: 0 }]));
    for (const [window, one] of busy) {
      if (!one.answered) {
        one.waited++;
        if (one.waited >= LATE) one.ticks += one.waited === LATE ? LATE : 1;
        continue;
      }
      if (one.waited < LATE) one.ticks = Math.max(0, one.ticks - 0.5);
      Object.assign(one, { answered: false, waited: 0 });
      const rests = () => {
        one.answered = true;
      };
      askPage(window, "drawn").then(rests, rests);
    }
    const doubtful = [...busy].filter(([, { ticks }]) => ticks >= DOUBTFUL);
    // One that was closed while it was stuck tells nothing.
    if (windows().length) looks.doubt(doubtful.length ? css : "");
    if (!doubtful.some(([, { ticks }]) => ticks >= STUCK)) return;
    looks.setAside(css);
    for (const [window] of doubtful) window.startAnew("A window got stuck under a look.");
    busy.clear();
  });
}
